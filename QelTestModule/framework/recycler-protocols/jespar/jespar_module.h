// The Jespar recycler's log, settings, file names, and the writer and reader of single records.
#pragma once

#include "QelTestModule/framework/base/protocol/device_log.h"
#include "QelTestModule/framework/base/protocol/file_names.h"
#include "QelTestModule/framework/base/protocol/wire.h"
#include "QelTestModule/framework/recycler-protocols/jespar/jespar_records.h"
#include "QelTestModule/framework/recycler-protocols/recycler_settings.h"

struct CQelJespar_Serializer : RecordWriter {};
struct CQelJespar_DeSerializer : RecordReader {
  using RecordReader::DeSerialize;
  // Adds to what the record holds.
  int DeSerialize(IDeSerializer* from, Jespar_RECV_DEPOSIT_CHECK* record) {
    if (!from || !record) return 0;
    Wire wire(*from);
    wire(*record);
    return wire.ok();
  }
};

class CQelJespar_Log : public DeviceLog {
 public:
  CQelJespar_Log();
};

struct CQelJespar_Util : SensorResults {
  static std::string GetSensorCalibrationResultFile(std::time_t time, std::string_view name) {
    return sensorResultFile("Jespar", time, name);
  }
};

class CQelJespar_Config : public RecyclerLogSettings {
 public:
  std::uint8_t IMAGE_UPLOAD_MODE = 0, IMAGE_UPLOAD_FILE_TYPE = 0, NOTE_IMAGE_AND_LOG_UPLOAD = 0,
               NOTE_SN_IMAGE_UPLOAD = 0, NOTE_CHECK_IMAGE_UPLOAD = 0;
  std::uint16_t IMAGE_UPLOAD_DELAY_TIME = 0;
  std::string Jespar_LOG_LOG_PATH, Jespar_LOG_LOG_DAYS, Jespar_LOG_BACKUP_PATH, Jespar_LOG_BACKUP_DAYS;
  std::string Hestle_LOG_LOG_PATH, Hestle_LOG_LOG_DAYS, Hestle_LOG_BACKUP_PATH, Hestle_LOG_BACKUP_DAYS;

 protected:
  void keys(IniKeys& ini) override;
};
