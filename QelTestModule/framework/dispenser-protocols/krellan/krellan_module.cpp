#include "QelTestModule/framework/dispenser-protocols/krellan/krellan_module.h"

#include "QelTestModule/framework/dispenser-protocols/dispenser_logs.h"

namespace {

constexpr UnitLogAnswer kUnitLogs[] = {{'L', 0, 'T', 48},
                                       {.code = 'L', .type = 1, .kind = 'S', .head = 48, .named = true}};
constexpr LogRules kLog{.model = "Krellan",
                        .kinds = kDispenserKinds,
                        .unitLogs = kUnitLogs,
                        .declaresKinds = false,
                        .otherSent = false,
                        .unit = "I"};

}  // namespace

CQelKrellan_Log::CQelKrellan_Log() : DeviceLog(kLog) {}

void CQelKrellan_Config::keys(IniKeys& ini) {
  ini("TRACE_LOG", TRACE_LOG);
  ini("SENSOR_LOG", SENSOR_LOG);
  ini("TIBRANT_LOG", TIBRANT_LOG);
  ini("NOTE_IMAGE_AND_LOG_UPLOAD", NOTE_IMAGE_AND_LOG_UPLOAD);
  ini("PASSWORD_INPUT", PASSWORD_INPUT);
  ini("LOG_ENCRYPT", LOG_ENCRYPT);
  ini("COM_LOG_XOR_ENCRYPT", COM_LOG_XOR_ENCRYPT);
  ini("TRACE_LOG_XOR_ENCRYPT", TRACE_LOG_XOR_ENCRYPT);
  ini("SENSOR_LOG_XOR_ENCRYPT", SENSOR_LOG_XOR_ENCRYPT);
  ini.logFolders("KRELLAN", KRELLAN_LOG_LOG_PATH, KRELLAN_LOG_LOG_DAYS, KRELLAN_LOG_BACKUP_PATH,
                 KRELLAN_LOG_BACKUP_DAYS);
  ini.logFolders("TOLVAR", TOLVAR_LOG_LOG_PATH, TOLVAR_LOG_LOG_DAYS, TOLVAR_LOG_BACKUP_PATH, TOLVAR_LOG_BACKUP_DAYS);
}
