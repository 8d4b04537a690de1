// The commands that set what the simulated recycler believes its units to hold. None of them moves a note.
#include "simulator/marsk/commands.h"

using namespace marsk;

namespace {

constexpr Byte kAnyNote = 251;  // in the second or third byte of a code: the notes that no list has

CassetteCounters countersAt(std::span<const Byte> bytes, std::size_t place) {
  const auto at = [&](std::size_t i) { return numberAt(bytes, place + 4 * i, 4); };
  return {at(0), at(1), at(2), at(3), at(4)};
}

bool isListed(const DeviceRecord& record, int unit, const NoteCode& code) {
  for (int list = unit < kCassettes ? unit : 0; list <= std::min(unit, kRejectUnit); ++list)
    if (const auto codes = record.noteList(list); std::ranges::find(codes, code) != codes.end()) return true;
  return false;
}

// `entry`: a code, then a count of 16 bits.
void setBooks(State& state, int unit, std::span<const Byte> bytes, std::size_t entry) {
  const auto byte = [&](std::size_t i) { return static_cast<Byte>(numberAt(bytes, entry + i, 1)); };
  Note note{{byte(0), byte(1), byte(2)}};
  const auto told = numberAt(bytes, entry + 3, 2);
  auto& books = state.units[static_cast<std::size_t>(unit)].books;
  if (note.code[0] == 0 && (note.code[1] == kAnyNote || note.code[2] == kAnyNote)) {
    note = {};
    std::erase_if(books, [&](const auto& each) { return !isListed(state.record, unit, each.first.code); });
  }
  books[note] = state.negativeCounts ? static_cast<std::int16_t>(told) : static_cast<int>(told);
}

}  // namespace

// [4] units whose counts are emptied, [6] units whose counts of notes taken in are.
MachineAnswer SimulatedMarsk::resetCounts(const Body& body) {
  const auto contents = body.at(4, 2), takenIn = body.at(6, 2);
  for (int i = 0; i < kUnits; ++i) {
    auto& unit = state_.units[static_cast<std::size_t>(i)];
    if (contents & areaOfUnit(i)) {
      unit.books.clear();
      unit.counters = {.takenIn = unit.counters.takenIn};
    }
    if (takenIn & areaOfUnit(i) || takenIn == 0xFF) unit.counters.takenIn = 0;
  }
  return tellCounts(body);
}

// [4] a bit for each of the cassettes and the reject unit, [5 + 5 i] its code and count, [48 + 20 i] its counters.
MachineAnswer SimulatedMarsk::setCounts(const Body& body) {
  for (std::size_t i = 0; i <= kRejectUnit; ++i) {
    if (!(body.at(4) >> i & 1)) continue;
    setBooks(state_, static_cast<int>(i), body.bytes, 5 + 5 * i);
    if (i < kCassettes) state_.units[i].counters = countersAt(body.bytes, 48 + 20 * i);
  }
  return tellCounts(body);
}

// [5] the bit of one unit, [7] how many codes, [9 + 5 k] code and count, then the counters.
MachineAnswer SimulatedMarsk::setCountsByCode(const Body& body) {
  const std::size_t codes = body.at(7, 2);
  if (body.bytes.size() != 29 + 5 * codes) return {'E', "5C0002"};
  for (std::size_t i = 0; i < kUnits; ++i) {
    if (body.at(5) != 1u << i) continue;
    for (std::size_t k = 0; k < codes; ++k) setBooks(state_, static_cast<int>(i), body.bytes, 9 + 5 * k);
    if (i < kCassettes) state_.units[i].counters = countersAt(body.bytes, 9 + 5 * codes);
  }
  return tellCounts(body);
}

MachineAnswer SimulatedMarsk::tellCounts(const Body& body) {
  const auto reply = operationReply(state_, {});
  return withHead(body, std::span(reply).subspan(countsPlace(state_.record.codesInList())));
}
