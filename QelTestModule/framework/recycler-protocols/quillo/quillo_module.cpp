#include "QelTestModule/framework/recycler-protocols/quillo/quillo_module.h"

#include "QelTestModule/framework/recycler-protocols/recycler_log.h"

namespace {

// Those of the other recyclers, and the log of the bill checker inside.
constexpr LogKind kKinds[] = {
    kCommonKinds[0], kCommonKinds[1], kCommonKinds[2], kCommonKinds[3], {'B', "TIBRANT", "_TIBRANT", "TIBRANT"}};
constexpr UnitLogAnswer kUnitLogs[] = {
    kRecyclerUnitLogs[0], kRecyclerUnitLogs[1], kRecyclerUnitLogs[2], {'L', 3, 'B', 36, kSizeInCommonHead}};

constexpr LogRules kLog{.model = "Quillo", .kinds = kKinds, .unitLogs = kUnitLogs, .unit = "5"};

}  // namespace

CQelQuillo_Log::CQelQuillo_Log() : DeviceLog(kLog) {}

void CQelQuillo_Config::keys(IniKeys& ini) {
  ini("TRACE_LOG", TRACE_LOG);
  ini("SENSOR_LOG", SENSOR_LOG);
  ini("RBU_LOG", RBU_LOG);
  ini("TIBRANT_LOG", TIBRANT_LOG);
  ini("NOTE_IMAGE_AND_LOG_UPLOAD", NOTE_IMAGE_AND_LOG_UPLOAD);
  ini("NOTE_SN_IMAGE_UPLOAD", NOTE_SN_IMAGE_UPLOAD);
  ini.logFolders("Quillo", Quillo_LOG_LOG_PATH, Quillo_LOG_LOG_DAYS, Quillo_LOG_BACKUP_PATH, Quillo_LOG_BACKUP_DAYS);
  ini.logFolders("Bazlet", Bazlet_LOG_LOG_PATH, Bazlet_LOG_LOG_DAYS, Bazlet_LOG_BACKUP_PATH, Bazlet_LOG_BACKUP_DAYS);
}
