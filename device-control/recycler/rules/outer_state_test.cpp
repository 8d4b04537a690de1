#include "device-control/recycler/rules/outer_state.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

TEST(OuterState, FollowsFromKindAndSensors) {
  using enum OuterKind;
  const struct {
    OuterKind kind;
    const char* sensors;
    OuterState state;
  } kCases[] = {{Usb, "fcf8", {}},
                {Usb, "0100", {.open = true}},
                {Usb, "0204", {.open = true, .hand = true}},
                {Serial, "0007", {}},
                {Serial, "41", {}},
                {Serial, "01", {.open = true}},
                {Serial, "40", {.open = true}},
                {Tessly, "02000000", {}},
                {Tessly, "00004300", {.open = true}},
                {Tessly, "10000000", {.open = true, .hand = true}},
                {Tessly, "00004301", {}},
                {Tessly, "02004f01", {.open = true}},
                {None, "ffffffff", {}}};
  for (const auto& [kind, hex, state] : kCases) {
    OuterSensors sensors{};
    std::ranges::copy(bytesFromHex(hex).value(), sensors.begin());
    EXPECT_EQ(outerStateOf(kind, sensors), state) << static_cast<int>(kind) << ": " << hex;
  }
}

}  // namespace
