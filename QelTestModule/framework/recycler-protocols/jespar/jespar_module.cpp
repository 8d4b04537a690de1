#include "QelTestModule/framework/recycler-protocols/jespar/jespar_module.h"

#include "QelTestModule/framework/recycler-protocols/recycler_log.h"

namespace {

constexpr LogRules kLog = recyclerLog("Jespar");

}  // namespace

CQelJespar_Log::CQelJespar_Log() : DeviceLog(kLog) {}

void CQelJespar_Config::keys(IniKeys& ini) {
  RecyclerLogSettings::keys(ini);
  ini("IMAGE_UPLOAD_MODE", IMAGE_UPLOAD_MODE);
  ini("IMAGE_UPLOAD_FILE_TYPE", IMAGE_UPLOAD_FILE_TYPE);
  ini("NOTE_IMAGE_AND_LOG_UPLOAD", NOTE_IMAGE_AND_LOG_UPLOAD);
  ini("NOTE_SN_IMAGE_UPLOAD", NOTE_SN_IMAGE_UPLOAD);
  ini("NOTE_CHECK_IMAGE_UPLOAD", NOTE_CHECK_IMAGE_UPLOAD);
  ini("IMAGE_UPLOAD_DELAY_TIME", IMAGE_UPLOAD_DELAY_TIME);
  ini.logFolders("Jespar", Jespar_LOG_LOG_PATH, Jespar_LOG_LOG_DAYS, Jespar_LOG_BACKUP_PATH, Jespar_LOG_BACKUP_DAYS);
  ini.logFolders("Hestle", Hestle_LOG_LOG_PATH, Hestle_LOG_LOG_DAYS, Hestle_LOG_BACKUP_PATH, Hestle_LOG_BACKUP_DAYS);
}
