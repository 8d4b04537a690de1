// The commands that bring notes of the simulated recycler to the slot, and back from there.
#include <algorithm>
#include <utility>

#include "simulator/marsk/commands.h"

using namespace marsk;

namespace {

constexpr Byte kRejectReason = 0x21;
constexpr std::size_t kTakenBackAtOnce = 100;
constexpr std::uint32_t kAreaCassettes = 0x10000;
constexpr const char* kNoSuchArea = "5C0003";

}  // namespace

// [136] 1: a take-up, which also empties cassettes that only take notes in.
MachineAnswer SimulatedMarsk::payOut(const Body& body) {
  return giveOut(body, body.at(136) == 1 ? Way::TakeUp : Way::ToSlot);
}

MachineAnswer SimulatedMarsk::payIntoEscrow(const Body& body) { return giveOut(body, Way::ToEscrow); }

// [7] 0: a cassette that runs empty is helped out by the next one with the same codes; [8] notes of A to E.
MachineAnswer SimulatedMarsk::giveOut(const Body& body, Way way) {
  OperationReport report;
  for (int i = 0; i < kCassettes; ++i) {
    const int missing = pick(i, static_cast<int>(body.at(8 + 2 * static_cast<std::size_t>(i), 2)), way, report);
    const bool helped = missing > 0 && way == Way::ToSlot && body.at(7) == 0;
    if (const int helper = helped ? helperOf(i) : kOutside; helper != kOutside) pick(helper, missing, way, report);
  }
  if (!state_.rejected.empty()) report.action |= kNotesRejected;
  const auto error = endJam();
  return error.empty() ? answer(body, kAnswerHead, report) : failure(body, kAnswerHead, report, error);
}

bool SimulatedMarsk::givesFrom(int cassette, Way way) const {
  const auto& unit = state_.units[static_cast<std::size_t>(cassette)];
  if (!state_.isFitted(cassette) || unit.missing || unit.inoperative || unit.notes.empty()) return false;
  return way == Way::TakeUp ? !state_.record.isLocked(cassette) : state_.record.givesOut(cassette);
}

int SimulatedMarsk::helperOf(int cassette) const {
  for (int step = 1; step < kCassettes; ++step) {
    const int other = (cassette + step) % kCassettes;
    if (givesFrom(other, Way::ToSlot) && state_.record.noteList(other) == state_.record.noteList(cassette))
      return other;
  }
  return kOutside;
}

// Until `wanted` good notes have arrived; gives how many haven't. A rejected one waits to be put away.
int SimulatedMarsk::pick(int cassette, int wanted, Way way, OperationReport& report) {
  auto& unit = state_.units[static_cast<std::size_t>(cassette)];
  auto& toReject = toReject_[static_cast<std::size_t>(cassette)];
  while (wanted > 0 && givesFrom(cassette, way)) {
    const bool jammed = jam_ && jam_->after == 0;
    if (jammed && (jam_->code.empty() || !state_.path.empty())) break;
    const auto found = unit.notes.begin();
    MovingNote note{.note = found->first, .from = cassette, .serial = nextSerial()};
    if (--found->second == 0) unit.notes.erase(found);
    if (auto& booked = unit.books[note.note]; booked > 0 || state_.negativeCounts) --booked;
    ++report.fromCassettes[static_cast<std::size_t>(cassette)];
    report.notes.push_back(
        {.note = note.note, .rejectCode = toReject > 0 ? kRejectReason : Byte(0), .serial = note.serial});
    if (jammed) {
      state_.path.push_back(note);
    } else if (toReject > 0) {
      --toReject;
      ++unit.counters.rejected;
      note.refused = true;
      state_.rejected.push_back(note);
    } else {
      --wanted;
      if (jam_) --jam_->after;
      ++unit.counters.givenOut;
      (way == Way::ToEscrow ? state_.escrow : state_.slot).push_back(note);
      report.moved.push_back({way == Way::ToEscrow ? kInEscrow : kToSlot, note});
    }
  }
  return wanted;
}

// [8] notes for A to E.
MachineAnswer SimulatedMarsk::returnToCassettes(const Body& body) {
  OperationReport report;
  auto& escrow = state_.escrow;
  for (int i = 0; i < kCassettes; ++i) {
    for (auto wanted = body.at(8 + 2 * static_cast<std::size_t>(i), 2); wanted > 0 && !escrow.empty(); --wanted) {
      putInto(i, escrow.front(), report);
      escrow.erase(escrow.begin());
      ++report.fromSlotAndEscrow[1];
    }
  }
  return answer(body, kAnswerHead, report);
}

// [6] where to; 0 means the reject unit.
MachineAnswer SimulatedMarsk::putRejectedAway(const Body& body) {
  OperationReport report;
  const int unit = unitOfArea(body.at(6, 4)).value_or(state_.record.rejectUnit());
  for (const auto& note : std::exchange(state_.rejected, {})) putInto(unit, note, report);
  return answer(body, kAnswerHead, report);
}

MachineAnswer SimulatedMarsk::takeBack(const Body& body) {
  OperationReport report;
  state_.shutterOpen = false;
  auto& slot = state_.slot;
  for (; toHold_ > 0 && !slot.empty() && slot.back().touched; --toHold_, --expected_) {
    state_.held.push_back(slot.back());
    slot.pop_back();
  }
  const auto count = std::min(slot.size(), kTakenBackAtOnce);
  for (const auto& note : std::span(slot).first(count)) {
    report.notes.push_back(checked(note));
    state_.escrow.push_back(note);
  }
  slot.erase(slot.begin(), slot.begin() + static_cast<std::ptrdiff_t>(count));
  tellEscrow(report);
  report.fromSlotAndEscrow[0] = static_cast<std::uint16_t>(count);
  if (!slot.empty()) report.action |= kMoreRemain;
  return answer(body, kAnswerHead, report);
}

// [6] where to. Notes on the path and rejected ones that wait go along.
MachineAnswer SimulatedMarsk::putAway(const Body& body) {
  OperationReport report;
  const auto area = body.at(6, 4);
  const auto unit = unitOfArea(area);
  if (!unit && area != kAreaCassettes) return failure(body, kAnswerHead, report, kNoSuchArea);
  report.fromSlotAndEscrow[1] = static_cast<std::uint16_t>(state_.escrow.size());
  for (auto* place : {&state_.escrow, &state_.path, &state_.rejected})
    for (const auto& note : std::exchange(*place, {})) {
      std::vector one{note};
      store(one, unit ? *unit : cassetteFor(note.note).value_or(state_.record.retractUnit()), report);
    }
  return answer(body, kAnswerHead, report);
}

std::optional<int> SimulatedMarsk::cassetteFor(const Note& note) const {
  for (int i = 0; !note.isDoubted() && i < kCassettes; ++i) {
    const auto& unit = state_.units[static_cast<std::size_t>(i)];
    if (!unit.missing && !unit.inoperative && state_.takesIn(i) && !state_.isFull(i) &&
        std::ranges::count(state_.record.noteList(i), note.code) != 0)
      return i;
  }
  // A host may set up a fifth cassette where four are fitted: its notes lie in the reject unit.
  const int last = kCassettes - 1;
  if (!state_.isFitted(last) && state_.record.takesIn(last)) return kRejectUnit;
  return std::nullopt;
}
