// Commands that take notes out of the cassettes for another reason than a payout: the take-up for a replenishment, and
// the account, which moves them into the escrow and back.
#pragma once

#include "device-control/recycler/commands/dispense_commands.h"
#include "device-control/recycler/commands/retract_commands.h"

struct AccountOrder {
  bool stores = false;  // back into the cassettes
  NoteCounts notes{};   // for each cassette
  std::uint32_t amount = 0;
  Byte option = 0;
};
struct AccountOutcome {
  int code = 0;
  int arrived = 0, rejected = 0, inSlot = 0;
};

class AccountCommands {
 public:
  AccountCommands(const Context& context, DispenseCommands& dispense, RetractCommands& retract, Collector& collector);

  // To the stacker, from any cassette. `notes` adds up.
  DispenseOutcome takeUp(const DispenseOrder& order, TakenNotes& notes);
  AccountOutcome account(const AccountOrder& order);

 private:
  bool hasLongLists() const { return device_.form().codes == 128; }  // its trace lines have names of their own

  const DeviceFacts& device_;
  CommandRunner& runner_;
  DispenseCommands& dispense_;
  RetractCommands& retract_;
  Collector& collector_;
};
