#include "device-control/recycler/testing/operator_rig.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr int kE = 4;

struct Mode {
  const char* name;
  int mapping;
  int rejectsIn, retractsIn;  // units of the device
  const char* shown;          // after the story: the counts of reject and retract unit, and of E where it is seen
  int toCashIn = 0;

  friend void PrintTo(const Mode& mode, std::ostream* out) { *out << mode.name; }
};

// One note is rejected in a payout and its two others after it, four are retracted, five deposited.
const Mode kModes[] = {
    {"Plain", 0, 5, 6, "reject 3 retract 4 E 5"},
    {"CassetteEForRejects", 0x2000, 5, 6, "reject 3 retract 4 E 5"},
    {"RejectAsRetract", 0x40, 5, 5, "retract 7 E 5"},
    {"SharedRetract", 0x80, 5, 5, "reject 3 retract 4 E 5"},
    {"StandInRetract", 0x200, 5, kE, "reject 3 retract 4 E 5"},
    {"StandInReject", 0x800, kE, 6, "reject 3 retract 4 E 5"},
    {"StandInBoth", 0x400, kE, kE, "reject 3 retract 4 E 5"},
    {"RejectOnCashInUnit", 0x4000, kE, 5, "reject 8 retract 4"},
    {"Mirror", 0x10000, kE, 6, "reject 8 retract 4"},
    {"AlwaysToCashIn", 0, kE, 6, "reject 8 retract 4", 1},
    {"ToCashInWhenFull", 0, 5, 6, "reject 8 retract 4", 2},
};

class Modes : public OperatorRig {
 public:
  explicit Modes(int codes) : OperatorRig(codes) {
    set("dwServiceVersion", 0x310);
    fitCassetteForAllNotes(kE);
  }

  void use(const Mode& mode) {
    set("dwConvPCU2LCU", mode.mapping);
    set("dwRjToCashInIfBinFull", mode.toCashIn);
    if (mode.mapping == 0x10000) set("dwCompoundOptions", 0x2);  // else E takes rejected notes only
    if (mode.mapping == 0x2000) bench.machine.with([](marsk::State& state) { state.dipSwitches = 0x04; });
  }

  std::string shown() {
    std::string reject, retract, cassette;
    for (const auto& unit : cim().units) {
      if (unit.fwType == kCimReject) reject = formatted("reject %d ", unit.ulCount);
      if (unit.fwType == kCimRetract) retract = formatted("retract %d", unit.ulCount);
      if (unit.fwType != kCimCashIn) continue;
      cassette = formatted(" %s %d", unit.physicalUnits[0].szPositionName == "CassetteE" ? "E" : "?", unit.ulCount);
    }
    return reject + retract + cassette;
  }

  // Every note is counted in exactly one unit of the cash-in service.
  void expectAllCounted(const char* step) {
    std::int64_t counts = 0, notes = 0;
    for (const auto& unit : cim().units) {
      counts += unit.ulCount;
      EXPECT_EQ(unit.noteNumbers.total(), unit.ulCount) << step << ", " << unit.physicalUnits[0].szPositionName.view();
      EXPECT_LE(unit.usStatus, kUnitEmpty) << step << ", " << unit.physicalUnits[0].szPositionName.view();
    }
    for (std::size_t unit = 0; unit < kUnits; ++unit) notes += bench.notesIn(unit);
    EXPECT_EQ(counts, notes) << step;
  }

  std::string countsAndLists() {
    std::string text;
    for (const auto& table : {cdm(), cim()})
      for (const auto& unit : table.units) {
        text += formatted("\n%d %d %d:", unit.ulCount, unit.ulCashInCount, unit.ulMaximum);
        for (const auto& note : unit.noteNumbers) text += formatted(" %d", note.ulCount);
      }
    return text;
  }
};

