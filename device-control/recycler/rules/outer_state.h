// What the sensor bytes of an outer shutter say. Each kind has its own way to say it.
#pragma once

#include "device-control/recycler/data/outer_kind.h"
#include "platform/bytes.h"

using OuterSensors = Bytes<4>;  // what a kind doesn't send is zero

struct OuterState {
  bool open = false;
  bool hand = false;  // something reaches through it
  bool operator==(const OuterState&) const = default;
};

OuterState outerStateOf(OuterKind kind, const OuterSensors& sensors);
