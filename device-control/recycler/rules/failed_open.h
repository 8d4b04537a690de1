// What an open that has failed means for the notes behind the shutters: has the customer them, can he have reached
// them, or do they lie there untouched?
#pragma once

#include "device-control/recycler/data/bill_recycler.h"

struct FailedOpen {
  enum class Moved { Untold, No, Yes };
  struct Side {
    ShutterState state = kShutterUnknown;  // now
    Moved moved = Moved::Untold;           // in this attempt
  };

  bool outerFailed = false;  // else the inner one, and the outer one wasn't asked
  Side inner{}, outer{};     // an outer shutter that isn't fitted stands open
  SlotState slot = kSlotUnknown;

  // The inner shutter has the last word only when it is the one that failed, and nothing is shut in front of it.
  bool isInnerDecisive() const { return !outerFailed && outer.state == kShutterOpen; }
  const Side& decisive() const { return isInnerDecisive() ? inner : outer; }
};

enum class OpenOutcome {
  IsOpen,
  NotesTaken,
  NotesUntouched,
  NotesWithinReach,  // if only for a moment
  NotesLeft,         // and no answer tells whether a shutter has moved over them
  Unclear
};

OpenOutcome outcomeOf(const FailedOpen& open);

// Nobody has counted the notes yet, and category 309 must not say that the customer has none of them.
constexpr bool mayBeGiven(OpenOutcome outcome) {
  return outcome == OpenOutcome::IsOpen || outcome == OpenOutcome::NotesTaken ||
         outcome == OpenOutcome::NotesWithinReach;
}
