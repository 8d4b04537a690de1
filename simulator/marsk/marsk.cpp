#include "simulator/marsk/marsk.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

using namespace marsk;

namespace {

constexpr int kCodes40 = 40;
constexpr std::size_t kAnswerHead = 12;
constexpr std::uint16_t kJamInSlot = 0x01, kJamAtRejected = 0x04, kJamOnPath = 0x80;
constexpr std::uint32_t kFoldedNote = 1u << 8, kMoreRemain = 1u << 9, kShutterOpened = 1u << 22,
                        kNotesRejected = 1u << 25;
constexpr Byte kRejectReason = 0x21;
constexpr std::size_t kTakenBackAtOnce = 100;

constexpr const char* kBlocked = "5F0101";

// Units as the host names them: 0x02 to 0x20 for A to E, 0x200, 0x400, 0x800.
int unitOfArea(std::uint32_t area) {
  constexpr std::uint32_t kAreas[] = {0x02, 0x04, 0x08, 0x10, 0x20, 0x200, 0x400, 0x800};
  const auto found = std::ranges::find(kAreas, area);
  return found == std::end(kAreas) ? kRejectUnit : static_cast<int>(found - std::begin(kAreas));
}
std::uint32_t areaOfUnit(int unit) { return unit < kCassettes ? 2u << unit : 0x200u << (unit - kRejectUnit); }

}  // namespace

// [0] 1, [1] mi, [2] bytes that follow, then the fields. What didn't come reads as 0.
struct SimulatedMarsk::Body {
  Byte mi;
  std::span<const Byte> bytes;
  std::uint32_t at(std::size_t place, std::size_t size = 1) const { return numberAt(bytes, place, size); }
};

// [0] 1, [1] mi, [10] bytes that follow.
MachineAnswer SimulatedMarsk::withHead(const Body& body, std::span<const Byte> content) {
  MachineAnswer given;
  given.data = {1, body.mi, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0};
  putNumber(given.data, 10, 2, static_cast<std::uint32_t>(content.size()));
  given.data.insert(given.data.end(), content.begin(), content.end());
  return given;
}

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
    unit.notes[{code}] = 1000;
    unit.serial = std::string("SIMCST000") + static_cast<char>('A' + i);
  }
  state_.record.setNoteList(kRejectUnit, all);
  expected_ = notesInside();
}

