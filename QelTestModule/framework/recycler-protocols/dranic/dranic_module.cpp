#include "QelTestModule/framework/recycler-protocols/dranic/dranic_module.h"

#include "QelTestModule/framework/recycler-protocols/recycler_log.h"

namespace {

// Unlike on the others, the answer with the note numbers counts as the last one.
constexpr LogRules kLog = [] {
  LogRules rules = recyclerLog("Dranic");
  rules.passing = "";
  return rules;
}();

}  // namespace

CQelDranic_Log::CQelDranic_Log() : DeviceLog(kLog) {}

void CQelDranic_Config::keys(IniKeys& ini) {
  ini("TRACE_LOG", TRACE_LOG);
  ini("SENSOR_LOG", SENSOR_LOG);
  ini("RBU_LOG", RBU_LOG);
  ini("NOTE_IMAGE_AND_LOG_UPLOAD", NOTE_IMAGE_AND_LOG_UPLOAD);
  ini("NOTE_SN_IMAGE_UPLOAD", NOTE_SN_IMAGE_UPLOAD);
  RecyclerSealSettings::keys(ini);
  ini.logFolders("Dranic", Dranic_LOG_LOG_PATH, Dranic_LOG_LOG_DAYS, Dranic_LOG_BACKUP_PATH, Dranic_LOG_BACKUP_DAYS);
  ini.logFolders("Ferow", Ferow_LOG_LOG_PATH, Ferow_LOG_LOG_DAYS, Ferow_LOG_BACKUP_PATH, Ferow_LOG_BACKUP_DAYS);
}
