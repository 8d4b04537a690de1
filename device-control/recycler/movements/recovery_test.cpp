// Reject, retract and reset in front of the simulated device.
#include <gmock/gmock.h>

#include <thread>

#include "device-control/recycler/testing/marsk_faults.h"
#include "device-control/recycler/testing/pay_in_rig.h"
#include "platform/testing/traces.h"

using testing::HasSubstr;
using testing::Not;

namespace {

constexpr std::size_t kKindOfInitialise = 6, kAreaOfRetract = 6;  // places in their commands

void presentTen(MarskRig& rig) {
  EXPECT_EQ(rig.recycler->Dispense({10}, false, rig.delivered), 0);
  EXPECT_EQ(rig.recycler->Present(), 0);
}
void leaveTen(MarskRig& rig) {
  presentTen(rig);
  EXPECT_EQ(rig.recycler->CloseShutter(kPlainMove, true, true), 0);
  rig.bench.takeCommands();
}
// The shutter falls shut over a payout, and its customer has caught so many.
void payAndFallShut(MarskRig& rig, std::uint32_t notes, int grabbed) {
  using Shutter = SimulatedMarsk::Shutter;
  EXPECT_EQ(rig.recycler->Dispense({notes}, false, rig.delivered), 0);
  rig.bench.machine.setShutter(Shutter::FallsShut);
  rig.bench.machine.grabNotes(grabbed);
  EXPECT_NE(rig.recycler->Present(), 0);
  rig.bench.machine.setShutter(Shutter::Works);
}
// Four notes reach the slot, and one stays on the path.
void jam(MarskRig& rig) {
  rig.bench.machine.jamAfter(4, "123456");
  EXPECT_EQ(rig.recycler->Dispense({10}, false, rig.delivered), xfs::kHardwareError);
  rig.bench.takeCommands();
}

class Recovering : public testing::TestWithParam<int>, public MarskRig {
 protected:
  Recovering() : MarskRig(GetParam()) {}
  static void set(std::string_view name, int value) { Qel_SetRegIntValue(keys::kCommon, name, value); }
  int retract(std::uint16_t code) { return recycler->Retract({.area = code}); }
  std::uint32_t lastArea() { return numberAt(bench.lastSent('B').data, kAreaOfRetract, 4); }
  int notesInBox() { return bench.notesIn(kRetractUnit) + bench.notesIn(kForgeryUnit); }
};
INSTANTIATE_TEST_SUITE_P(Codes, Recovering, testing::Values(40, 128));

TEST_P(Recovering, ForgottenNotesGoIntoEachArea) {
  set("dwRtToRjcIfBinFull", 1);
  startReady();
  leaveTen(*this);
  EXPECT_EQ(retract(kToRetractUnit), 0);
  EXPECT_EQ(bench.takeCommands(), "ssABs9");
  EXPECT_EQ(lastArea(), kAreaRetract);
  EXPECT_EQ(record()->physicalUnits[kRetractUnit].ulCount, 1);
  EXPECT_EQ(record()->physicalUnits[kRetractUnit].ulInterCashInCount, 10);

  leaveTen(*this);
  EXPECT_EQ(retract(kToRetractUnit), 0);
  EXPECT_EQ(lastArea(), kAreaForgery);
  EXPECT_EQ(record()->physicalUnits[kRetractUnit].ulCount, 2);

  leaveTen(*this);
  EXPECT_EQ(retract(kToRejectUnit), 0);
  EXPECT_EQ(bench.notesIn(kRejectUnit), 10);
  leaveTen(*this);
  EXPECT_EQ(retract(kToCassette), 0);
  EXPECT_EQ(bench.notesIn(0), 970);

  leaveTen(*this);
  bench.afterCommand = [](char mi, DEV_RESP& response) {
    if (mi == 's') response.data.at(6) |= 0x88;  // both halves of the box are full
  };
  EXPECT_EQ(retract(kToRetractUnit), 0);
  EXPECT_EQ(lastArea(), kAreaReject);
  EXPECT_EQ(differences(), "");
}

// The slot is empty then, which alone would pass for a reject that is done.
TEST_P(Recovering, NotesInTheEscrowAreNotForgotten) {
  for (const bool answered : {true, false}) {
    startReady().Dispense({10}, false, delivered);
    const int before = bench.notesIn(kRejectUnit);
    if (!answered) bench.loseAnswer('A');
    bench.afterCommand = [&](char mi, DEV_RESP&) { bench.unplug(mi == 'A'); };
    EXPECT_EQ(recycler->Reject(), xfs::kHardwareError);
    bench.afterCommand = [](char, DEV_RESP&) {};
    bench.endpoint.clearFaults();
    bench.unplug(false);
    EXPECT_EQ(status().cashInStacker, kStackerNotEmpty);
    EXPECT_EQ(recycler->Reject(), 0);
    EXPECT_EQ(bench.notesIn(kRejectUnit), before + 10);
    EXPECT_EQ(status().cashInStacker, kStackerEmpty);
  }

  startReady().Dispense({10}, false, delivered);
  bench.afterCommand = [](char mi, DEV_RESP& response) {
    if (mi == 'B') response.data.at(14) |= ReplyWords::kInEscrow;  // one sticks there
  };
  EXPECT_EQ(retract(kToRetractUnit), xfs::kHardwareError);
}

TEST_P(Recovering, TheSensorsTellOfNotesThatNoWordNames) {
  bench.machine.with([](marsk::State& state) { state.namesNotes = false; });
  startReady().Dispense({10}, false, delivered);
  bench.machine.failNext('B', "123456");
  EXPECT_EQ(recycler->Reject(), xfs::kHardwareError);
  EXPECT_EQ(bench.notesInEscrow(), 10);
  EXPECT_EQ(status().cashInStacker, kStackerNotEmpty);
  EXPECT_EQ(reset(), 0);
  EXPECT_EQ(bench.notesOnTheirWay(), 0);
  EXPECT_EQ(status().cashInStacker, kStackerEmpty);
}

TEST_P(Recovering, ARejectAlsoTakesNotesThatWaitedForAFailedOne) {
  startReady();
  bench.machine.rejectNext(2);
  bench.machine.failNext('K', "123456");
  EXPECT_EQ(recycler->Dispense({10}, false, delivered), xfs::kHardwareError);
  EXPECT_EQ(recycler->Reject(), 0);
  EXPECT_EQ(bench.notesOnTheirWay(), 0);
  EXPECT_EQ(bench.notesIn(kRejectUnit), 12);
}

TEST_P(Recovering, AResetBringsTheDeviceIntoServiceAgain) {
  set("dwAutoRejectIfDispenseErr", 0);
  set("DisableIdleCheck", 1);
  startReady();
  for (const std::uint8_t mode : {kResetByDispenser | kResetDispenserDefault, +kResetByDispenser}) {
    jam(*this);
    EXPECT_EQ(status().device, kDeviceError);
    EXPECT_EQ(recycler->Reset(mode, 7, {.area = kToRetractUnit}), 0);
    EXPECT_THAT(bench.takeCommands(), HasSubstr("I"));
    EXPECT_EQ(bench.notesIn(kRejectUnit), 5);
    EXPECT_EQ(notesInBox(), mode == kResetByDispenser ? 5 : 0);
    EXPECT_EQ(status().device, kDeviceOnline);
    EXPECT_EQ(recycler->GetErrorCode(), kNoError);
    EXPECT_EQ(extraValues.of(xfs::kCdmStatus).at("ErrorCode"), kNoError);
    for (const auto& service : {options->GetCDM(), options->GetCIM()})
      EXPECT_EQ(Qel_GetRegStringValue(keys::kErrorCode, service, "", false), kNoError);
  }
  EXPECT_EQ(reset(), 0);
  EXPECT_THAT(bench.takeCommands(), Not(HasSubstr("I"))) << "no note has moved since the last one";
  bench.unplug(true);
  EXPECT_EQ(status().device, kDeviceOnline) << "an idle one that is away isn't told";
  bench.unplug(false);
  EXPECT_EQ(reset(), 0);
  EXPECT_THAT(bench.takeCommands(), HasSubstr("I")) << "it may have been switched off";
  presentTen(*this);
  EXPECT_EQ(differences(), "");
}

TEST_P(Recovering, AResetTakesUpADeviceThatCameLate) {
  bench.unplug(true);
  EXPECT_NE(start().Initialize(true, false), 0);
  EXPECT_NE(reset(), 0);
  bench.unplug(false);
  EXPECT_EQ(reset(), 0);
  EXPECT_EQ(record()->physicalUnits[0].ulCount, 1000);

  bench.machine.with([](marsk::State& state) { state.pulledOut = true; });
  EXPECT_EQ(status().device, kDeviceError);
  bench.machine.with([](marsk::State& state) { state.pulledOut = false; });
  EXPECT_EQ(status().device, kDeviceError);
  EXPECT_EQ(reset(), 0);
  EXPECT_EQ(status().device, kDeviceOnline);
}

// The failed reject has used up the initialise that a start leaves pending.
TEST_P(Recovering, AResetWithoutATargetGathersNotesInTheSlot) {
  startReady();
  bench.loseAnswer('A');
  jam(*this);
  bench.endpoint.clearFaults();
  EXPECT_EQ(delivered.counts[0], 4u) << "nobody knows that they have left the stacker";
  EXPECT_EQ(recycler->Reset(kResetByDispenser, 0, {}), 0);
  EXPECT_EQ(bench.lastSent('I').data.at(kKindOfInitialise), 2);
  EXPECT_THAT(bench.takeCommands(), Not(HasSubstr("9")));
  EXPECT_EQ(bench.notesInSlot(), 4);
  EXPECT_EQ(bench.notesOnTheirWay(), 4);
}

// With these options notes go by the slot after an error, but not those that a cash-in reset sends into the cassettes.
TEST_P(Recovering, AResetOverrulesOptionsWithoutWritingThem) {
  set("dwAutoRejectIfDispenseErr", 0);
  set("dwBetterNoteInfoThanErrRate", 1);
  set("dwStackOptionOnReset", 1);
  startReady();
  jam(*this);
  options->SetCurrentCommand(xfs::kCimReset);
  bench.afterCommand = [&](char, DEV_RESP&) { EXPECT_EQ(options->GetBetterNoteInfoThanErrRate(), 1u); };
  EXPECT_EQ(recycler->Reset(0, 1, {.area = kToCassette}), 0);
  EXPECT_EQ(bench.lastSent('I').data.at(kKindOfInitialise), 3);
  EXPECT_EQ(bench.notesIn(0), 996) << "the note of the path is back";
  EXPECT_EQ(notesInBox(), 4);
  EXPECT_THAT(tracesOf(bench.root), HasSubstr("Change [8] -> [1]"));

  jam(*this);
  EXPECT_EQ(recycler->Reset(0, 1, {.area = kToRetractUnit}), 0);
  EXPECT_EQ(bench.lastSent('I').data.at(kKindOfInitialise), 2);
}

TEST_P(Recovering, CounterfeitsGoAlongOnlyForOneRetract) {
  set("dwP6Control", 1);
  set("dwP6Level2StackPosition", 0x10800);
  startReady();
  leaveTen(*this);
  std::vector<std::pair<int, int>> sent;
  bench.afterCommand = [&](char mi, DEV_RESP& response) {
    if (mi != 'W') return;
    const auto held = InitialInfo::decode(std::span(response.data).subspan(12), GetParam());
    sent.emplace_back(held.head.p6Control, held.tail.level2Position);
    EXPECT_EQ(options->GetP6Level2StackPosition(), 0x10800u);
  };
  EXPECT_EQ(retract(kToRetractUnit), 0);
  EXPECT_EQ(bench.takeCommands(), "ssAWBWs9");
  EXPECT_EQ(sent, (std::vector<std::pair<int, int>>{{0, 0x400}, {1, 0x800}}));

  // The second 'W' fails: no notes are taken in before the device has the setting back.
  leaveTen(*this);
  bench.afterCommand = [&](char mi, DEV_RESP&) {
    if (mi == 'B') bench.failNext('W');
  };
  retract(kToRetractUnit);
  bench.failNext('W');
  EXPECT_NE(recycler->CashInStart(true), 0);
  bench.takeCommands();
  EXPECT_EQ(recycler->CashInStart(true), 0);
  EXPECT_EQ(bench.takeCommands(), "W");
}

TEST_P(Recovering, NotesThatAreClearedAwayAreNotDelivered) {
  set("dwAutoReject", 1);
  set("dwAutoRetract", 1);
  startReady();
  bench.machine.jamAfter(7);
  EXPECT_EQ(recycler->Dispense({10}, false, delivered), xfs::kCashUnitError);
  EXPECT_EQ(bench.notesIn(kRejectUnit), 7);
  EXPECT_EQ(delivered.amount, 0u);
  EXPECT_EQ(record()->presented.amount, 0);

  // What earlier bundles of the payout have given stays on record.
  presentTen(*this);
  bench.machine.takeNotes();
  bench.machine.jamAfter(7);
  EXPECT_EQ(recycler->Dispense({10}, true, delivered), xfs::kCashUnitError);
  EXPECT_EQ(record()->presented.amount, 1000);
  EXPECT_EQ(record()->presented.counts[0], 10);

  EXPECT_EQ(recycler->Dispense({10}, false, delivered), 0);
  bench.machine.setShutter(SimulatedMarsk::Shutter::StaysShut);
  EXPECT_EQ(recycler->Present(), xfs::kHardwareError);
  EXPECT_EQ(notesInBox(), 10);
  EXPECT_EQ(differences(), "");
}

TEST_P(Recovering, AnUnknownNoteStopsTheDeviceUntilItIsTakenOut) {
  set("dwDeviceStopIfUnknownDetected4RT", 1);
  startReady();
  presentTen(*this);
  bench.machine.insertNotes(0, 1);
  options->SetCurrentCommand(xfs::kCdmRetract);
  // A poll has seen the empty escrow, and goes on only after the retract.
  bench.afterCommand = [&, first = true](char, DEV_RESP&) mutable {
    if (std::exchange(first, false)) {
      EXPECT_EQ(retract(kToRetractUnit), xfs::kHardwareError);
    }
  };
  status();
  EXPECT_TRUE(recycler->IsCommandBlocked());
  EXPECT_EQ(bench.notesInEscrow(), 11);

  startReady();
  status();
  EXPECT_TRUE(recycler->IsCommandBlocked());
  bench.machine.clearEscrow();
  status();
  EXPECT_FALSE(recycler->IsCommandBlocked());
  EXPECT_FALSE(start().IsCommandBlocked());
}

// A test's notes and those of an earlier pay-in come back along with it.
TEST_P(Recovering, APayoutThatNobodyCouldReachIsDeniedAlsoAfterANewStart) {
  const std::pair<const char*, std::function<int()>> kWays[] = {
      {"a test",
       [&] {
         std::array<bool, kUnits> tested{};
         bool completed = false;
         return recycler->TestCashUnit({.area = kToRetractUnit}, tested, completed);
       }},
      {"a reject", [&] { return recycler->Reject(); }},
      {"a retract", [&] { return retract(kToRetractUnit); }},
      {"a reset", [&] { return reset(); }},
  };
  for (const auto& [way, takeBack] : kWays)
    for (const bool hasPayIn : {false, true})
      for (const int taken : {0, 1}) {
        SCOPED_TRACE(formatted("%s, pay-in %d, %d taken", way, int{hasPayIn}, taken));
        startReady();
        if (hasPayIn) {
          pay_in::begin(*this);
          EXPECT_EQ(pay_in::count(*this, {{100, 2}}), "1:2");
        }
        EXPECT_EQ(recycler->Dispense({3}, false, delivered), 0);
        recycler.reset();
        bench.machine.with([](marsk::State& state) { state.shutterOpen = true; });
        EXPECT_EQ(bench.machine.takeNotes(taken), taken);
        startReady();
        EXPECT_EQ(takeBack(), 0);
        EXPECT_EQ(bench.notesOnTheirWay(), 0);
        EXPECT_EQ(record()->presentState, taken == 0 ? kNotPresented : kPresentUnknown);
      }
}

// It has as many notes as the list of the last pay-in and the missing one together.
TEST_P(Recovering, AnEarlierPayoutInTheEscrowDoesntMakeUpForAMissingNoteAfterANewStart) {
  Qel_SetRegIntValue(keys::kRetract, "dwRetractToCSM", 2);
  startReady();
  pay_in::begin(*this);
  EXPECT_EQ(pay_in::count(*this, {{50, 1}}), "2:1");
  EXPECT_EQ(pay_in::store(*this), 0);
  EXPECT_EQ(recycler->Dispense({2}, false, delivered), 0);
  options->SetCurrentCommand(xfs::kCimRetract);
  EXPECT_EQ(recycler->Retract({.area = kToEscrow, .ofPayIn = false}), 0);
  EXPECT_EQ(bench.notesInEscrow(), 2);
  startReady();
  payAndFallShut(*this, 3, 1);
  EXPECT_EQ(recycler->Reject(), 0);
  EXPECT_EQ(record()->presentState, kPresentUnknown);
}

// A try that has failed has brought the payout itself there.
TEST_P(Recovering, APayoutInTheEscrowDoesntMakeUpForItsOwnMissingNote) {
  startReady();
  pay_in::begin(*this);
  EXPECT_EQ(pay_in::count(*this, {{50, 2}}), "2:2");
  startReady();
  payAndFallShut(*this, 2, 1);
  bench.loseAnswer('B');
  EXPECT_NE(recycler->Reject(), 0);
  bench.heal();
  bench.failNext('B');
  EXPECT_NE(recycler->Reject(), 0);
  bench.heal();
  EXPECT_EQ(reset(), 0);
  EXPECT_EQ(record()->presentState, kPresentUnknown);
}

TEST_P(Recovering, ADeviceThatEmptiesItsSlotTellsWhetherAPayoutCameBackWhole) {
  bench.machine.with([](marsk::State& state) { state.sweeps = true; });
  startReady();
  for (const bool rejectFails : {false, true})
    for (const int grabbed : {0, 1}) {
      SCOPED_TRACE(formatted("a reject fails %d, %d grabbed", int{rejectFails}, grabbed));
      const int before = bench.notesIn(kRejectUnit);
      payAndFallShut(*this, 3, grabbed);
      recycler->SetPresentStatus(kNotPresented, false);
      if (rejectFails) {
        bench.failNext('A');
        EXPECT_NE(recycler->Reject(), 0);
      }
      EXPECT_EQ(reset(), 0);
      EXPECT_EQ(bench.notesIn(kRejectUnit), before + 3 - grabbed);
      EXPECT_EQ(record()->presentState, grabbed == 0 ? kNotPresented : kPresentUnknown);
      bench.machine.takeNotes();
    }
}

TEST_P(Recovering, WhatHasComeBackIsntToldOfTheNextPayout) {
  startReady();
  leaveTen(*this);
  EXPECT_EQ(retract(kToRetractUnit), 0);
  EXPECT_EQ(extraValues.of(xfs::kCdmPresentStatus)["100"], "10");
  EXPECT_TRUE(recycler->SetPresentStatus(kNotPresented, true));
  EXPECT_TRUE(extraValues.of(xfs::kCdmPresentStatus).empty());
}

bool isAllPutAway(MarskRig& rig) { return rig.bench.notesOnTheirWay() == 0; }
void startJammed(MarskRig& rig) {
  Qel_SetRegIntValue(keys::kCommon, "dwAutoRejectIfDispenseErr", 0);
  rig.startReady();
  jam(rig);
}

const FaultedOperation kOperations[] = {
    {.name = "Retract",
     .exchanges = "ssABs9",
     .prepare = [](MarskRig& rig) { rig.startReady(), leaveTen(rig); },
     .run = [](MarskRig& rig) { return rig.recycler->Retract({.area = kToRetractUnit}); },
     .isDone = isAllPutAway},
    {.name = "Reset",
     .exchanges = "VsVRWFIVRWJMMssBABsABs9s",
     .prepare = startJammed,
     .run = [](MarskRig& rig) { return rig.reset(); },
     .isDone = isAllPutAway}};
INSTANTIATE_TEST_SUITE_P(Recovery, MarskFaults, MarskFaults::over(kOperations), MarskFaults::nameOf);

// For the thread sanitizer.
TEST(RecoveringAsked, BesideStatusPollsAndTheTicker) {
  MarskRig rig(128);
  rig.bench.fit(OuterKind::Usb);
  Qel_SetRegIntValue(CQelDevCommWrapper::keyOf("qel Shutter"), "dwShutterEPReset", 1);
  rig.startReady();
  std::jthread polls([&](const std::stop_token& stop) {
    while (pause(stop, std::chrono::milliseconds(2))) {
      rig.status();
      rig.recycler->GetShutterStatus(Shutter::Both);
      rig.recycler->IsCommandBlocked();
    }
  });
  for (int round = 0; round < 10; ++round) {
    leaveTen(rig);
    EXPECT_EQ(rig.recycler->Retract({.area = kToCassette}), 0);
    EXPECT_EQ(rig.reset(), 0);
  }
  EXPECT_EQ(rig.differences(), "");
}

}  // namespace