class EachMode : public testing::TestWithParam<std::tuple<Mode, int>>, public Modes {
 protected:
  EachMode() : Modes(std::get<int>(GetParam())) { use(mode); }
  const Mode mode = std::get<Mode>(GetParam());
};
INSTANTIATE_TEST_SUITE_P(, EachMode, testing::Combine(testing::ValuesIn(kModes), testing::Values(40, 128)),
                         [](const auto& each) {
                           return std::get<0>(each.param).name + std::to_string(std::get<1>(each.param));
                         });

TEST_P(EachMode, CountsEveryNoteOnce) {
  set("dwNumberOfRetractOperations", 0);
  Qel_SetRegIntValue(keys::kCassette, "dwMaxCassetteE", 900);
  startReady();
  bench.machine.rejectNext(1);
  EXPECT_EQ(recycler->Dispense({2}, false, delivered), 0);
  EXPECT_EQ(bench.notesIn(mode.rejectsIn), 1);
  expectAllCounted("dispense");
  EXPECT_EQ(recycler->Reject(), 0);
  EXPECT_EQ(bench.notesIn(mode.rejectsIn), 3);
  expectAllCounted("reject");
  const int before = bench.notesIn(mode.retractsIn);
  EXPECT_EQ(leaveAndRetract(4), 0);
  EXPECT_EQ(bench.notesIn(mode.retractsIn), before + 4);
  expectAllCounted("retract");
  EXPECT_EQ(deposit(5, 3), 0);
  expectAllCounted("deposit");
  EXPECT_EQ(retractIntoCassettes(5, 2), 0);
  expectAllCounted("retract into the cassettes");
  EXPECT_EQ(shown(), mode.shown);

  const auto state = countsAndLists();
  startReady();
  EXPECT_EQ(countsAndLists(), state) << "after a restart";
  set("dwServiceVersion", 0x311);
  startReady();
  EXPECT_EQ(countsAndLists(), state) << "with another option";
  for (const auto service : {Service::Cdm, Service::Cim}) {
    EXPECT_EQ(recycler->SetCashUnitInformation(service, read(service), false), 0);
    EXPECT_EQ(exchange(service, read(service)), 0);
    EXPECT_EQ(countsAndLists(), state) << "after sending back what was read";
  }

  for (const int unit : {kE, 5, 6}) pull(unit, 0);
  auto told = cim();
  for (auto& unit : told.units)
    if (unit.fwType != kCimRecycling) unit.physicalUnits[0].ulCount = 0;
  EXPECT_EQ(exchange(Service::Cim, told), 0);
  expectAllCounted("exchange");
  bench.machine.rejectNext(1);
  EXPECT_EQ(leaveAndRetract(2), 0);
  expectAllCounted("retract after the exchange");
}

TEST_P(EachMode, CountsRetractsAsOperations) {
  startReady();
  bench.machine.rejectNext(1);
  EXPECT_EQ(leaveAndRetract(4), 0);
  EXPECT_EQ(leaveAndRetract(3), 0);
  startReady();
  EXPECT_EQ(cdm().ofType(kCdmRetract).ulCount, mode.mapping == 0x40 ? 3 : 2);  // there a reject is one, too
}

TEST_P(EachMode, ARetractedDepositIsListedOnce) {
  startReady();
  for (const auto area : {kToRetractUnit, kToRejectUnit, kToCassette}) {
    pay_in::begin(*this);
    pay_in::count(*this, {{100, 2}, {50, 1}});
    EXPECT_EQ(recycler->Retract({.area = area}), 0);
    EXPECT_EQ(pay_in::textOf(record()->cashIn.notes), "1:2 2:1") << area;
  }
}

TEST(UnitModes, AFullRejectUnitOverflowsIntoTheCashInCassette) {
  Modes rig(128);
  rig.set("dwRjToCashInIfBinFull", 2);
  Qel_SetRegIntValue(keys::kCassette, "dwMaxRejectCassette", 2);
  rig.startReady();
  for (int round = 0; round < 3; ++round) {
    rig.bench.machine.rejectNext(1);
    rig.recycler->Dispense({1}, false, rig.delivered);
  }
  EXPECT_EQ(formatted("%d %d", rig.bench.notesIn(kRejectUnit), rig.bench.notesIn(kE)), "2 1");
  EXPECT_EQ(rig.cdm().ofType(kCdmReject).ulCount, 3);
  EXPECT_EQ(rig.cdm().ofType(kCdmReject).usStatus, kUnitHigh);
}

