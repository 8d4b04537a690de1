// The communication log and the settings of Fandor and Ruskel dispensers.
#pragma once

#include <string>

#include "QelTestModule/framework/base/protocol/device_log.h"
#include "QelTestModule/framework/base/protocol/model_settings.h"

class CQelFandor_Log : public IQelSerialLog, public ModelLog {
 public:
  CQelFandor_Log();

  // With `on` all kinds share one file, and that is sealed.
  int Initialize(std::string_view unit, std::string_view folder, std::uint32_t days, std::string_view backupFolder,
                 std::uint32_t backupDays, int on = 0) {
    return ModelLog::Initialize(unit, folder, days, backupFolder, backupDays, on, on);
  }

  int LogSend(Byte command, const Byte* head, const Byte* frame, int count) override;
  // Converts the value at byte 16 of a sensor log, in the frame itself: the client gets it so, too.
  int LogRecv(Byte command, const Byte* head, Byte* frame, int count) override;

 private:
  int logSensors(std::span<Byte> frame);

  std::string lastAnswer_;  // names a sensor log: "I", or "I_12345" after a refusal
};

class CQelFandor_Config : public ModelSettings {
 public:
  static constexpr std::uint8_t kPort = 1, kDelay = 5, kClosesDialog = 1;  // without their keys

  std::uint8_t PORT_NUMBER = kPort;
  std::uint8_t TRACE_LOG = 0, SENSOR_LOG = 0, DOUBLE_SENSOR_LOG = 0, NOTEINFO_LOG = 0, LOG_ENCRYPT = 0;
  std::uint8_t DOWNLOAD_DELAY_TIME = kDelay, DOWNLOAD_DIALOG_CLOSE = kClosesDialog;
  std::uint8_t GET_DATA_AUTO_RUN = 0, GET_DATA_AUTO_RUN_TEST_DISPENSE = 0;
  std::string FANDOR_LOG_LOG_PATH, FANDOR_LOG_LOG_DAYS, FANDOR_LOG_BACKUP_PATH, FANDOR_LOG_BACKUP_DAYS;

 protected:
  void keys(IniKeys& ini) override;
};
