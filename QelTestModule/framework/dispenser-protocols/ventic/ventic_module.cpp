#include "QelTestModule/framework/dispenser-protocols/ventic/ventic_module.h"

#include "QelTestModule/framework/dispenser-protocols/dispenser_logs.h"

namespace {

// The types are characters here.
constexpr UnitLogAnswer kUnitLogs[] = {{'L', '0', 'T', 24},
                                       {.code = 'L', .type = '1', .kind = 'S', .head = 24, .named = true}};
constexpr LogRules kLog{.model = "Ventic", .kinds = kDispenserKinds, .unitLogs = kUnitLogs, .otherSent = false};

}  // namespace

CQelVentic_Log::CQelVentic_Log() : DeviceLog(kLog) {}

void CQelVentic_Config::keys(IniKeys& ini) {
  ini("TRACE_LOG", TRACE_LOG);
  ini("SENSOR_LOG", SENSOR_LOG);
  ini.logFolders("VENTIC", VENTIC_LOG_LOG_PATH, VENTIC_LOG_LOG_DAYS, VENTIC_LOG_BACKUP_PATH, VENTIC_LOG_BACKUP_DAYS);
}
