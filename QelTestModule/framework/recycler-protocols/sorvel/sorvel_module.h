// The Sorvel recycler's log, settings, file names, and the writer and reader of single records.
#pragma once

#include "QelTestModule/framework/base/protocol/device_log.h"
#include "QelTestModule/framework/base/protocol/file_names.h"
#include "QelTestModule/framework/base/protocol/model_settings.h"
#include "QelTestModule/framework/base/protocol/wire.h"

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

class CQelSorvel_Config : public ModelSettings {
 public:
  std::uint8_t TRACE_LOG = 0, SENSOR_LOG = 0, RBU_LOG = 0, TIBRANT_LOG = 0;
  std::uint8_t LOG_ENCRYPT = 0, COM_LOG_XOR_ENCRYPT = 0, TRACE_LOG_XOR_ENCRYPT = 0, SENSOR_LOG_XOR_ENCRYPT = 0,
               RBU_LOG_XOR_ENCRYPT = 0, TIBRANT_LOG_XOR_ENCRYPT = 0;
  std::uint8_t IMAGE_UPLOAD_MODE = 0, NOTE_IMAGE_AND_LOG_UPLOAD = 0, NOTE_SN_IMAGE_UPLOAD = 0, NOTE_IMAGE_QUALITY = 0,
               SAVE_UPLOAD_IMAGE = 0, USING_SIMPLE_MENU = 0;
  std::uint16_t IMAGE_UPLOAD_DELAY_TIME = 0;
  std::string Sorvel_LOG_LOG_PATH, Sorvel_LOG_LOG_DAYS, Sorvel_LOG_BACKUP_PATH, Sorvel_LOG_BACKUP_DAYS;
  std::string Ferow_LOG_LOG_PATH, Ferow_LOG_LOG_DAYS, Ferow_LOG_BACKUP_PATH, Ferow_LOG_BACKUP_DAYS;

 protected:
  void keys(IniKeys& ini) override;
};
