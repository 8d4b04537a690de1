#include "simulator/marsk/marsk.h"

#include <stdexcept>
#include <utility>

#include "simulator/marsk/commands.h"

using namespace marsk;

namespace {

constexpr int kCodes40 = 40;

}  // namespace

SimulatedMarsk::SimulatedMarsk(int codesInList) : state_(codesInList) {
  if (codesInList == kCodes40) state_.versions.main = "D010600";
  constexpr std::uint32_t kValues[kCassettes] = {100, 50, 20, 10, 5};
  std::vector<NoteCode> all;
  for (int i = 0; i < kCassettes; ++i) {
    const NoteCode code{1, static_cast<Byte>(1 + i), 1};
    all.push_back(code);
    state_.kinds.push_back({"USD", code, kValues[i]});
    state_.record.setNoteList(i, {code});
    state_.record.setUse(i, 3);
    auto& unit = state_.units[static_cast<std::size_t>(i)];
    unit.notes[{code}] = unit.books[{code}] = 1000;
    unit.letter = static_cast<char>('A' + i);
    unit.nation = code[0];
    unit.dip = static_cast<Byte>(0x10 | (i + 1));
    unit.serial = std::string("SIMCST000") + static_cast<char>('A' + i);
  }
  state_.record.setNoteList(kRejectUnit, all);
  expected_ = notesInside();
  memory_.setSerialNumber(8, "SIMMARSK01");
  memory_.setSerialNumber(9, "SIMRBU0001");
}

SimulatedMarsk::Action SimulatedMarsk::actionOf(Byte mi) {
  switch (mi) {
    case 'V': return &SimulatedMarsk::tellSystemInformation;
    case 'R': return &SimulatedMarsk::tellRecord;
    case 'W': return &SimulatedMarsk::storeRecord;
    case 'P': return &SimulatedMarsk::resetCounts;
    case 'T': return &SimulatedMarsk::setCounts;
    case 't': return &SimulatedMarsk::setCountsByCode;
    case 'I': return &SimulatedMarsk::initialise;
    case '9': return &SimulatedMarsk::beReady;
    case '2': return &SimulatedMarsk::count;
    case '3': return &SimulatedMarsk::storeDeposit;
    case '4': return &SimulatedMarsk::rollBack;
    case '0':
    case '1':
    case '6':
    case '8':
    case 'Z': return &SimulatedMarsk::doNothing;
    case 'F': return &SimulatedMarsk::closeShutter;
    case 'E': return &SimulatedMarsk::openShutter;
    case '7': return &SimulatedMarsk::payOut;
    case 'X': return &SimulatedMarsk::payIntoEscrow;
    case 'Y': return &SimulatedMarsk::returnToCassettes;
    case 'K': return &SimulatedMarsk::putRejectedAway;
    case 'A': return &SimulatedMarsk::takeBack;
    case 'B': return &SimulatedMarsk::putAway;
    case 'G': return &SimulatedMarsk::tellSerials;
    case 'H': return &SimulatedMarsk::registerSerials;
    case 'J': return &SimulatedMarsk::tellSensorLevels;
    case 'M': return &SimulatedMarsk::tellHistory;
    case 'N': return &SimulatedMarsk::tellCounts;
    case 'L': return &SimulatedMarsk::tellLog;
    case 'U': return &SimulatedMarsk::useModuleMemory;
    case 'D':
    case 'd': return &SimulatedMarsk::download;
    default: return nullptr;
  }
}

MachineAnswer SimulatedMarsk::command(Byte mi, std::span<const Byte, 4>, std::span<const Byte> bytes) {
  const std::lock_guard lock(mutex_);
  const Action action = actionOf(mi);
  if (!action) return {'E', "5C0001"};
  const Body body{mi, bytes};
  constexpr std::size_t kRemembered = 32;
  if (mi != 'L') lastCommands_ += static_cast<char>(mi);
  if (lastCommands_.size() > kRemembered) lastCommands_.erase(0, 1);
  if (mi == 'V') askChecker();
  MachineAnswer given;
  if (const auto failure = failures_.extract(mi); !failure)
    given = (this->*action)(body);
  else if (mi == '2')
    given = countAnswer(body, {}, failure.mapped());
  else
    given = this->failure(body, mi == 'I' ? 268 : mi == '9' ? 284 : kAnswerHead, {}, failure.mapped());
  if (notesInside() != expected_) throw std::logic_error("the simulated recycler lost or made notes");
  return given;
}