TEST(UnitModes, TheOverflowCassetteKeepsOnlyItsShareOfTheCashInCount) {
  Modes rig(128);
  rig.set("dwRjToCashInIfBinFull", 2);
  rig.set("dwClearExtraCountIfCountZero", 0);
  rig.startReady();
  rig.deposit(5, 3);
  rig.recycler->Dispense({2}, false, rig.delivered);
  rig.recycler->Reject();
  EXPECT_EQ(rig.recycler->SetCashUnitInformation(Service::Cdm, rig.cdm().count("RejectCassette", 0), false), 0);
  EXPECT_EQ(rig.cdm().ofType(kCdmReject).ulCashInCount, 5);
}

TEST(UnitModes, AResetMayReleaseTheOverflowCassette) {
  for (const int releases : {0, 1}) {
    Modes rig(128);
    rig.set("dwRjToCashInIfBinFull", 1);
    rig.set("dwCuOKIfMANIP4RTRJ", releases);
    rig.startReady();
    for (const auto* serial : {"", "ANOTHERONE"}) {  // the second reset finds the path cleared
      rig.pull(kE, 0, serial);
      EXPECT_EQ(rig.reset(), 0);
      EXPECT_EQ(rig.cdm().ofType(kCdmReject).usStatus, releases ? kUnitEmpty : kUnitManipulated) << serial;
      EXPECT_EQ(rig.inhibited(), releases ? 0 : 0x300) << serial;
    }
  }
}

// The reject unit holds two notes of the one unit, and the other one counts 0.
TEST(UnitModes, AZeroEmptiesASharedUnitOnlyWhenAnOperatorMayMeanIt) {
  const struct {
    int mapping;
    bool pulled, toldZero, needsBoth;
    int books;
  } kCases[] = {{0x80, false, false, false, 2}, {0x80, true, false, false, 0}, {0x80, false, true, false, 0},
                {0x80, true, false, true, 2},   {0x80, true, true, true, 0},   {0x2000, false, false, false, 2},
                {0x2000, true, false, false, 0}};
  for (const auto& each : kCases) {
    Modes rig(128);
    rig.use({.name = "", .mapping = each.mapping, .rejectsIn = 5, .retractsIn = 5, .shown = ""});
    rig.set("dwClearRTRJ4UTCMode2", each.needsBoth);
    rig.startReady();
    EXPECT_EQ(each.mapping == 0x80 ? rig.leaveAndRetract(2) : rig.deposit(5, 2), 0);
    if (each.pulled) rig.pull(kRejectUnit, 0);
    auto told = rig.cdm().count("A", 700);
    if (each.toldZero) told.count("RetractCassette", 0);
    EXPECT_EQ(rig.exchange(Service::Cdm, told), 0);
    EXPECT_EQ(rig.bench.booksOf(kRejectUnit), each.books) << "case " << &each - kCases;
  }
}

TEST(UnitModes, ARejectedNoteOnItsWayDoesntBreakTheSharedUnit) {
  Modes rig(128);
  rig.set("dwConvPCU2LCU", 0x80);
  rig.startReady();
  rig.bench.machine.rejectNext(1);
  rig.bench.loseAnswer('K');
  EXPECT_EQ(rig.recycler->Dispense({1}, false, rig.delivered), xfs::kHardwareError);
  rig.bench.heal();
  EXPECT_EQ(rig.reset(), 0);
  EXPECT_EQ(rig.cdm().ofType(kCdmReject).usStatus, kUnitOk);
}

