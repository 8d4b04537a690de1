// The Marsk recycler's log, settings, file names, and the writer and reader of single records.
#pragma once

#include "QelTestModule/framework/base/protocol/device_log.h"
#include "QelTestModule/framework/base/protocol/file_names.h"
#include "QelTestModule/framework/base/protocol/wire.h"
#include "QelTestModule/framework/recycler-protocols/marsk/marsk_records.h"
#include "QelTestModule/framework/recycler-protocols/recycler_settings.h"

// Type 1 stands for devices with 40 denominations, any other for 128. Blocks that aren't whole records take it as a
// third argument, for that call only.
struct CQelMarsk_Serializer : RecordWriter {
  using RecordWriter::Serialize;
  int Serialize(ISerializer* to, Marsk_INIT_SET_INFO* block, int type) {
    return RecordWriter{type}.Serialize(to, block);
  }
  int Serialize(ISerializer* to, Marsk_DENOMS_INFO* block, int type) { return RecordWriter{type}.Serialize(to, block); }

  void SetDenomSupportType(Byte type) { layout = type; }
};
struct CQelMarsk_DeSerializer : RecordReader {
  using RecordReader::DeSerialize;
  int DeSerialize(IDeSerializer* from, Marsk_INIT_SET_INFO* block, int type) {
    return RecordReader{type}.DeSerialize(from, block);
  }
  int DeSerialize(IDeSerializer* from, Marsk_DENOMS_INFO* block, int type) {
    return RecordReader{type}.DeSerialize(from, block);
  }
  int DeSerialize(IDeSerializer* from, Marsk_RECV_SYSTEM_INQUIRE_CST* block, int type) {
    return RecordReader{type}.DeSerialize(from, block);
  }

  Byte GetDenomSupportType() const { return static_cast<Byte>(layout); }
};

class CQelMarsk_Log : public DeviceLog {
 public:
  CQelMarsk_Log();
};

struct CQelMarsk_Util : SensorResults {
  static std::string GetSensorCalibrationResultFile(std::time_t time, std::string_view name) {
    return sensorResultFile("Marsk", time, name);
  }
};

class CQelMarsk_Config : public RecyclerSealSettings {
 public:
  std::uint8_t TRACE_LOG = 0, SENSOR_LOG = 0, RBU_LOG = 0, TIBRANT_LOG = 0;
  std::uint8_t NOTE_IMAGE_AND_LOG_UPLOAD = 0, NOTE_SN_IMAGE_UPLOAD = 0, NOTE_IMAGE_QUALITY = 0, JIG_TEST = 0;
  std::string Marsk_LOG_LOG_PATH, Marsk_LOG_LOG_DAYS, Marsk_LOG_BACKUP_PATH, Marsk_LOG_BACKUP_DAYS;
  std::string Ferow_LOG_LOG_PATH, Ferow_LOG_LOG_DAYS, Ferow_LOG_BACKUP_PATH, Ferow_LOG_BACKUP_DAYS;

 protected:
  void keys(IniKeys& ini) override;
};
