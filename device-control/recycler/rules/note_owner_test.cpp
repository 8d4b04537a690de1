#include "device-control/recycler/rules/note_owner.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <memory>
#include <vector>

#include "device-control/support/xfs_codes.h"

namespace {

using enum NoteOwner;
using enum Countable;

constexpr DEVICESTATUS::Position slotWith(SlotState notes, ShutterState shutter) {
  return {.shutter = shutter, .status = notes};
}
constexpr auto kShut = slotWith(kSlotEmpty, kShutterClosed), kOpen = slotWith(kSlotEmpty, kShutterOpen),
               kShutIn = slotWith(kSlotNotEmpty, kShutterClosed), kWithinReach = slotWith(kSlotNotEmpty, kShutterOpen),
               kAway = slotWith(kSlotUnknown, kShutterUnknown);

struct Also {
  bool inEscrow = false, payoutOnRecord = false, customerTakes = false, leavesThem = false, hasNoList = false;
};
constexpr Also kReset{.leavesThem = true}, kResetWithPayout{.payoutOnRecord = true, .leavesThem = true};

// A look at the slot: what has happened since the last one, and what is known then.
struct Look {
  const char* what;
  DEVICESTATUS::Position slot;
  int command;
  CashInState payIn;
  NoteOwner owner;
  Countable countable;
  bool isPayInGone;
  Also also{};
};

// From a new start on.
void follow(const std::vector<Look>& story) {
  SlotNotes notes;
  for (const auto& [what, slot, command, payIn, owner, countable, isPayInGone, also] : story) {
    notes = after(notes, {.slot = slot,
                          .isEscrowEmpty = !also.inEscrow,
                          .mayHoldPayIn = isUnfinished(payIn) && !also.hasNoList,
                          .payIn = payIn,
                          .command = command,
                          .leavesThem = also.leavesThem,
                          .payoutOnRecord = also.payoutOnRecord,
                          .customerTakes = also.customerTakes});
    EXPECT_EQ(notes.owner, owner) << story.back().what << ": " << what;
    EXPECT_EQ(notes.countable, countable) << story.back().what << ": " << what;
    EXPECT_EQ(notes.isPayInGone, isPayInGone) << story.back().what << ": " << what;
  }
}

TEST(NoteOwner, FollowsTheNotesFromLookToLook) {
  constexpr bool kGone = true, kThere = false;
  constexpr auto kOk = kCashInOk, kActive = kCashInActive, kBack = kCashInRolledBack, kLeft = kCashInUnknown;
  const Look kNothing{"nothing lies there", kShut, 0, kOk, Nobody, Never, kGone};
  const std::vector<Look> kStories[] = {
      {kNothing,
       {"somebody puts notes in", kWithinReach, 0, kOk, NextPayIn, Now, kGone},
       {"the shutter closes", kShutIn, 1307, kOk, NextPayIn, Now, kGone},
       {"a pay-in begins over them", kShutIn, xfs::kCimCashInStart, kActive, PayInCustomer, OnceLeftByReset, kThere},
       {"the device is away", kAway, 0, kActive, PayInCustomer, OnceLeftByReset, kThere},
       {"it is interrupted", kShutIn, 0, kLeft, EarlierCustomer, OnceLeftByReset, kThere},
       {"a reset leaves them there", kShutIn, xfs::kCdmReset, kLeft, EarlierCustomer, Now, kThere, kReset},
       {"he could take them", kWithinReach, 1306, kLeft, EarlierCustomer, Now, kThere},
       {"the next one counts them", kShutIn, xfs::kCimCashInStart, kActive, PayInCustomer, OnceLeftByReset, kThere},
       {"the reset ends it", kShutIn, xfs::kCimReset, kCashInReset, EarlierCustomer, Now, kThere, kReset},
       {"it is retracted into the slot", kShutIn, xfs::kCimRetract, kCashInRetracted, EarlierCustomer, Never, kThere},
       {"he takes them", kOpen, 0, kCashInRetracted, Nobody, Never, kThere},
       {"and is gone", kShut, 0, kCashInRetracted, Nobody, Never, kGone}},

      {kNothing,
       {"a count refuses notes", kShutIn, xfs::kCimCashIn, kActive, PayInCustomer, OnceLeftByReset, kThere},
       {"and then takes them", kShut, xfs::kCimCashIn, kActive, Nobody, OnceLeftByReset, kThere, {.inEscrow = true}},
       {"they are given back", kShutIn, xfs::kCimRollBack, kBack, EarlierCustomer, Never, kThere},
       {"but left there", kWithinReach, 1306, kBack, EarlierCustomer, Never, kThere},
       {"the next one begins", kWithinReach, xfs::kCimCashInStart, kActive, EarlierCustomer, Never, kThere},
       {"and is interrupted", kShutIn, xfs::kCdmReset, kLeft, EarlierCustomer, Never, kThere, kReset}},

      // What a reset brings out of the escrow.
      {{"an interrupted pay-in", kShut, 0, kLeft, Nobody, OnceLeftByReset, kThere, {.inEscrow = true}},
       {"is brought", kShutIn, xfs::kCdmReset, kLeft, EarlierCustomer, Now, kThere, kReset}},
      {{"one with a payout", kShut, 0, kLeft, Nobody, OnceLeftByReset, kThere, {.inEscrow = true}},
       {"is brought", kShutIn, xfs::kCdmReset, kLeft, Unclear, Never, kThere, kResetWithPayout}},
      {{"a payout after one without a list",
        kShut,
        0,
        kLeft,
        Nobody,
        Never,
        kThere,
        {.inEscrow = true, .hasNoList = true}},
       {"is brought", kShutIn, xfs::kCdmReset, kLeft, EarlierCustomer, Never, kThere, kReset}},
      {{"a retracted one", kShut, 0, kCashInRetracted, Nobody, Never, kThere, {.inEscrow = true}},
       {"is brought", kShutIn, xfs::kCdmReset, kCashInReset, EarlierCustomer, Never, kThere, kReset},
       {"and left once more", kShutIn, xfs::kCdmReset, kCashInReset, EarlierCustomer, Never, kThere, kReset}},
      {{"a payout after one that was put away", kShut, 0, kLeft, Nobody, OnceLeftByReset, kGone},
       {"is brought", kShutIn, xfs::kCdmReset, kLeft, Bank, Never, kGone, kReset}},

      {{"an interrupted pay-in was put away", kShut, 0, kLeft, Nobody, OnceLeftByReset, kGone},
       {"a note is read and left", kShutIn, 1316, kLeft, NextPayIn, Never, kGone},
       {"a reset changes nothing", kShutIn, xfs::kCdmReset, kLeft, NextPayIn, Never, kGone, kReset},
       {"nor does the next one", kWithinReach, xfs::kCimCashInStart, kActive, NextPayIn, Never, kGone}},
      {{"an interrupted pay-in", kShut, 0, kLeft, Nobody, OnceLeftByReset, kThere, {.inEscrow = true}},
       {"is brought", kShutIn, xfs::kCdmReset, kLeft, EarlierCustomer, Now, kThere, kReset},
       {"a note is read with it", kWithinReach, 1316, kLeft, EarlierCustomer, Never, kThere}},
      {kNothing,
       {"a note is put in", kWithinReach, 0, kOk, NextPayIn, Now, kGone},
       {"but only for its signature", kShutIn, 1316, kOk, NextPayIn, Never, kGone}},

      {kNothing,
       {"notes are paid out", kShutIn, xfs::kCdmDispense, kOk, PayoutCustomer, Never, kGone},
       {"a reset changes nothing", kShutIn, xfs::kCdmReset, kOk, PayoutCustomer, Never, kGone, kReset},
       {"nor does an empty pay-in", kShutIn, xfs::kCimRollBack, kBack, PayoutCustomer, Never, kGone},
       {"he takes them, and may drop one", kOpen, 0, kBack, PayoutCustomer, Never, kGone, {.customerTakes = true}},
       {"a pay-in comes back behind him", kShutIn, xfs::kCimRollBack, kBack, EarlierCustomer, Never, kThere}},

      {kNothing, {"a test has failed", kShutIn, xfs::kCdmTestCashUnits, kOk, Bank, Never, kGone}},
      {kNothing,
       {"nobody could reach the slot", kShutIn, 0, kLeft, Unclear, Never, kThere},
       {"a reset changes nothing", kShutIn, xfs::kCdmReset, kLeft, Unclear, Never, kThere, kReset}},
  };
  for (const auto& story : kStories) follow(story);
}

TEST(NoteOwner, IsNotGuessedAtAStart) {
  const auto record = std::make_unique<OPERATIONINFO>();
  for (const auto& [presentState, amount, owner] :
       {std::tuple(kNotPresented, 100, PayoutCustomer), {kNotPresented, 0, Unclear}, {kPresented, 100, Unclear}}) {
    record->presentState = presentState;
    record->presented.amount = amount;
    const Also also{.payoutOnRecord = mayWait(*record)},
        reset{.payoutOnRecord = also.payoutOnRecord, .leavesThem = true};
    follow({{"found", kShutIn, 0, kCashInUnknown, owner, Never, false, also},
            {"after a reset", kShutIn, xfs::kCdmReset, kCashInUnknown, owner, Never, false, reset}});
  }
}

TEST(NoteOwner, ListsOfPayInsNameOnlyTheirOwnNotes) {
  const struct {
    NoteOwner owner;
    std::vector<int> states;  // of the pay-ins that may list them
  } kCases[] = {
      {Nobody, {0, 1, 2, 3, 4, 5}},    {PayoutCustomer, {}},   {Bank, {}},
      {EarlierCustomer, {1, 3, 4, 5}}, {NextPayIn, {3, 4, 5}}, {Unclear, {}},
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
    bool isShared = false;
  } kCases[] = {
      {"an interrupted pay-in", kCashInUnknown, false, false, true},
      {"the same, with change that was retracted to it", kCashInUnknown, false, false, false, true},
      {"a retracted one, left there on purpose", kCashInRetracted, false, false, false},
      {"a payout after an interrupted pay-in", kCashInUnknown, true, true, false},
      {"a payout after a stored one", kCashInOk, false, true, false},
  };
  for (const auto& [inEscrow, payIn, isGone, joinsBanks, joinsPaidIn, isShared] : kCases) {
    const auto joins = [&, payIn = payIn, isGone = isGone, isShared = isShared](NoteOwner owner) {
      return mayGather({.owner = owner, .isPayInGone = isGone, .isEscrowShared = isShared}, payIn);
    };
    EXPECT_EQ(joins(Bank), joinsBanks) << inEscrow;
    for (const auto owner : {NextPayIn, PayInCustomer}) EXPECT_EQ(joins(owner), joinsPaidIn) << inEscrow;
    EXPECT_FALSE(joins(PayoutCustomer)) << "he would get them, too";
    for (const auto owner : {Nobody, EarlierCustomer, Unclear}) EXPECT_TRUE(joins(owner));
  }
}

TEST(NoteOwner, InTheEscrowFollowsFromThePayInsList) {
  EXPECT_EQ(ownerInEscrow({}), Nobody);
  EXPECT_EQ(ownerInEscrow({.holdsNotes = true, .payInActive = true, .payInHasCounted = true}), PayInCustomer);
  EXPECT_EQ(ownerInEscrow({.holdsNotes = true, .payInActive = true}), Bank) << "a payout was cut off";
  EXPECT_EQ(ownerInEscrow({.holdsNotes = true, .payInHasCounted = true}), Unclear);
}

}  // namespace
