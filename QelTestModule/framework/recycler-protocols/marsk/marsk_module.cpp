#include "QelTestModule/framework/recycler-protocols/marsk/marsk_module.h"

#include "QelTestModule/framework/recycler-protocols/recycler_log.h"

namespace {

constexpr LogRules kLog = recyclerLog("Marsk");

}  // namespace

CQelMarsk_Log::CQelMarsk_Log() : DeviceLog(kLog) {}

void CQelMarsk_Config::keys(IniKeys& ini) {
  ini("TRACE_LOG", TRACE_LOG);
  ini("SENSOR_LOG", SENSOR_LOG);
  ini("RBU_LOG", RBU_LOG);
  ini("TIBRANT_LOG", TIBRANT_LOG);
  ini("NOTE_IMAGE_AND_LOG_UPLOAD", NOTE_IMAGE_AND_LOG_UPLOAD);
  ini("NOTE_SN_IMAGE_UPLOAD", NOTE_SN_IMAGE_UPLOAD);
  ini("NOTE_IMAGE_QUALITY", NOTE_IMAGE_QUALITY);
  ini("JIG_TEST", JIG_TEST);
  RecyclerSealSettings::keys(ini);
  ini.logFolders("Marsk", Marsk_LOG_LOG_PATH, Marsk_LOG_LOG_DAYS, Marsk_LOG_BACKUP_PATH, Marsk_LOG_BACKUP_DAYS);
  ini.logFolders("Ferow", Ferow_LOG_LOG_PATH, Ferow_LOG_LOG_DAYS, Ferow_LOG_BACKUP_PATH, Ferow_LOG_BACKUP_DAYS);
}
