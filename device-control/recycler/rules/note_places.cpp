#include "device-control/recycler/rules/note_places.h"

#include "device-control/recycler/data/bill_recycler.h"

NotePlaces notePlacesOf(const NoteSigns& signs) {
  const auto& [words, sensors, flags] = signs;
  const auto verdict = [&](bool seen, int distrusted) {
    return seen ? Notes::Some : flags & distrusted ? Notes::Unknown : Notes::None;
  };
  return {.slot = verdict(sensors.notesInSlot() || words.notesInSlot(), kCommandFailed),
          // Nobody knows what was done to a device outside its housing.
          .escrow = verdict(sensors.notesInEscrow() || words.notesInEscrow(), kOutOfPosition),
          .path = verdict(words.notesOnPath(), 0)};
}
