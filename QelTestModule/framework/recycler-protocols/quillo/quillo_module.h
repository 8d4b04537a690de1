// The Quillo recycler's log, settings, file names, and the writer and reader of single records.
#pragma once

#include "QelTestModule/framework/base/protocol/device_log.h"
#include "QelTestModule/framework/base/protocol/file_names.h"
#include "QelTestModule/framework/base/protocol/wire.h"
#include "QelTestModule/framework/recycler-protocols/recycler_settings.h"

struct CQelQuillo_Serializer : RecordWriter {};
struct CQelQuillo_DeSerializer : RecordReader {};

class CQelQuillo_Log : public DeviceLog {
 public:
  CQelQuillo_Log();
};

struct CQelQuillo_Util : SensorResults {
  static std::string GetSensorCalibrationResultFile(std::time_t time, std::string_view name) {
    return sensorResultFile("Quillo", time, name);
  }
};

class CQelQuillo_Config : public ModelSettings {
 public:
  std::uint8_t TRACE_LOG = 0, SENSOR_LOG = 0, RBU_LOG = 0, TIBRANT_LOG = 0, NOTE_IMAGE_AND_LOG_UPLOAD = 0,
               NOTE_SN_IMAGE_UPLOAD = 0;
  std::string Quillo_LOG_LOG_PATH, Quillo_LOG_LOG_DAYS, Quillo_LOG_BACKUP_PATH, Quillo_LOG_BACKUP_DAYS;
  std::string Bazlet_LOG_LOG_PATH, Bazlet_LOG_LOG_DAYS, Bazlet_LOG_BACKUP_PATH, Bazlet_LOG_BACKUP_DAYS;

 protected:
  void keys(IniKeys& ini) override;
};
