#include "device-control/front/testing/note_owners.h"

#include <set>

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
    if (note.place >= Place::Unit) note.owner = note.finder = kBank;
}

void NoteOwners::look() {
  const std::lock_guard lock(mutex_);
  follow();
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
                          .payout = paidIn ? 0 : customer_,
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

int NoteOwners::putIn(const std::vector<SimulatedMarsk::Bundle>& bundles) {
  const std::lock_guard lock(mutex_);
  const int given = machine_.insertNotes(bundles);
  follow();
  return given;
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

int NoteOwners::take(std::size_t most) {
  const std::lock_guard lock(mutex_);
  follow();
  const int taken = machine_.takeNotes(most);
  if (taken == 0) return 0;
  for (const auto& note : machine_.lastTaken()) hand(notes_.at(note.serial));
  return taken;
}
