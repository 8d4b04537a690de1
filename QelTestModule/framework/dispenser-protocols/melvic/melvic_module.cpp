#include "QelTestModule/framework/dispenser-protocols/melvic/melvic_module.h"

#include "QelTestModule/framework/dispenser-protocols/melvic/melvic_records.h"

namespace {

constexpr UnitLogAnswer kUnitLogs[] = {
    {'L', 0, 'T', 64},
    {.code = 'L', .type = 1, .kind = 'S', .head = 68, .size = {.place = 64, .width = 4, .more = 68}, .named = true},
};
constexpr LogRules kLog{.model = "Melvic",
                        .kinds = kDispenserKinds,
                        .unitLogs = kUnitLogs,
                        .declaresKinds = false,
                        .otherSent = false,
                        .unit = "I"};

}  // namespace

CQelMelvic_Log::CQelMelvic_Log() : DepositLog(kLog, {"FL", "FR", "BL", "BR"}) {}

int CQelMelvic_Log::received(const AnswerFrame& answer) {
  return take<Melvic_RECV_VERSIONREAD, Melvic_RECV_DEPOSIT_CHECK>(answer);
}

void CQelMelvic_Config::keys(IniKeys& ini) {
  ini("TRACE_LOG", TRACE_LOG);
  ini("SENSOR_LOG", SENSOR_LOG);
  ini("TIBRANT_LOG", TIBRANT_LOG);
  ini("AUTO_DEPOSIT_CHECK", AUTO_DEPOSIT_CHECK);
  ini("AUTO_DEPOSIT_END", AUTO_DEPOSIT_END);
  ini("NOTE_IMAGE_AND_LOG_UPLOAD", NOTE_IMAGE_AND_LOG_UPLOAD);
  ini("PASSWORD_INPUT", PASSWORD_INPUT);
  ini("LOG_ENCRYPT", LOG_ENCRYPT);
  ini("COM_LOG_XOR_ENCRYPT", COM_LOG_XOR_ENCRYPT);
  ini("TRACE_LOG_XOR_ENCRYPT", TRACE_LOG_XOR_ENCRYPT);
  ini("SENSOR_LOG_XOR_ENCRYPT", SENSOR_LOG_XOR_ENCRYPT);
  ini.logFolders("MELVIC", MELVIC_LOG_LOG_PATH, MELVIC_LOG_LOG_DAYS, MELVIC_LOG_BACKUP_PATH, MELVIC_LOG_BACKUP_DAYS);
  ini.logFolders("TOLVAR", TOLVAR_LOG_LOG_PATH, TOLVAR_LOG_LOG_DAYS, TOLVAR_LOG_BACKUP_PATH, TOLVAR_LOG_BACKUP_DAYS);
  ini("NOTE_IMAGE_SAVE_BMP", NOTE_IMAGE_SAVE_BMP);
}
