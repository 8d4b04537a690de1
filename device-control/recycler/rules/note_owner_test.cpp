#include "device-control/recycler/rules/note_owner.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <vector>

#include "device-control/support/xfs_codes.h"

namespace {

using enum NoteOwner;

constexpr DEVICESTATUS::Position slotWith(SlotState notes, ShutterState shutter) {
  return {.shutter = shutter, .status = notes};
}
constexpr auto kShut = slotWith(kSlotEmpty, kShutterClosed), kOpen = slotWith(kSlotEmpty, kShutterOpen),
               kShutIn = slotWith(kSlotNotEmpty, kShutterClosed), kWithinReach = slotWith(kSlotNotEmpty, kShutterOpen),
               kAway = slotWith(kSlotUnknown, kShutterUnknown);

struct Also {
  bool isLeftToCount = false, payInActive = false, payoutOnRecord = false, customerTakes = false, payInGone = false;
};

TEST(NoteOwner, FollowsTheNotes) {
  constexpr Also kPayIn{.payInActive = true};
  const struct {
    const char* story;
    NoteOwner was;
    DEVICESTATUS::Position before, then;
    int command;
    NoteOwner now;
    Also also{};
  } kCases[] = {
      {"somebody puts notes in", Nobody, kOpen, kWithinReach, 0, NextPayIn},
      {"and the shutter closes at once", Nobody, kOpen, kShutIn, 1307, NextPayIn},
      {"a pay-in begins over them", NextPayIn, kShutIn, kShutIn, xfs::kCimCashInStart, PayInCustomer, kPayIn},
      {"somebody puts notes in during one", Nobody, kOpen, kWithinReach, 0, PayInCustomer, kPayIn},
      {"nobody could reach the slot", Nobody, kShut, kShutIn, 0, Unclear},

      {"the count has refused them", Nobody, kOpen, kShutIn, xfs::kCimCashIn, PayInCustomer, kPayIn},
      {"they outlast their pay-in", PayInCustomer, kShutIn, kShutIn, xfs::kCimRetract, EarlierCustomer},
      {"a pay-in is given back", Nobody, kShut, kShutIn, xfs::kCimRollBack, EarlierCustomer},
      {"within reach, too", EarlierCustomer, kShutIn, kWithinReach, 1306, EarlierCustomer},
      {"but left there", EarlierCustomer, kWithinReach, kShutIn, 1307, EarlierCustomer},
      {"so not the next pay-in's", EarlierCustomer, kShutIn, kShutIn, xfs::kCimCashInStart, EarlierCustomer, kPayIn},
      {"or taken", EarlierCustomer, kWithinReach, kOpen, 0, Nobody},
      {"the device is away", EarlierCustomer, kShutIn, kAway, 0, EarlierCustomer},
      {"a retract ends in the slot", Nobody, kShut, kShutIn, xfs::kCimRetract, EarlierCustomer},
      {"after a pay-in that was taken back", Nobody, kShut, kShutIn, xfs::kCimRetract, Bank, {.payInGone = true}},

      {"notes are paid out", Nobody, kShut, kShutIn, xfs::kCdmDispense, PayoutCustomer},
      {"the customer may drop one", PayoutCustomer, kWithinReach, kOpen, 0, PayoutCustomer, {.customerTakes = true}},
      {"a pay-in is given back behind him", PayoutCustomer, kOpen, kShutIn, xfs::kCimRollBack, EarlierCustomer},
      {"but not over his notes", PayoutCustomer, kShutIn, kShutIn, xfs::kCimRollBack, PayoutCustomer},
      {"he is gone", PayoutCustomer, kOpen, kShut, 0, Nobody},
      {"a test has failed", Nobody, kShut, kShutIn, xfs::kCdmTestCashUnits, Bank},

      {"a reset changes nothing", PayoutCustomer, kShutIn, kShutIn, xfs::kCdmReset, PayoutCustomer},
      {"but brings notes out of the escrow", Nobody, kShut, kShutIn, xfs::kCdmReset, EarlierCustomer},
      {"which may be a payout's", Nobody, kShut, kShutIn, xfs::kCdmReset, Unclear, {.payoutOnRecord = true}},
      {"where only a payout could be", Nobody, kShut, kShutIn, xfs::kCdmReset, Bank, {.payInGone = true}},
      {"a pay-in counts them again",
       EarlierCustomer,
       kShutIn,
       kShutIn,
       xfs::kCimCashInStart,
       PayInCustomer,
       {true, true}},
  };
  for (const auto& [story, was, before, then, command, now, also] : kCases)
    EXPECT_EQ(ownerAfter(was, {before, then, command, also.isLeftToCount, also.payInActive, also.payoutOnRecord,
                               also.customerTakes, also.payInGone}),
              now)
        << story;
}

TEST(NoteOwner, IsNotGuessedAtAStart) {
  const auto record = std::make_unique<OPERATIONINFO>();
  for (const auto& [presentState, amount, owner] :
       {std::tuple(kNotPresented, 100, PayoutCustomer), {kNotPresented, 0, Unclear}, {kPresented, 100, Unclear}}) {
    record->presentState = presentState;
    record->presented.amount = amount;
    EXPECT_EQ(ownerAtStart(*record), owner) << presentState << " " << amount;
  }
}

TEST(NoteOwner, ListsOfPayInsNameOnlyTheirOwnNotes) {
  const struct {
    NoteOwner owner;
    std::vector<int> states;  // of the pay-ins that may list them
  } kCases[] = {
      {Nobody, {0, 1, 2, 3, 4, 5}},    {PayoutCustomer, {}},      {Bank, {}},
      {EarlierCustomer, {1, 3, 4, 5}}, {NextPayIn, {2, 3, 4, 5}}, {Unclear, {}},
  };
  for (const auto& [owner, states] : kCases)
    for (int state = kCashInOk; state <= kCashInReset; ++state)
      EXPECT_EQ(mayBePaidIn(owner, state), std::ranges::count(states, state) == 1) << static_cast<int>(owner) << state;
}

TEST(NoteOwner, NotesOfTheEscrowJoinOnlyTheirOwnInTheSlot) {
  const struct {
    const char* inEscrow;
    int payIn;
    bool isGone;
    bool joinsBanks, joinsPaidIn;
  } kCases[] = {
      {"an interrupted pay-in", kCashInUnknown, false, false, true},
      {"a retracted one, left there on purpose", kCashInRetracted, false, false, false},
      {"a payout after an interrupted pay-in", kCashInUnknown, true, true, false},
      {"a payout after a stored one", kCashInOk, false, true, false},
  };
  for (const auto& [inEscrow, payIn, isGone, joinsBanks, joinsPaidIn] : kCases) {
    EXPECT_EQ(mayGather(Bank, payIn, isGone), joinsBanks) << inEscrow;
    for (const auto owner : {NextPayIn, PayInCustomer})
      EXPECT_EQ(mayGather(owner, payIn, isGone), joinsPaidIn) << inEscrow;
    EXPECT_FALSE(mayGather(PayoutCustomer, payIn, isGone)) << "he would get them, too";
    for (const auto owner : {Nobody, EarlierCustomer, Unclear}) EXPECT_TRUE(mayGather(owner, payIn, isGone));
  }
}

TEST(NoteOwner, InTheEscrowFollowsFromThePayInsList) {
  EXPECT_EQ(ownerInEscrow({}), Nobody);
  EXPECT_EQ(ownerInEscrow({.holdsNotes = true, .payInActive = true, .payInHasCounted = true}), PayInCustomer);
  EXPECT_EQ(ownerInEscrow({.holdsNotes = true, .payInActive = true}), Bank) << "a payout was cut off";
  EXPECT_EQ(ownerInEscrow({.holdsNotes = true, .payInHasCounted = true}), Unclear);
}

}  // namespace
