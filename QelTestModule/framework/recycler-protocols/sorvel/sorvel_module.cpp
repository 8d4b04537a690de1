#include "QelTestModule/framework/recycler-protocols/sorvel/sorvel_module.h"

#include "QelTestModule/framework/recycler-protocols/recycler_log.h"

namespace {

constexpr LogRules kLog = recyclerLog("Sorvel");

}  // namespace

CQelSorvel_Log::CQelSorvel_Log() : DeviceLog(kLog) {}

void CQelSorvel_Config::keys(IniKeys& ini) {
  RecyclerUploadSettings::keys(ini);
  ini.logFolders("Sorvel", Sorvel_LOG_LOG_PATH, Sorvel_LOG_LOG_DAYS, Sorvel_LOG_BACKUP_PATH, Sorvel_LOG_BACKUP_DAYS);
  ini.logFolders("Ferow", Ferow_LOG_LOG_PATH, Ferow_LOG_LOG_DAYS, Ferow_LOG_BACKUP_PATH, Ferow_LOG_BACKUP_DAYS);
}
