// Fetches the logs that main unit and bill checker keep of themselves, into dated files. A log that can't be read or
// written leaves an error line, and the next one is tried.
#pragma once

#include <stop_token>
#include <string>

#include "device-control/recycler/checker/bill_checker.h"
#include "device-control/recycler/checker/retention.h"
#include "device-control/recycler/link/command_runner.h"

// Bits of dwEPLog that all commands share. Each has two of its own besides, in the collector's table.
enum EpLog : std::uint32_t {
  kLogAfterError = 0x1,
  kRecyclingLogAfterItsError = 0x1000,
  kCheckerSensorLog = 0x10000,
  kCheckerErrorLog = 0x20000,
  kSavesUnitLogs = 0x40000,  // without it they are read and dropped
  kNotePicturesAfterError = 0x100000,
  kRejectPictures = 0x200000,
  kTraceLogAlways = 0x10000000,
  kSensorLog = 0x20000000,
  kFullLogs = 0x40000000,
  kUsesChecker = 0x80000000,  // for its logs and all its pictures
};

// Whether one of the terminal's seven-character error codes belongs to the recycling unit.
bool IsListedDeviceErrorCode(std::string_view code);

// The command behind which logs are read, as it ended.
struct LogCause {
  char command;
  std::string errorCode;  // the device's six characters
  bool deviceError = false;
  bool wantsTraceLog = true;      // false: only after an error or an odd movement
  std::uint32_t action = 0;       // word of the last operation reply
  std::string terminalCode = "";  // the last error that the terminal was shown
};

class DeviceLogs {
 public:
  DeviceLogs(const CQelVornProperty& options, CommandRunner& runner, BillChecker& checker, Retention& files);

  bool isSet(std::uint32_t bits) const { return bits_ & bits; }  // any of them
  bool usesChecker() const { return checker_.isFitted() && isSet(kUsesChecker); }

  void CollectVornLogs(const LogCause& cause, const std::stop_token& stop);
  void CollectBcLog(const std::stop_token& stop);
  void afterFailedDownload(std::string_view device, const LogCause& cause);  // that device's trace log

 private:
  enum Kind : Byte { kTrace = 0, kSensors = 1, kThird = 2 };  // the third: recycling unit, or the checker's errors
  void readUnitLog(Kind kind, bool full, const LogCause& cause);
  void readCheckerLog(Kind kind);

  const CQelVornProperty& options_;
  CommandRunner& runner_;
  BillChecker& checker_;
  Retention& files_;
  const std::uint32_t bits_;
};
