// What a customer, an operator or a test does to the simulated recycler from outside.
#include <algorithm>
#include <utility>

#include "simulator/marsk/commands.h"

using namespace marsk;

int SimulatedMarsk::takeNotes(std::size_t most) {
  const std::lock_guard lock(mutex_);
  if (!isWithinReach() && state_.held.empty()) return 0;
  taken_ = std::exchange(state_.held, {});
  if (auto& slot = state_.slot; isWithinReach() && !slot.empty()) {
    const auto end = slot.begin() + static_cast<std::ptrdiff_t>(std::min(slot.size(), most));
    expected_ -= static_cast<int>(end - slot.begin());
    taken_.insert(taken_.end(), slot.begin(), end);
    slot.erase(slot.begin(), end);
    if (slot.empty()) state_.skewed = state_.folded = false;
  }
  return static_cast<int>(taken_.size());
}

std::vector<MovingNote> SimulatedMarsk::lastTaken() {
  const std::lock_guard lock(mutex_);
  return taken_;
}

NoteCode SimulatedMarsk::codeOf(std::uint32_t value) const {
  constexpr NoteCode kForeign{1, 0xFF, 0xFF};
  const auto kind = std::ranges::find(state_.kinds, value, &NoteKind::value);
  return kind == state_.kinds.end() ? kForeign : kind->code;
}

int SimulatedMarsk::insertNotes(const std::vector<Bundle>& bundles) {
  const std::lock_guard lock(mutex_);
  if (!isWithinReach()) return 0;
  taken_.clear();  // whoever puts notes in drops none of those before
  int inserted = 0;
  for (const auto& [value, notes, level] : bundles)
    for (int i = 0; i < notes; ++i, ++inserted)
      state_.slot.push_back({.note = {codeOf(value), level}, .serial = nextSerial()});
  expected_ += inserted;
  return inserted;
}

void SimulatedMarsk::refuseNext(std::uint32_t value, int count) {
  const std::lock_guard lock(mutex_);
  toRefuse_[codeOf(value)] = count;
}

void SimulatedMarsk::miscount(int notes) {
  const std::lock_guard lock(mutex_);
  miscount_ = notes;
}

int SimulatedMarsk::clearEscrow(std::size_t most) {
  const std::lock_guard lock(mutex_);
  auto& escrow = state_.escrow;
  const auto taken = static_cast<int>(std::min(most, escrow.size()));
  escrow.erase(escrow.begin(), escrow.begin() + taken);
  expected_ -= taken;
  return taken;
}

void SimulatedMarsk::dropNote() {
  const std::lock_guard lock(mutex_);
  dropsNote_ = true;
}

void SimulatedMarsk::holdNotes(int notes) {
  const std::lock_guard lock(mutex_);
  toHold_ = notes;
}

void SimulatedMarsk::grabNotes(int notes) {
  const std::lock_guard lock(mutex_);
  toGrab_ = notes;
}

void SimulatedMarsk::openForAMoment() {
  const std::lock_guard lock(mutex_);
  if (state_.shutterOpen) letGrab();
}

void SimulatedMarsk::letGrab() {
  for (auto& slot = state_.slot; toGrab_ > 0 && !slot.empty(); --toGrab_, --expected_) {
    state_.held.push_back(slot.back());
    slot.pop_back();
  }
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

void SimulatedMarsk::mend() {
  const std::lock_guard lock(mutex_);
  jam_.reset();
  failures_.clear();
  toRefuse_.clear();
  toReject_ = {};
  miscount_ = toHold_ = toGrab_ = 0;
  dropsNote_ = false;
  shutter_ = Shutter::Works;
  state_.skewed = state_.folded = false;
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
  load(unit, notes);
  const std::lock_guard lock(mutex_);
  auto& filled = state_.units.at(static_cast<std::size_t>(unit));
  filled.books = filled.notes;
}

// A cassette whose switches were set by hand gets the kind that they name; else the host's list decides.
void SimulatedMarsk::load(int unit, int notes) {
  const std::lock_guard lock(mutex_);
  auto& loaded = state_.units.at(static_cast<std::size_t>(unit));
  auto codes = state_.record.noteList(std::min(unit, kRejectUnit));
  const std::size_t set = loaded.dip & 0x0F;
  if (set >= 1 && set <= state_.kinds.size() && (codes.empty() || set != static_cast<std::size_t>(unit) + 1))
    codes = {state_.kinds[set - 1].code};
  loaded.notes.clear();
  if (notes > 0) loaded.notes[{codes.at(0)}] = notes;
  expected_ = notesInside();
}
