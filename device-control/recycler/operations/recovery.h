// Clears notes out of the slot and the path into the reject unit.
#pragma once

#include "device-control/recycler/commands/dispense_commands.h"
#include "device-control/recycler/operations/operation_state.h"

class Recovery {
 public:
  Recovery(const Context& context, ControlCommands& control, DispenseCommands& dispense, OperationState& state);

  int Reject();

 private:
  int clearSlot(int attempts);
  int retractFromSlot();

  Host& host_;
  CommandRunner& runner_;
  ControlCommands& control_;
  DispenseCommands& dispense_;
  OperationState& state_;
};
