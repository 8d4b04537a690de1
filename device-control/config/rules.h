// What the process makes of a number in its settings. Each rule is a function of that number alone, and gives a value
// that it has made itself back unchanged.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

#include "device-control/config/unit_mapping.h"

namespace rules {

using Number = std::uint32_t;

constexpr Number asStored(Number value) { return value; }
constexpr Number onlyOne(Number value) { return value == 1; }
constexpr Number nonZero(Number value) { return value != 0; }
constexpr Number lowByte(Number value) { return value & 0xFF; }

template <Number most>
constexpr Number atMost(Number value) {
  return std::min(value, most);
}
template <Number least>
constexpr Number atLeast(Number value) {
  return std::max(value, least);
}
template <Number most, Number otherwise>
constexpr Number upTo(Number value) {
  return value <= most ? value : otherwise;
}
template <Number most, Number otherwise>
constexpr Number oneTo(Number value) {
  return value == 0 ? otherwise : upTo<most, otherwise>(value);
}
template <Number otherwise>
constexpr Number notZero(Number value) {
  return value == 0 ? otherwise : value;
}

constexpr Number p6Control(Number value) { return value == 1 || value == 3 ? value : 0; }
constexpr Number fsnBankCodeLength(Number value) { return value == 4 || value == 5 ? value : 3; }
constexpr Number shutterOpenCheck(Number value) { return value == 0 || (value >= 8 && value <= 80) ? value : 15; }
constexpr Number rejectFullCount(Number value) { return value == 0 ? 0 : std::clamp<Number>(value, 450, 800); }

// The device takes one byte of 10 ms each. The only rule that changes the unit, so it must not run twice.
constexpr Number tensOfMilliseconds(Number value) { return std::min<Number>(value, 2550) / 10; }

// Bits of the unit mapping exclude each other: in this order the first that is set clears those behind it.
constexpr Number unitMapping(Number bits) {
  using namespace unit_mapping;
  if (bits & kRejectMirrorsCashIn) bits &= ~kAnyStandIn;
  constexpr std::array kByRank{kCassetteEForRejects, kRejectAsRetract, kSharedRetract,     kStandInBoth,
                               kStandInRetract,      kStandInReject,   kRejectOnCashInUnit};
  const auto first = std::ranges::find_if(kByRank, [=](Number bit) { return (bits & bit) != 0; });
  for (auto bit = first; bit != kByRank.end(); ++bit)
    if (bit != first) bits &= ~*bit;
  return bits;
}

// When the program itself sets the mapping, the stand-ins for the retract and for the reject unit together mean the one
// for both.
constexpr Number mergedMapping(Number bits) {
  using namespace unit_mapping;
  constexpr Number kEach = kStandInRetract | kStandInReject;
  const bool both = (bits & kEach) == kEach || (bits & kStandInBoth);
  return both ? (bits & ~kEach) | kStandInBoth : bits;
}

// Six groups of four bits. In the first five, 1 excludes 2 and 4, and 2 with 4 means 1. In the sixth 1 excludes 2.
constexpr Number overlapControl(Number value) {
  if (value == 0) return 0x111111;
  for (int shift = 0; shift < 20; shift += 4) {
    const Number group = value >> shift;
    if ((group & 1) || (group & 6) == 6) value = (value & ~(Number{7} << shift)) | Number{1} << shift;
  }
  return value & 0x100000 ? value & ~Number{0x200000} : value;
}

// Exactly one of the stacking positions, else 0x800.
constexpr Number oneStackPosition(Number value) {
  const Number positions = value & 0xE3E;
  return positions != 0 && (positions & (positions - 1)) == 0 ? value : 0x800;
}

static_assert(unitMapping(0x12E00) == 0x12000);
static_assert(unitMapping(0x0A00) == 0x0200 && unitMapping(mergedMapping(0x0A00)) == 0x0400);
static_assert(overlapControl(0x6) == 1 && overlapControl(0x3) == 1 && overlapControl(0x2) == 2);
static_assert(oneStackPosition(0x10) == 0x10 && oneStackPosition(0x30) == 0x800 && oneStackPosition(1) == 0x800);

}  // namespace rules
