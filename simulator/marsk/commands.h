// What the commands of the simulated recycler share, whichever file they stand in.
#pragma once

#include <algorithm>
#include <optional>
#include <utility>

#include "simulator/marsk/marsk.h"

namespace marsk {

constexpr std::size_t kAnswerHead = 12;
constexpr const char* kShutterBlocked = "5F0101";
constexpr std::uint16_t kJamInSlot = 0x01, kJamInEscrow = 0x04, kJamOnPath = 0x80;
constexpr std::uint32_t kFoldedNote = 1u << 8, kMoreRemain = 1u << 9, kAbnormalSerial = 1u << 10,
                        kShutterOpened = 1u << 22, kNotesRejected = 1u << 25;

// Units as the host names them: 0x02 to 0x20 for A to E, 0x200, 0x400, 0x800.
inline std::optional<int> unitOfArea(std::uint32_t area) {
  constexpr std::uint32_t kAreas[] = {0x02, 0x04, 0x08, 0x10, 0x20, 0x200, 0x400, 0x800};
  const auto found = std::ranges::find(kAreas, area);
  return found == std::end(kAreas) ? std::nullopt : std::optional<int>(found - std::begin(kAreas));
}
inline std::uint32_t areaOfUnit(int unit) { return unit < kCassettes ? 2u << unit : 0x200u << (unit - kRejectUnit); }

inline void moveNotes(std::vector<MovingNote>& from, std::vector<MovingNote>& to) {
  for (const auto& note : std::exchange(from, {})) to.push_back(note);
}

}  // namespace marsk

// [0] 1, [1] mi, [2] bytes that follow, then the fields. What didn't come reads as 0.
struct SimulatedMarsk::Body {
  Byte mi;
  std::span<const Byte> bytes;
  std::uint32_t at(std::size_t place, std::size_t size = 1) const { return numberAt(bytes, place, size); }
};
