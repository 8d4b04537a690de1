// Where notes lie between the customer and the units. `CommandRunner` keeps the last verdict, and whoever needs to know
// asks for that.
//
// The sensors say it. Words of a reply may add to that, never deny it: one firmware names each place that holds notes,
// another one only those with a jam.
#pragma once

#include "device-control/recycler/data/reply_view.h"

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
  bool operator==(const NotePlaces&) const = default;
};

struct NoteSigns {
  ReplyWords words{};
  SensorRecord sensors{};  // in the same answer
  std::uint8_t statusFlags = 0;
};

NotePlaces notePlacesOf(const NoteSigns& signs);
