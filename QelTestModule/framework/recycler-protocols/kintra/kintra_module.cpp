#include "QelTestModule/framework/recycler-protocols/kintra/kintra_module.h"

#include "QelTestModule/framework/recycler-protocols/recycler_log.h"

namespace {

constexpr LogRules kLog = recyclerLog("Kintra");

}  // namespace

CQelKintra_Log::CQelKintra_Log() : DeviceLog(kLog) {}

void CQelKintra_Config::keys(IniKeys& ini) {
  RecyclerUploadSettings::keys(ini);
  ini.logFolders("Kintra", Kintra_LOG_LOG_PATH, Kintra_LOG_LOG_DAYS, Kintra_LOG_BACKUP_PATH, Kintra_LOG_BACKUP_DAYS);
  ini.logFolders("Ferow", Ferow_LOG_LOG_PATH, Ferow_LOG_LOG_DAYS, Ferow_LOG_BACKUP_PATH, Ferow_LOG_BACKUP_DAYS);
}
