// A start with another option or another note database: what only the tables knew is still there.
#include "device-control/recycler/rules/note_types.h"
#include "device-control/recycler/testing/operator_rig.h"

namespace {

enum class Change { Option, Currency, Database };
constexpr const char* kNames[] = {"Option", "Currency", "Database"};

class NewTables : public testing::TestWithParam<std::tuple<int, Change>>, public OperatorRig {
 protected:
  NewTables() : OperatorRig(std::get<int>(GetParam())) {
    if (std::get<Change>(GetParam()) != Change::Currency) return;
    useCurrencies("USD,GBP");
    bench.checker.with([](SimulatedFerow::State& state) { state.databases[0] = {.present = true, .currency = "EUR"}; });
  }
  static void useCurrencies(std::string_view list) { Qel_SetRegStringValue(keys::kBcConfig, "Currency", list); }

  void startOtherwise() {
    switch (std::get<Change>(GetParam())) {
      case Change::Option: set("dwServiceVersion", 0x310); break;
      // The other two put a note in front, and so give all others another ID.
      case Change::Currency: useCurrencies("USD,EUR"); break;
      case Change::Database:
        bench.machine.with(
            [](marsk::State& state) { state.kinds.insert(state.kinds.begin(), {"USD", {1, 11, 1}, 1}); });
    }
    startReady();
  }
};
INSTANTIATE_TEST_SUITE_P(, NewTables,
                         testing::Combine(testing::Values(40, 128),
                                          testing::Values(Change::Option, Change::Currency, Change::Database)),
                         [](const auto& each) {
                           return kNames[static_cast<int>(std::get<1>(each.param))] +
                                  std::to_string(std::get<0>(each.param));
                         });

TEST_P(NewTables, AnotherCassetteStaysOutOfServiceUntilItIsCounted) {
  for (const int needsExchange : {1, 0})  // also the one that was there
    for (const bool noticed : {true, false}) {
      SCOPED_TRACE(formatted("%d %d", needsExchange, noticed));
      set("dwCuMANIPIfPCUMiss", needsExchange);
      set("dwServiceVersion", 0x302);
      startReady();
      const auto serial = formatted("NEWCST00%d%d", needsExchange, noticed);
      if (noticed)
        pull(0, 100, serial);
      else
        bench.machine.swapCassette(0, serial);
      for (int start = 0; start < 2; ++start) {
        startOtherwise();
        EXPECT_GT(cdm().unitOf("A").usStatus, kUnitEmpty);
        EXPECT_EQ(inhibited(), 0x3);
      }
      EXPECT_EQ(exchange(Service::Cdm, cdm().count("A", 100)), 0);
      EXPECT_EQ(cdm().unitOf("A").usStatus, kUnitOk);
      EXPECT_EQ(inhibited(), 0);
      EXPECT_EQ(bench.booksOf(0), 100);
    }
}

TEST_P(NewTables, ACassetteThatWasOutKeepsItsNotes) {
  startReady();
  bench.machine.removeCassette(0);
  startOtherwise();
  bench.machine.insertCassette(0);
  EXPECT_EQ(cdm().unitOf("A").ulCount, 1000);
  EXPECT_EQ(exchange(Service::Cdm, cdm()), 0);
  EXPECT_EQ(bench.booksOf(0), 1000);
  EXPECT_EQ(cdm().unitOf("A").usStatus, kUnitOk);
}

TEST_P(NewTables, AnOperatorsWordHolds) {
  constexpr std::uint16_t kTwoNotes[] = {2, 3};
  fitCassetteForAllNotes(3);
  fitCassetteForAllNotes(4);
  startReady();
  auto told = cdm();
  told.at("A").ulMaximum = 1800;
  told.at("A").ulMinimum = 30;
  told.at("A").ulInitialCount = 500;
  EXPECT_EQ(recycler->SetCashUnitInformation(Service::Cdm, told, false), 0);
  EXPECT_EQ(recycler->ConfigureCashInUnit(4, kOwnNotes, kTwoNotes), 0);
  startOtherwise();
  const auto now = record();
  const auto& units = now->physicalUnits;
  EXPECT_EQ(formatted("%d %d %d", units[0].ulMaximum, units[0].ulMinimum, units[0].ulInitialCount), "1800 30 500");
  std::vector<std::int64_t> values;
  for (const auto& note : units[4].noteNumbers) values.push_back(noteValueOf(now->noteTypes, note.usNoteID));
  EXPECT_EQ(values, (std::vector<std::int64_t>{50, 20}));
  EXPECT_EQ(units[3].noteNumbers.size(), now->noteTypes.size()) << "a new one, too";
}

TEST_P(NewTables, ACustomersNotesKeepTheirValue) {
  const auto paidIn = [&] {
    std::string text;
    const auto now = record();
    for (const auto& note : now->cashIn.notes)
      text += formatted("%d x %d ", note.ulCount, noteValueOf(now->noteTypes, note.usNoteID));
    return text;
  };
  startReady();
  pay_in::begin(*this);
  pay_in::count(*this, {{100, 2}, {20, 3}});
  EXPECT_EQ(pay_in::store(*this), 0);
  startOtherwise();
  EXPECT_EQ(paidIn(), "2 x 100 3 x 20 ");

  // The bank retires a note: nobody knows its value any more, and the others keep theirs.
  bench.machine.with(
      [](marsk::State& state) { std::erase_if(state.kinds, [](auto& kind) { return kind.value == 20; }); });
  startReady();
  EXPECT_EQ(paidIn(), "2 x 100 3 x 0 ");
}

TEST_P(NewTables, ACassetteIsInServiceOnceItsNotesAreKnown) {
  for (const int needsExchange : {1, 0}) {
    set("dwCuMANIPIfPCUMiss", needsExchange);
    auto kinds = bench.machine.with([](marsk::State& state) { return std::exchange(state.kinds, {}); });
    startReady();
    const auto path = file();
    recycler.reset();
    std::filesystem::remove(path);
    startReady();
    EXPECT_GT(cdm().unitOf("A").usStatus, kUnitEmpty);
    bench.machine.with([&](marsk::State& state) { state.kinds = kinds; });
    startOtherwise();
    EXPECT_EQ(cdm().unitOf("A").usStatus, kUnitOk);
    EXPECT_EQ(differences(), "");
  }
}

TEST_P(NewTables, ACountThatWasToldWithoutAValueMustBeToldAgain) {
  const auto isPaidFrom = [&](int told) {
    startReady();
    const auto kinds = bench.machine.with(
        [](marsk::State& state) { return std::exchange(state.kinds, {state.kinds.begin(), state.kinds.begin() + 2}); });
    startReady();
    EXPECT_EQ(exchange(Service::Cdm, cdm().count("C", told)), 0);
    bench.machine.with([&](marsk::State& state) { state.kinds = kinds; });
    startOtherwise();
    return cdm().unitOf("C").usStatus == kUnitOk;
  };
  EXPECT_TRUE(isPaidFrom(1000)) << "the exchange has told nothing new";
  EXPECT_EQ(recycler->Dispense({0, 0, 2}, false, delivered), 0);
  EXPECT_EQ(recycler->Reject(), 0);
  EXPECT_EQ(differences(), "");
  EXPECT_FALSE(isPaidFrom(500)) << "the device doesn't know of what kind they are";
}

TEST(NoteSets, TheServicesSeeWhatACassetteIsUsedForNow) {
  OperatorRig terminal(40);
  terminal.set("dwRecycleMode", 0);
  terminal.startReady();
  EXPECT_EQ(terminal.cdm().unitOf("A").fwType, kCdmCassette);
  terminal.changeUnit(4, [](marsk::UnitState& unit) { unit.nation = 251; });  // all notes
  terminal.startReady();
  EXPECT_EQ(terminal.cim().unitOf("E").ulValues, 0);
  terminal.set("dwNonRecycleType", 1);
  terminal.startReady();
  EXPECT_EQ(terminal.cim().unitOf("A").fwType, kCimCashIn);
}

TEST(NoteSets, OneThatIsAddedLaterCountsAtTheNextStart) {
  OperatorRig terminal(40);
  const auto name = [&](std::string_view notes) {
    Qel_SetRegStringValue(std::string(keys::kCassette) + "\\DIPSWITCH\\USD", "1000", notes);
    terminal.startReady();
    return static_cast<int>(terminal.cdm().unitOf("A").usStatus);
  };
  EXPECT_EQ(name(""), kUnitNoValue);
  EXPECT_EQ(name("1/1/1"), kUnitOk);
  EXPECT_EQ(terminal.recycler->Dispense({1}, false, terminal.delivered), 0);
  EXPECT_EQ(terminal.differences(), "");
}

class CassetteSettings : public testing::TestWithParam<int>, public OperatorRig {
 protected:
  CassetteSettings() : OperatorRig(GetParam()) {
    bench.machine.with([](marsk::State& state) { state.kinds.push_back({"USD", {1, 1, 2}, 100}); });
  }
  static void limit(std::string_view name, int value) { Qel_SetRegIntValue(keys::kCassette, name, value); }
  // `set`: the last four digits of its switches.
  void useFor(std::string_view cassette, std::string_view set, std::string_view notes, int value) {
    if (GetParam() == 40)
      Qel_SetRegStringValue(std::string(keys::kCassette) + "\\DIPSWITCH\\USD", set, notes);
    else
      Qel_SetRegIntValue(formatted("%s\\Cassette%s", keys::kCassette, cassette), "ulValues", value);
  }
  // "100 100 (3) 0 0, status 0": its notes, type and limits.
  std::string shown(std::size_t place) {
    status();
    const auto now = record();
    const auto& unit = now->physicalUnits[place];
    std::string text;
    for (const auto& note : unit.noteNumbers) text += formatted("%d ", noteValueOf(now->noteTypes, note.usNoteID));
    return text + formatted("(%d) %d %d, status %d", unit.fwType, unit.ulMinimum, unit.ulMaximum, unit.usPStatus);
  }
};
INSTANTIATE_TEST_SUITE_P(Codes, CassetteSettings, testing::Values(40, 128));

TEST_P(CassetteSettings, CountOnceOptionsHaveChanged) {
  startReady();
  auto told = cdm();
  for (const auto* cassette : {"A", "B"}) told.at(cassette).ulMaximum = 1800;
  EXPECT_EQ(recycler->SetCashUnitInformation(Service::Cdm, told, false), 0);
  const auto a = shown(0), b = shown(1);
  useFor("A", "1000", "1/1/1,1/1/2", 100);
  useFor("B", "0100", "1/3/1", 20);
  limit("dwMinCassetteA", 17);
  limit("dwMaxCassetteA", 1700);
  startReady();
  EXPECT_EQ(shown(0), a);
  EXPECT_EQ(shown(1), b);

  const bool bySwitches = GetParam() == 40;
  set("dwRecycleMode", 0);
  startReady();
  EXPECT_EQ(shown(0), formatted("100 100 (%d) 17 1700, status 0", bySwitches ? 2 : 3));
  EXPECT_EQ(shown(1), formatted("20 (%d) 0 1800, status 9", bySwitches ? 2 : 3)) << "its notes are still 50s";
  EXPECT_EQ(inhibited(), 0x0C);
  set("dwCuMANIPIfPCUMiss", 0);
  startReady();
  EXPECT_EQ(cdm().unitOf("B").usStatus, kUnitInoperative);
  bench.machine.load(1, 700);
  EXPECT_EQ(exchange(Service::Cdm, cdm().count("B", 700)), 0);
  EXPECT_EQ(recycler->Dispense({1, 1}, false, delivered), 0);
  EXPECT_EQ(delivered.amount, 120u);
  EXPECT_EQ(differences(), "");
}

TEST_P(CassetteSettings, NotesOfAnotherValueAreCountedAlsoAfterATimeWithout) {
  startReady();
  const auto statusWith = [&](std::string_view notes, int value) {
    useFor("B", "0100", notes, value);
    set("dwServiceVersion", record()->serviceVersion == 0x10 ? 0x311 : 0x310);
    startReady();
    return static_cast<int>(cdm().unitOf("B").usStatus);
  };
  EXPECT_EQ(statusWith("", 0), kUnitNoValue);
  EXPECT_EQ(statusWith("1/2/1", 50), kUnitOk);
  EXPECT_EQ(statusWith("", 0), kUnitNoValue);
  EXPECT_EQ(statusWith("1/3/1", 20), kUnitManipulated);
  bench.machine.swapCassette(1, "ANOTHERONE");
  EXPECT_EQ(statusWith("1/2/1", 50), kUnitManipulated);
  EXPECT_EQ(record()->physicalUnits[1].ulValues, 50) << "also for another cassette";
}

TEST_P(CassetteSettings, AMixedCassetteThatIsForOneValueNowIsToldAnew) {
  if (GetParam() == 40) return;  // its switches say what it is for
  fitCassetteForAllNotes(2);
  startReady();
  EXPECT_EQ(deposit(20, 19), 0);
  EXPECT_EQ(deposit(10, 4), 0);
  changeUnit(2, [](marsk::UnitState& unit) { unit.nation = 1; });
  set("dwServiceVersion", 0x311);
  startReady();
  const int notes = static_cast<int>(cdm().at("C").ulCount);
  bench.machine.load(2, notes);
  EXPECT_EQ(exchange(Service::Cdm, cdm()), 0);
  EXPECT_EQ(cdm().unitOf("C").noteNumbers.total(), notes);
}

TEST_P(CassetteSettings, LimitsFillGapsWhenOnlyTheNotesAreOthers) {
  limit("dwMaxCassetteA", 1700);
  startReady();
  for (const auto* cassette : {"A", "B"}) limit(formatted("dwMaxCassette%s", cassette), 1600);
  bench.machine.with([](marsk::State& state) { std::swap(state.kinds[3], state.kinds[4]); });
  startReady();
  EXPECT_EQ(formatted("%d %d", record()->physicalUnits[0].ulMaximum, record()->physicalUnits[1].ulMaximum),
            "1700 1600");
}

// One after the other, through their two places.
TEST_P(NewTables, CassettesThatTradePlacesBringTheirTotalsAlong) {
  set("dwEnableChangeCashUnitInfo", 1);
  startReady();
  recycler->Dispense({11, 1}, false, delivered);
  recycler->Reject();
  auto told = cdm();
  told.at("A").ulMinimum = 7;
  EXPECT_EQ(recycler->SetCashUnitInformation(Service::Cdm, told, false), 0);
  for (const int place : {0, 1}) bench.machine.removeCassette(place);
  startReady();
  bench.machine.swapCassette(1, "SIMCST000A");
  bench.machine.insertCassette(1);
  startReady();
  bench.machine.swapCassette(0, "SIMCST000B");
  bench.machine.insertCassette(0);
  startReady();
  EXPECT_EQ(formatted("%d %d", record()->physicalUnits[0].ulMinimum, record()->physicalUnits[1].ulMinimum), "0 7");
  EXPECT_EQ(dispenseInfoAtTheEnd("CstCount1"), "1");
  EXPECT_EQ(dispenseInfoAtTheEnd("CstCount2"), "11");
}

}  // namespace
