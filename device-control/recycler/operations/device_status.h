// The device as the services see it, from its sensors. Asked several times a second, beside everything else.
#pragma once

#include <chrono>
#include <mutex>

#include "device-control/recycler/commands/command_set.h"
#include "device-control/recycler/data/bill_recycler.h"

class DeviceStatus {
 public:
  DeviceStatus(const Context& context, CommandSet& commands);

  enum Result { kWorks = 0, kBlocked = 1, kOffline = 2 };
  Result read(DEVICESTATUS& status);
  ShutterState innerShutter();
  std::string errorCode() const;  // seven characters; it doesn't ask the device

 private:
  struct Polls {  // what one poll leaves for the next
    DEVICESTATUS status;
    int forcedOpen = 0;
    bool wasOpen = false;
    std::chrono::steady_clock::time_point jamSince{};
  };

  bool isUnitMissing() const;
  void judgeNotes(const SensorRecord& sensors, DEVICESTATUS& status) const;
  void judgeShutters(const SensorRecord& sensors, const OuterSensors& outerSensors, DEVICESTATUS& status);
  void watchForcedOpen(bool open);
  void judgePosition(const SensorRecord& sensors, DEVICESTATUS& status);
  std::uint32_t abnormalMode(const SensorRecord& sensors);
  Result offline(DEVICESTATUS& status);

  Host& host_;
  CommandRunner& runner_;
  const DeviceFacts& device_;
  CQelDevCommWrapper& link_;
  ControlCommands& control_;
  FittedShutter& outer_;
  CashUnits& units_;
  OperationState& state_;

  std::mutex mutex_;
  Polls polls_;
};
