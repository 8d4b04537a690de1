// Notes in the slot are given to whoever stands there: what must be on record before the shutter opens over them, and
// what is told once it has. All commands that open it go by this.
#pragma once

#include "device-control/front/commands/front_parts.h"

// Before the shutter opens over notes of this owner. Should the process end meanwhile, the record must neither deny him
// a payout, nor say that he has lost a pay-in that lies there (dwRetractToCSM). False: it can't be written, and the
// shutter must stay closed.
bool expectGiven(const FrontParts& parts, NoteOwner owner);
// What category 309 tells once the shutter has opened over notes that `mayBePayout`. `before`: its state until then.
void tellPresented(const FrontParts& parts, NoteOwner owner, PresentState before);
// The same when the shutter has failed and is shut over them.
void tellOutOfReach(const FrontParts& parts, NoteOwner owner, PresentState before);
// The notes that lie behind the shutter are given, and whatever came of it is on record. `isPayout`: those of a payout
// that has just worked.
int presentNotes(const FrontParts& parts, bool isPayout = false);
// With dwAutoRetract the recycler retracts what it couldn't present. Nothing is within the customer's reach then.
bool isTakenBack(const FrontParts& parts, int result);
