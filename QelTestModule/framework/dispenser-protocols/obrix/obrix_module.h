// The Obrix deposit module's log, file names and settings.
#pragma once

#include "QelTestModule/framework/base/protocol/model_settings.h"
#include "QelTestModule/framework/dispenser-protocols/deposit_log.h"

class CQelObrix_Log : public DepositLog {
 public:
  CQelObrix_Log();

 protected:
  int received(const AnswerFrame& answer) override;
  int headOf(const UnitLogAnswer& log, const AnswerFrame& answer) const override;
};

struct CQelObrix_Util {
  static std::string GetMicrPath(std::time_t time, std::string_view unit) { return micrFolder("Obrix", time, unit); }
  static std::string GetMicrFile(std::time_t time, const MicrWords& words) { return micrFile("Obrix", time, words); }
};

class CQelObrix_Config : public ModelSettings {
 public:
  std::uint8_t TRACE_LOG = 0, SENSOR_LOG = 0, IMAGE_SAVE = 0, IMAGE_TYPE = 0;
  std::uint8_t AUTO_DEPOSIT_CHECK = 0, AUTO_DEPOSIT_END = 0, BC_50 = 0, BC_200 = 0;
  std::uint8_t BC_ALL = 0, BC_EACH = 0, PASSWORD_INPUT = 0;
  std::string OBRIX_LOG_LOG_PATH, OBRIX_LOG_LOG_DAYS, OBRIX_LOG_BACKUP_PATH, OBRIX_LOG_BACKUP_DAYS;
  std::string YANDRO_LOG_LOG_PATH, YANDRO_LOG_LOG_DAYS, YANDRO_LOG_BACKUP_PATH, YANDRO_LOG_BACKUP_DAYS;
  std::int32_t ENABLE_3CST_IF = 0;

 protected:
  void keys(IniKeys& ini) override;
};
