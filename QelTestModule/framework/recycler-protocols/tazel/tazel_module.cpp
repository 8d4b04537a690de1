#include "QelTestModule/framework/recycler-protocols/tazel/tazel_module.h"

namespace {

constexpr std::size_t kHead = 9, kBothHeads = 24;

constexpr UnitLogAnswer kUnitLogs[] = {{.code = 'K', .type = 0, .kind = 'S', .head = kHead, .named = true},
                                       {'Y', 0, 'T', kHead}};

// It has no log of the recycling unit.
constexpr LogRules kLog{.model = "Tazel",
                        .kinds = std::span(kCommonKinds).first(3),
                        .unitLogs = kUnitLogs,
                        .unit = "5",
                        .errorPlace = 15,
                        .errorSize = 7};

}  // namespace

CQelTazel_Log::CQelTazel_Log() : DeviceLog(kLog) {}

// The code alone tells a unit log, whatever the type byte.
int CQelTazel_Log::received(const AnswerFrame& answer) {
  const bool isUnitLog = answer.code == 'K' || answer.code == 'Y';
  if (answer.bytes.size() < (isUnitLog ? kHead : kBothHeads)) return -1;
  return DeviceLog::received({.code = answer.code, .type = 0, .bytes = answer.bytes});
}

void CQelTazel_Config::keys(IniKeys& ini) {
  ini("TRACE_LOG", TRACE_LOG);
  ini("SENSOR_LOG", SENSOR_LOG);
  ini("RBU_LOG", RBU_LOG);
  ini("NOTE_IMAGE_AND_LOG_UPLOAD", NOTE_IMAGE_AND_LOG_UPLOAD);
  ini("NOTE_SN_IMAGE_UPLOAD", NOTE_SN_IMAGE_UPLOAD);
  ini("CURRENCY_TYPE", CURRENCY_TYPE);
  ini.logFolders("Tazel", Tazel_LOG_LOG_PATH, Tazel_LOG_LOG_DAYS, Tazel_LOG_BACKUP_PATH, Tazel_LOG_BACKUP_DAYS);
  ini.logFolders("Nadrin", Nadrin_LOG_LOG_PATH, Nadrin_LOG_LOG_DAYS, Nadrin_LOG_BACKUP_PATH, Nadrin_LOG_BACKUP_DAYS);
}
