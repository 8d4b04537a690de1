// Commands that bring the main unit into a state: configuration, initialise, ready, shutter, sensors. Each gives 0 or
// an XFS code.
#pragma once

#include "device-control/recycler/commands/sensor_log.h"
#include "device-control/recycler/data/initial_info.h"
#include "device-control/recycler/link/context.h"

class ControlCommands {
 public:
  ControlCommands(const Context& context, const CQelDevCommWrapper& link);

  int readSensors(SensorRecord& sensors);

  // The configuration that the device has or gets next. Its bill-checker settings come from the options.
  const InitialInfo& initialInfo() const { return info_; }
  int getInitialInfo();                         // kInvalidData: the device holds another one
  int setInitialInfo(const InitialInfo& info);  // fails, with nothing sent, for one that names no units
  // Reads the configuration and sets it again: ours, or the device's own as long as ours names no units. Only a
  // failure of the read is told.
  int renewInitialInfo();
  bool hasTakenInitialInfo() const { return infoTaken_; }  // false after a failed set

  enum class InitialiseKind : Byte { Full = 2, Normal = 3 };
  // A full one brings all notes on their way into the slot. A normal one clears the path: with `toStacker` into the
  // reject unit, else into the escrow.
  int initialise(InitialiseKind kind, bool toStacker);
  int ready(Byte mode);
  int stopReady();

  int openShutter(bool cashInSide, bool outer, Byte readyByte, bool failureIsError);
  // `position`: with a high byte the device also looks for folded notes.
  int closeShutter(std::uint16_t position, Byte openCheck, bool failureIsError);
  bool shutterFailed() const { return shutterFailed_; }  // the last move of the inner shutter ended with an error
  bool mayHaveOpened() const { return mayHaveOpened_; }  // the last open has moved it, or nobody knows
  bool isOpenAnswered() const { return isOpenAnswered_; }

  int adjustSensors(Byte mode);
  int readOperationLog(Byte kind);  // 2: life cycle, published; 1: operations
  int unitTest(std::span<const Byte, 4> parameters);

 private:
  int readHeldInfo(InitialInfo& held);
  Answer sendInfo(const InitialInfo& info);
  Answer noteShutter(Answer answer);

  Host& host_;
  CommandRunner& runner_;
  const DeviceFacts& device_;
  CashUnits& units_;
  OperationState& state_;
  const CQelDevCommWrapper& link_;
  SensorLog sensorLog_;
  InitialInfo info_;
  bool infoTaken_ = true;
  std::atomic<bool> shutterFailed_ = false;
  bool mayHaveOpened_ = false, isOpenAnswered_ = false;
  bool initialised_ = false;  // since the start of the process
};
