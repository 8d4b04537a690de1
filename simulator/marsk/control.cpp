// The commands that ask, configure and start the simulated recycler, and those that move its shutter.
#include <utility>

#include "simulator/marsk/commands.h"

using namespace marsk;

// [7] 0x80: the books of a unit may fall below 0.
MachineAnswer SimulatedMarsk::tellSystemInformation(const Body& body) {
  state_.negativeCounts = body.at(7) & 0x80;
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

// [6] kind 2 brings all notes that lie between the units and the slot into the slot. Kind 3 clears the path only: with
// [21] 1 into the reject unit, else into the escrow.
MachineAnswer SimulatedMarsk::initialise(const Body& body) {
  constexpr Byte kFull = 2;
  OperationReport report;
  state_.shutterOpen = false;
  moveNotes(state_.rejected, state_.path);
  if (body.at(6) == kFull) {
    moveNotes(state_.escrow, state_.slot);
    moveNotes(state_.path, state_.slot);
  } else {
    if (state_.sweeps) store(state_.slot, state_.record.rejectUnit(), report);
    if (body.at(21) == 1)
      store(state_.path, state_.record.rejectUnit(), report);
    else
      moveNotes(state_.path, state_.escrow);
  }
  state_.initialised = true;
  return answer(body, 268, report);
}

MachineAnswer SimulatedMarsk::beReady(const Body& body) { return answer(body, 284, {}); }

MachineAnswer SimulatedMarsk::doNothing(const Body& body) { return answer(body, kAnswerHead, {}); }

// [10] the host wants to know of folded notes.
MachineAnswer SimulatedMarsk::closeShutter(const Body& body) {
  OperationReport report;
  const bool stuck = shutter_ == Shutter::StaysOpen || (shutter_ == Shutter::WontClose && state_.shutterOpen);
  if (state_.handInSlot || stuck) return failure(body, kAnswerHead, report, kShutterBlocked);
  if (std::exchange(state_.shutterOpen, false)) {  // one that has fallen shut may have caught his hand
    for (auto& note : state_.slot) note.touched = false;
    if (std::exchange(dropsNote_, false) && !taken_.empty()) {
      state_.slot.push_back(taken_.back());
      taken_.pop_back();
      ++expected_;
    }
  }
  if (body.at(10) && state_.folded && !state_.slot.empty()) report.action |= kFoldedNote;
  return answer(body, kAnswerHead, report);
}

MachineAnswer SimulatedMarsk::openShutter(const Body& body) {
  OperationReport report;
  if (shutter_ != Shutter::StaysShut) report.action |= kShutterOpened;
  const bool opens = shutter_ == Shutter::Works || shutter_ == Shutter::WontClose;
  state_.shutterOpen = opens || shutter_ == Shutter::StaysOpen;
  for (auto& note : state_.slot) {
    note.touched = note.touched || shutter_ != Shutter::StaysShut;
    if (!state_.shutterOpen || std::exchange(note.presented, true) || note.from == kOutside) continue;
    ++state_.units[static_cast<std::size_t>(note.from)].counters.presented;
  }
  if (shutter_ != Shutter::StaysShut && !state_.outerShutterShut) letGrab();
  return opens ? answer(body, kAnswerHead, report) : failure(body, kAnswerHead, report, kShutterBlocked);
}
