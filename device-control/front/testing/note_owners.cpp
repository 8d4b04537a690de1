#include "device-control/front/testing/note_owners.h"

#include <set>
#include <utility>

using namespace marsk;

void NoteOwners::nextCustomer() {
  const std::lock_guard lock(mutex_);
  follow();
  ++customer_;
  const bool open = machine_.with([](State& state) {
    const bool isOpen = state.shutterOpen && !state.outerShutterShut;
    if (!isOpen)  // whoever has touched them behind it has gone
      for (auto& note : state.slot) note.touched = false;
    return isOpen;
  });
  for (auto& [serial, note] : notes_)
    if (open && note.place == Place::Slot && note.finder == kBank) note.finder = customer_;
}

void NoteOwners::beginPayIn() {
  const std::lock_guard lock(mutex_);
  for (auto& [serial, note] : notes_)
    if (note.place >= Place::Unit) note.owner = note.finder = note.taker = kBank;
}

void NoteOwners::settle() {
  const std::lock_guard lock(mutex_);
  follow();
  for (auto& [serial, note] : notes_) note.isBack = note.isBack && note.place != Place::Slot;
}

void NoteOwners::look() {
  const std::lock_guard lock(mutex_);
  follow();
  if (hand_) grabbed_ = grab(*hand_);
}

// A note that is new here was put in, or has left a cassette, for the customer of this moment. One that is nowhere lies
// in a unit.
void NoteOwners::follow() {
  machine_.with([this](const State& state) {
    std::set<std::string> moving;
    const bool open = state.shutterOpen && !state.outerShutterShut;
    const auto see = [&](const std::vector<MovingNote>& notes, Place place) {
      for (const auto& note : notes) {
        moving.insert(note.serial);
        const auto kind = std::ranges::find(state.kinds, note.note.code, &NoteKind::code);
        const int value = kind == state.kinds.end() ? 0 : static_cast<int>(kind->value);
        const bool paidIn = note.from == kOutside;
        const Owned fresh{.value = value,
                          .level = note.note.level,
                          .owner = paidIn ? customer_ : kBank,
                          .payout = paidIn      ? 0
                                    : isPayout_ ? customer_
                                                : kTest,
                          .giver = paidIn ? customer_ : 0,
                          .payIn = paidIn ? payIn_ : 0};
        auto& seen = notes_.try_emplace(note.serial, fresh).first->second;
        if (seen.place == Place::Hand) {  // it has fallen back
          seen.finder = customer_;
          if (seen.taker != customer_) seen.owner = kBank;
          seen.payIn = payIn_;
        }
        seen.isBack |= seen.place == Place::Inside && place == Place::Slot;
        seen.place = place;
        if (!open || place != Place::Slot) continue;
        seen.reached = true;
        if (seen.owner == kBank) seen.owner = customer_;
      }
    };
    see(state.slot, Place::Slot);
    for (const auto* inside : {&state.escrow, &state.path, &state.rejected}) see(*inside, Place::Inside);
    for (const auto& note : state.held) hand(notes_.at(note.serial));
    for (auto& [serial, note] : notes_)
      if (note.place < Place::Hand && !moving.contains(serial)) note.place = Place::Unit;
  });
}

NoteOwners::Motion NoteOwners::putIn(const std::vector<SimulatedMarsk::Bundle>& bundles) {
  const std::lock_guard lock(mutex_);
  follow();
  const bool wasEmpty = inSlot() == 0;
  const int given = machine_.insertNotes(bundles);
  follow();
  return {given, given != 0 && wasEmpty};
}

void NoteOwners::emptyEscrow() {
  const std::lock_guard lock(mutex_);
  follow();
  machine_.clearEscrow();
  for (auto& [serial, note] : notes_)
    if (note.place == Place::Inside) note.place = Place::Away;
  follow();
}

void NoteOwners::hand(Owned& note) const {
  if (note.place == Place::Hand) return;
  note.place = Place::Hand;
  note.reached = true;
  note.taker = customer_;
  if (note.owner == kBank) note.owner = customer_;
}

int NoteOwners::inSlot() const {
  return static_cast<int>(
      std::ranges::count_if(notes_, [](const auto& note) { return note.second.place == Place::Slot; }));
}

NoteOwners::Motion NoteOwners::grab(std::size_t most) {
  hand_.reset();
  machine_.with([](State& state) { state.handInSlot = false; });
  const bool wasEmpty = inSlot() == 0;
  const int taken = machine_.takeNotes(most);
  if (taken == 0) return {};
  for (const auto& note : machine_.lastTaken()) hand(notes_.at(note.serial));
  return {taken, !wasEmpty && inSlot() == 0};
}

NoteOwners::Motion NoteOwners::take(std::size_t most) {
  const std::lock_guard lock(mutex_);
  follow();
  if (grabbed_) return *std::exchange(grabbed_, std::nullopt);
  return grab(hand_.value_or(most));
}

bool NoteOwners::hasReachedIn() const {
  const std::lock_guard lock(mutex_);
  return hand_ || grabbed_;
}

bool NoteOwners::reachIn(std::size_t most) {
  const std::lock_guard lock(mutex_);
  const bool canReach = machine_.with([](State& state) {
    return state.handInSlot = state.shutterOpen && !state.outerShutterShut && !state.slot.empty();
  });
  if (canReach) hand_ = most;
  return canReach;
}
