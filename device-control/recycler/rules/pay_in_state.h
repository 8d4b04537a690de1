// When does category 1307 say 3? What it tells of a pay-in once notes are put away that may be its own. Banks credit by
// it: at 3 the units have gained what the list names, and at 4 somebody must look. Its test is the rule as a table.
#pragma once

#include <optional>

#include "device-control/recycler/rules/note_owner.h"

struct PutAway {
  enum class Event {
    Due,                   // the notes in the slot are next: it is told before they move, so that a kill denies nothing
    GivenOut,              // the shutter opens over them: it is told before, too
    TakenAlong,            // those in the escrow went with others, and no list says what was whose
    Listed,                // a retract has worked, and the list was made of what it has brought back
    RetractedByDispenser,  // 305 has ended
    Retracted,             // 1305 has ended
    FoundNothing,          // it has answered that there are no notes
  } event = Event::Due;

  // Before that: where notes lay, and whose those in the slot were.
  bool inSlot = false, inEscrow = false;
  NoteOwner owner = NoteOwner::Nobody;
  bool isPayInGone = false;  // see `SlotNotes`

  // Of a retract.
  bool intoUnits = true;  // else they were to stay in the slot or in the escrow
  bool worked = false;
  bool isListed = false;    // anew, from what it has brought back
  NOTENUMBERLIST gained{};  // by the units
};

// What a retract will find may be the pay-in's, so the list may be made of it.
bool mayFindPayIn(const CashInStatus& payIn, const PutAway& notes);

// Nothing: it is told as before.
std::optional<CashInState> payInStateAfter(const CashInStatus& payIn, const PutAway& notes);
