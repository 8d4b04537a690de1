#include "QelTestModule/framework/recycler-protocols/lumeth/lumeth_module.h"

#include "QelTestModule/framework/recycler-protocols/recycler_log.h"

namespace {

constexpr LogRules kLog = recyclerLog("Lumeth");

}  // namespace

CQelLumeth_Log::CQelLumeth_Log() : DeviceLog(kLog) {}

void CQelLumeth_Config::keys(IniKeys& ini) {
  RecyclerUploadSettings::keys(ini);
  ini.logFolders("Lumeth", Lumeth_LOG_LOG_PATH, Lumeth_LOG_LOG_DAYS, Lumeth_LOG_BACKUP_PATH, Lumeth_LOG_BACKUP_DAYS);
  ini.logFolders("Ferow", Ferow_LOG_LOG_PATH, Ferow_LOG_LOG_DAYS, Ferow_LOG_BACKUP_PATH, Ferow_LOG_BACKUP_DAYS);
}
