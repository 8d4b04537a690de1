// The Melvic sorting module's log, file names and settings.
#pragma once

#include "QelTestModule/framework/base/protocol/file_names.h"
#include "QelTestModule/framework/base/protocol/model_settings.h"
#include "QelTestModule/framework/dispenser-protocols/deposit_log.h"

// Kinds are declared by SetLogType.
class CQelMelvic_Log : public DepositLog {
 public:
  CQelMelvic_Log();

 protected:
  int received(const AnswerFrame& answer) override;
};

struct CQelMelvic_Util : SensorResults {
  static std::string GetMicrPath(std::time_t time, std::string_view unit) { return micrFolder("Melvic", time, unit); }
  static std::string GetMicrFile(std::time_t time, const MicrWords& words) { return micrFile("Melvic", time, words); }
  static std::string GetSensorCalibrationResultFile(std::time_t time, std::string_view name) {
    return sensorResultFile("Melvic", time, name);
  }
};

class CQelMelvic_Config : public ModelSettings {
 public:
  std::uint8_t TRACE_LOG = 0, SENSOR_LOG = 0, TIBRANT_LOG = 0, AUTO_DEPOSIT_CHECK = 0;
  std::uint8_t AUTO_DEPOSIT_END = 0, NOTE_IMAGE_AND_LOG_UPLOAD = 0, PASSWORD_INPUT = 0, LOG_ENCRYPT = 0;
  std::uint8_t COM_LOG_XOR_ENCRYPT = 0, TRACE_LOG_XOR_ENCRYPT = 0, SENSOR_LOG_XOR_ENCRYPT = 0;
  std::string MELVIC_LOG_LOG_PATH, MELVIC_LOG_LOG_DAYS, MELVIC_LOG_BACKUP_PATH, MELVIC_LOG_BACKUP_DAYS;
  std::string TOLVAR_LOG_LOG_PATH, TOLVAR_LOG_LOG_DAYS, TOLVAR_LOG_BACKUP_PATH, TOLVAR_LOG_BACKUP_DAYS;
  std::int32_t NOTE_IMAGE_SAVE_BMP = 0;

 protected:
  void keys(IniKeys& ini) override;
};
