// The Dranic recycler's log, settings, file names, and the writer and reader of single records.
#pragma once

#include "QelTestModule/framework/base/protocol/device_log.h"
#include "QelTestModule/framework/base/protocol/file_names.h"
#include "QelTestModule/framework/base/protocol/wire.h"
#include "QelTestModule/framework/recycler-protocols/recycler_settings.h"

struct CQelDranic_Serializer : RecordWriter {};
struct CQelDranic_DeSerializer : RecordReader {};

class CQelDranic_Log : public DeviceLog {
 public:
  CQelDranic_Log();
};

struct CQelDranic_Util : SensorResults {
  static std::string GetSensorCalibrationResultFile(std::time_t time, std::string_view name) {
    return sensorResultFile("Dranic", time, name);
  }
};

class CQelDranic_Config : public RecyclerSealSettings {
 public:
  std::uint8_t TRACE_LOG = 0, SENSOR_LOG = 0, RBU_LOG = 0;
  std::uint8_t NOTE_IMAGE_AND_LOG_UPLOAD = 0, NOTE_SN_IMAGE_UPLOAD = 0;
  std::string Dranic_LOG_LOG_PATH, Dranic_LOG_LOG_DAYS, Dranic_LOG_BACKUP_PATH, Dranic_LOG_BACKUP_DAYS;
  std::string Ferow_LOG_LOG_PATH, Ferow_LOG_LOG_DAYS, Ferow_LOG_BACKUP_PATH, Ferow_LOG_BACKUP_DAYS;

 protected:
  void keys(IniKeys& ini) override;
};
