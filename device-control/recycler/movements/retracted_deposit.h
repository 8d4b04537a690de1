// What becomes of the cash-in status when notes are taken back. One of these lives as long as a retract: it is made
// before a note moves, and the status changes in one commit at the end. So a kill leaves the list of the last count.
#pragma once

#include <optional>

#include "device-control/recycler/link/context.h"
#include "device-control/recycler/rules/pay_in_state.h"

class RetractedDeposit {
 public:
  // `intoUnits`: else the notes end in the slot or in the escrow, and a new list is what the bill checker saw of them.
  // Without `ofPayIn` those in the slot are somebody else's.
  RetractedDeposit(const Context& context, bool intoUnits, bool ofPayIn);

  // `seen`: the escrow after the last retract from the slot, if there was one.
  void end(int result, const std::optional<NOTENUMBERLIST>& seen);

  // For whoever takes the escrow along with notes of its own. An active pay-in with notes can't go on then: its state
  // becomes unknown, and its list stays as the proof of what was given.
  static void abandon(const Context& context);

  static NoteOwner escrowOwner(const Context& context);

 private:
  const Context& context_;
  const bool intoUnits_, ofPayIn_;
  bool listsGain_ = false;
  PhysicalUnits before_;
  NOTENUMBERLIST doubtedInEscrow_;
};
