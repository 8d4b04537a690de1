#include "simulator/marsk/answers.h"

#include <algorithm>

#include "simulator/marsk/commands.h"

namespace marsk {

namespace {

bool holdsNotes(const UnitState& unit) { return !unit.notes.empty(); }
bool isHigh(const State& state, int unit) {
  const int maximum = state.record.maximum(unit);
  return maximum > 0 && countOf(state.units[static_cast<std::size_t>(unit)].notes) >= maximum * 9 / 10;
}

Byte cassetteStatus(const State& state, int cassette) {
  const auto& unit = state.units[static_cast<std::size_t>(cassette)];
  if (unit.missing) return 0x40;
  if (unit.inoperative) return 0x80;
  if (!holdsNotes(unit)) return 0x01;
  if (state.isFull(cassette)) return 0x10;
  if (isHigh(state, cassette)) return 0x08;
  return countOf(unit.notes) <= state.record.minimum(cassette) ? 0x02 : 0;
}

// Bit 0x01 says "not empty" here.
Byte binStatus(const State& state, int bin) {
  const auto& unit = state.units[static_cast<std::size_t>(bin)];
  if (unit.missing) return 0x08;
  if (unit.inoperative) return 0x80;
  if (!holdsNotes(unit)) return 0;
  return 0x01 | (state.isFull(bin) ? 0x04 : isHigh(state, bin) ? 0x02 : 0);
}

std::uint32_t jamWordOf(const State& state) {
  const bool slot = state.namesNotes && !state.slot.empty();
  const bool escrow = (state.namesNotes && !state.escrow.empty()) || !state.rejected.empty();
  return (slot ? kJamInSlot : 0) | (escrow ? kJamInEscrow : 0) | (state.path.empty() ? 0 : kJamOnPath);
}

bool sawRegistered(const State& state, const OperationReport& report) {
  return state.record.checksRegister() && std::ranges::any_of(report.notes, [&](const auto& note) {
           return std::ranges::count(state.registered, note.serial) != 0;
         });
}

// Six rows of counts by code list, then the notes of level 3, of level 2, and those that no list has.
class CountBlock {
 public:
  CountBlock(const DeviceRecord& record, std::span<Byte> bytes) : record_(record), bytes_(bytes) {}

  // `row`: the only list to look in, or -1 for the first one that has the code.
  void add(const Note& note, int count, int row, bool standsOnce = false) {
    const std::size_t levels = 6 * 2 * static_cast<std::size_t>(record_.codesInList());
    if (note.isDoubted()) addAt(levels + (note.level == kSuspectNote ? 0 : 2), count);
    if (note.isDoubted() && standsOnce) return;
    for (int list = row < 0 ? 0 : row; list <= (row < 0 ? kRejectUnit : row); ++list) {
      const auto codes = record_.noteList(list);
      const auto found = std::ranges::find(codes, note.code);
      if (found == codes.end()) continue;
      const auto column = static_cast<std::size_t>(found - codes.begin());
      return addAt(2 * (static_cast<std::size_t>(list * record_.codesInList()) + column), count);
    }
    addAt(levels + 4, count);
  }

 private:
  void addAt(std::size_t place, int count) {
    putNumber(bytes_, place, 2, numberAt(bytes_, place, 2) + static_cast<std::uint32_t>(count));
  }

