// The Zendar dispenser's log, file names and settings.
#pragma once

#include <string>
#include <vector>

#include "QelTestModule/framework/base/protocol/file_names.h"
#include "QelTestModule/framework/base/protocol/model_settings.h"
#include "QelTestModule/framework/dispenser-protocols/dispenser_logs.h"
#include "QelTestModule/framework/dispenser-protocols/zendar/hall_viewer.h"

// Besides the frames it writes the raw data of each payout to a table, unless all goes to a single file.
class CQelZendar_Log : public SingleFileLog<> {
 public:
  CQelZendar_Log();

  int SetType(std::string_view unit) { return declareKinds(unit, 0); }  // from now on the files bear this name
  std::string GetSerialNumber() const { return unit(); }
  // On: the files take the name that the unit tells in its version answer, and begin with that exchange.
  void SetUseSerialNumberChanged(int on) { followsSerial_ = on != 0; }

  int LogSendCtrl(Byte controlId, Byte bulkId, const Byte* subCodes, const Byte* frame, int count) override;
  int LogRecvCtrl(Byte controlId, Byte bulkId, const Byte* subCodes, const Byte* frame, int count) override;
  int LogSendBulk(Byte controlId, Byte bulkId, const Byte* subCodes, const Byte* frame, int count) override;

 protected:
  int received(const AnswerFrame& answer) override;
  std::string nameOf(const UnitLogAnswer& log) const override;

  // Both take a whole answer to 'M', of type 0x10 and 0x30, and give 1 when it has arrived where it should.
  int MakeDispenseLogToCSV(const Byte* frame, int count);
  int SendDataToHallSensorViewer(const Byte* frame, int count);

  HallViewer viewer_;

 private:
  // What went before the answer to a version read.
  struct Held {
    std::vector<Byte> request, controlAnswer, command;
  };

  void hold(std::vector<Byte>& held, const Byte* frame, int count) const;
  void followSerialNumber(const AnswerFrame& answer);

  bool followsSerial_ = false;
  Held held_;
};

struct CQelZendar_Util : SensorResults {
  static std::string GetSensorCalibrationResultFile(std::time_t time, std::string_view name) {
    return sensorResultFile("Zendar", time, name);
  }
};

class CQelZendar_Config : public ModelSettings {
 public:
  std::uint8_t TRACE_LOG = 0, SENSOR_LOG = 0, DOUBLE_SENSOR_LOG = 0, NOTEINFO_LOG = 0;
  std::uint8_t DISPENSE_AUTO_RUN = 0;
  std::string ZENDAR_LOG_LOG_PATH, ZENDAR_LOG_LOG_DAYS, ZENDAR_LOG_BACKUP_PATH, ZENDAR_LOG_BACKUP_DAYS;
  std::string CST_TYPE;  // loaded, never saved

 protected:
  void keys(IniKeys& ini) override;
};