TEST(UnitModes, AnotherModeFindsNoNewNotes) {
  Modes rig(128);
  rig.startReady();
  rig.bench.machine.rejectNext(2);
  rig.leaveAndRetract(10);
  rig.leaveAndRetract(2);
  rig.changeUnit(kForgeryUnit, [](marsk::UnitState& unit) { ++unit.books[{}]; });  // a note without a type
  rig.recycler->Ready();
  const auto cashInWith = [&](int mapping) {
    rig.set("dwConvPCU2LCU", mapping);
    const auto counts = [&] {
      const auto units = rig.record()->physicalUnits;
      return formatted("%d %d %d", units[5].ulCashInCount, units[6].ulCashInCount, units[7].ulCashInCount);
    };
    EXPECT_EQ(rig.start().ConfigureCashUnit(false), 0);
    const auto built = counts();
    rig.startReady();
    EXPECT_EQ(counts(), built) << mapping;
    return built;
  };
  EXPECT_EQ(cashInWith(0x40), "2 13 3");
  EXPECT_EQ(rig.record()->physicalUnits[kForgeryUnit].noteNumbers.countOf(0), 0);
  rig.leaveAndRetract(5);
  EXPECT_EQ(cashInWith(0x80), "2 5 3");
  EXPECT_EQ(cashInWith(0x40), "7 0 3");
  EXPECT_EQ(cashInWith(0), "7 13 3");
  EXPECT_EQ(cashInWith(0x80), "7 0 3");
  EXPECT_EQ(cashInWith(0), "3 13 3") << "two rejected notes and one retract";
  cashInWith(0x400);
  cashInWith(0);
  EXPECT_EQ(rig.cdm().ofType(kCdmReject).ulCount, 7);
  EXPECT_EQ(rig.cdm().ofType(kCdmRetract).noteNumbers.total(), 13);

  rig.set("dwP6Control", 1);
  EXPECT_EQ(cashInWith(0x40), "0 0 3");
  EXPECT_EQ(rig.record()->physicalUnits[kRetractUnit].ulInterCashInCount, 0);
  EXPECT_EQ(cashInWith(0), "0 13 3");
  EXPECT_EQ(rig.cdm().ofType(kCdmRetract).noteNumbers.total(), 10);
}

TEST(UnitModes, TheSwitchesOfTheDeviceMayTurnItsRejectUnitOff) {
  Modes rig(128);
  rig.set("dwConvPCU2LCU", 0x4000);  // which that drives out
  rig.bench.machine.with([](marsk::State& state) { state.dipSwitches = 0x18; });
  rig.startReady();
  EXPECT_EQ(rig.options->GetConvPCU2LCU(), 0x800u);
  EXPECT_EQ(rig.extraValues.of(xfs::kCimCapabilities).at("UNIT_TYPE_NAME"), "Fennick");
  EXPECT_EQ(rig.bench.sent('W', 5 + 12), 0x20u);
  EXPECT_EQ(rig.bench.sent('W', 5 + 9), 0u) << "it has a retract unit";
}

class StandIn : public testing::Test, public Modes {
 protected:
  StandIn() : Modes(128) {
    set("dwConvPCU2LCU", 0x400);
    startReady();
    deposit(5, 5);
    leaveAndRetract(4);
  }
  int unitsInService() {
    auto table = cim();
    return std::ranges::count_if(std::array{kCimCashIn, kCimReject, kCimRetract},
                                 [&](int type) { return table.ofType(type).usStatus <= kUnitEmpty; });
  }
  int exchangeNaming(std::int64_t count) {
    return exchange(Service::Cim, cim().count("E", count), {static_cast<std::uint16_t>(cim().unitOf("E").usNumber)});
  }
};

TEST_F(StandIn, AnotherCassetteIsOutOfServiceUntilItIsSetToZero) {
  pull(kE, 0, "ANOTHERONE");
  EXPECT_EQ(unitsInService(), 0);
  EXPECT_EQ(exchangeNaming(5), 0);
  EXPECT_EQ(unitsInService(), 0);
  EXPECT_EQ(exchangeNaming(0), 0);
  EXPECT_EQ(unitsInService(), 3);
  bench.machine.rejectNext(1);
  EXPECT_EQ(recycler->Dispense({1}, false, delivered), 0);
  EXPECT_EQ(shown(), "reject 1 retract 0 E 0");
}

