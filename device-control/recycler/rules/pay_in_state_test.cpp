#include "device-control/recycler/rules/pay_in_state.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

using enum NoteOwner;
using enum PutAway::Event;

// Its list names two notes of the kind 1, and one that nobody knows was refused.
CashInStatus payInOf(CashInState state) {
  CashInStatus payIn{};
  payIn.status = state;
  payIn.refused = 1;
  payIn.notes.add(1, 2);
  return payIn;
}

TEST(PayInState, WhenDoesCategory1307Say3) {
  constexpr int kUnknown = 0;
  constexpr bool kSlot = true, kEscrow = true, kNone = false;
  constexpr auto kAsBefore = std::optional<CashInState>();
  const struct {
    const char* story;
    CashInState was;
    PutAway::Event event;
    bool inSlot, inEscrow;
    NoteOwner owner;
    std::vector<int> gained;  // their kinds; nothing for a retract that has failed
    std::optional<CashInState> now;
  } kCases[] = {
      // An active one: the list is made of the retract.
      {"it is retracted", kCashInActive, Retracted, kNone, kEscrow, Nobody, {1, 1}, kCashInRetracted},
      {"by 305", kCashInActive, RetractedByDispenser, kNone, kEscrow, Nobody, {1, 1}, kCashInRetracted},
      {"with refused notes", kCashInActive, Retracted, kSlot, kEscrow, PayInCustomer, {1, 1, 2}, kCashInRetracted},
      {"with a payout", kCashInActive, Retracted, kSlot, kEscrow, PayoutCustomer, {1, 1, 2}, kCashInUnknown},
      {"it can't be retracted", kCashInActive, Retracted, kNone, kEscrow, Nobody, {}, kCashInUnknown},
      {"it has no notes", kCashInActive, FoundNothing, kNone, kNone, Nobody, {}, kCashInUnknown},

      // Any other one: the units must have gained what the last count has listed.
      {"a crash, then all of it", kCashInUnknown, Retracted, kNone, kEscrow, Nobody, {1, 1}, kCashInRetracted},
      {"and the refused note", kCashInUnknown, Retracted, kSlot, kEscrow, Unclear, {1, 1, kUnknown}, kCashInRetracted},
      {"one too many of these",
       kCashInUnknown,
       Retracted,
       kSlot,
       kEscrow,
       Unclear,
       {1, 1, kUnknown, kUnknown},
       kCashInUnknown},
      {"or a known one", kCashInUnknown, Retracted, kSlot, kEscrow, Unclear, {1, 1, 2}, kCashInUnknown},
      {"he leaves what he is given back",
       kCashInRolledBack,
       Retracted,
       kSlot,
       kNone,
       EarlierCustomer,
       {1, 1},
       kCashInRetracted},
      {"he takes one", kCashInRolledBack, Retracted, kSlot, kNone, EarlierCustomer, {1}, kCashInUnknown},
      {"he changes one", kCashInRolledBack, Retracted, kSlot, kNone, EarlierCustomer, {1, 2}, kCashInUnknown},

      {"he takes one that was retracted into the slot",
       kCashInRetracted,
       Retracted,
       kSlot,
       kNone,
       EarlierCustomer,
       {1},
       kCashInUnknown},

      // Others' notes, or none.
      {"after a retract", kCashInRetracted, Retracted, kSlot, kNone, NextPayIn, {1, 1}, kAsBefore},
      {"and it lies in the escrow", kCashInRetracted, Retracted, kSlot, kEscrow, NextPayIn, {1, 1}, kAsBefore},
      {"nothing is found", kCashInOk, FoundNothing, kNone, kNone, Nobody, {}, kCashInOk},
      {"after it was given back", kCashInRolledBack, FoundNothing, kNone, kNone, Nobody, {}, kCashInRolledBack},
      {"after a retract", kCashInRetracted, FoundNothing, kNone, kNone, Nobody, {}, kCashInRetracted},
      {"where his notes lay", kCashInRetracted, FoundNothing, kSlot, kNone, EarlierCustomer, {}, kCashInUnknown},
      {"after a store", kCashInOk, Retracted, kSlot, kNone, NextPayIn, {1, 1}, kAsBefore},
      {"a payout", kCashInRolledBack, Retracted, kSlot, kNone, PayoutCustomer, {1, 1}, kAsBefore},
      {"305 knows only of active ones",
       kCashInUnknown,
       RetractedByDispenser,
       kNone,
       kEscrow,
       Nobody,
       {1, 1},
       kAsBefore},
  };
  for (const auto& [story, was, event, inSlot, inEscrow, owner, gained, now] : kCases) {
    PutAway notes{.event = event, .inSlot = inSlot, .inEscrow = inEscrow, .owner = owner, .worked = !gained.empty()};
    notes.isPayInGone = owner == NextPayIn && !inEscrow;
    for (const int kind : gained) notes.gained.add(kind, 1);
    EXPECT_EQ(payInStateAfter(payInOf(was), notes), now) << story;
  }
}

TEST(PayInState, WithoutAListIsFoundOnlyWhileActive) {
  for (const auto state : {kCashInActive, kCashInUnknown}) {
    auto payIn = payInOf(state);
    EXPECT_TRUE(mayFindPayIn(payIn, {.inEscrow = true}));
    payIn.notes = {};
    EXPECT_EQ(mayFindPayIn(payIn, {.inEscrow = true}), state == kCashInActive) << "they may be a payout's";
  }
}

TEST(PayInState, IsToldBeforeNotesMove) {
  const struct {
    CashInState was;
    NoteOwner owner;
    bool isPayInGone;
    bool isUnclear;
  } kCases[] = {{kCashInRolledBack, EarlierCustomer, false, true}, {kCashInRolledBack, Unclear, true, true},
                {kCashInRolledBack, NextPayIn, false, true},       {kCashInRolledBack, NextPayIn, true, false},
                {kCashInRolledBack, PayoutCustomer, false, false}, {kCashInRolledBack, Nobody, false, false},
                {kCashInOk, EarlierCustomer, false, false}};
  for (const auto& [was, owner, isPayInGone, isUnclear] : kCases)
    EXPECT_EQ(payInStateAfter(payInOf(was), {.owner = owner, .isPayInGone = isPayInGone}) == kCashInUnknown, isUnclear)
        << static_cast<int>(owner) << isPayInGone;
}

}  // namespace
