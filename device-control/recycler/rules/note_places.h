// Where notes lie between the customer and the units. `CommandRunner` keeps the signs, and whoever needs to know asks
// it for the verdict.
//
// The sensors say it. Words of a reply may add to that, never deny it: one firmware names each place that holds notes,
// another one only those with a jam.
#pragma once

#include "device-control/recycler/data/device_facts.h"

enum class Notes {
  None,
  Some,
  Unknown,  // nothing shows any, but after what has happened that can't be believed
};
constexpr bool mayBeThere(Notes notes) { return notes != Notes::None; }

struct NotePlaces {
  Notes slot = Notes::None;    // a hand there looks the same
  Notes escrow = Notes::None;  // or rejected ones that wait
  Notes path = Notes::None;    // stopped on their way
  bool any() const { return slot == Notes::Some || escrow == Notes::Some || path == Notes::Some; }
  bool operator==(const NotePlaces&) const = default;
};

struct NoteSigns {
  ReplyWords words{};             // of the last operation reply
  SensorRecord sensors{};         // the newest: of that reply, or of a look since
  bool expectedInEscrow = false;  // a command has counted some there, or may have brought some: it hasn't answered
  std::uint8_t statusFlags = 0;
};

NotePlaces notePlacesOf(const NoteSigns& signs, const DeviceFacts::Facts& device);
