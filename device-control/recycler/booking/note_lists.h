// Two units of the table may share the reject unit of the device. Their counts follow from the cassettes' reject
// counters; which notes are whose, the device doesn't know. These rules divide the note list so that each part adds up
// to its count.
//
// Each is called with the list of the reject unit naming all notes that lie in there.
#pragma once

#include "device-control/recycler/data/records.h"

// The lists as they were before the booking.
struct SharedLists {
  NOTENUMBERLIST reject, other;
  std::int64_t total() const { return reject.total() + other.total(); }
};

// The last resort, an estimate: rejects are taken to be of the kinds that their cassettes hold, and `notes` of the
// rest go to the list of unit `other`.
void AdjustNoteNumberListCount(PhysicalUnits& units, std::size_t other, std::int64_t notes);

// With the retract unit: both keep what they had, and what has come goes to one of them. False, and nothing has
// changed: that doesn't agree with the counts.
bool AdjustNoteNumberListCountEx(PhysicalUnits& units, const SharedLists& before, bool cameByRetract,
                                 bool countsOperations);

// With cassette E: it keeps what it had, and gets what a deposit has brought. False: that doesn't agree with the
// counts.
bool AdjustDPCNoteNumberListCount(PhysicalUnits& units, const SharedLists& before, bool cameByDeposit);
