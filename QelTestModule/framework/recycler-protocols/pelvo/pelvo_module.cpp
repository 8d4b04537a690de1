#include "QelTestModule/framework/recycler-protocols/pelvo/pelvo_module.h"

#include "QelTestModule/framework/recycler-protocols/recycler_log.h"

namespace {

constexpr LogRules kLog = recyclerLog("Pelvo");

}  // namespace

CQelPelvo_Log::CQelPelvo_Log() : DeviceLog(kLog) {}

void CQelPelvo_Config::keys(IniKeys& ini) {
  RecyclerLogSettings::keys(ini);
  ini("NOTE_IMAGE_AND_LOG_UPLOAD", NOTE_IMAGE_AND_LOG_UPLOAD);
  ini("NOTE_SN_IMAGE_UPLOAD", NOTE_SN_IMAGE_UPLOAD);
  ini.logFolders("Pelvo", Pelvo_LOG_LOG_PATH, Pelvo_LOG_LOG_DAYS, Pelvo_LOG_BACKUP_PATH, Pelvo_LOG_BACKUP_DAYS);
  ini.logFolders("Ferow", Ferow_LOG_LOG_PATH, Ferow_LOG_LOG_DAYS, Ferow_LOG_BACKUP_PATH, Ferow_LOG_BACKUP_DAYS);
}
