// Notes within the simulated recycler. None appears or vanishes: each lies in a unit, moves along the path, or is
// outside.
//
// The names of this folder stand in a namespace: the host has its own idea of notes and units, and a test uses both.
#pragma once

#include <array>
#include <compare>
#include <cstdint>
#include <map>
#include <numeric>
#include <string>
#include <vector>

#include "platform/bytes.h"

namespace marsk {

constexpr int kCassettes = 5;  // A to E
constexpr int kRejectUnit = 5, kRetractUnit = 6, kForgeryUnit = 7, kUnits = 8;
constexpr int kOutside = -1;  // a note that a customer put in

using NoteCode = std::array<Byte, 3>;

constexpr Byte kCounterfeitNote = 2, kSuspectNote = 3, kGenuineNote = 4;  // levels

struct Note {
  bool isDoubted() const { return level == kCounterfeitNote || level == kSuspectNote; }

  NoteCode code{};
  Byte level = kGenuineNote;
  auto operator<=>(const Note&) const = default;
};

// A note between two units.
struct MovingNote {
  Note note;
  int from = kOutside;     // cassette
  bool presented = false;  // a customer could reach it
  bool touched = false;    // he could, at least for a moment, since the last good close
  bool refused = false;    // on its way out; its cassette has counted it as rejected
  std::string serial{};    // empty: it can't be read
};

using Pile = std::map<Note, int>;

inline int countOf(const Pile& pile) {
  return std::accumulate(pile.begin(), pile.end(), 0, [](int sum, const auto& entry) { return sum + entry.second; });
}

// A kind of note that the bill checker knows.
struct NoteKind {
  std::string currency;
  NoteCode code{};
  std::uint32_t value = 0;
};

}  // namespace marsk