TEST_F(StandIn, OtherSettingsAndNotesLeaveTheSharesApart) {
  for (const int p6 : {1, 0}) {
    set("dwP6Control", p6);
    bench.machine.with([](marsk::State& state) { state.kinds.insert(state.kinds.begin(), {"USD", {1, 20, 1}, 1}); });
    startReady();
    auto told = cim();
    EXPECT_EQ(formatted("%d %d %d", told.at("RejectCassette").ulCount, told.at("RetractCassette").ulCount,
                        told.at("E").ulCount),
              "0 1 5");
    EXPECT_LE(told.at("E").usPStatus, kUnitEmpty);
  }
}

TEST_F(StandIn, ItsOwnCountIsSetBesideTheOtherShares) {
  EXPECT_EQ(recycler->SetCashUnitInformation(Service::Cim, cim().count("E", 2), false), 0);
  EXPECT_EQ(shown(), "reject 0 retract 1 E 2");
  EXPECT_EQ(bench.booksOf(kE), 6);
  EXPECT_EQ(unitsInService(), 3);
}

TEST_F(StandIn, ATakeUpComesOffTheShares) {
  NoteCounts requested{}, taken{};
  TakenNotes notes;
  requested[cim().unitOf("E").usNumber - 1] = 5;
  EXPECT_EQ(recycler->Takeup(requested, taken, notes, false), 0);
  EXPECT_EQ(recycler->SetCashUnitInformation(Service::Cdm, cdm(), false), 0);
  EXPECT_EQ(cim().at("E").noteNumbers.total() + cim().at("RetractCassette").noteNumbers.total(), 4);
  EXPECT_EQ(unitsInService(), 3);
}

TEST_F(StandIn, NotesOfALostAnswerBelongToNobody) {
  recycler->Dispense({2}, false, delivered);
  bench.loseAnswer('B');
  EXPECT_EQ(recycler->Reject(), xfs::kHardwareError);
  bench.endpoint.clearFaults();
  startReady();
  EXPECT_EQ(unitsInService(), 0);
  bench.machine.load(kE, 0);
  EXPECT_EQ(exchangeNaming(0), 0);
  EXPECT_EQ(unitsInService(), 3);
}

TEST(UnitModes, NotesInUnitsThatNoServiceSeesAreAnError) {
  Modes rig(128);
  rig.set("dwConvPCU2LCU", 0x40);
  Qel_SetRegIntValue(keys::kSysConfig, "dwUseLogicalUTCError", 1);
  rig.bench.machine.fill(marsk::kRetractUnit, 10);
  rig.startReady();
  EXPECT_EQ(rig.recycler->GetErrorCode(), "0000000");
  rig.bench.machine.fill(marsk::kForgeryUnit, 2);
  rig.recycler->Ready();
  EXPECT_EQ(rig.recycler->GetErrorCode(), "9591200");
  rig.startReady();
  EXPECT_EQ(rig.recycler->Reset(kResetByDispenser, 1, {.area = kToRejectUnit}), xfs::kHardwareError);
  EXPECT_EQ(rig.recycler->GetErrorCode(), "9591200");

  for (const int unit : {6, 7}) rig.bench.machine.load(unit, 0);
  EXPECT_EQ(rig.status().device, kDeviceOnline);
  EXPECT_EQ(rig.recycler->SetCashUnitInformation(Service::Cdm, rig.cdm(), false), 0);
  EXPECT_EQ(rig.bench.sent('P', 4, 2) & 0xC0C, 0xC00u);
  EXPECT_EQ(rig.recycler->Reset(kResetByDispenser, 1, {.area = kToRejectUnit}), 0);
  EXPECT_EQ(rig.recycler->GetErrorCode(), "0000000");
}

}  // namespace