std::vector<Byte> SimulatedMarsk::sensors() {
  const std::lock_guard lock(mutex_);
  const auto record = sensorsOf(state_);
  return {record.begin(), record.end()};
}

// [0] 1, [1] mi, [10] bytes that follow.
MachineAnswer SimulatedMarsk::withHead(const Body& body, std::span<const Byte> content) {
  MachineAnswer given;
  given.data = {1, body.mi, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0};
  putNumber(given.data, 10, 2, static_cast<std::uint32_t>(content.size()));
  given.data.insert(given.data.end(), content.begin(), content.end());
  return given;
}

// The shared part begins at `place`.
MachineAnswer SimulatedMarsk::answer(const Body& body, std::size_t place, const OperationReport& report) {
  if (std::string_view("I2347XYKAB").find(static_cast<char>(body.mi)) != std::string_view::npos)
    lastNotes_ = report.notes;
  if (std::string_view("2347XYKAB").find(static_cast<char>(body.mi)) != std::string_view::npos) showChecker();
  const auto reply = operationReply(state_, report);
  std::vector<Byte> data(place - kAnswerHead);
  data.insert(data.end(), reply.begin(), reply.end());
  return withHead(body, data);
}

MachineAnswer SimulatedMarsk::failure(const Body& body, std::size_t place, const OperationReport& report,
                                      const std::string& code) {
  OperationReport failed = report;
  failed.failingPart = 1;
  auto given = answer(body, place, failed);
  given.status = 'E';
  given.code = code;
  return given;
}

std::string SimulatedMarsk::endJam() {
  const auto jam = std::exchange(jam_, std::nullopt);
  return jam && jam->after == 0 ? jam->code : "";
}

// As the bill checker judges it, by what the host has said of counterfeit and suspect notes.
OperationReport::Picked SimulatedMarsk::checked(const MovingNote& moving) const {
  const auto& note = moving.note;
  const Byte reason = !note.isDoubted() ? 0 : state_.record.keeps(note) ? note.level : kReasonRefused;
  return {.note = note, .reason = reason, .serial = moving.serial};
}

void SimulatedMarsk::tellEscrow(OperationReport& report) const {
  for (const auto& note : state_.escrow) report.moved.push_back({kInEscrow, note});
}

void SimulatedMarsk::putInto(int unit, const MovingNote& note, OperationReport& report) {
  auto& target = state_.units[static_cast<std::size_t>(unit)];
  report.notes.push_back(checked(note));
  target.put(note.note);
  if (unit >= kCassettes) return;
  ++target.counters.takenIn;
  report.moved.push_back({unit, note});
}

void SimulatedMarsk::store(std::vector<MovingNote>& notes, int unit, OperationReport& report) {
  auto& taker = state_.units[static_cast<std::size_t>(unit)].counters;
  for (const auto& note : std::exchange(notes, {})) {
    putInto(unit, note, report);
    if (state_.countsRetractsApart && unit < kCassettes) {
      --taker.takenIn;
      taker.retracted += note.from == kOutside;  // all others count where they come from
    }
    if (note.from == kOutside || note.refused) continue;
    auto& origin = state_.units[static_cast<std::size_t>(note.from)].counters;
    ++(note.presented ? origin.retracted : origin.rejected);
  }
}

int SimulatedMarsk::notesInside() const {
  int notes = 0;
  for (const auto& unit : state_.units) notes += countOf(unit.notes);
  for (const auto* moving : {&state_.slot, &state_.path, &state_.escrow, &state_.rejected})
    notes += static_cast<int>(moving->size());
  return notes;
}
