// Pays out: notes to the stacker, the stacker to the customer.
#pragma once

#include "device-control/recycler/operations/recovery.h"
#include "device-control/recycler/operations/shutters.h"
#include "device-control/recycler/operations/unit_checks.h"
#include "device-control/recycler/rules/dispense_plan.h"

class Dispenser {
 public:
  Dispenser(DispenseCommands& commands, Recovery& recovery, Shutters& shutters, UnitChecks& checks,
            OperationState& state);

  int Dispense(const NoteCounts& requested, bool continuation, Delivered& delivered);
  int Present();
  int Calibrate(int step);

 private:
  std::optional<DispensePlan> plan(const NoteCounts& requested) const;

  const CQelVornProperty& options_;
  CashUnits& units_;
  DispenseCommands& commands_;
  Recovery& recovery_;
  Shutters& shutters_;
  UnitChecks& checks_;
  OperationState& state_;
};
