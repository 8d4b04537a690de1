#include "device-control/recycler/rules/note_places.h"

#include <gtest/gtest.h>

#include "device-control/recycler/data/bill_recycler.h"

namespace {

TEST(NotePlaces, FollowFromSensorsWordsAndFlags) {
  using enum Notes;
  constexpr int kSlot = ReplyWords::kInSlot, kEscrow = ReplyWords::kInEscrow, kPath = ReplyWords::kOnPath;
  const struct {
    const char* sensors;  // their first bytes: [1] escrow, [2] [3] [5] [7] slot
    int jam, flags;
    NotePlaces places;
  } kCases[] = {
      {"00", 0, 0, {}},
      {"0013", 0, 0, {.escrow = Some}},
      {"0000000000010001", 0, 0, {.slot = Some}},
      {"000007", 0, 0, {.slot = Some}},  // a hand
      {"00", kEscrow, 0, {.escrow = Some}},
      {"00", kSlot | kPath, 0, {.slot = Some, .path = Some}},
      {"0013", kSlot, 0, {.slot = Some, .escrow = Some}},
      {"00", 0, kCommandFailed, {.slot = Unknown}},
      {"00", 0, kOutOfPosition, {.escrow = Unknown}},
      {"0013", kSlot, kCommandFailed | kOutOfPosition, {.slot = Some, .escrow = Some}},
      {"00", 0, kUtcError | kCassettesChanged, {}},
  };
  for (const auto& [hex, jam, flags, places] : kCases) {
    NoteSigns signs{.words = {.jam = jam}, .statusFlags = static_cast<std::uint8_t>(flags)};
    std::ranges::copy(bytesFromHex(hex).value(), signs.sensors.begin());
    EXPECT_EQ(notePlacesOf(signs), places) << hex << ' ' << jam << ' ' << flags;
  }
}

}  // namespace
