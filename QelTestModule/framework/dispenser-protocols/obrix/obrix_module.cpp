#include "QelTestModule/framework/dispenser-protocols/obrix/obrix_module.h"

#include "QelTestModule/framework/dispenser-protocols/obrix/obrix_records.h"

namespace {

constexpr UnitLogAnswer kUnitLogs[] = {{'L', 0, 'T', 64},
                                       {.code = 'L', .type = 1, .kind = 'S', .head = 64, .named = true}};
constexpr LogRules kLog{
    .model = "Obrix", .kinds = kDispenserKinds, .unitLogs = kUnitLogs, .otherSent = false, .unit = "I"};

}  // namespace

CQelObrix_Log::CQelObrix_Log() : DepositLog(kLog, {"FL", "FR", "BR", "BL"}) {}

int CQelObrix_Log::received(const AnswerFrame& answer) {
  return take<Obrix_RECV_VERSIONREAD, Obrix_RECV_DEPOSIT_CHECK>(answer);
}

int CQelObrix_Log::headOf(const UnitLogAnswer& log, const AnswerFrame& answer) const {
  Obrix_BULK_RECV_HEAD head;
  readAnswer(answer, head);  // what did not come stays zero
  return log.head + (interfaceOf(head) == kThreeCassettes ? int{sizeof(Obrix_BULK_RECV_SENDDATA2)} : 0);
}

void CQelObrix_Config::keys(IniKeys& ini) {
  ini("TRACE_LOG", TRACE_LOG);
  ini("SENSOR_LOG", SENSOR_LOG);
  ini("IMAGE_SAVE", IMAGE_SAVE);
  ini("IMAGE_TYPE", IMAGE_TYPE);
  ini("AUTO_DEPOSIT_CHECK", AUTO_DEPOSIT_CHECK);
  ini("AUTO_DEPOSIT_END", AUTO_DEPOSIT_END);
  ini("BC_50", BC_50);
  ini("BC_200", BC_200);
  ini("BC_ALL", BC_ALL);
  ini("BC_EACH", BC_EACH);
  ini("PASSWORD_INPUT", PASSWORD_INPUT);
  ini.logFolders("OBRIX", OBRIX_LOG_LOG_PATH, OBRIX_LOG_LOG_DAYS, OBRIX_LOG_BACKUP_PATH, OBRIX_LOG_BACKUP_DAYS);
  ini.logFolders("YANDRO", YANDRO_LOG_LOG_PATH, YANDRO_LOG_LOG_DAYS, YANDRO_LOG_BACKUP_PATH, YANDRO_LOG_BACKUP_DAYS);
  ini("ENABLE_3CST_IF", ENABLE_3CST_IF);
}
