// What a pay-in remembers between its steps. Only operations behind the gate touch it, but for the one atomic flag.
#pragma once

#include <atomic>
#include <optional>

#include "device-control/recycler/data/reply_view.h"

// The mode of a ready for cash-in, and of the count that follows it.
constexpr Byte kFirstCount = 0, kFurtherCount = 129;

struct CashInLimit {
  static constexpr Byte kNone = 0, kOneNote = 1;  // the meaning of modes 2 and 3 is the device's

  bool isOneNote() const { return mode == kOneNote; }

  Byte mode = kNone;
  NoteCode code;  // of that one note, else zeros
};

struct CashInProgress {
  NOTENUMBERLIST accepted;   // the whole escrow as the last count told it, counterfeit and suspect notes among it
  bool hasUntold = false;    // the escrow may hold notes beside them: since then a count has failed to tell it
  bool toldByError = false;  // that count ended with a device error
  bool counted = false;      // a count of this pay-in has worked
  // How many a retract has left in the escrow since, whosever they are.
  std::optional<std::int64_t> retracted;
  Byte readyMode = kFirstCount;
  CashInLimit limit;
  ShortBlock escrowCopy;  // a device with short lists wants it back with the store
  // The last count has failed in a way that an initialise mends: none of its notes counts, all are to go back.
  std::atomic<bool> awaitsRecovery = false;
};
