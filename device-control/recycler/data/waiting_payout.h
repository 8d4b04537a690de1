// A payout behind the shutter, from the command that brings it there until the customer has it or somebody takes it
// back. What an application is told of it is the present state of the record; both change together.
//
// Once a shutter stands open over the notes they are the customer's, and `notes` is empty. When one has failed over
// them and is shut again, he may have got hold of some. Only a count of what is taken back can tell: until then the
// present state is unclear if `isGiven`, and with all of them back it becomes `toldBefore` again. Of a split payout
// this is the last bundle, while the present state speaks of all.
//
// When category 309 says 3, and what brings it back to 2:
// - a shutter opens over them: it has failed, is shut again, and no sign tells that it has moved;
// - it has failed and moved, or they are taken back after any failure: all of them have come back;
// - some are missing, the answer that counts them was lost, no sensor shows the shutter, or the service was killed
//   meanwhile: nothing but the next payout.
// Of an untold payout no count can tell that all have come back. A failed open leaves it at 2 only when the device says
// that the shutter hasn't moved.
#pragma once

#include <numeric>
#include <optional>

#include "device-control/recycler/data/bill_recycler.h"

struct WaitingPayout {
  NoteCounts notes{};      // from each physical unit, and not within the customer's reach yet
  bool isUntold = false;   // an answer was lost: nobody knows how many there are, also when the customer has them
  bool isDoubted = false;  // a shutter has failed over them: he may have got hold of some
  bool isGiven = false;    // it has even moved, they are gone, or a count has begun: he may have some until that ends
  int toldBefore = kNotPresented;  // the present state as they came there
  // All tries to take them back count together, since a lost answer is booked with a later one.
  struct Tries {
    std::int64_t takenIn;                  // by the units, before the first of them
    std::optional<std::int64_t> inEscrow;  // then; nothing: nobody knows
    bool isEscrowMoved = false;            // what lies there later may be the payout's
  };
  std::optional<Tries> tries{};  // until one has worked
  bool isUnseen = false;  // on record since an earlier run: until the device tells its slot, or a command moves them

  bool hasNotes() const { return notes != NoteCounts(); }
  bool mayHaveNotes() const { return isUntold || hasNotes(); }
  std::int64_t total() const { return std::accumulate(notes.begin(), notes.end(), std::int64_t{0}); }
};
