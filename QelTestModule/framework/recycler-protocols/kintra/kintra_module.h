// The Kintra recycler's log, settings, file names, and the writer and reader of single records.
#pragma once

#include "QelTestModule/framework/base/protocol/device_log.h"
#include "QelTestModule/framework/base/protocol/file_names.h"
#include "QelTestModule/framework/base/protocol/wire.h"
#include "QelTestModule/framework/recycler-protocols/recycler_settings.h"

struct CQelKintra_Serializer : RecordWriter {};
struct CQelKintra_DeSerializer : RecordReader {
  void SetSupportRC7IF(int supported) { layout = supported != 0; }  // a whole system answer sets it too
};

class CQelKintra_Log : public DeviceLog {
 public:
  CQelKintra_Log();
};

struct CQelKintra_Util : SensorResults {
  static std::string GetSensorCalibrationResultFile(std::time_t time, std::string_view name) {
    return sensorResultFile("Kintra", time, name);
  }
};

class CQelKintra_Config : public RecyclerUploadSettings {
 public:
  std::string Kintra_LOG_LOG_PATH, Kintra_LOG_LOG_DAYS, Kintra_LOG_BACKUP_PATH, Kintra_LOG_BACKUP_DAYS;
  std::string Ferow_LOG_LOG_PATH, Ferow_LOG_LOG_DAYS, Ferow_LOG_BACKUP_PATH, Ferow_LOG_BACKUP_DAYS;

 protected:
  void keys(IniKeys& ini) override;
};
