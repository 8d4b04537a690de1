// Where notes go and whom a report concerns: the device's bits for its units.
#pragma once

#include "device-control/recycler/data/records.h"

// The bit of a physical unit in a retract area or a stack position.
constexpr std::uint32_t areaOf(std::size_t unit) { return unit < kCassettes ? 0x2u << unit : 0x10u << unit; }
constexpr std::uint32_t kAreaReject = areaOf(kRejectUnit), kAreaRetract = areaOf(kRetractUnit),
                        kAreaForgery = areaOf(kForgeryUnit);
constexpr std::uint32_t kAreaCassettes = 0x10000;  // each note into a cassette that takes it
static_assert(kAreaReject == 0x200 && kAreaRetract == 0x400 && kAreaForgery == 0x800);

// Where a command puts notes, and why: its reply is booked by that.
struct Movement {
  enum class Purpose {
    None,
    Unknown,  // notes that a process before this one had on their way: they count, but for nobody
    Reject,
    Retract,
    Deposit
  };

  Purpose purpose = Purpose::None;
  std::uint32_t area = 0;        // as the device is told
  std::uint32_t stoodInFor = 0;  // the area that was meant, when a cassette stands in for it
};

// Which units a report of being inoperative counts for, by the command that brought it.
enum class CountKind {
  None,
  Dispense,  // units that dispense
  Store,     // units that hold a note type of the deposit, once for each
  Ready,     // all
  Retract,   // the unit that the notes went to
};
