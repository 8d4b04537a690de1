// Pays out: notes to the stacker, the stacker to the customer.
#pragma once

#include "device-control/recycler/booking/dispense_plan.h"

#include "device-control/recycler/movements/recovery.h"
#include "device-control/recycler/operations/shutters.h"
#include "device-control/recycler/operations/unit_checks.h"

class Dispenser {
 public:
  Dispenser(const Context& context, CommandSet& commands, Recovery& recovery, Shutters& shutters, UnitChecks& checks);

  void recall();  // the payout that an earlier run has left behind the shutter, by the record as it was then
  int Dispense(const NoteCounts& requested, bool continuation, Delivered& delivered);
  int Present();
  // By way of another command than Present, for whatever lies there. A payout that waits is presented by it, too.
  int OpenShutter(std::uint16_t position, bool adjustError);
  int Calibrate(int step);
  int PrepareDispense();
  int Ready();  // ends a payout
  void BeginCommand(int command);

 private:
  std::optional<DispensePlan> plan(const NoteCounts& requested) const;
  int deliver(const DispenseOrder& order, Delivered& delivered);
  enum class Found { Nothing, Payout, Denied /* by the polls, but it lies there */ };
  Found lookForWaiting();
  bool stillWaits();
  void forgetPutAway();
  NoteCounts waitingOnRecord() const;
  void retractUnpresented();
  void bookOpening(ShutterState shutter, bool failed);
  bool tellUnclear();
  bool expectGiven();
  void bookLaterBundle(bool presented);

  const Context& context_;
  const CQelVornProperty& options_;
  CashUnits& units_;
  Rotation& rotation_;
  CommandRunner& runner_;
  ControlCommands& control_;
  SystemInfo& system_;
  DispenseCommands& commands_;
  Recovery& recovery_;
  Shutters& shutters_;
  UnitChecks& checks_;
  SerialNumbers& serials_;
  Signatures& signatures_;
  OperationState& state_;

  // Of a split payout, while it lies behind the shutter. The present state says "presented" since the first bundle, so
  // this one is part of the presented cash only as long as it is on its way to the customer.
  struct LaterBundle {
    Delivered notes;
    bool isBooked;
  };
  std::optional<LaterBundle> laterBundle_;
  bool hasRecalled_ = false;
};