  const DeviceRecord& record_;
  std::span<Byte> bytes_;
};

void putText(std::span<Byte> bytes, std::size_t place, std::size_t size, std::string_view text) {
  std::copy_n(text.begin(), std::min(size, text.size()), bytes.begin() + static_cast<std::ptrdiff_t>(place));
}

// [0] id, its high byte the database's number, [2] bytes that follow, [4] version, [10] 1 for real notes, [20 + 24 i]
// notes: [0] 1, [1] currency, [5] code, [8] value; the last one is all zero.
std::vector<Byte> noteDatabase(std::uint32_t number, const HeldDatabase& held, const std::vector<NoteKind>& kinds) {
  constexpr std::size_t kHead = 20, kNote = 24;
  std::vector<Byte> database(kHead + kNote * (kinds.size() + 1));
  putNumber(database, 0, 2, number << 8);
  putNumber(database, 2, 2, static_cast<std::uint32_t>(database.size() - 4));
  putText(database, 4, 6, held.version);
  database[10] = held.real;
  for (std::size_t i = 0; i < kinds.size(); ++i) {
    const auto note = std::span(database).subspan(kHead + kNote * i, kNote);
    note[0] = 1;
    putText(note, 1, 3, kinds[i].currency);
    std::ranges::copy(kinds[i].code, note.begin() + 5);
    putNumber(note, 8, 4, kinds[i].value);
  }
  return database;
}

}  // namespace

bool State::isFull(int unit) const {
  const int maximum = record.maximum(unit);
  return maximum > 0 && countOf(units[static_cast<std::size_t>(unit)].notes) >= maximum;
}

SensorRecord sensorsOf(const State& state) {
  SensorRecord sensors{};
  const auto& units = state.units;
  if (!state.path.empty()) sensors[0] = 0x02;
  if (!state.escrow.empty()) sensors[1] = 0x13;
  if (state.handInSlot || (state.skewed && !state.slot.empty())) sensors[2] = 0x07;
  if (!state.slot.empty() && !state.skewed) sensors[5] = sensors[7] = 0x01;
  if (holdsNotes(units[kRetractUnit])) sensors[6] |= 0x07;
  if (state.isFull(kRetractUnit)) sensors[6] |= 0x08;
  if (holdsNotes(units[kForgeryUnit])) sensors[6] |= 0x70;
  if (state.isFull(kForgeryUnit)) sensors[6] |= 0x80;
  if (units[kRejectUnit].missing) sensors[8] = 0x08;
  if (state.pulledOut) sensors[8] |= 0x30;
  for (std::size_t i = 0; i < kCassettes; ++i) {
    if (holdsNotes(units[i]) && !units[i].missing) sensors[9 + 2 * i] = 0x1F;
    if (units[i].missing) sensors[20] |= static_cast<Byte>(1 << i);
  }
  if (holdsNotes(units[kRejectUnit])) sensors[19] |= 0x03;
  if (state.isFull(kRejectUnit)) sensors[19] |= 0x0C;
  if (units[kRetractUnit].missing) sensors[24] = 0x08;
  if (state.shutterOpen) sensors[26] = 0x40;
  return sensors;
}

std::vector<Byte> systemInformation(const State& state) {
  const auto codes = static_cast<std::size_t>(state.record.codesInList());
  const std::size_t block = 43 + 17 * codes, tail = 76 + kCassettes * block;
  std::vector<Byte> answer(tail + 41);
  const auto& versions = state.versions;
  putText(answer, 12, 7, versions.main);
  putText(answer, 19, 7, versions.recyclingUnit);
  putText(answer, 26, 7, versions.checker);
  putText(answer, 33, 7, versions.algorithm);
  answer[44] = state.support;
  answer[45] = state.boards[0];
  answer[46] = state.boards[1];
  putText(answer, 47, 8, versions.mainBoard);
  putText(answer, 55, 8, versions.recyclingBoard);
  putText(answer, 63, 8, versions.checkerBoard);
  answer[71] = state.initialised;
  answer[72] = state.extendedClose;
  answer[73] = codes > 40;
  answer[74] = state.capability;

  // A cassette: [0] nation, [3] DIP switches, [4] serial, [14] letter, [15] codes.
  for (int i = 0; i < kCassettes; ++i) {
    const auto cassette = std::span(answer).subspan(76 + block * static_cast<std::size_t>(i), block);
    const auto& unit = state.units[static_cast<std::size_t>(i)];
    cassette[0] = unit.nation;
    cassette[3] = unit.dip;
    putText(cassette, 4, 10, unit.serial);
    cassette[14] = static_cast<Byte>(unit.letter);
    const auto list = state.record.noteListBytes(i).subspan(1);
    std::ranges::copy(list, cassette.begin() + 15);
  }
  putNumber(answer, tail, 4, state.dipSwitches);
  std::ranges::copy(sensorsOf(state), answer.begin() + static_cast<std::ptrdiff_t>(tail + 8));
  for (Byte number = 0; const auto& held : state.databases) {
    ++number;
    const auto kinds =
        held.currency == "USD" ? state.kinds : std::vector<NoteKind>{{held.currency, {Byte(100 + number), 1, 1}, 100}};
    if (!held.present || kinds.empty()) continue;
    ++answer[tail + 40];
    const auto database = noteDatabase(number, held, kinds);
    answer.insert(answer.end(), database.begin(), database.end());
  }
  // Boot and algorithm version, [14] whether serial numbers are read, [15] whether some are registered, [16] how many,
  // [18] their sum, [21] the version of the FPGA.
  std::array<Byte, 29> end{};
  putText(end, 0, 7, "D010101");
  putText(end, 7, 7, versions.algorithm);
  end[14] = state.readsSerialNumbers;
  end[15] = !state.registered.empty();
  putNumber(end, 16, 2, static_cast<std::uint32_t>(state.registered.size()));
  putNumber(end, 18, 2, state.registerSum);
  putText(end, 21, 8, versions.checkerBoard);
  answer.insert(answer.end(), end.begin(), end.end());
  return answer;
}

std::size_t countsPlace(int codesInList) { return 2699 + 6 * (1 + 3 * static_cast<std::size_t>(codesInList)); }

std::vector<Byte> operationReply(const State& state, const OperationReport& report) {
  const auto codes = static_cast<std::size_t>(state.record.codesInList());
  const std::size_t list = 1 + 3 * codes, counts = countsPlace(state.record.codesInList()), block = 12 * codes + 6;
  const std::size_t running = counts + 32 + 19 * block + 6;
  std::vector<Byte> reply(running + 120);
  putNumber(reply, 0, 2, report.media);
  putNumber(reply, 2, 2, jamWordOf(state));
  putNumber(reply, 4, 4, report.action | (sawRegistered(state, report) ? kAbnormalSerial : 0));
  for (int i = 0; i < kUnits; ++i)
    reply[21 + static_cast<std::size_t>(i)] = i < kCassettes ? cassetteStatus(state, i) : binStatus(state, i);
  reply[90] = report.failingPart;
  reply[91] = report.errorPath;
  std::ranges::copy(sensorsOf(state), reply.begin() + 219);

  for (std::size_t i = 0; i < std::min<std::size_t>(report.notes.size(), 300); ++i) {
    const auto& [note, rejectCode, reason, serial] = report.notes[i];
    std::ranges::copy(note.code, reply.begin() + static_cast<std::ptrdiff_t>(299 + 8 * i));
    reply[299 + 8 * i + 3] = note.level;
    reply[299 + 8 * i + 4] = rejectCode;
    reply[299 + 8 * i + 5] = reason;
  }
  for (int i = 0; i <= kRejectUnit; ++i)
    std::ranges::copy(state.record.noteListBytes(i),
                      reply.begin() + static_cast<std::ptrdiff_t>(2699 + list * static_cast<std::size_t>(i)));

  putNumber(reply, counts, 2, report.fromSlotAndEscrow[0]);
  putNumber(reply, counts + 2, 2, report.fromSlotAndEscrow[1]);
  for (std::size_t i = 0; i < kCassettes; ++i) putNumber(reply, counts + 12 + 2 * i, 2, report.fromCassettes[i]);

  const auto countBlock = [&](int number) {
    return CountBlock(state.record,
                      std::span(reply).subspan(counts + 32 + block * static_cast<std::size_t>(number), block));
  };
  // What goes into a cassette counts by that cassette's list, all else by the list of where it came from.
  for (const auto& [number, moved, standsOnce] : report.moved)
    countBlock(number).add(moved.note, 1, number < kCassettes ? number : moved.from, standsOnce);
  for (int i = 0; i < kUnits; ++i)
    for (const auto& [note, count] : state.units[static_cast<std::size_t>(i)].books)
      countBlock(10 + i).add(note, count, i < kCassettes ? i : -1);

  for (std::size_t i = 0; i < kCassettes; ++i) {
    const auto& counters = state.units[i].counters;
    std::size_t place = running + 20 * i;
    for (const auto count :
         {counters.rejected, counters.retracted, counters.takenIn, counters.givenOut, counters.presented})
      putNumber(reply, place, 4, count), place += 4;
  }
  return reply;
}

}  // namespace marsk
