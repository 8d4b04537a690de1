#include "device-control/recycler/rules/note_places.h"

#include "device-control/recycler/data/bill_recycler.h"

namespace {

bool seesNotesOnPath(const SensorRecord& sensors, const DeviceFacts::Facts& device) {
  // Those of units that aren't fitted tell nothing.
  const int byCassettes = 0x0F >> (kCassettes - device.cassettes);
  const int byRejectUnit = device.lacksRejectUnit ? 0x01 : 0x03;
  return sensors.any(0, 0x0E) || sensors.any(1, 0x0C) || sensors.any(3, 0x1C) || sensors.any(8, byRejectUnit) ||
         sensors.any(21, byCassettes) || sensors.any(27, 0x6C);
}

}  // namespace

NotePlaces notePlacesOf(const NoteSigns& signs, const DeviceFacts::Facts& device) {
  const auto& [words, sensors, expectedInEscrow, flags] = signs;
  const auto verdict = [&](bool shown, int doubts) {
    return shown ? Notes::Some : flags & doubts ? Notes::Unknown : Notes::None;
  };
  return {.slot = verdict(sensors.notesInSlot() || words.notesInSlot(), kCommandFailed),
          // Nobody knows what was done to a device outside its housing.
          .escrow = verdict(sensors.notesInEscrow() || words.notesInEscrow() || expectedInEscrow, kOutOfPosition),
          .path = verdict(seesNotesOnPath(sensors, device) || words.notesOnPath(), 0)};
}
