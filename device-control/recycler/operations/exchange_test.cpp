#include <atomic>
#include <future>

#include "device-control/recycler/testing/operator_rig.h"
#include "device-control/support/xfs_codes.h"
#include "platform/testing/traces.h"

namespace {

class Refill : public testing::TestWithParam<int>, public OperatorRig {
 protected:
  Refill() : OperatorRig(GetParam()) {}
  int tell(const Told& told, Service service = Service::Cdm) {
    bench.takeCommands();
    return recycler->SetCashUnitInformation(service, told, false);
  }
};
INSTANTIATE_TEST_SUITE_P(Codes, Refill, testing::Values(40, 128));

// What doesn't depend on the form of the answers.
class Operator : public testing::Test, public OperatorRig {
 protected:
  Operator() : OperatorRig(128) {}
};

TEST_P(Refill, ASettingChangesWhatWasTold) {
  startReady();
  auto told = cdm().count("A", 500);
  told.at("A").ulMaximum = 1800;
  told.at("A").ulMinimum = 30;
  told.at("A").ulInitialCount = 500;
  EXPECT_EQ(tell(told), 0);
  EXPECT_EQ(bench.takeCommands(), "PTFs");
  EXPECT_EQ(bench.sent('P', 4, 2), 0x0EC0u);
  EXPECT_EQ(bench.sent('T', 4), 0x1Fu);
  EXPECT_EQ(bench.sent('T', 8, 2), 500u);
  EXPECT_EQ(bench.booksOf(0), 500);
  EXPECT_EQ(bench.booksOf(1), 1000);

  start();
  EXPECT_EQ(record()->physicalUnits[0].ulCount, 500) << "in the file";
  startReady();
  for (auto table : {cdm(), cim()}) {
    const auto& unit = table.unitOf("A");
    EXPECT_EQ(formatted("%d %d %d %d", unit.ulCount, unit.ulMaximum, unit.ulMinimum, unit.ulInitialCount),
              "500 1800 30 500");
    EXPECT_EQ(table.unitOf("E").ulCount, 1000);
  }
}

TEST_P(Refill, CountsThatDontFitChangeNothing) {
  startReady();
  EXPECT_EQ(tell(cdm().count("A", 5).count("RetractCassette", 40'000)), xfs::kInvalidData);
  EXPECT_EQ(bench.takeCommands(), "");
  EXPECT_EQ(tell(cdm().count("A", -5)), xfs::kInvalidData);

  Qel_SetRegIntValue(keys::kSysConfig, "dwNegativeCountUse", 1);
  startReady();
  EXPECT_EQ(tell(cdm().count("A", -40'000)), xfs::kInvalidData);
  EXPECT_EQ(bench.takeCommands(), "");
  bench.machine.removeCassette(1);
  EXPECT_EQ(tell(cdm().count("A", -5).count("B", 0)), 0);
  EXPECT_EQ(counted(cdm().at("A").ulCount), -5);
  EXPECT_EQ(bench.sent('T', 4), 0x1Du) << "B is missing";
  EXPECT_EQ((bench.sent('P', 4, 2) | bench.sent('P', 6, 2)) & 0x04, 0u);
}

TEST_P(Refill, EmptiedBinsStayEmpty) {
  startReady();
  bench.machine.rejectNext(2);
  leaveAndRetract(10);
  leaveAndRetract(3);
  ASSERT_EQ(bench.notesIn(kForgeryUnit), 3);
  EXPECT_EQ(tell(cdm().count("A", 7)), 0);
  EXPECT_EQ(cdm().at("RejectCassette").ulCount, 2) << "it wasn't emptied";
  EXPECT_EQ(cdm().at("RetractCassette").noteNumbers.total(), 13);

  for (const int unit : {5, 6, 7}) bench.machine.load(unit, 0);
  EXPECT_EQ(tell(cdm().count("RejectCassette", 0).count("RetractCassette", 0)), 0);
  recycler->Ready();
  for (const auto place : {kRejectUnit, kRetractUnit, kForgeryUnit}) {
    const auto unit = record()->physicalUnits[place];
    EXPECT_EQ(unit.ulCount + unit.noteNumbers.total() + unit.ulInterCashInCount + bench.booksOf(place), 0) << place;
  }
  EXPECT_EQ(cdm().at("A").ulRejectCount, 0);
  EXPECT_EQ(leaveAndRetract(4), 0);
  EXPECT_EQ(cdm().at("RetractCassette").ulCount, 1);
  EXPECT_EQ(cdm().at("RetractCassette").noteNumbers.total(), 4);
}

TEST_P(Refill, TheRetractUnitIsSetByNoteId) {
  set("dwSetCount4RJRT", 1);
  startReady();
  leaveAndRetract(9);
  auto told = cim().count("RetractCassette", 1);
  told.at("RetractCassette").ulCashInCount = 5;
  told.unitOf("RetractCassette").noteNumbers = {};
  told.unitOf("RetractCassette").noteNumbers.add(2, 2);
  told.unitOf("RetractCassette").noteNumbers.add(3, 3);
  for (const auto* commands : {"PtTFs", "TFs"}) {
    EXPECT_EQ(tell(told, Service::Cim), 0);
    EXPECT_EQ(bench.takeCommands(), commands);
    const auto unit = cim().unitOf("RetractCassette");
    EXPECT_EQ(formatted("%d %d: %d %d %d", unit.ulCount, unit.ulCashInCount, unit.noteNumbers.countOf(1),
                        unit.noteNumbers.countOf(2), unit.noteNumbers.countOf(3)),
              "1 5: 0 2 3");
  }
}

// The device sets one code at a time.
TEST_P(Refill, NotesUnderOtherCodesDontCountOnTop) {
  set("dwSetCount4DPC", 1);
  fitCassetteForAllNotes(4);
  startReady();
  changeUnit(4, [](marsk::UnitState& unit) { unit.books = {{{{1, 1, 1}}, 4}, {{{1, 5, 1}}, 6}}; });
  recycler->Ready();
  EXPECT_EQ(tell(cim(), Service::Cim), 0);
  EXPECT_EQ(cim().at("E").noteNumbers.countOf(5), 6);
  EXPECT_EQ(tell(cim().count("E", 7), Service::Cim), 0);
  EXPECT_EQ(bench.booksOf(4), 7);

  auto told = cim().count("E", 5);
  told.unitOf("E").noteNumbers.clearCounts();
  for (const auto& [noteId, notes] : {std::pair(2, 1), {3, 3}, {0, 1}}) told.unitOf("E").noteNumbers.add(noteId, notes);
  EXPECT_EQ(tell(told, Service::Cim), 0);
  EXPECT_TRUE(std::ranges::equal(bytesOf(cim().unitOf("E").noteNumbers), bytesOf(told.unitOf("E").noteNumbers)));
  EXPECT_EQ(bench.booksOf(4), 5);
}

TEST_P(Refill, AnExchangeBringsAnotherCassetteIntoService) {
  startReady();
  for (const int place : {0, 1}) {
    const auto name = formatted("%c", static_cast<char>('A' + place));
    bench.machine.removeCassette(place);
    EXPECT_EQ(cdm().unitOf(name).usStatus, kUnitMissing);
    pull(place, 2000, "NEWCST000" + name);
    EXPECT_EQ(cdm().unitOf(name).usStatus, kUnitManipulated);
    EXPECT_EQ(exchange(Service::Cdm, cdm().count(name, 2000)), 0);
    for (auto table : {cdm(), cim()}) {
      EXPECT_EQ(table.unitOf(name).usStatus, kUnitOk);
      EXPECT_EQ(table.unitOf(name).ulCount, 2000);
      EXPECT_EQ(table.at(name).serialNumber, "NEWCST000" + name);
    }
    EXPECT_EQ(inhibited(), 0);
  }
  EXPECT_EQ(recycler->Dispense({1, 1}, false, delivered), 0);
  EXPECT_EQ(differences(), "");
  EXPECT_GT(timesTraced(bench.root, "CMarsk::CreateCashUnitInfo"), 0);
  EXPECT_EQ(timesTraced(bench.root, "CMarsk::CheckChangedCashUnit"), 0) << "only where cassettes need no exchange";
}

TEST_P(Refill, WithoutAnExchangeOnlyTheSameCassetteGoesOn) {
  set("dwCuMANIPIfPCUMiss", 0);
  startReady();
  const auto statusAfter = [&](const std::string& serial) {
    bench.machine.removeCassette(0);
    recycler->GetCheckChangedCashUnitInfo(status());
    pull(0, 1000, serial);
    EXPECT_EQ(recycler->GetCheckChangedCashUnitInfo(status()), 0);
    return static_cast<int>(cdm().unitOf("A").usStatus);
  };
  EXPECT_EQ(statusAfter(""), kUnitOk);
  EXPECT_EQ(statusAfter("ANOTHERONE"), kUnitInoperative);
  EXPECT_EQ(statusAfter(""), kUnitInoperative) << "nobody has counted it since";
  const auto statusAfterReset = [&] {
    EXPECT_EQ(reset(), 0);
    return static_cast<int>(cdm().unitOf("A").usStatus);
  };
  EXPECT_EQ(statusAfterReset(), kUnitInoperative);
  EXPECT_EQ(statusAfter("SIMCST000A"), kUnitInoperative);
  EXPECT_EQ(statusAfterReset(), kUnitOk) << "it was counted last";

  EXPECT_EQ(statusAfter("ANOTHERONE"), kUnitInoperative);
  EXPECT_EQ(exchange(Service::Cdm, cdm()), 0);
  EXPECT_EQ(cdm().unitOf("A").usStatus, kUnitOk);
  statusAfter("SIMCST000A");
  EXPECT_EQ(statusAfterReset(), kUnitInoperative) << "another one has been counted since";
  EXPECT_EQ(recycler->SetCashUnitInformation(Service::Cdm, cdm().count("A", 300), false), 0);
  statusAfter("ANOTHERONE");
  EXPECT_EQ(statusAfterReset(), kUnitInoperative) << "the device has another one's count";
}

TEST_P(Refill, ACassetteThatWasCountedElsewhereIsCountedAgain) {
  set("dwCuMANIPIfPCUMiss", 0);
  startReady();
  const auto put = [&](int place, const std::string& serial, int notes) {
    bench.machine.swapCassette(place, serial);
    bench.machine.load(place, notes);
    bench.machine.insertCassette(place);
    recycler->GetCheckChangedCashUnitInfo(status());
  };
  const auto pullBoth = [&] {
    for (const int place : {1, 3}) bench.machine.removeCassette(place);
    status();
  };
  pullBoth();
  put(3, "SIMCST000B", 500);
  EXPECT_EQ(exchange(Service::Cdm, cdm().count("D", 500)), 0);
  EXPECT_EQ(cdm().unitOf("D").usStatus, kUnitOk);
  pullBoth();
  put(1, "SIMCST000B", 500);
  put(3, "SIMCST000D", 1000);
  EXPECT_EQ(reset(), 0);
  for (const auto* cassette : {"B", "D"}) EXPECT_EQ(cdm().unitOf(cassette).usStatus, kUnitInoperative) << cassette;
}

TEST_P(Refill, AnotherCassetteTakesNoNotesUntilItIsCounted) {
  fitCassetteForAllNotes(4);
  for (const int needsExchange : {1, 0}) {
    set("dwCuMANIPIfPCUMiss", needsExchange);
    startReady();
    for (const bool isPaidIn : {true, false}) {
      SCOPED_TRACE(formatted("%d %d", needsExchange, isPaidIn));
      EXPECT_EQ(exchange(Service::Cdm, cdm()), 0);
      pull(3, 100, formatted("NEWCST00%d%d", needsExchange, isPaidIn));
      for (const int newMasks : {1, 0}) {
        bench.takeCommands();
        EXPECT_EQ(isPaidIn ? deposit(10, 30) : retractIntoCassettes(10, 30), 0);
        EXPECT_EQ(std::ranges::count(bench.takeCommands(), 'W'), newMasks);
        EXPECT_EQ(bench.notesIn(3), 100);
      }
    }

    EXPECT_EQ(exchange(Service::Cdm, cdm()), 0);
    pay_in::begin(*this);
    pay_in::count(*this, {{10, 30}});
    pull(3, 50, formatted("NEWCST000%d", needsExchange));
    EXPECT_EQ(pay_in::store(*this), 0);
    EXPECT_EQ(bench.notesIn(3), 50) << "it has come between count and store";
  }
}

TEST_P(Refill, ACassetteThatWasMissingAtTheFirstStartComesIntoService) {
  bench.machine.removeCassette(2);
  startReady();
  pull(2, 300);
  EXPECT_EQ(cdm().unitOf("C").ulCount, 1000) << "what the device counts in its place";
  EXPECT_EQ(exchange(Service::Cdm, cdm().count("C", 300)), 0);
  EXPECT_EQ(recycler->Dispense({0, 0, 2}, false, delivered), 0);
  EXPECT_EQ(delivered.amount, 40u);
  EXPECT_EQ(differences(), "");
}

TEST_P(Refill, TheServicesAreToldTheCountThatTheDeviceHasTaken) {
  for (const bool killed : {false, true}) {
    startReady();
    pull(1, 700, formatted("NEWCST000%d", killed));
    const auto path = file();
    const auto kept = readFile(path).value();
    bench.failNext('F');
    EXPECT_NE(exchange(Service::Cdm, cdm().count("B", 700)), 0);
    if (killed) {
      recycler.reset();
      replaceFile(path, kept);
      startReady();
    }
    for (const auto service : {Service::Cdm, Service::Cim}) EXPECT_EQ(read(service).at("B").ulCount, 700);
    EXPECT_EQ(cdm().unitOf("B").usStatus, kUnitManipulated);
    EXPECT_EQ(exchange(Service::Cdm, cdm()), 0);
    EXPECT_EQ(bench.booksOf(1), 700);
    EXPECT_EQ(exchange(Service::Cdm, cdm().count("B", 1000)), 0);
    EXPECT_EQ(bench.booksOf(1), 1000);
  }
}

// With 40 codes the new cassette has other switches, and the count of the old one.
TEST_P(Refill, AnExchangeThatFailsCanBeRepeated) {
  enum Fault { kDeviceError, kAnswerLost, kKilled };
  const bool otherValue = GetParam() == 40;
  startReady();
  int round = 0;
  for (const auto fault : {kDeviceError, kAnswerLost, kKilled}) {
    for (const std::size_t step : {0, 1, 2, 3, 4, 5, 6, 7}) {
      constexpr std::string_view kCommands = "VRWPTFWI";
      SCOPED_TRACE(formatted("fault %d at %s", int{fault}, kCommands.substr(step)));
      const bool fifties = otherValue && ++round % 2 == 1;
      const int notes = otherValue ? 1000 : 1001 + ++round;
      if (otherValue) changeUnit(0, [&](marsk::UnitState& unit) { unit.dip = fifties ? 0x12 : 0x11; });
      pull(0, notes, formatted("NEWCST%04d", round));
      const auto told = cdm().count("A", notes);

      std::string kept;
      const auto strike = [&] {
        if (fault == kDeviceError) bench.machine.failNext(static_cast<Byte>(kCommands[step]), "123456");
        if (fault == kAnswerLost) bench.loseAnswer(kCommands[step]);
      };
      if (step == 0) strike();
      bench.afterCommand = [&, seen = std::size_t{0}](char mi, DEV_RESP&) mutable {
        if (seen >= kCommands.size() || mi != kCommands[seen]) return;
        if (++seen == step) strike();
        if (fault != kKilled || seen != step + 1) return;
        kept = readFile(file()).value();
        bench.unplug(true);
      };
      const int result = exchange(Service::Cdm, told);
      bench.afterCommand = [](char, DEV_RESP&) {};
      bench.endpoint.clearFaults();
      EXPECT_TRUE(result != 0 || kCommands[step] == 'R' || (fault == kKilled && step == 7));
      EXPECT_TRUE(result != 0 || bench.booksOf(0) == notes);
      if (fault == kKilled) {
        const auto path = file();
        recycler.reset();
        bench.unplug(false);
        replaceFile(path, kept);
        startReady();
      }

      ASSERT_EQ(exchange(Service::Cdm, told), 0);
      auto table = cdm();
      EXPECT_EQ(table.unitOf("A").usStatus, kUnitOk);
      EXPECT_EQ(table.unitOf("A").ulValues, fifties ? 50 : 100);
      EXPECT_EQ(table.unitOf("A").noteNumbers.total(), notes);
      EXPECT_EQ(bench.booksOf(0), notes);
      EXPECT_EQ(inhibited(), 0);
      if (recycler->GetStatusFlags() != 0) startReady();
    }
  }
}

TEST_F(Operator, NoCountIsSetBehindAnOuterShutterThatStaysOpen) {
  bench.fit(OuterKind::Usb);
  startReady();
  EXPECT_EQ(recycler->OpenShutter(kPlainMove, false), 0);
  const auto told = cdm().count("A", 5);
  bench.failNext('c');
  EXPECT_EQ(recycler->SetCashUnitInformation(Service::Cdm, told, false), xfs::kHardwareError);
  EXPECT_EQ(bench.booksOf(0), 1000);
  bench.takeCommands();
  EXPECT_EQ(recycler->SetCashUnitInformation(Service::Cdm, told, false), 0);
  EXPECT_EQ(bench.takeCommands(), "pcPTFs");
}

TEST_F(Operator, ACassetteChangedWhileTheServiceWasDownNeedsAnExchange) {
  set("dwCuMANIPIfPCUMiss", 0);
  startReady();
  bench.machine.swapCassette(1, "STRANGER00");
  startReady();
  EXPECT_EQ(cdm().unitOf("B").usStatus, kUnitInoperative);
  EXPECT_EQ(inhibited(), 0x0C);
  bench.machine.failNext('T', "123456");
  EXPECT_EQ(exchange(Service::Cdm, cdm()), xfs::kHardwareError);
  EXPECT_EQ(cdm().unitOf("B").usStatus, kUnitInoperative) << "nobody has counted it yet";
  EXPECT_EQ(exchange(Service::Cdm, cdm()), 0);
  EXPECT_EQ(recycler->Dispense({0, 1}, false, delivered), 0);
}

TEST_F(Operator, ACassetteThatComesBackIsConfiguredOnceTheSlotIsEmpty) {
  set("dwCuMANIPIfPCUMiss", 0);
  set("dwEnableChangeCashUnitInfo", 1);
  startReady();
  const auto poll = [&] {
    const auto now = status();
    bench.takeCommands();
    EXPECT_EQ(recycler->GetCheckChangedCashUnitInfo(now), 0);
    return bench.takeCommands();
  };
  recycler->Dispense({1}, false, delivered);
  recycler->Present();
  bench.machine.removeCassette(1);
  EXPECT_EQ(poll(), "");
  bench.machine.insertCassette(1);
  EXPECT_EQ(poll(), "");
  bench.machine.takeNotes();
  EXPECT_EQ(poll(), "VVRWPTF");
  EXPECT_EQ(poll(), "");
  EXPECT_EQ(differences(), "");
  EXPECT_EQ(timesTraced(bench.root, "## Check Changed Cash Unit Info"), 1);

  recycler->AddStatusFlags(kCommandFailed);
  bench.machine.removeCassette(1);
  EXPECT_EQ(poll(), "");
  bench.machine.insertCassette(1);
  EXPECT_EQ(poll(), "VVRWPTF") << "a poll doesn't initialise a device that has failed";
}

TEST_F(Operator, ReportsOfACassetteThatWasOutAreForgotten) {
  set("dwCuMANIPIfPCUMiss", 0);
  Qel_SetRegIntValue(keys::kSysConfig, "dwInopCount", 3);
  Qel_SetRegIntValue(keys::kSysConfig, "dwCumulativeInopCount", 3);
  startReady();
  const auto reportTwice = [&] {
    for (const bool broken : {true, false, true, false}) {
      changeUnit(1, [&](marsk::UnitState& unit) { unit.inoperative = broken; });
      options->SetCurrentCommand(xfs::kCdmDispense);
      recycler->Ready();
    }
    EXPECT_EQ(options->GetInopCntCassette(1), 2u);
    EXPECT_EQ(cdm().unitOf("B").usStatus, kUnitOk);
    pull(1, 1000);
  };
  reportTwice();
  EXPECT_EQ(exchange(Service::Cdm, cdm()), 0);
  reportTwice();
  options->SetCurrentCommand(xfs::kCdmReset);
  EXPECT_EQ(recycler->Reset(kResetByDispenser, 1, {.area = kToRejectUnit}), 0);
  reportTwice();
}

TEST_F(Operator, AnExchangeMayGiveABrokenCassetteAnotherTry) {
  set("dwClearInopWhenEndExchange", 1);
  startReady();
  for (const int place : {1, 2}) changeUnit(place, [](marsk::UnitState& unit) { unit.inoperative = true; });
  recycler->Ready();
  changeUnit(1, [](marsk::UnitState& unit) { unit.inoperative = false; });
  EXPECT_EQ(exchange(Service::Cdm, cdm()), 0);
  EXPECT_EQ(cdm().unitOf("B").usStatus, kUnitOk);
  EXPECT_EQ(inhibited(), 0x30);
}

TEST_F(Operator, AnExchangeKnowsACassetteThatWasSwappedBetweenTwoPolls) {
  startReady();
  const auto told = cdm();
  EXPECT_EQ(exchange(Service::Cdm, told), 0);
  bench.machine.removeCassette(0);
  EXPECT_EQ(recycler->SetCashUnitInformation(Service::Cdm, told, false), 0);  // sees it gone
  bench.machine.swapCassette(0, "ANOTHERONE");
  bench.machine.insertCassette(0);
  EXPECT_EQ(exchange(Service::Cdm, cdm()), 0);
  EXPECT_EQ(cdm().unitOf("A").usStatus, kUnitOk);
  EXPECT_EQ(cdm().at("A").serialNumber, "ANOTHERONE");
}

TEST_F(Operator, AnExchangeMayReleaseBrokenCassettesThatAreEmpty) {
  set("dwCuOKIfINOP4EmptyCST", 1);
  startReady();
  for (const bool broken : {true, false}) {
    for (const int place : {1, 2, 3}) changeUnit(place, [&](marsk::UnitState& unit) { unit.inoperative = broken; });
    recycler->Ready();
  }
  for (const int place : {1, 3}) bench.machine.load(place, 0);
  EXPECT_EQ(exchange(Service::Cdm, cdm().count("B", 0).count("C", 0)), 0);
  EXPECT_EQ(cdm().unitOf("B").usStatus, kUnitEmpty);
  EXPECT_EQ(inhibited(), 0xF0) << "the sensors see notes in C, and D counts some";
}

TEST_F(Operator, TheRetractUnitHasTheLimitsOfBothItsHalves) {
  for (const auto& [name, limit] : {std::pair("dwMaxRetractCassette", 100),
                                    {"dwMaxForgeryCassette", 50},
                                    {"dwMinRetractCassette", 2},
                                    {"dwMinForgeryCassette", 1}})
    Qel_SetRegIntValue(keys::kCassette, name, limit);
  startReady();
  const auto unit = cdm().at("RetractCassette");
  EXPECT_EQ(formatted("%d %d", unit.ulMaximum, unit.ulMinimum), "150 3");
}

TEST_F(Operator, ADeviceThatHasLostItsStateIsInitialised) {
  startReady();
  EXPECT_EQ(exchange(Service::Cdm, cdm()), 0);  // it has initialised
  bench.machine.with([](marsk::State& state) { state.initialised = false; });
  bench.takeCommands();
  EXPECT_EQ(recycler->Initialize(true, false), 0);
  EXPECT_NE(bench.takeCommands().find('I'), std::string::npos);
}

TEST_F(Operator, TheCountOfAnEmptiedRetractUnitMayMoveToTheRejectUnit) {
  set("dwCuMove2RJIfCuEmpty", 1);
  set("dwNumberOfRetractOperations", 0);
  startReady();
  leaveAndRetract(30);
  bench.machine.load(marsk::kRetractUnit, 0);
  EXPECT_EQ(recycler->Dispense({1}, false, delivered), 0);
  EXPECT_EQ(cdm().at("RetractCassette").ulCount, 0);
  EXPECT_EQ(cdm().at("RejectCassette").ulCount, 30);
  EXPECT_EQ(cdm().at("RejectCassette").ulCashInCount, 30);
}

TEST_F(Operator, TheRetractUnitIsntJudgedBySensorsFromBeforeItsFirstNotes) {
  static thread_local enum { kNew, kOld, kNone } sensors = kNew;
  bench.afterCommand = [](char mi, DEV_RESP& response) {
    if (mi == 's' && sensors == kOld) response.data.at(6) = 0;
    if (mi == 's' && sensors == kNone) response.data.clear();
  };
  set("dwP6Control", 1);
  startReady();
  leaveAndRetract(2);
  sensors = kNone;
  recycler->Dispense({1}, false, delivered);
  sensors = kNew;
  EXPECT_EQ(cdm().unitOf("RetractCassette").usStatus, kUnitOk) << "no sensors have answered";
  {
    const std::jthread latePolls([&](const std::stop_token& stop) {
      for (sensors = kOld; !stop.stop_requested();) status();
    });
    for (int i = 0; i < 100; ++i) {
      recycler->Reject();
      recycler->Dispense({1}, false, delivered);
    }
  }
  EXPECT_EQ(cdm().unitOf("RetractCassette").usStatus, kUnitOk);
}

TEST(AnotherTry, IsNoneForACassetteThatTheExchangeHasntCounted) {
  OperatorRig rig(40);
  rig.set("dwClearInopWhenEndExchange", 1);
  rig.set("dwCuMANIPIfPCUMiss", 0);
  rig.set("dwRecycleMode", 0);  // the cash-in service sees no cassette that dispenses
  rig.startReady();
  rig.bench.machine.swapCassette(0, "ANOTHERONE");
  rig.startReady();
  EXPECT_EQ(rig.exchange(Service::Cim, rig.cim()), 0);
  EXPECT_EQ(rig.inhibited(), 0x3);
  EXPECT_EQ(rig.exchange(Service::Cdm, rig.cdm()), 0);
  EXPECT_EQ(rig.inhibited(), 0);
}

TEST(CassetteOptions, AValueThatNoNoteHasIsRefused) {
  OperatorRig rig(40);
  rig.set("dwCreateCstOptionIfMissing", 1);
  rig.startReady();
  auto told = rig.cdm();
  told.unitOf("B").ulValues = 7;
  EXPECT_EQ(rig.exchange(Service::Cdm, told), xfs::kInvalidData);
  told.unitOf("B").ulValues = 20;
  EXPECT_EQ(rig.exchange(Service::Cdm, told), 0);

  // The tables are built again while it is missing.
  rig.bench.machine.removeCassette(1);
  EXPECT_EQ(rig.recycler->SetVdmTestMode(false), 0);
  EXPECT_EQ(rig.record()->physicalUnits[1].ulValues, 20);
  rig.bench.machine.insertCassette(1);
  rig.startReady();
  EXPECT_EQ(rig.record()->physicalUnits[1].ulValues, 50) << "it is the one that was there";
}

TEST(Locks, HoldOnBothSidesWhileTheUnitStaysTheSame) {
  OperatorRig rig(40);
  const auto locks = [&] {
    return formatted("%d %d %d", rig.cdm().units[0].bAppLock, rig.cim().units[0].bAppLock, rig.inhibited());
  };
  const auto lock = [&](int locked) {
    auto told = rig.cim();
    told.units[0].bAppLock = locked;
    EXPECT_EQ(rig.recycler->SetCashUnitInformation(Service::Cim, told, false), 0);
  };
  rig.set("dwEnableChangeCashUnitInfo", 1);  // each start maps the tables anew
  rig.startReady();
  lock(1);
  EXPECT_EQ(rig.bench.sent('W', 12, 2), 0x0003u);
  EXPECT_EQ(locks(), "1 1 3");
  lock(0);
  EXPECT_EQ(locks(), "0 0 0");
  lock(1);
  rig.startReady();
  EXPECT_EQ(locks(), "1 1 3");
  rig.pull(0, 1000, "ANOTHERONE");
  EXPECT_EQ(rig.exchange(Service::Cdm, rig.cdm()), 0);
  EXPECT_EQ(locks(), "1 1 3");

  rig.changeUnit(0, [](marsk::UnitState& unit) { unit.dip = 0x12; });
  rig.pull(0, 1000, "WITHFIFTY0");
  EXPECT_EQ(rig.exchange(Service::Cdm, rig.cdm()), 0);
  EXPECT_EQ(locks(), "0 0 0");

  auto told = rig.cdm();
  told.units[0].bAppLock = 1;
  EXPECT_TRUE(rig.recycler->UpdateCashUnitChangeMask(Service::Cdm, told));
  EXPECT_FALSE(rig.recycler->UpdateCashUnitChangeMask(Service::Cdm, told));
  EXPECT_EQ(locks(), "1 1 3");
  rig.set("dwUseAppLock", 0);
  rig.startReady();
  EXPECT_EQ(locks(), "0 0 0");
}

TEST_F(Operator, CassetteIdsMustDiffer) {
  set("dwCstOperMode", 1);
  changeUnit(3, [](marsk::UnitState& unit) { unit.letter = 'B'; });
  start().Initialize(true, false);
  EXPECT_EQ(inhibited(), 0xCC);
  EXPECT_EQ(cdm().unitOf("B").usStatus, kUnitInoperative);
  EXPECT_EQ(recycler->GetErrorCode(), "9590700");
  EXPECT_EQ(recycler->Reset(kResetByDispenser, 1, {.area = kToRejectUnit}), xfs::kHardwareError);
  EXPECT_EQ(status().device, kDeviceError);

  set("dwForceWriteCstID", 1);
  changeUnit(3, [](marsk::UnitState& unit) { unit.letter = 0; });
  bench.takeCommands();
  EXPECT_EQ(start().Initialize(true, false), 0);
  EXPECT_TRUE(bench.takeCommands().starts_with("VVUVRW"));
  EXPECT_EQ(cdm().at("D").szUnitID, "CST_D");
  EXPECT_EQ(status().device, kDeviceOnline);
}

TEST_F(Operator, CountsFollowTheIdsOfCassettesThatChangePlaces) {
  set("dwCstOperMode", 1);
  bench.machine.with([](marsk::State& state) { state.dipSwitches = 0x01; });
  startReady();
  EXPECT_EQ(status().device, kDeviceOnline) << "D and E have no IDs";
  EXPECT_EQ(extraValues.of(xfs::kCimCapabilities).at("UNIT_TYPE_NAME"), "Carvex");
  auto told = cdm().count("A", 11).count("B", 22).count("C", 33);
  told.at("A").ulMaximum = 777;
  for (const auto& [place, letter] : {std::pair(0, 'B'), {1, 'A'}, {2, 'N'}}) {
    changeUnit(place, [letter = letter](marsk::UnitState& unit) { unit.letter = letter; });
    pull(place, 0, formatted("MOVED0000%c", letter));
  }
  EXPECT_EQ(exchange(Service::Cdm, told), 0);
  EXPECT_EQ(formatted("%d %d %d", bench.booksOf(0), bench.booksOf(1), bench.booksOf(2)), "22 11 33");
  EXPECT_EQ(cdm().at("B").ulMaximum, 777);
}

TEST_F(Operator, TheTestModeFreesEveryCassette) {
  startReady();
  pull(0, 1000);
  EXPECT_EQ(recycler->SetVdmTestMode(true), 0);
  EXPECT_EQ(formatted("%d %d %d", bench.sent('W', 5 + 2), inhibited(), bench.sent('W', 5 + 12)), "1 0 255");
  EXPECT_EQ(recycler->SetVdmTestMode(false), 0);
  EXPECT_EQ(formatted("%d %d %d", bench.sent('W', 5 + 2), inhibited(), bench.sent('W', 5 + 12)), "0 3 255");
  EXPECT_EQ(differences(), "");
}

TEST_F(Operator, ReadersNeverWaitForTheDeviceNorSeeAnEmptyTable) {
  startReady();
  std::atomic<bool> done = false;
  auto reader = std::async(std::launch::async, [&] {
    for (auto now = record(); !done; now = record()) {
      if (now->cdmUnits.units.empty() || now->cimUnits.units.empty()) return false;
      std::this_thread::yield();
    }
    return true;
  });
  bench.afterCommand = [&](char mi, DEV_RESP&) {
    if (mi == 'T') record();  // with the record lock held this would never return
  };
  for (int round = 1; round <= 200; ++round) {
    if (round % 10 == 0) pull(0, round);
    const auto service = round % 2 ? Service::Cdm : Service::Cim;
    EXPECT_EQ(exchange(service, read(service).count("A", round)), 0);
  }
  done = true;
  EXPECT_TRUE(reader.get());
}

}  // namespace
