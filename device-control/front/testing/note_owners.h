// Whose the notes are that move through the simulated recycler, by what physically happens there. The service is never
// asked: what it tells is compared with this.
#pragma once

#include <algorithm>
#include <atomic>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "simulator/marsk/marsk.h"

class NoteOwners {
 public:
  static constexpr int kBank = 0, kTest = -1;  // customers have the numbers from 1 on

  explicit NoteOwners(SimulatedMarsk& machine) : machine_(machine) {}

  // What the one before has left at the open shutter is his, too: nobody keeps him from taking it.
  void nextCustomer();
  int customer() const { return customer_; }
  // What lies in the units, or was taken, is nobody's business in the pay-in that begins.
  void beginPayIn();

  // What is put in from now on counts for this pay-in; 0: for none yet. So do those in the slot that `others` names.
  template <class Condition>
  void countFor(int payIn, const Condition& others) {
    const std::lock_guard lock(mutex_);
    follow();
    payIn_ = payIn;
    for (auto& [serial, note] : notes_)
      if (note.place == Place::Slot && others(note)) note.payIn = payIn;
  }

  void settle();  // what lies in the slot now counts as having come there from outside

  void look();  // after each command of the host
  // What leaves the cassettes from now on is a payout, or belongs to the bank.
  void payOut(bool isPayout) { isPayout_ = isPayout; }

  struct Motion {
    int notes = 0;         // that have moved
    bool isWhole = false;  // nothing lay in the slot before they came, or is left there
  };
  Motion putIn(const std::vector<SimulatedMarsk::Bundle>& bundles);
  Motion take(std::size_t most);
  // His hand is in the slot. It takes so many behind the next movement of the device, or when he is told to take.
  bool reachIn(std::size_t most);
  bool hasReachedIn() const;  // and hasn't been told to take since

  void emptyEscrow();  // by an operator

  enum class Place {
    Slot,
    Inside,
    Unit,
    Hand,
    Away
  };  // inside: in the escrow or on the path; away: an operator has it
  struct Owned {
    int value = 0;
    Byte level = marsk::kGenuineNote;
    bool isOf(int customer) const { return owner == customer || (finder != kBank && customer >= finder); }

    int owner = kBank;
    int finder = kBank;    // he and those after him found it at the open shutter
    int payout = 0;        // the customer that it was paid out to; kTest: nobody, but it has left a cassette
    int giver = 0;         // who has put it in first
    int payIn = 0;         // the one that it counts for, where a day numbers them
    bool reached = false;  // it lay at an open shutter
    bool isBack = false;   // it has come into the slot from inside
    Place place = Place::Slot;
    int taker = 0;  // who has it in his hand
  };
  template <class Condition>
  int amountWhere(const Condition& condition) const {
    const std::lock_guard lock(mutex_);
    int amount = 0;
    for (const auto& [serial, note] : notes_)
      if (condition(note)) amount += note.value;
    return amount;
  }
  using Kinds = std::map<int, int>;  // how many notes of each value; without those that nobody knows
  template <class Condition>
  Kinds kindsWhere(const Condition& condition) const {
    const std::lock_guard lock(mutex_);
    Kinds kinds;
    for (const auto& [serial, note] : notes_)
      if (note.value != 0 && condition(note)) ++kinds[note.value];
    return kinds;
  }
  template <class Condition>
  int countWhere(const Condition& condition) const {
    const std::lock_guard lock(mutex_);
    return static_cast<int>(std::ranges::count_if(notes_, [&](const auto& note) { return condition(note.second); }));
  }

 private:
  void follow();
  void hand(Owned& note) const;
  Motion grab(std::size_t most);
  int inSlot() const;

  SimulatedMarsk& machine_;
  mutable std::mutex mutex_;  // guards what follows; taken before the machine's
  int customer_ = kBank, payIn_ = 0;
  std::atomic<bool> isPayout_ = false;
  std::optional<std::size_t> hand_;     // in the slot: it will take so many
  std::optional<Motion> grabbed_;       // by that hand
  std::map<std::string, Owned> notes_;  // by their serial numbers
};
