// The Pelvo recycler's log, settings, file names, and the writer and reader of single records.
#pragma once

#include "QelTestModule/framework/base/protocol/device_log.h"
#include "QelTestModule/framework/base/protocol/file_names.h"
#include "QelTestModule/framework/base/protocol/wire.h"
#include "QelTestModule/framework/recycler-protocols/recycler_settings.h"

struct CQelPelvo_Serializer : RecordWriter {};
struct CQelPelvo_DeSerializer : RecordReader {};

class CQelPelvo_Log : public DeviceLog {
 public:
  CQelPelvo_Log();
};

struct CQelPelvo_Util : SensorResults {
  static std::string GetSensorCalibrationResultFile(std::time_t time, std::string_view name) {
    return sensorResultFile("Pelvo", time, name);
  }
};

class CQelPelvo_Config : public RecyclerLogSettings {
 public:
  std::uint8_t NOTE_IMAGE_AND_LOG_UPLOAD = 0, NOTE_SN_IMAGE_UPLOAD = 0;
  std::string Pelvo_LOG_LOG_PATH, Pelvo_LOG_LOG_DAYS, Pelvo_LOG_BACKUP_PATH, Pelvo_LOG_BACKUP_DAYS;
  std::string Ferow_LOG_LOG_PATH, Ferow_LOG_LOG_DAYS, Ferow_LOG_BACKUP_PATH, Ferow_LOG_BACKUP_DAYS;

 protected:
  void keys(IniKeys& ini) override;
};
