// The commands of a pay-in: the simulated recycler counts a customer's notes into its escrow, and stores them or gives
// them back.
#include <algorithm>
#include <utility>

#include "simulator/marsk/commands.h"

using namespace marsk;

namespace {

constexpr Byte kNotAccepted = 0x11;  // a reject code

NoteCode codeAt(std::span<const Byte> bytes, std::size_t place) {
  const auto byte = [&](std::size_t i) { return static_cast<Byte>(numberAt(bytes, place + i, 1)); };
  return {byte(0), byte(1), byte(2)};
}

// 0: no database knows it.
std::uint64_t valueOf(const State& state, const Note& note) {
  const auto kind = std::ranges::find(state.kinds, note.code, &NoteKind::code);
  return kind == state.kinds.end() ? 0 : kind->value;
}

}  // namespace

// Takes the notes of the slot in their order; refused ones lie there again.
MachineAnswer SimulatedMarsk::count(const Body& body) {
  OperationReport report;
  if (state_.shutterOpen) return countAnswer(body, report, kShutterBlocked);
  for (const auto& note : std::exchange(state_.slot, {})) {
    if (!passes()) {
      state_.slot.push_back(note);
      continue;
    }
    ++report.fromSlotAndEscrow[0];
    if (takes(body, note)) {
      report.notes.push_back(checked(note));
      state_.escrow.push_back(note);
    } else {
      report.notes.push_back({note.note, kNotAccepted, kReasonRefused, note.serial});
      report.moved.push_back({.block = kToSlot, .note = note, .standsOnce = true});
      state_.slot.push_back(note);
    }
  }
  toRefuse_.clear();
  return countAnswer(body, report, endJam());
}

// [7] notes and [9] the amount that the escrow may hold; [13] so many codes from [14] on are refused; with [297] 1
// only the code at [299] is taken.
bool SimulatedMarsk::takes(const Body& body, const MovingNote& moving) {
  const auto& note = moving.note;
  if (auto& refusals = toRefuse_[note.code]; refusals > 0) return --refusals, false;
  const auto value = valueOf(state_, note);
  if (value == 0 || checked(moving).reason == kReasonRefused) return false;
  for (std::size_t i = 0; i < body.at(13); ++i)
    if (codeAt(body.bytes, 14 + 3 * i) == note.code) return false;
  if (body.at(297) == 1 && codeAt(body.bytes, 299) != note.code) return false;
  auto amount = value;
  for (const auto& held : state_.escrow) amount += valueOf(state_, held.note);
  return state_.escrow.size() < body.at(7, 2) && amount <= body.at(9, 4);
}

// Before the shared part: [12] notes in the escrow, [18] those of level 2, [19] of level 3.
MachineAnswer SimulatedMarsk::countAnswer(const Body& body, OperationReport report, const std::string& error) {
  constexpr std::size_t kShared = 20;
  tellEscrow(report);
  auto given = error.empty() ? answer(body, kShared, report) : failure(body, kShared, report, error);
  putNumber(given.data, 12, 2, static_cast<std::uint32_t>(std::ssize(state_.escrow) + std::exchange(miscount_, 0)));
  for (const auto& held : state_.escrow)
    if (held.note.isDoubted()) ++given.data[held.note.level == kCounterfeitNote ? 18 : 19];
  return given;
}

MachineAnswer SimulatedMarsk::storeDeposit(const Body& body) {
  return emptyEscrow(body, [&](const MovingNote& note, OperationReport& report) {
    const int unit = note.note.isDoubted() ? state_.record.unitForDoubted(note.note)
                                           : cassetteFor(note.note).value_or(state_.record.rejectUnit());
    putInto(unit, note, report);
  });
}

// [6] 1: counterfeit and suspect notes come back, too.
MachineAnswer SimulatedMarsk::rollBack(const Body& body) {
  return emptyEscrow(body, [&](const MovingNote& note, OperationReport& report) {
    if (note.note.isDoubted() && body.at(6) != 1) return putInto(state_.record.unitForDoubted(note.note), note, report);
    report.notes.push_back(checked(note));
    report.moved.push_back({kToSlot, note});
    state_.slot.push_back(note);
  });
}

template <class Move>
MachineAnswer SimulatedMarsk::emptyEscrow(const Body& body, const Move& move) {
  OperationReport report;
  for (const auto& note : std::exchange(state_.escrow, {})) {
    if (passes()) {
      ++report.fromSlotAndEscrow[1];
      move(note, report);
    } else {
      state_.escrow.push_back(note);
    }
  }
  const auto error = endJam();
  return error.empty() ? answer(body, kAnswerHead, report) : failure(body, kAnswerHead, report, error);
}

bool SimulatedMarsk::passes() {
  if (jam_ && jam_->after == 0) return false;
  if (jam_) --jam_->after;
  return true;
}
