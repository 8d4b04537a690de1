// Takes notes out of the units of the cash-in service, bundle by bundle, for an operator who replenishes other
// terminals with them.
#pragma once

#include "device-control/recycler/commands/account_commands.h"
#include "device-control/recycler/movements/recovery.h"

class TakeUp {
 public:
  TakeUp(const Context& context, AccountCommands& commands, Recovery& recovery);

  // Counts are for each logical unit. A request is cut down to what the cassettes hold, and keeps the rest; `taken` and
  // `notes` add up.
  int Takeup(NoteCounts& requested, NoteCounts& taken, TakenNotes& notes, bool continuation);

 private:
  NoteCounts spread(NoteCounts& requested) const;
  void addTaken(const NoteCounts& fromCassettes, NoteCounts& taken) const;

  const CQelVornProperty& options_;
  CashUnits& units_;
  OperationState& state_;
  AccountCommands& commands_;
  Recovery& recovery_;
};
