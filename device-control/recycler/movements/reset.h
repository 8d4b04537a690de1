// Brings the recycler into service again after an error: clears the path, puts the notes that it finds away or into
// the slot, and only then forgets the error.
#pragma once

#include "device-control/recycler/movements/recovery.h"
#include "device-control/recycler/operations/initialise.h"
#include "device-control/recycler/operations/shutters.h"

class Resetter {
 public:
  Resetter(const Context& context, CommandSet& commands, Initialiser& initialiser, Recovery& recovery,
           Shutters& shutters, UnitChecks& checks);

  // `retracts`: the notes go where the request says, else into the slot.
  int Reset(std::uint8_t mode, bool retracts, const RetractRequest& request);

 private:
  RecoveryOptions recoveryOptions(std::uint8_t mode, std::uint16_t code) const;
  int initialise(bool retracts, std::uint16_t code, const RecoveryOptions& options);
  int retract(std::uint8_t mode, RetractRequest request, const RecoveryOptions& options, bool wasCleared);
  int leaveInSlot(std::uint8_t mode) const;
  int makeReady(bool sendsReady);
  void releaseBins(std::uint8_t mode);
  int releaseOverflow();
  int forgetErrors();

  Host& host_;
  CommandRunner& runner_;
  CashUnits& units_;
  OperationState& state_;
  CQelDevCommWrapper& link_;
  ControlCommands& control_;
  Initialiser& initialiser_;
  Recovery& recovery_;
  Shutters& shutters_;
  UnitChecks& checks_;
  SerialNumbers& serials_;
};