SimulatedMarsk::Action SimulatedMarsk::actionOf(Byte mi) {
  switch (mi) {
    case 'V': return &SimulatedMarsk::tellSystemInformation;
    case 'R': return &SimulatedMarsk::tellRecord;
    case 'W': return &SimulatedMarsk::storeRecord;
    case 'P': return &SimulatedMarsk::resetCounts;
    case 'I': return &SimulatedMarsk::initialise;
    case '9': return &SimulatedMarsk::beReady;
    case '0':
    case '6':
    case '8':
    case 'Z': return &SimulatedMarsk::doNothing;
    case 'F': return &SimulatedMarsk::closeShutter;
    case 'E': return &SimulatedMarsk::openShutter;
    case '7': return &SimulatedMarsk::payOut;
    case 'K': return &SimulatedMarsk::putRejectedAway;
    case 'A': return &SimulatedMarsk::takeBack;
    case 'B': return &SimulatedMarsk::putAway;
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
  MachineAnswer given;
  if (const auto failure = failures_.extract(mi))
    given = this->failure(body, mi == 'I' ? 268 : mi == '9' ? 284 : kAnswerHead, {}, failure.mapped());
  else
    given = (this->*action)(body);
  if (notesInside() != expected_) throw std::logic_error("the simulated recycler lost or made notes");
  return given;
}

std::vector<Byte> SimulatedMarsk::sensors() {
  const std::lock_guard lock(mutex_);
  const auto record = sensorsOf(state_);
  return {record.begin(), record.end()};
}

// The shared part begins at `place`.
MachineAnswer SimulatedMarsk::answer(const Body& body, std::size_t place, const OperationReport& report) const {
  const auto reply = operationReply(state_, report);
  std::vector<Byte> data(place - kAnswerHead);
  data.insert(data.end(), reply.begin(), reply.end());
  return withHead(body, data);
}

MachineAnswer SimulatedMarsk::failure(const Body& body, std::size_t place, const OperationReport& report,
                                      const std::string& code) {
  OperationReport failed = report;
  failed.failingPart = 1;
  if (!state_.path.empty()) failed.jam |= kJamOnPath;
  auto given = answer(body, place, failed);
  given.status = 'E';
  given.code = code;
  return given;
}

MachineAnswer SimulatedMarsk::tellSystemInformation(const Body& body) {
  const auto information = systemInformation(state_);
  return withHead(body, std::span(information).subspan(kAnswerHead));
}

// Asked for it, the device sends 16 bytes more than when it stores the record.
MachineAnswer SimulatedMarsk::tellRecord(const Body& body) {
  auto record = state_.record.bytes();
  if (body.mi == 'R') record.resize(record.size() + 16);
  return withHead(body, record);
}

MachineAnswer SimulatedMarsk::storeRecord(const Body& body) {
  if (body.bytes.size() < 5 + state_.record.bytes().size()) return {'E', "5C0002"};
  state_.record.set(body.bytes.subspan(5));
  return tellRecord(body);
}

// [4] units whose counts are emptied, [6] units whose counts of notes taken in are.
MachineAnswer SimulatedMarsk::resetCounts(const Body& body) {
  const auto contents = body.at(4, 2), takenIn = body.at(6, 2);
  for (int i = 0; i < kUnits; ++i) {
    auto& unit = state_.units[static_cast<std::size_t>(i)];
    if (contents & areaOfUnit(i)) {
      unit.notes.clear();
      unit.counters = {.takenIn = unit.counters.takenIn};
    }
    if (takenIn & areaOfUnit(i) || takenIn == 0xFF) unit.counters.takenIn = 0;
  }
  expected_ = notesInside();
  return tellCounts(body);
}

MachineAnswer SimulatedMarsk::tellCounts(const Body& body) {
  const auto reply = operationReply(state_, {});
  return withHead(body, std::span(reply).subspan(countsPlace(state_.record.codesInList())));
}

// [21] 1: notes in slot and path stay for the retract that follows.
MachineAnswer SimulatedMarsk::initialise(const Body& body) {
  OperationReport report;
  state_.shutterOpen = false;
  if (body.at(21) != 1) {
    store(state_.slot, kRejectUnit, report);
    store(state_.path, kRejectUnit, report);
    store(state_.escrow, kRejectUnit, report);
  }
  state_.initialised = true;
  return answer(body, 268, report);
}

MachineAnswer SimulatedMarsk::beReady(const Body& body) { return answer(body, 284, {}); }
MachineAnswer SimulatedMarsk::doNothing(const Body& body) { return answer(body, kAnswerHead, {}); }

// [10] the host wants to know of folded notes.
MachineAnswer SimulatedMarsk::closeShutter(const Body& body) {
  OperationReport report;
  if (state_.handInSlot || shutter_ == Shutter::StaysOpen) return failure(body, kAnswerHead, report, kBlocked);
  state_.shutterOpen = false;
  if (std::exchange(dropsNote_, false) && !taken_.empty()) {
    state_.slot.push_back(taken_.back());
    taken_.pop_back();
    ++expected_;
  }
  if (body.at(10) && state_.skewed) report.action |= kFoldedNote;
  return answer(body, kAnswerHead, report);
}

MachineAnswer SimulatedMarsk::openShutter(const Body& body) {
  OperationReport report;
  if (shutter_ != Shutter::StaysShut) report.action |= kShutterOpened;
  state_.shutterOpen = shutter_ == Shutter::Works || shutter_ == Shutter::StaysOpen;
  for (auto& note : state_.slot) {
    if (!state_.shutterOpen || std::exchange(note.presented, true) || note.from == kOutside) continue;
    ++state_.units[static_cast<std::size_t>(note.from)].counters.presented;
  }
  return shutter_ == Shutter::Works ? answer(body, kAnswerHead, report) : failure(body, kAnswerHead, report, kBlocked);
}

// [7] 0: a cassette that runs empty is helped out by the next one with the same codes; [8] notes of A to E.
MachineAnswer SimulatedMarsk::payOut(const Body& body) {
  OperationReport report;
  for (int i = 0; i < kCassettes; ++i) {
    const auto before = state_.slot.size();
    const int wanted = static_cast<int>(body.at(8 + 2 * static_cast<std::size_t>(i), 2));
    pick(i, wanted, report);
    const int missing = wanted - static_cast<int>(state_.slot.size() - before);
    if (const int helper = missing > 0 && body.at(7) == 0 ? helperOf(i) : kOutside; helper != kOutside)
      pick(helper, missing, report);
  }
  if (!state_.rejected.empty()) report.jam |= kJamAtRejected, report.action |= kNotesRejected;
  const auto jam = std::exchange(jam_, std::nullopt);
  if (!jam || jam->after > 0 || jam->code.empty()) return answer(body, kAnswerHead, report);
  return failure(body, kAnswerHead, report, jam->code);
}

bool SimulatedMarsk::givesFrom(int cassette) const {
  const auto& unit = state_.units[static_cast<std::size_t>(cassette)];
  return !unit.missing && !unit.inoperative && !unit.notes.empty() && state_.record.givesOut(cassette);
}

int SimulatedMarsk::helperOf(int cassette) const {
  for (int step = 1; step < kCassettes; ++step) {
    const int other = (cassette + step) % kCassettes;
    if (givesFrom(other) && state_.record.noteList(other) == state_.record.noteList(cassette)) return other;
  }
  return kOutside;
}

// Until `wanted` good notes have reached the slot. A rejected one waits to be put away.
void SimulatedMarsk::pick(int cassette, int wanted, OperationReport& report) {
  auto& unit = state_.units[static_cast<std::size_t>(cassette)];
  auto& toReject = toReject_[static_cast<std::size_t>(cassette)];
  while (wanted > 0 && givesFrom(cassette)) {
    const bool jammed = jam_ && jam_->after == 0;
    if (jammed && (jam_->code.empty() || !state_.path.empty())) return;
    const auto found = unit.notes.begin();
    const MovingNote note{found->first, cassette};
    if (--found->second == 0) unit.notes.erase(found);
    ++report.fromCassettes[static_cast<std::size_t>(cassette)];
    report.notes.push_back({note.note, toReject > 0 ? kRejectReason : Byte(0)});
    if (jammed) {
      state_.path.push_back(note);
    } else if (toReject > 0) {
      --toReject;
      ++unit.counters.rejected;
      state_.rejected.push_back(note);
    } else {
      --wanted;
      if (jam_) --jam_->after;
      ++unit.counters.givenOut;
      state_.slot.push_back(note);
      report.moved.push_back({6, note});
    }
  }
}

// [6] where to; 0 means the reject unit.
MachineAnswer SimulatedMarsk::putRejectedAway(const Body& body) {
  OperationReport report;
  for (const auto& note : state_.rejected) report.notes.push_back({note.note});
  auto& unit = state_.units[static_cast<std::size_t>(unitOfArea(body.at(6, 4)))];
  for (const auto& note : std::exchange(state_.rejected, {})) ++unit.notes[note.note];
  return answer(body, kAnswerHead, report);
}

MachineAnswer SimulatedMarsk::takeBack(const Body& body) {
  OperationReport report;
  state_.shutterOpen = false;
  auto& slot = state_.slot;
  const auto count = std::min(slot.size(), kTakenBackAtOnce);
  for (const auto& note : std::span(slot).first(count)) {
    report.notes.push_back({note.note});
    report.moved.push_back({7, note});
    state_.escrow.push_back(note);
  }
  slot.erase(slot.begin(), slot.begin() + static_cast<std::ptrdiff_t>(count));
  report.fromSlotAndEscrow[0] = static_cast<std::uint16_t>(count);
  if (!slot.empty()) report.action |= kMoreRemain, report.jam |= kJamInSlot;
  return answer(body, kAnswerHead, report);
}

// [6] where to.
MachineAnswer SimulatedMarsk::putAway(const Body& body) {
  OperationReport report;
  report.fromSlotAndEscrow[1] = static_cast<std::uint16_t>(state_.escrow.size());
  const int unit = unitOfArea(body.at(6, 4));
  store(state_.escrow, unit, report);
  store(state_.path, unit, report);
  return answer(body, kAnswerHead, report);
}

void SimulatedMarsk::store(std::vector<MovingNote>& notes, int unit, OperationReport& report) {
  auto& target = state_.units[static_cast<std::size_t>(unit)];
  for (const auto& note : std::exchange(notes, {})) {
    report.notes.push_back({note.note});
    ++target.notes[note.note];
    if (unit < kCassettes) {
      ++target.counters.takenIn;
      report.moved.push_back({unit, note});
    }
    if (note.from == kOutside) continue;
    auto& origin = state_.units[static_cast<std::size_t>(note.from)].counters;
    ++(note.presented ? origin.retracted : origin.rejected);
  }
}

// Ten sensor groups of 64 bytes.
MachineAnswer SimulatedMarsk::tellSensorLevels(const Body& body) {
  std::vector<Byte> levels;
  for (Byte group = 0; group < 10; ++group) levels.insert(levels.end(), 64, static_cast<Byte>(0x80 + group));
  return withHead(body, levels);
}

// [5] 1: everything, 2: how long the device has lived.
MachineAnswer SimulatedMarsk::tellHistory(const Body& body) {
  return withHead(body, std::vector<Byte>(body.at(5) == 1 ? 33'748 : 84));
}

MachineAnswer SimulatedMarsk::tellLog(const Body& body) { return withHead(body, bytesOf(std::string_view(log_))); }

// [4] 'R' or 'W'.
MachineAnswer SimulatedMarsk::useModuleMemory(const Body& body) {
  if (body.at(4) == 'R') return withHead(body, memory_.read());
  memory_.write(body.bytes);
  auto given = withHead(body, {});
  given.data[2] = 'F';  // nothing follows
  return given;
}

MachineAnswer SimulatedMarsk::download(const Body& body) {
  images_[body.mi].assign(body.bytes.begin(), body.bytes.end());
  MachineAnswer given;
  given.restarts = true;
  return given;
}

int SimulatedMarsk::notesInside() const {
  int notes = 0;
  for (const auto& unit : state_.units) notes += countOf(unit.notes);
  for (const auto* moving : {&state_.slot, &state_.path, &state_.escrow, &state_.rejected})
    notes += static_cast<int>(moving->size());
  return notes;
}

int SimulatedMarsk::takeNotes() {
  const std::lock_guard lock(mutex_);
  if (!state_.shutterOpen) return 0;
  taken_ = std::exchange(state_.slot, {});
  const int taken = static_cast<int>(taken_.size());
  expected_ -= taken;
  return taken;
}

void SimulatedMarsk::dropNote() {
  const std::lock_guard lock(mutex_);
  dropsNote_ = true;
}

std::vector<Byte> SimulatedMarsk::image(Byte mi) {
  const std::lock_guard lock(mutex_);
  return images_[mi];
}

void SimulatedMarsk::rejectNext(int notes, int cassette) {
  const std::lock_guard lock(mutex_);
  toReject_.at(static_cast<std::size_t>(cassette)) = notes;
}
void SimulatedMarsk::jamAfter(int notes, const std::string& code) {
  const std::lock_guard lock(mutex_);
  jam_ = Jam{notes, code};
}
void SimulatedMarsk::failNext(Byte mi, const std::string& code) {
  const std::lock_guard lock(mutex_);
  failures_[mi] = code;
}
void SimulatedMarsk::setShutter(Shutter shutter) {
  const std::lock_guard lock(mutex_);
  shutter_ = shutter;
}
void SimulatedMarsk::setMissing(int unit, bool missing) {
  const std::lock_guard lock(mutex_);
  state_.units.at(static_cast<std::size_t>(unit)).missing = missing;
}
void SimulatedMarsk::swapCassette(int cassette, const std::string& serial) {
  const std::lock_guard lock(mutex_);
  state_.units.at(static_cast<std::size_t>(cassette)).serial = serial;
}
void SimulatedMarsk::fill(int unit, int notes) {
  const std::lock_guard lock(mutex_);
  const auto codes = state_.record.noteList(std::min(unit, kRejectUnit));
  auto& pile = state_.units.at(static_cast<std::size_t>(unit)).notes;
  pile.clear();
  if (notes > 0) pile[{codes.at(0)}] = notes;
  expected_ = notesInside();
}
