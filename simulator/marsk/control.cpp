// The commands that ask, configure and start the simulated recycler, and those that move its shutter.
#include <utility>

#include "simulator/marsk/commands.h"

using namespace marsk;

namespace {

constexpr const char* kBlocked = "5F0101";

}  // namespace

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
