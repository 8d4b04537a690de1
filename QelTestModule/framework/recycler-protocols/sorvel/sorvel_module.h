// The Sorvel recycler's log, settings, file names, and the writer and reader of single records.
#pragma once

#include "QelTestModule/framework/base/protocol/device_log.h"
#include "QelTestModule/framework/base/protocol/file_names.h"
#include "QelTestModule/framework/base/protocol/wire.h"
#include "QelTestModule/framework/recycler-protocols/recycler_settings.h"

struct CQelSorvel_Serializer : RecordWriter {};
struct CQelSorvel_DeSerializer : RecordReader {};

class CQelSorvel_Log : public DeviceLog {
 public:
  CQelSorvel_Log();
};

struct CQelSorvel_Util : SensorResults {
  static std::string GetSensorCalibrationResultFile(std::time_t time, std::string_view name) {
    return sensorResultFile("Sorvel", time, name);
  }
};

class CQelSorvel_Config : public RecyclerUploadSettings {
 public:
  std::string Sorvel_LOG_LOG_PATH, Sorvel_LOG_LOG_DAYS, Sorvel_LOG_BACKUP_PATH, Sorvel_LOG_BACKUP_DAYS;
  std::string Ferow_LOG_LOG_PATH, Ferow_LOG_LOG_DAYS, Ferow_LOG_BACKUP_PATH, Ferow_LOG_BACKUP_DAYS;

 protected:
  void keys(IniKeys& ini) override;
};
