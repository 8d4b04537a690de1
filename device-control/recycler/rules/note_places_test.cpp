#include "device-control/recycler/rules/note_places.h"

#include <gtest/gtest.h>

#include "device-control/recycler/data/bill_recycler.h"

namespace {

TEST(NotePlaces, FollowFromSensorsWordsAndFlags) {
  using enum Notes;
  constexpr int kSlot = ReplyWords::kInSlot, kEscrow = ReplyWords::kInEscrow, kPath = ReplyWords::kOnPath;
  const struct {
    const char* sensors;  // their first bytes
    int jam, flags;
    NotePlaces places;
    bool expectedInEscrow = false;
  } kCases[] = {
      {"00", 0, 0, {}},
      {"0013", 0, 0, {.escrow = Some}},
      {"0000000000010001", 0, 0, {.slot = Some}},
      {"000007", 0, 0, {.slot = Some}},  // a hand
      {"02", 0, 0, {.path = Some}},
      {"00", kEscrow, 0, {.escrow = Some}},
      {"00", kSlot | kPath, 0, {.slot = Some, .path = Some}},
      {"0013", kSlot, 0, {.slot = Some, .escrow = Some}},
      {"00", 0, 0, {.escrow = Some}, true},
      {"00", 0, kCommandFailed, {.slot = Unknown}},
      {"00", 0, kOutOfPosition, {.escrow = Unknown}},
      {"0013", kSlot, kCommandFailed | kOutOfPosition, {.slot = Some, .escrow = Some}},
      {"00", 0, kUtcError | kCassettesChanged, {}},
  };
  for (const auto& [hex, jam, flags, places, expected] : kCases) {
    NoteSigns signs{
        .words = {.jam = jam}, .expectedInEscrow = expected, .statusFlags = static_cast<std::uint8_t>(flags)};
    std::ranges::copy(bytesFromHex(hex).value(), signs.sensors.begin());
    EXPECT_EQ(notePlacesOf(signs, {}), places) << hex << ' ' << jam << ' ' << flags;
  }
}

TEST(NotePlaces, SensorsOfUnitsThatAreNotFittedTellNothing) {
  const struct {
    std::size_t sensor;
    Byte bits;
    std::size_t cassettes;
    bool lacksRejectUnit;
  } kCases[] = {{21, 0x08, 4, false}, {21, 0x04, 3, false}, {8, 0x02, 5, true}};
  for (const auto& [sensor, bits, cassettes, lacksRejectUnit] : kCases) {
    DeviceFacts::Facts device;
    device.cassettes = cassettes;
    device.lacksRejectUnit = lacksRejectUnit;
    NoteSigns signs;
    signs.sensors[sensor] = bits;
    EXPECT_EQ(notePlacesOf(signs, {}).path, Notes::Some) << sensor;
    EXPECT_EQ(notePlacesOf(signs, device).path, Notes::None) << sensor;
  }
}

}  // namespace
