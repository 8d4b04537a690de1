// Notes leave the cassettes for a test, a take-up or an account, and equal cassettes take turns.
#include "device-control/recycler/testing/operator_rig.h"
#include "device-control/support/xfs_codes.h"
#include "platform/testing/traces.h"

namespace {

class Cassettes : public testing::TestWithParam<int>, public OperatorRig {
 protected:
  Cassettes() : OperatorRig(GetParam()) {}

  // A and B are one logical unit.
  void startWithEqualCassettes(int inA, int inB) {
    set("dwConvPCU2LCU", 0x1);
    Qel_SetRegIntValue(std::string(keys::kCassette) + "\\CassetteB", "ulValues", 100);
    changeUnit(1, [](marsk::UnitState& unit) { unit.dip = 0x11; });
    bench.machine.fill(0, inA);
    bench.machine.fill(1, inB);
    startReady();
  }
};
INSTANTIATE_TEST_SUITE_P(Codes, Cassettes, testing::Values(40, 128));

TEST_P(Cassettes, EachGivesOneNoteForItsTest) {
  bench.machine.fill(1, 0);
  startReady();
  for (const auto& [area, command, unit] :
       {std::tuple(kToRejectUnit, 'X', kRejectUnit), {kToRetractUnit, '7', kRetractUnit}}) {
    std::array<bool, 8> tested{};
    bool completed = false;
    EXPECT_EQ(recycler->TestCashUnit({.area = area}, tested, completed), 0);
    EXPECT_EQ(bench.takeCommands().front(), command);
    EXPECT_TRUE(completed);
    EXPECT_EQ(tested, (std::array<bool, 8>{false, true}));
    EXPECT_EQ(bench.notesIn(unit), 4);
    EXPECT_EQ(bench.notesOnTheirWay(), 0);
    EXPECT_EQ(differences(), "");
  }

  // One that the device finds broken has had its test; one that just gives nothing hasn't.
  std::array<bool, 8> tested{};
  bool completed = false;
  changeUnit(0, [](marsk::UnitState& unit) { unit.inoperative = true; });
  bench.machine.jamAfter(2);
  EXPECT_EQ(recycler->TestCashUnit({.area = kToRejectUnit}, tested, completed), 0);
  EXPECT_EQ(tested, (std::array<bool, 8>{true, true}));
  EXPECT_FALSE(completed);

  for (int place = 0; place < 5; ++place) bench.machine.fill(place, 0);
  startReady();
  EXPECT_EQ(recycler->TestCashUnit({.area = kToRejectUnit}, tested, completed), xfs::kNotDispensable);
  EXPECT_EQ(bench.takeCommands(), "");
}

TEST_P(Cassettes, ATakeUpEmptiesOneAfterTheOther) {
  startWithEqualCassettes(30, 40);
  bench.machine.rejectNext(1, 1);
  NoteCounts requested{50}, taken{};
  TakenNotes notes;
  EXPECT_EQ(recycler->Takeup(requested, taken, notes, false), 0);
  EXPECT_EQ(bench.takeCommands(), "7K");
  EXPECT_EQ(formatted("%d %d %d", bench.sent('7', 8, 2), bench.sent('7', 10, 2), bench.sent('7', 136)), "30 20 1");
  EXPECT_EQ(formatted("%d %d %d %d", requested[0], taken[0], notes.notes.countOf(1), notes.rejected), "0 50 50 1");

  requested = {50};
  EXPECT_EQ(recycler->Takeup(requested, taken, notes, true), 0);
  EXPECT_EQ(formatted("%d %d %d %d", requested[0], taken[0], notes.notes.countOf(1), notes.rejected), "31 69 69 1");
  EXPECT_EQ(recycler->Takeup(requested, taken, notes, true), xfs::kNotDispensable);
  EXPECT_EQ(differences(), "");

  bench.machine.jamAfter(2, "123456");
  requested = {0, 5};
  EXPECT_EQ(recycler->Takeup(requested, taken, notes, false), xfs::kHardwareError);
  EXPECT_EQ(taken[1], 0u);
  EXPECT_EQ(bench.notesOnTheirWay(), 0);
}

TEST_P(Cassettes, AnAccountPutsItsNotesBack) {
  startReady();
  EXPECT_EQ(recycler->Account({.notes = {0, 5}}).arrived, 5);
  EXPECT_EQ(bench.notesInEscrow(), 5);
  EXPECT_EQ(differences(), "");
  const auto stored = recycler->Account({.stores = true, .notes = {0, 5}});
  EXPECT_EQ(formatted("%d %d %d", stored.code, stored.arrived, stored.rejected), "0 5 0");
  EXPECT_EQ(cdm().at("B").ulCount, 1000);
}

TEST_P(Cassettes, EqualOnesTakeTurns) {
  set("dwCstRotation", 1);
  Qel_SetRegStringValue(keys::kVorn, "CstPriority", "3 7");
  startWithEqualCassettes(20, 100);
  const auto writes = [&] { return timesTraced(bench.root, "CMarsk::UpdateCstPriority"); };
  const int atStart = writes();
  EXPECT_EQ(recycler->Dispense({30}, false, delivered), 0);
  EXPECT_EQ(bench.notesIn(1), 70);
  EXPECT_EQ(setting("CstPriority"), "2 3 2 2 2");
  EXPECT_EQ(recycler->Dispense({5}, false, delivered), 0);
  EXPECT_EQ(bench.notesIn(1), 65) << "it is still its turn";
  EXPECT_EQ(writes() - atStart, 1);

  // B holds fewer notes than it counts: A helps out and pays from now on, B takes the deposits.
  bench.machine.load(1, 2);
  EXPECT_EQ(recycler->Dispense({5}, false, delivered), 0);
  EXPECT_EQ(setting("CstPriority"), "3 1 2 2 2");

  auto told = cdm();
  for (const auto* cassette : {"A", "B", "C", "D", "E"}) told.count(cassette, 0);
  EXPECT_EQ(recycler->SetCashUnitInformation(Service::Cdm, told, false), 0);
  EXPECT_EQ(setting("CstPriority"), "2 2 2 2 2");
}

TEST_P(Cassettes, TheOneThatStandsByTakesTheDepositsOfABrokenOne) {
  set("dwCstRotation", 1);
  set("dwCheckInitCount", 1);
  Qel_SetRegStringValue(keys::kVorn, "CstPriority", "1 2");
  changeUnit(0, [](marsk::UnitState& unit) { unit.inoperative = true; });
  startWithEqualCassettes(100, 100);
  EXPECT_EQ(deposit(100, 1), 0);
  EXPECT_EQ(bench.sent('3', 494), 2u);
  EXPECT_EQ(bench.sent('3', 499) & (areaOf(0) | areaOf(1)), areaOf(1));
}

}  // namespace
