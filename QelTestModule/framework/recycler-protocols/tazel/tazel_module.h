// The Tazel recycler's log, settings, file names, and the writer and reader of single records.
#pragma once

#include "QelTestModule/framework/base/protocol/device_log.h"
#include "QelTestModule/framework/base/protocol/file_names.h"
#include "QelTestModule/framework/base/protocol/wire.h"
#include "QelTestModule/framework/recycler-protocols/recycler_settings.h"

// Unlike on the other models the third argument is the layout: 0 the full one, any other the short one.
struct CQelTazel_Serializer {
  template <class Record>
  int Serialize(ISerializer* to, Record* record, int layout = 0) {
    return RecordWriter{layout}.Serialize(to, record);
  }
};
struct CQelTazel_DeSerializer {
  template <class Record>
  int DeSerialize(IDeSerializer* from, Record* record, int layout = 0) {
    return RecordReader{layout}.DeSerialize(from, record);
  }
};

class CQelTazel_Log : public DeviceLog {
 public:
  CQelTazel_Log();

 protected:
  int received(const AnswerFrame& answer) override;
};

struct CQelTazel_Util : SensorResults {
  static std::string GetSensorCalibrationResultFile(std::time_t time, std::string_view name) {
    return sensorResultFile("Tazel", time, name);
  }
};

class CQelTazel_Config : public ModelSettings {
 public:
  std::uint8_t TRACE_LOG = 0, SENSOR_LOG = 0, RBU_LOG = 0, NOTE_IMAGE_AND_LOG_UPLOAD = 0, NOTE_SN_IMAGE_UPLOAD = 0,
               CURRENCY_TYPE = 0;
  std::string Tazel_LOG_LOG_PATH, Tazel_LOG_LOG_DAYS, Tazel_LOG_BACKUP_PATH, Tazel_LOG_BACKUP_DAYS;
  std::string Nadrin_LOG_LOG_PATH, Nadrin_LOG_LOG_DAYS, Nadrin_LOG_BACKUP_PATH, Nadrin_LOG_BACKUP_DAYS;

 protected:
  void keys(IniKeys& ini) override;
};
