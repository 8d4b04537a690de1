// The Krellan sorting module's log, file names and settings.
#pragma once

#include "QelTestModule/framework/base/protocol/device_log.h"
#include "QelTestModule/framework/base/protocol/file_names.h"
#include "QelTestModule/framework/base/protocol/model_settings.h"

class CQelKrellan_Log : public DeviceLog {
 public:
  CQelKrellan_Log();

  // The switch seals the log, too. Kinds are declared by SetLogType.
  int Initialize(std::string_view unit, std::string_view folder, std::uint32_t days, std::string_view backupFolder,
                 std::uint32_t backupDays, int singleFile = 0) {
    return DeviceLog::Initialize(unit, folder, days, backupFolder, backupDays, singleFile, singleFile);
  }
};

struct CQelKrellan_Util : SensorResults {
  static std::string GetSensorCalibrationResultFile(std::time_t time, std::string_view name) {
    return sensorResultFile("Krellan", time, name);
  }
};

class CQelKrellan_Config : public ModelSettings {
 public:
  std::uint8_t TRACE_LOG = 0, SENSOR_LOG = 0, TIBRANT_LOG = 0, NOTE_IMAGE_AND_LOG_UPLOAD = 0;
  std::uint8_t PASSWORD_INPUT = 0, LOG_ENCRYPT = 0, COM_LOG_XOR_ENCRYPT = 0, TRACE_LOG_XOR_ENCRYPT = 0;
  std::uint8_t SENSOR_LOG_XOR_ENCRYPT = 0;
  std::string KRELLAN_LOG_LOG_PATH, KRELLAN_LOG_LOG_DAYS, KRELLAN_LOG_BACKUP_PATH, KRELLAN_LOG_BACKUP_DAYS;
  std::string TOLVAR_LOG_LOG_PATH, TOLVAR_LOG_LOG_DAYS, TOLVAR_LOG_BACKUP_PATH, TOLVAR_LOG_BACKUP_DAYS;

 protected:
  void keys(IniKeys& ini) override;
};
