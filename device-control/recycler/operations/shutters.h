// The customer's side of the slot: the recycler's own shutter, and the outer one in front of it. They are opened from
// the inside out, and as a rule closed from the outside in. A failed open is judged by where shutters and notes are
// afterwards.
#pragma once

#include "device-control/recycler/operations/device_status.h"
#include "device-control/recycler/rules/failed_open.h"

class Shutters {
 public:
  Shutters(const Context& context, CommandSet& commands, DeviceStatus& status);

  int open(std::uint16_t position, bool adjustError);
  OpenOutcome judgeFailure();  // of the last open: what has become of the notes behind it
  ShutterState shown();        // by the status: one for both
  ShutterState state(Shutter which);
  // `checkOuter`: over a skewed note the inner shutter closes first.
  int close(std::uint16_t position, bool byMode, bool checkOuter);
  int closeOuter() { return outer_->close(); }

  int checkBeforeDispense();
  int checkOuter() { return outer_->check(); }
  int closeForReset();
  int closeIfResetSet();  // with the outer shutter's dwShutterEPReset

  bool isCloseRequired() const;
  bool hasSkewedNote(int type);

 private:
  int judgeInnerOpen(int result, bool presents);
  bool isCashInActive() const;
  bool awaitsMoreNotes();
  int readyForNotes(std::uint16_t position);
  int AdjustShutterError(int result);
  FailedOpen look();
  bool closesInnerFirst(bool checkOuter);
  int closeInner(std::uint16_t position);

  Host& host_;
  const DeviceFacts& device_;
  CommandRunner& runner_;
  OperationState& state_;
  OperationRecord& record_;
  ControlCommands& control_;
  CashCommands& cash_;
  SystemInfo& system_;
  FittedShutter& outer_;
  DeviceStatus& status_;
  // Of the last open, behind the gate.
  bool outerFailed_ = false;
  std::optional<SensorRecord> sealed_;  // after a failure of the inner one, if the secure channel has told them

  std::mutex mutex_;
  SensorRecord lastSkew_;  // the picture that was traced last
};
