// The Lumeth recycler's log, settings, file names, and the writer and reader of single records.
#pragma once

#include "QelTestModule/framework/base/protocol/device_log.h"
#include "QelTestModule/framework/base/protocol/file_names.h"
#include "QelTestModule/framework/base/protocol/wire.h"
#include "QelTestModule/framework/recycler-protocols/recycler_settings.h"

struct CQelLumeth_Serializer : RecordWriter {};
struct CQelLumeth_DeSerializer : RecordReader {};

class CQelLumeth_Log : public DeviceLog {
 public:
  CQelLumeth_Log();
};

struct CQelLumeth_Util : SensorResults {
  static std::string GetSensorCalibrationResultFile(std::time_t time, std::string_view name) {
    return sensorResultFile("Lumeth", time, name);
  }
};

class CQelLumeth_Config : public RecyclerUploadSettings {
 public:
  std::string Lumeth_LOG_LOG_PATH, Lumeth_LOG_LOG_DAYS, Lumeth_LOG_BACKUP_PATH, Lumeth_LOG_BACKUP_DAYS;
  std::string Ferow_LOG_LOG_PATH, Ferow_LOG_LOG_DAYS, Ferow_LOG_BACKUP_PATH, Ferow_LOG_BACKUP_DAYS;

 protected:
  void keys(IniKeys& ini) override;
};
