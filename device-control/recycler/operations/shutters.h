// The inner shutter as the customer's side of the slot: opened to present notes, closed behind them. A failed open is
// judged by where shutter and notes are afterwards.
#pragma once

#include "device-control/recycler/operations/device_status.h"

class Shutters {
 public:
  Shutters(const Context& context, ControlCommands& control, DeviceStatus& status, OperationState& state);

  int open(std::uint16_t position, bool adjustError);
  bool isOpen();
  int close(std::uint16_t position, bool byMode);
  int checkBeforeDispense();
  bool isCloseRequired() const;
  bool hasSkewedNote(int type);

 private:
  int judgeOpen(int result);

  Host& host_;
  const DeviceFacts& device_;
  CommandRunner& runner_;
  ControlCommands& control_;
  DeviceStatus& status_;
  OperationState& state_;
  std::mutex mutex_;
  SensorRecord lastSkew_;  // the picture that was traced last
};
