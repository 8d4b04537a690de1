#include "device-control/recycler/marsk.h"

#include <signal.h>
#include <sys/mman.h>
#include <sys/wait.h>

#include <future>

#include "device-control/recycler/testing/marsk_faults.h"
#include "device-control/recycler/testing/operator_rig.h"
#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "device-control/support/xfs_codes.h"
#include "platform/ini_file.h"
#include "platform/testing/replacements.h"
#include "platform/text.h"

namespace {

class Marsk : public testing::TestWithParam<int>, public MarskRig {
 protected:
  Marsk() : MarskRig(GetParam()) {}
  bool isLarge() const { return GetParam() == 128; }
};
INSTANTIATE_TEST_SUITE_P(Codes, Marsk, testing::Values(40, 128));

TEST_P(Marsk, RepliesLieWhereBothSidesExpectThem) {
  startReady();
  const auto send = [&](const CommandRow& row, std::initializer_list<std::pair<std::size_t, int>> fields) {
    auto data = commandData(row.mi, std::vector<Byte>(row.size));
    for (const auto& [place, value] : fields) putNumber(data, place, 2, value);
    const DEV_CMD command{.bulkMi = static_cast<Byte>(row.mi), .data = data};
    DEV_RESP response;
    bench.entries().ExecuteCommand("qel GVorn", &command, 1000, &response);
    return response.data;
  };
  const auto replyIn = [&](const std::vector<Byte>& answer) {
    return OperationReply(std::span(answer).subspan(12), {GetParam(), false});
  };
  bench.machine.rejectNext(1);
  const auto paid = send(commands::kDispense, {{7, 1}, {8, 10}, {72, 10}});
  EXPECT_EQ(replyIn(paid).picked(0), 11);
  EXPECT_EQ(numberAt(paid, isLarge() ? 5033 : 3449, 2), 11u);
  EXPECT_EQ(replyIn(paid).delivered().total(0), 10);
  EXPECT_EQ(numberAt(paid, isLarge() ? 14305 : 6385, 2), 10u);
  EXPECT_EQ(replyIn(paid).content(0).count(0, 0), 989);
  EXPECT_EQ(replyIn(paid).counters(0).dispensed, 10);
  EXPECT_EQ(replyIn(paid).note(0).rejectCode != 0, true);
  const auto retracted = send(commands::kRetractFromSlot, {});
  EXPECT_EQ(replyIn(retracted).moved(7).total(0), 10);
  EXPECT_EQ(numberAt(retracted, isLarge() ? 15847 : 6871, 2), 10u);
}

// The first answer comes in the clear, and anybody may have changed what it tells of the channel.
TEST_P(Marsk, SettlesItsChannelByWhatIsSealed) {
  static std::string overOldChannel;
  auto entries = bench.entries();
  entries.SecureExecuteCommand = [](const char* name, const DEV_CMD* command, std::int32_t timeout,
                                    DEV_RESP* response) {
    if (command->bulkMi) overOldChannel += static_cast<char>(command->bulkMi);
    return in_process::ExecuteCommand(name, command, timeout, response);
  };
  const auto begin = [&] {
    overOldChannel.clear();
    recycler.reset();
    options = std::make_unique<CQelVornProperty>();
    recycler = std::make_unique<CMarsk>(*options, extraValues, entries);
    EXPECT_EQ(recycler->ConnectDevice(), 0);
    EXPECT_EQ(recycler->Initialize(true, false), 0);
    return overOldChannel;
  };
  EXPECT_EQ(begin(), "") << "a test version is spoken to in the clear";

  bench.machine.with([](marsk::State& state) { state.versions.main = "V011112", state.capability = 0x11; });
  bench.afterCommand = [isFirst = true](char mi, DEV_RESP& response) mutable {
    constexpr std::size_t kCapability = 74;
    if (mi == 'V' && std::exchange(isFirst, false)) response.data.at(kCapability) = 0;
  };
  EXPECT_EQ(begin(), "V");
}

// A device error always comes in the clear. It doesn't change how the device's answers are read.
TEST_P(Marsk, ARefusalChangesNoFormOverTheSecureChannel) {
  bench.machine.with([](marsk::State& state) { state.versions.main = "V011112", state.capability = 0x11; });
  startReady();
  EXPECT_EQ(recycler->Dispense({3}, false, delivered), 0);
  bench.afterCommand = [](char mi, DEV_RESP& response) {
    constexpr std::size_t kLongLists = 73;
    if (mi != 'V') return;
    response.result = kResultDeviceError;
    response.data.at(kLongLists) ^= 1;
  };
  EXPECT_EQ(reset(), xfs::kHardwareError);
  bench.afterCommand = [](char, DEV_RESP&) {};
  EXPECT_EQ(recycler->Retract({.area = kToRetractUnit}), 0);
  EXPECT_EQ(differences(), "");
}

TEST_P(Marsk, PaysTenNotes) {
  start();
  EXPECT_EQ(recycler->Initialize(true, false), 0);
  EXPECT_EQ(bench.takeCommands(), "VVRWFI9sJMM");
  EXPECT_EQ(recycler->GetErrorCode(), "0000000");

  Replacements replacements(options->GetConfigDir());
  EXPECT_EQ(recycler->Dispense({10}, false, delivered), 0);
  EXPECT_LE(replacements.take("VornOPERATIONINFO.dat"), 3);
  EXPECT_EQ(bench.takeCommands(), "7s");
  EXPECT_EQ(delivered.amount, 1000u);
  EXPECT_EQ(delivered.currency, "USD");
  EXPECT_EQ(delivered.counts[0], 10u);
  const auto record = this->record();
  EXPECT_EQ(record->physicalUnits[0].ulCount, 990);
  EXPECT_EQ(record->presented.amount, 1000);
  EXPECT_EQ(record->presentState, kNotPresented);
  EXPECT_EQ(setting("DispCST1"), "10 10 10  0  0  0  0  0  0");
  EXPECT_EQ(setting("LastDispNotes"), "10,0,0,0,0");

  EXPECT_EQ(recycler->Present(), 0);
  EXPECT_EQ(bench.takeCommands(), "sEs");
  EXPECT_EQ(status().output.status, 1);
  EXPECT_EQ(bench.machine.takeNotes(), 10);
  EXPECT_EQ(status().output.status, 0);
  EXPECT_EQ(recycler->CloseShutter(0, false, false), 0);
  EXPECT_EQ(recycler->Ready(), 0);
  EXPECT_EQ(differences(), "");

  // What stands on the disk is what a new process sees.
  const auto before = this->record();
  start();
  EXPECT_TRUE(std::ranges::equal(bytesOf(before->physicalUnits), bytesOf(this->record()->physicalUnits)));
  EXPECT_EQ(dispenseInfoAtTheEnd("UserCount1"), "10");
}

TEST_P(Marsk, AFailedOpenIsJudgedByWhereTheNotesAre) {
  using Shutter = SimulatedMarsk::Shutter;
  Qel_SetRegIntValue(keys::kShutter, "dwShutterLockCheckInPresent", 1);
  const struct {
    Shutter shutter;
    int result;
  } kCases[] = {{Shutter::StaysOpen, 0},
                {Shutter::StaysShut, isLarge() ? xfs::kPresentNoItems : xfs::kPresentItemsLeft},  // by its firmware
                {Shutter::FallsShut, xfs::kPresentItemsLeft}};
  for (const auto& [shutter, result] : kCases) {
    startReady();
    EXPECT_EQ(recycler->Dispense({1}, false, delivered), 0);
    bench.machine.setShutter(shutter);
    EXPECT_EQ(recycler->Present(), result) << static_cast<int>(shutter);
    bench.machine.setShutter(Shutter::Works);
  }
  // Without the device's word a note may be gone.
  startReady();
  EXPECT_EQ(recycler->Dispense({1}, false, delivered), 0);
  bench.machine.setShutter(Shutter::FallsShut);
  bench.loseAnswer('E');
  EXPECT_EQ(recycler->Present(), xfs::kPresentItemsLeft);
  bench.machine.setShutter(Shutter::Works);
  bench.endpoint.clearFaults();

  startReady();
  EXPECT_EQ(recycler->Dispense({1}, false, delivered), 0);
  bench.afterCommand = [&](char, DEV_RESP&) { bench.unplug(true); };  // right before the open
  EXPECT_EQ(recycler->Present(), xfs::kPresentUnknown);
  bench.afterCommand = [](char, DEV_RESP&) {};
  bench.unplug(false);
}

TEST_P(Marsk, APayoutThatNoAnswerHasToldStaysUnclearWhenALookAtAFailedShutterIsLost) {
  for (const int lost : {1, 2}) {
    startReady();
    bench.loseAnswer('7');
    EXPECT_EQ(recycler->Dispense({1}, false, delivered), xfs::kHardwareError);
    bench.heal();
    bench.machine.setShutter(SimulatedMarsk::Shutter::FallsShut);
    bench.afterCommand = [looks = 0, hasOpened = false, lost](char mi, DEV_RESP& response) mutable {
      hasOpened |= mi == 'E';
      if (mi == 's' && hasOpened && ++looks == lost) response.data.clear();
    };
    EXPECT_EQ(recycler->OpenShutter(kPlainMove, false), xfs::kHardwareError);
    bench.afterCommand = [](char, DEV_RESP&) {};
    recycler->SetPresentStatus(kNotPresented, false);
    EXPECT_EQ(record()->presentState, kPresentUnknown) << lost;
    bench.machine.setShutter(SimulatedMarsk::Shutter::Works);
  }
}

// What the record says between the two is what a kill leaves behind.
TEST_P(Marsk, ALaterBundleCountsAsPresentedOnlyWhenTheShutterOpens) {
  startReady();
  EXPECT_EQ(recycler->Dispense({2}, false, delivered) + recycler->Present(), 0);
  bench.machine.takeNotes();
  EXPECT_EQ(recycler->CloseShutter(0, false, false), 0);
  EXPECT_EQ(recycler->Dispense({1}, true, delivered), 0);
  EXPECT_EQ(record()->presented.amount, 200);
  EXPECT_EQ(recycler->Present(), 0);
  EXPECT_EQ(record()->presented.amount, 300);

  // The device leaves as it shows the next one: the customer may have that.
  bench.machine.takeNotes();
  EXPECT_EQ(recycler->CloseShutter(0, false, false), 0);
  EXPECT_EQ(recycler->Dispense({1}, true, delivered), 0);
  bench.loseAnswer('E');
  bench.afterCommand = [&](char mi, DEV_RESP&) {
    if (mi == 'E') bench.unplug(true);
  };
  EXPECT_EQ(recycler->Present(), xfs::kHardwareError);
  EXPECT_EQ(record()->presented.amount, 400);
  EXPECT_EQ(record()->presentState, kPresentUnknown);
  bench.unplug(false);
}

TEST_P(Marsk, ARejectedNoteCostsOneMore) {
  startReady();
  bench.machine.rejectNext(1);
  EXPECT_EQ(recycler->Dispense({10}, false, delivered), 0);
  EXPECT_EQ(bench.takeCommands(), "7Ks");
  EXPECT_EQ(bench.notesIn(kRejectUnit), 1);
  EXPECT_EQ(setting("DispCST1"), "11 10 10  0  0  0  0  0  1");
  EXPECT_EQ(differences(), "");
  EXPECT_EQ(dispenseInfoAtTheEnd("CstCount1"), "11");
}

// The process ends while a refused note waits. The device then puts that into the escrow, and the others away.
TEST_P(Marsk, ANewProcessCountsWhatTheDeviceClearsAtOnce) {
  bench.machine.with([](marsk::State& state) { state.sweeps = true; });
  startReady();
  bench.machine.rejectNext(1);
  bench.machine.failNext('K', "123456");
  recycler->Dispense({10}, false, delivered);
  startReady();
  EXPECT_EQ(bench.notesIn(kRejectUnit), 10);
  EXPECT_EQ(differences(), "");
}

// A database of a currency that comes before theirs.
TEST_P(Marsk, OnlyANewCassetteWithoutNationIsTakenForTheFirstOne) {
  startReady();
  bench.machine.with([](marsk::State& state) { state.units[2].nation = 0; });
  bench.checker.with([](SimulatedFerow::State& state) { state.databases[0] = {.present = true, .currency = "EUR"}; });
  for (const auto* statuses : {"00000", "00700"}) {
    startReady();
    std::string told;
    for (std::size_t i = 0; i < kCassettes; ++i) told += std::to_string(record()->physicalUnits[i].usPStatus);
    EXPECT_EQ(told, statuses);
    const auto path = file();
    recycler.reset();
    std::filesystem::remove(path);  // now all are new
  }
}

TEST_P(Marsk, AShortPayoutTellsWhatCameOut) {
  startReady();
  bench.machine.jamAfter(7);
  EXPECT_EQ(recycler->Dispense({10}, false, delivered), xfs::kCashUnitError);
  EXPECT_EQ(delivered.counts[0], 7u);
  EXPECT_EQ(delivered.amount, 700u);
  EXPECT_EQ(record()->presented.amount, 700);
  EXPECT_EQ(record()->presented.counts[0], 7);
  bench.takeCommands();

  EXPECT_EQ(recycler->Reject(), 0);
  EXPECT_EQ(bench.takeCommands(), "sABs9");
  EXPECT_EQ(bench.notesInSlot(), 0);
  EXPECT_EQ(record()->physicalUnits[kRejectUnit].ulCount, 7);
  EXPECT_EQ(differences(), "");
}

// The device takes 100 notes at once.
TEST_P(Marsk, ARejectThatLeavesNotesInTheSlotFails) {
  Qel_SetRegIntValue(keys::kBcConfig, "dwSerialNumber", 1);  // a single attempt
  startReady();
  EXPECT_EQ(recycler->Dispense({150}, false, delivered), 0);
  EXPECT_EQ(recycler->Reject(), xfs::kHardwareError);
  EXPECT_EQ(bench.notesInSlot(), 50);
  EXPECT_EQ(recycler->Reject(), 0);
  EXPECT_EQ(bench.notesInSlot(), 0);
  EXPECT_EQ(differences(), "");
}

TEST_P(Marsk, RefusesWhatItCannotGiveWithoutAskingTheDevice) {
  startReady();
  EXPECT_EQ(recycler->Dispense({70'000}, false, delivered), xfs::kNotDispensable);
  EXPECT_EQ(recycler->Dispense({0x8000'0000, 0x8000'0000}, false, delivered), xfs::kNotDispensable);
  EXPECT_EQ(bench.takeCommands(), "");

  Qel_SetRegIntValue(keys::kDispense, "dwEnableDispense4CountZero", 1);
  startReady();
  EXPECT_EQ(recycler->Dispense({70'000}, false, delivered), xfs::kSoftwareError);
  EXPECT_EQ(recycler->Dispense({0x8000'0000, 0x8000'0000}, false, delivered), xfs::kSoftwareError);
  EXPECT_EQ(bench.takeCommands(), "");
}

TEST_P(Marsk, AFailedPayoutEndsInTheRejectUnit) {
  startReady();
  bench.machine.jamAfter(4, "123456");
  EXPECT_EQ(recycler->Dispense({10}, false, delivered), xfs::kHardwareError);
  EXPECT_EQ(recycler->GetStatusFlags() & kCommandFailed, kCommandFailed);
  EXPECT_EQ(Qel_GetRegStringValue(keys::kErrorCode, options->GetCDM(), "", false), "5123456");
  EXPECT_EQ(extraValues.of(xfs::kCdmStatus).at("RCErrorCode"), "5123456");
  EXPECT_EQ(status().device, kDeviceError);
  EXPECT_EQ(bench.notesInSlot(), 0);
  EXPECT_EQ(bench.notesIn(kRejectUnit), 5);
  EXPECT_EQ(differences(), "");
}

// How a service can run before a device has told its units.
class FirstDays : public testing::TestWithParam<int>, public OperatorRig {
 protected:
  FirstDays() : OperatorRig(GetParam()) {
    const bool isSealed = GetParam() == 128;
    bench.machine.with([&](marsk::State& state) {
      state.versions.main = "V011112";
      if (isSealed) state.capability = 0x11;
    });
  }
  static void clearOldCounts(bool on) { Qel_SetRegIntValue(keys::kCount, "dwDisableClearAllCount", on ? 0 : 1); }
  // Started and ended, and no program has come.
  void startUnused() {
    recycler.reset();
    options = std::make_unique<CQelVornProperty>();
    recycler = std::make_unique<CMarsk>(*options, extraValues, bench.entries());
    recycler.reset();
  }
  void startWithoutDevice() {
    bench.unplug(true);
    EXPECT_NE(start().Initialize(true, false), 0);
    bench.unplug(false);
  }
  // Its device was in another one before, and still has the counts of that.
  void beginNewTerminal() {
    startUnused();
    std::filesystem::remove(file());
    clearOldCounts(true);
    for (const int unit : {0, 1, 2, 3, 4, marsk::kRetractUnit}) {
      bench.machine.fill(unit, 700);
      bench.machine.load(unit, 0);
    }
    bench.takeCommands();
  }
  int open() { return start().Initialize(true, false); }
  bool clears() { return bench.takeCommands().find('P') != std::string::npos; }
};
INSTANTIATE_TEST_SUITE_P(Codes, FirstDays, testing::Values(40, 128));

TEST_P(FirstDays, OldCountsAreClearedOnceTheDeviceTellsItsUnits) {
  const std::pair<const char*, std::function<void()>> kStories[] = {
      {"started twice", [&] { startUnused(), startUnused(), start(); }},
      {"opened without a device, and again", [&] { startWithoutDevice(), recycler->ConnectDevice(); }},
      {"opened without a device, and started again", [&] { startWithoutDevice(), startUnused(), start(); }},
  };
  for (const auto& [name, happens] : kStories) {
    SCOPED_TRACE(name);
    beginNewTerminal();
    happens();
    bench.takeCommands();
    EXPECT_EQ(recycler->Initialize(true, false), 0);
    EXPECT_TRUE(clears());
    EXPECT_EQ(differences(), "");
    EXPECT_EQ(open(), 0);
    EXPECT_FALSE(clears());
  }
}

// The terminal comes into service all the same, its old counts go with the next start at the latest, and what an
// operator fills in stays.
TEST_P(FirstDays, AMishapAtTheFirstOpenCostsNoCounts) {
  enum Mishap { AnswerLost, Refused, RefusedBehindIt, KilledBefore, Killed };
  for (const char mi : {'W', 'P', 'I'})
    for (const auto mishap : {AnswerLost, Refused, RefusedBehindIt, KilledBefore, Killed})
      for (const bool isOpenedAgain : {false, true}) {
        SCOPED_TRACE(formatted("mishap %d at '%c', %s", int{mishap}, mi, isOpenedAgain ? "opened again" : "filled"));
        beginNewTerminal();
        if (mishap == AnswerLost) bench.loseAnswer(mi);
        if (mishap == Refused) bench.failNext(mi);
        std::string killed;
        bench.afterCommand = [&](char done, DEV_RESP& response) {
          constexpr std::string_view kOpen = "VVRWPFI";
          if (done == mi && mishap == RefusedBehindIt) {
            response.result = kResultDeviceError;
            response.errorCode = "123456";
          }
          const char last = mishap == Killed ? mi : mishap == KilledBefore ? kOpen[kOpen.find(mi) - 1] : '\0';
          if (done != last || !killed.empty()) return;
          killed = readFile(file()).value();
          bench.unplug(true);
        };
        const int opened = open();
        bench.afterCommand = [](char, DEV_RESP&) {};
        bench.heal();
        if (mi == 'P' && (mishap == Refused || mishap == RefusedBehindIt)) {
          EXPECT_EQ(opened, 0);
          EXPECT_EQ(status().device, kDeviceOnline);
          EXPECT_EQ(recycler->GetErrorCode(), kNoError);
        }
        if (!killed.empty()) {
          recycler.reset();
          bench.unplug(false);
          ASSERT_FALSE(replaceFile(file(), killed));
          open();
        }
        if (isOpenedAgain) {
          EXPECT_EQ(open(), 0);
          EXPECT_EQ(differences(), "") << "the old counts are still there";
        }
        if (status().device != kDeviceOnline) {
          EXPECT_EQ(reset(), 0);
        }
        EXPECT_EQ(status().device, kDeviceOnline);
        bench.machine.load(0, 500);
        EXPECT_EQ(exchange(Service::Cdm, cdm().count("A", 500)), 0);
        EXPECT_EQ(open(), 0);
        EXPECT_EQ(record()->physicalUnits[0].ulCount, 500);
        EXPECT_EQ(bench.booksOf(0), 500);
      }
}

// Its last terminal kept other notes in cassette A, and the device refuses the clear at each configuration.
TEST_P(FirstDays, AFillBeforeTheClearTellsNoOldNotes) {
  beginNewTerminal();
  const Byte switches = bench.machine.with([](marsk::State& state) { return state.units[0].dip; });
  changeUnit(0, [](marsk::UnitState& unit) { unit.dip = 0x13; });
  bench.machine.fill(0, 700);
  changeUnit(0, [&](marsk::UnitState& unit) { unit.dip = switches; });
  bench.afterCommand = [&](char done, DEV_RESP&) {
    if (done == 'V') bench.failNext('P');
  };
  EXPECT_EQ(open(), 0);
  bench.machine.load(0, 500);
  EXPECT_EQ(exchange(Service::Cdm, cdm().count("A", 500)), 0);
  EXPECT_EQ(record()->physicalUnits[0].ulCount, 500);
}

// Where the reject unit takes the retracts, the record counts their operations beside the table.
TEST_P(FirstDays, ALateClearForgetsOldRetracts) {
  set("dwNumberOfRetractOperations", 1);
  for (const int mode : {0x40, 0x80}) {
    set("dwConvPCU2LCU", mode);
    beginNewTerminal();
    bench.machine.fill(marsk::kRejectUnit, 700);
    bench.machine.load(marsk::kRejectUnit, 0);
    bench.failNext('P');
    EXPECT_EQ(open(), 0);
    EXPECT_EQ(reset(), 0);
    const auto retract = cdm().units[mode == 0x40 ? 5 : 6];
    EXPECT_EQ(retract.ulCount, 0) << mode;
    EXPECT_EQ(retract.usStatus, kUnitEmpty) << mode;
  }
}

TEST_P(FirstDays, TheClearFreesNoCassettesThatHaveTheSameLetterOrNone) {
  set("dwCstOperMode", 1);
  for (const char letter : {'B', '\0'}) {
    beginNewTerminal();
    for (const int place : {1, 3}) changeUnit(place, [&](marsk::UnitState& unit) { unit.letter = letter; });
    open();
    EXPECT_TRUE(clears());
    EXPECT_EQ(cdm().unitOf("B").usStatus, kUnitInoperative);
    EXPECT_EQ(inhibited(), 0xCC);
  }
}

// Somebody has deleted the record over a payout, and the device refuses to forget what it has counted.
TEST_P(FirstDays, NotesThatMoveBeforeTheClearCount) {
  for (const bool byReset : {false, true}) {
    startReady();
    EXPECT_EQ(recycler->Dispense({3}, false, delivered), 0);
    startUnused();
    std::filesystem::remove(file());
    clearOldCounts(true);
    bench.failNext('P');
    EXPECT_EQ(open(), 0);
    if (byReset) bench.failNext('P');
    EXPECT_EQ(byReset ? reset() : recycler->Retract({.area = kToRetractUnit}), 0);
    EXPECT_EQ(bench.notesInSlot(), 0);
    for (int starts = 0; starts < 2; ++starts) {
      EXPECT_EQ(differences(), "");
      EXPECT_EQ(open(), 0);
    }
  }
}

TEST_P(FirstDays, ADamagedRecordGetsItsCountsBackFromTheDevice) {
  startReady();
  recycler->Dispense({10}, false, delivered);
  clearOldCounts(true);
  std::string old(95207, '\0');  // of an earlier version, and without units
  old.replace(0, 10, std::string("\xE7\x73\x01\0GMarsk", 10));
  const std::string kDamaged[] = {std::string(348607, '\0'), std::string(348607, '\x5A'), old};
  const std::function<void()> kMeanwhile[] = {[] {}, [&] { startUnused(); }, [&] { startWithoutDevice(); }};
  for (const auto& content : kDamaged)
    for (const auto& happens : kMeanwhile) {
      SCOPED_TRACE(formatted("record %d, story %d", &content - kDamaged, &happens - kMeanwhile));
      recycler.reset();
      ASSERT_FALSE(replaceFile(file(), content));
      happens();
      bench.takeCommands();
      EXPECT_EQ(start().Initialize(true, false), 0);
      EXPECT_FALSE(clears());
      EXPECT_EQ(differences(), "");
    }
}

TEST_P(Marsk, CassettesThatAreNotFittedDontBlockTheTransport) {
  bench.afterCommand = [](char mi, DEV_RESP& response) {
    if (mi == 's') response.data.at(21) = 0x08;
  };
  startReady();
  EXPECT_EQ(status().output.transport, 1);
  bench.machine.with([](marsk::State& state) { state.dipSwitches = 0x04; });
  startReady();
  EXPECT_EQ(status().output.transport, 0);
}

TEST_P(Marsk, ABrokenCassetteIsLockedEvenIfTheFirstAttemptFails) {
  startReady();
  bench.machine.with([](marsk::State& state) { state.units[1].inoperative = true; });
  bench.machine.failNext('W', "123456");
  EXPECT_EQ(recycler->Dispense({1}, false, delivered), xfs::kHardwareError);
  EXPECT_EQ(bench.takeCommands(), "7sW");
  EXPECT_EQ(recycler->Dispense({1}, false, delivered), 0);
  EXPECT_EQ(bench.takeCommands(), "7sW");
  EXPECT_EQ(recycler->Dispense({1}, false, delivered), 0);
  EXPECT_EQ(bench.takeCommands(), "7s");
  EXPECT_FALSE(bench.machine.with([](marsk::State& state) { return state.record.givesOut(1); }));
}

// Some errors come without a word about the units. A success doesn't count as one then.
TEST_P(Marsk, AnAnswerWithoutCountsChangesNone) {
  startReady();
  bench.afterCommand = [](char mi, DEV_RESP& response) {
    if (mi == '7') response.data.resize(40);
  };
  bench.machine.failNext('7', "123456");
  EXPECT_EQ(recycler->Dispense({1}, false, delivered), xfs::kHardwareError);
  EXPECT_EQ(recycler->GetErrorCode(), "5123456");
  EXPECT_EQ(differences(), "");
  EXPECT_EQ(record()->physicalUnits[0].usPStatus, kUnitOk);

  startReady();
  EXPECT_EQ(recycler->Dispense({1}, false, delivered), xfs::kHardwareError);
  EXPECT_EQ(recycler->GetErrorCode(), "9513300");
  EXPECT_EQ(status().device, kDeviceError);
  EXPECT_EQ(recycler->Reject(), 0);
  EXPECT_EQ(differences(), "");
  bench.afterCommand = [](char, DEV_RESP& response) { response.data.clear(); };
  EXPECT_EQ(status().device, kDeviceOffline);  // and not online with an empty slot
}

TEST_P(Marsk, AFailedQuestionForTheSystemLeavesWhatIsKnown) {
  startReady();
  bench.machine.failNext('V', "123456");
  EXPECT_EQ(recycler->ConfigureCashUnit(false), xfs::kHardwareError);
  EXPECT_EQ(recycler->Ready(), 0);
  EXPECT_EQ(differences(), "");
  EXPECT_TRUE(recycler->IsFirmwareVersionAtLeast("010600"));
}

// A test firmware goes on after a failed question for the system, with a record that names no note and no cassette.
TEST_P(Marsk, NoBlankConfigurationIsSent) {
  const auto givesOut = [&] {
    return bench.machine.with([](marsk::State& state) { return state.record.givesOut(0); });
  };
  startReady();
  bench.machine.with([](marsk::State& state) { state.units[1].inoperative = true; });
  recycler->Dispense({1}, false, delivered);
  recycler->Reject();
  start();
  bench.takeCommands();
  bench.afterCommand = [&, first = true](char, DEV_RESP&) mutable {
    if (std::exchange(first, false)) bench.machine.failNext('V', "123456");
  };
  recycler->Initialize(true, false);
  EXPECT_EQ(bench.takeCommands(), "VVFI9sJMM");
  EXPECT_TRUE(givesOut());

  // The initialise before a configuration needs a record, too: the device gets its own back.
  options->SetInitialInfoRequired(false);
  bool gaveOut = false;
  bench.afterCommand = [&](char mi, DEV_RESP&) { gaveOut = mi == 'F' ? givesOut() : gaveOut; };
  recycler->AddStatusFlags(kCommandFailed);
  EXPECT_EQ(recycler->ConfigureCashUnit(false), 0);
  EXPECT_NE(bench.takeCommands().find("RWFI"), std::string::npos);
  EXPECT_TRUE(gaveOut);
}

TEST_P(Marsk, AStartWaitsForASilentDeviceOnlyOnce) {
  Qel_SetRegIntValue(keys::kTimeout, "dwGetInitialInfoTimeout", 20);
  start();
  bench.takeCommands();
  for (const bool tellsSensors : {false, true}) {
    bench.afterCommand = [&](char mi, DEV_RESP& response) {
      if (mi == 'V' || (mi == 's' && tellsSensors)) return;
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
      response = {.result = kResultTimeOut};
    };
    EXPECT_EQ(recycler->Initialize(true, false), xfs::kConnectionLost);
    const auto silent = bench.takeCommands();
    EXPECT_EQ(std::ranges::count(silent, 'R'), 1) << silent;
    EXPECT_EQ(std::ranges::count_if(silent, [](char mi) { return mi != 'V' && mi != 's'; }), 1) << silent;
    EXPECT_EQ(recycler->GetStatusFlags() != 0, tellsSensors) << "one that is away may simply come back";
  }
  bench.afterCommand = [](char, DEV_RESP&) {};
  EXPECT_EQ(recycler->Initialize(true, false), 0);
}

// Whatever it leaves without an answer, and whether or not it sweeps the slot as it starts.
TEST_P(Marsk, ANewStartKnowsWhetherAPayoutCameBackWhole) {
  enum Meanwhile { PutAway, Waits, OneTaken, OneTakenOneStuck };
  // Over the secure channel somebody at the cable has the polls show an empty slot. In the clear the device tells only
  // its cassettes in the system information.
  const bool isSealed = GetParam() == 128;
  if (isSealed)
    bench.machine.with([](marsk::State& state) { state.versions.main = "V011112", state.capability = 0x11; });
  const std::pair<char, const char*> silences[] = {{}, {'V', "dwGetSysInfoTimeout"}, {'F', "dwCloseShutterTimeout"}};
  for (const bool sweeps : {false, true})
    for (const auto& [silent, timeout] : silences)
      for (const auto meanwhile : {PutAway, Waits, OneTaken, OneTakenOneStuck}) {
        SCOPED_TRACE(formatted("sweeps %d, silent at '%c', payout %d", sweeps, silent ? silent : '-', meanwhile));
        bench.machine.with([&](marsk::State& state) { state.sweeps = sweeps; });
        startReady();
        EXPECT_EQ(recycler->Dispense({3}, false, delivered), 0);
        if (meanwhile == PutAway) {
          EXPECT_EQ(recycler->Reject(), 0);
        }
        start();
        if (meanwhile == OneTaken || meanwhile == OneTakenOneStuck) {
          bench.machine.with([](marsk::State& state) { state.shutterOpen = true; });
          EXPECT_EQ(bench.machine.takeNotes(1), 1);
        }
        if (meanwhile == OneTakenOneStuck)
          bench.machine.with([](marsk::State& state) {
            --state.units[0].notes.at(state.slot.back().note);
            state.path.push_back(state.slot.back());
          });
        if (silent) Qel_SetRegIntValue(keys::kTimeout, timeout, 20);
        bench.afterCommand = [&](char mi, DEV_RESP& response) {
          constexpr std::size_t kToldSensors = 3699;
          if (mi == 's' && isSealed) response.data.at(5) = response.data.at(7) = 0;
          if (mi == 'V' && !isSealed) response.data.at(kToldSensors + 5) = response.data.at(kToldSensors + 7) = 0;
          if (mi != silent) return;
          std::this_thread::sleep_for(std::chrono::milliseconds(20));
          response = {.result = kResultTimeOut};
        };
        EXPECT_EQ(recycler->Initialize(true, true), silent ? xfs::kConnectionLost : 0);
        bench.afterCommand = [](char, DEV_RESP&) {};
        if (silent) Qel_SetRegIntValue(keys::kTimeout, timeout, 255'000);
        EXPECT_EQ(reset(), 0);
        EXPECT_EQ(record()->presentState, meanwhile == PutAway || meanwhile == Waits ? kNotPresented : kPresentUnknown);
      }
}

// What follows a failed configuration works, and doesn't hide it.
TEST_P(Marsk, AFailedConfigurationIsTold) {
  Qel_SetRegIntValue(keys::kCount, "dwDisableClearAllCount", 0);
  start();
  bench.machine.failNext('W', "123456");
  EXPECT_EQ(recycler->ConfigureCashUnit(false), xfs::kHardwareError);
  EXPECT_EQ(bench.takeCommands(), "VVRWPI");
}

// The bank retires a note, and the process ends before the device has told its contents again.
TEST_P(Marsk, WhatLiesInTheUnitsDoesNotComeInAgainWithNewTables) {
  startReady();
  recycler->Dispense({10}, false, delivered);
  recycler->Reject();
  const auto cameIn = [&] { return static_cast<int>(record()->physicalUnits[kRejectUnit].ulCashInCount); };
  EXPECT_EQ(cameIn(), 10);
  bench.machine.with([](marsk::State& state) { state.kinds.erase(state.kinds.begin()); });
  EXPECT_EQ(start().ConfigureCashUnit(false), 0);
  startReady();
  EXPECT_EQ(cameIn(), 10);

  // Forgeries belong to the retract unit, too, as soon as they have none of their own.
  bench.machine.fill(marsk::kRetractUnit, 9);
  bench.machine.fill(marsk::kForgeryUnit, 4);
  for (const int p6 : {1, 0}) {
    Qel_SetRegIntValue(keys::kCommon, "dwP6Control", p6);
    startReady();
  }
  EXPECT_EQ(record()->physicalUnits[kRetractUnit].ulCashInCount, 9);
}

TEST_P(Marsk, QuestionsDontWaitForAPayout) {
  using namespace std::chrono_literals;
  startReady();
  std::promise<void> sent, asked;
  bench.afterCommand = [&, isFirst = true](char mi, DEV_RESP&) mutable {
    if (mi != '7' || !std::exchange(isFirst, false)) return;
    sent.set_value();
    asked.get_future().wait();
  };
  auto first = std::async(std::launch::async, [&] { return recycler->Dispense({1}, false, delivered); });
  sent.get_future().wait();
  record();  // if these waited for the payout they would never return
  recycler->GetErrorCode();
  Delivered other;
  auto second = std::async(std::launch::async, [&] { return recycler->Dispense({1}, false, other); });
  EXPECT_EQ(second.wait_for(300ms), std::future_status::timeout);
  asked.set_value();
  EXPECT_EQ(first.get(), 0);
  EXPECT_EQ(second.get(), 0);
  EXPECT_EQ(differences(), "");
}

const FaultedOperation kOperations[] = {
    {.name = "Initialize",
     .exchanges = "VVRWFI9sJMM",
     .prepare = [](MarskRig& rig) { rig.start(); },
     .run = [](MarskRig& rig) { return rig.recycler->Initialize(true, false); }},
    {.name = "Dispense",
     .exchanges = "7Ks",
     .prepare =
         [](MarskRig& rig) {
           rig.startReady();
           rig.bench.machine.rejectNext(1);
         },
     .run = [](MarskRig& rig) { return rig.recycler->Dispense({10}, false, rig.delivered); },
     .isDone = [](MarskRig& rig) { return rig.bench.notesInSlot() == 10; }},
    {.name = "Present",
     .exchanges = "sEs",
     .prepare = [](MarskRig& rig) { rig.startReady().Dispense({10}, false, rig.delivered); },
     .run = [](MarskRig& rig) { return rig.recycler->Present(); },
     .isDone = [](MarskRig& rig) { return rig.bench.isShutterOpen(); }},
    {.name = "Reject",
     .exchanges = "sABs9",
     .prepare = [](MarskRig& rig) { rig.startReady().Dispense({10}, false, rig.delivered); },
     .run = [](MarskRig& rig) { return rig.recycler->Reject(); },
     .isDone = [](MarskRig& rig) { return rig.bench.notesInSlot() == 0; }}};
INSTANTIATE_TEST_SUITE_P(Codes, MarskFaults, MarskFaults::over(kOperations), MarskFaults::nameOf);

// A process pays and rejects one note after the other until it is killed, each time from the same beginning.
TEST(MarskKilled, KeepsEachBookingThatWasDone) {
  MarskRig rig(128);
  rig.startReady();
  auto* shared = ::mmap(nullptr, 4096, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  auto& booked = *new (shared) std::atomic<int>;
  const auto copies = rig.bench.root / "copies";
  std::filesystem::create_directories(copies);
  for (int round = 0; round < 50; ++round) {
    booked = 0;
    const pid_t child = ::fork();
    while (child == 0) {
      rig.recycler->Dispense({1}, false, rig.delivered);
      rig.recycler->Reject();
      ++booked;
    }
    while (booked == 0) ::usleep(100);
    ::usleep(static_cast<useconds_t>(round * 7919 % 20'000));
    ::kill(child, SIGKILL);
    ::waitpid(child, nullptr, 0);

    std::filesystem::copy_file(rig.file(), copies / rig.file().filename(),
                               std::filesystem::copy_options::overwrite_existing);
    OperationRecord record(copies);
    ASSERT_EQ(record.load(), OperationRecord::Load::kKept);
    const auto access = record.access();
    const int paid = 1000 - access->physicalUnits[0].ulCount, rejected = access->physicalUnits[kRejectUnit].ulCount;
    ASSERT_TRUE(paid == booked || paid == booked + 1) << paid << ", not " << booked;
    ASSERT_TRUE(rejected == paid || rejected == paid - 1) << rejected << " of " << paid;
  }
  ::munmap(shared, 4096);
}

// Status and record are read all the while; for the thread sanitizer.
TEST(MarskAsked, WhileItPays) {
  MarskRig rig(128);
  rig.startReady();
  auto asked = std::async(std::launch::async, [&] {
    for (int i = 0; i < 200; ++i) {
      rig.record();
      rig.recycler->GetErrorCode();
      rig.status();
    }
  });
  for (int round = 0; round < 30; ++round) {
    EXPECT_EQ(rig.recycler->Dispense({1}, false, rig.delivered), 0);
    EXPECT_EQ(rig.recycler->Reject(), 0);
  }
  asked.get();
  EXPECT_EQ(rig.differences(), "");
}

// Cassette B holds EUR.
TEST(MarskCurrencies, APayoutHasThatOfItsNotes) {
  MarskRig rig(128);
  rig.bench.machine.with([](marsk::State& state) {
    state.kinds[1] = {"EUR", {2, 2, 1}, 50};
    state.record.setNoteList(1, {state.kinds[1].code});
  });
  rig.bench.machine.fill(1, 1000);
  rig.bench.afterCommand = [](char mi, DEV_RESP& response) {
    if (mi == 'V') response.data.at(76 + 2219) = 2;  // its nation
  };
  rig.startReady();
  const auto currency = [&](const NoteCounts& notes) {
    EXPECT_EQ(rig.recycler->Dispense(notes, false, rig.delivered), 0);
    EXPECT_EQ(rig.record()->presented.currency, rig.delivered.currency);
    return std::string(rig.delivered.currency.view());
  };
  EXPECT_EQ(currency({1}), "USD");
  EXPECT_EQ(currency({0, 1}), "EUR");
  EXPECT_EQ(currency({1, 1}), "   ");
}

TEST(MarskKinds, EndWithEqualTables) {
  std::string tables[2];
  for (const int codes : {40, 128}) {
    MarskRig rig(codes);
    rig.startReady();
    rig.bench.machine.rejectNext(2);
    rig.recycler->Dispense({10, 3}, false, rig.delivered);
    rig.recycler->Present();
    rig.bench.machine.takeNotes();
    rig.recycler->CloseShutter(0, false, false);
    rig.recycler->Ready();
    const auto record = rig.record();
    for (const auto& unit : record->physicalUnits)
      tables[codes == 128] +=
          formatted("%s %d %d %d %d %d %d\n", unit.szPositionName.view(), unit.ulCount, unit.ulCashInCount,
                    unit.ulDispensedCount, unit.ulPresentedCount, unit.ulRejectCount, unit.usPStatus);
  }
  EXPECT_EQ(tables[0], tables[1]);
  EXPECT_EQ(tables[0].substr(0, 25), "CassetteA 988 0 10 10 2 0");
}

}  // namespace
