// Cassettes come, go and change places, notes move, settings and note databases change, the service restarts: a
// terminal of some months, played at random. After each step all that the recycler tells of its units is true.
//
//   QEL_STEPS=10000 recycler-tests --gtest_filter='UnitHistoryTest.*' --gtest_random_seed=SEED
#include <cstdlib>
#include <map>
#include <random>

#include "device-control/recycler/rules/note_types.h"
#include "device-control/recycler/testing/operator_rig.h"

namespace {

constexpr std::size_t kE = 4;
using Limits = std::array<std::int64_t, 3>;

Limits limitsOf(const PCUINFO& unit) { return {unit.ulInitialCount, unit.ulMinimum, unit.ulMaximum}; }

class UnitHistory : public OperatorRig {
 public:
  explicit UnitHistory(unsigned seed)
      : OperatorRig(seed % 2 ? 40 : 128),
        random_(seed),
        waits_(seed / 2 % 2),
        brings_(seed / 4 % 2),
        fitted_(seed / 8 % 4 == 3 ? 4 : kCassettes) {
    set("dwCuMANIPIfPCUMiss", waits_);
    set("dwEnableChangeCashUnitInfo", brings_);
    set("dwCompoundOptions", 0x2);  // E takes deposits, also where it takes the rejects
    if (fitted_ == kE) bench.machine.with([](marsk::State& state) { state.dipSwitches = 0x04; });
    set("dwNumberOfRetractOperations", 0);
    set("dwServiceVersion", 0x310);
    fitCassetteForAllNotes(kE);
    for (std::size_t place = 0; place < kCassettes; ++place) counted_[place] = serialAt(place);
    startReady();
    for (std::size_t place = 0; place < kCassettes; ++place) limitsAt(place) = limitsOf(record()->physicalUnits[place]);
  }

  void step() {
    using Step = void (UnitHistory::*)();
    constexpr std::pair<const char*, Step> kSteps[] = {{"pays out", &UnitHistory::pay},
                                                       {"pays out", &UnitHistory::pay},
                                                       {"takes in", &UnitHistory::takeIn},
                                                       {"loses a cassette", &UnitHistory::pullCassette},
                                                       {"gets a cassette", &UnitHistory::insert},
                                                       {"gets a cassette", &UnitHistory::insert},
                                                       {"is told limits", &UnitHistory::limit},
                                                       {"has an exchange", &UnitHistory::exchangeAsRead},
                                                       {"is set as read", &UnitHistory::sendBack},
                                                       {"starts again", &UnitHistory::restart},
                                                       {"has another option", &UnitHistory::changeOption},
                                                       {"has another database", &UnitHistory::changeDatabase}};
    const auto& [name, run] = kSteps[upTo(std::size(kSteps) - 1)];
    story_ += formatted("%s, ", name);
    SCOPED_TRACE("It " + story_);
    (this->*run)();
    check();
  }

 private:
  std::size_t upTo(std::size_t most) { return std::uniform_int_distribution<std::size_t>(0, most)(random_); }
  bool isThere(std::size_t place) {
    return bench.machine.with([&](marsk::State& state) { return !state.units[place].missing; });
  }
  std::string serialAt(std::size_t place) {
    return bench.machine.with([&](marsk::State& state) { return state.units[place].serial; });
  }

  // They belong to the place, or to the cassette.
  Limits& limitsAt(std::size_t place) { return limits_[brings_ ? serialAt(place) : std::to_string(place)]; }

  // One note of a cassette that is in service, which then goes to the reject or the retract unit.
  void pay() {
    auto told = cdm();
    const auto wanted = upTo(told.units.size() - 1);
    const auto& unit = told.units[wanted];
    if (unit.fwType != kCdmRecycling && unit.fwType != kCdmCassette) return;
    if (unit.usStatus > kUnitLow || unit.ulCount == 0) return;
    NoteCounts notes{};
    notes[wanted] = 1;
    EXPECT_EQ(recycler->Dispense(notes, false, delivered), 0);
    if (upTo(1)) {
      EXPECT_EQ(recycler->Reject(), 0);
    } else {
      EXPECT_EQ(recycler->Present(), 0);
      EXPECT_EQ(recycler->Retract({.area = kToRetractUnit}), 0);
    }
  }

  void takeIn() {
    constexpr std::uint32_t kValues[] = {100, 50, 20, 10, 5};
    const auto value = kValues[upTo(kCassettes - 1)];
    const auto now = record();
    const bool isTaken = std::ranges::any_of(now->cimUnits.units, [&](const LCUINFO& unit) {
      return (unit.fwType == kCimRecycling || unit.fwType == kCimCashIn) && unit.usStatus <= kUnitEmpty &&
             unit.usStatus != kUnitFull && std::ranges::any_of(unit.noteNumbers, [&](const NoteNumber& note) {
               return note.usNoteID != 0 && noteValueOf(now->noteTypes, note.usNoteID) == value;
             });
    });
    if (!isTaken) return;
    EXPECT_EQ(deposit(value, 2), 0);
    deposited_ = amountsOf(record()->cashIn.notes);
  }

  void pullCassette() {
    const auto place = static_cast<int>(upTo(fitted_ - 1));
    const UnitRoles roles(*record());
    if (roles.isHidden(place) || roles.standIn() == place) return;  // it takes the rejects
    story_ += formatted("(%c) ", 'A' + place);
    bench.machine.removeCassette(place);
    status();
  }

  // The one that was there, one from another empty place, or a new one, which has no limits to bring.
  void insert() {
    for (std::size_t place = 0; place < kCassettes; ++place) {
      if (isThere(place)) continue;
      if (const auto choice = upTo(3); choice == 0 && !brings_) {
        bench.machine.swapCassette(static_cast<int>(place), formatted("NEWCST%04d", ++made_));
        bench.machine.load(static_cast<int>(place), 100);
        changeUnit(place,
                   [&](marsk::UnitState& unit) { unit.notes = {{{{1, static_cast<Byte>(1 + place), 1}}, 100}}; });
      } else if (choice == 1) {
        for (std::size_t other = place + 1; other < kCassettes; ++other) {
          if (isThere(other)) continue;
          bench.machine.with(
              [&](marsk::State& state) { std::swap(state.units[place].serial, state.units[other].serial); });
          break;
        }
      }
      bench.machine.insertCassette(static_cast<int>(place));
      const auto now = status();
      if (brings_ || upTo(1))
        recycler->GetCheckChangedCashUnitInfo(now);  // as the front does, when no command is in the way
      return;
    }
  }

  void limit() {
    auto told = cdm();
    const auto place = upTo(kCassettes - 1);
    if (!isThere(place)) return;
    const auto name = std::string(1, static_cast<char>('A' + place));
    auto* unit = shown(told, name);
    if (!unit) return;
    auto& limits = limitsAt(place);
    limits = {100 + static_cast<std::int64_t>(upTo(50)), static_cast<std::int64_t>(upTo(20)), 1900};
    unit->ulInitialCount = limits[0];
    unit->ulMinimum = limits[1];
    unit->ulMaximum = limits[2];
    EXPECT_EQ(recycler->SetCashUnitInformation(Service::Cdm, told, false), 0);
  }
  static PCUINFO* shown(Told& told, std::string_view cassette) {
    for (auto& unit : told.units)
      for (auto& physical : unit.physicalUnits)
        if (physical.szPositionName == "Cassette" + std::string(cassette)) return &physical;
    return nullptr;
  }

  void sendBack() {
    const auto before = counts();
    const auto service = upTo(1) ? Service::Cdm : Service::Cim;
    EXPECT_EQ(recycler->SetCashUnitInformation(service, read(service), false), 0);
    EXPECT_EQ(counts(), before) << "after sending back what was read";
  }

  void exchangeAsRead() {
    const auto before = counts();
    const auto service = upTo(1) ? Service::Cdm : Service::Cim;
    auto told = read(service);
    EXPECT_EQ(exchange(service, told), 0);
    EXPECT_EQ(counts(), before) << "after an exchange that has changed nothing";
    const UnitRoles roles(*record());
    for (std::size_t place = 0; place < kCassettes; ++place)
      if (isThere(place) && (shown(told, std::string(1, static_cast<char>('A' + place))) || roles.isHidden(place)))
        counted_[place] = serialAt(place);
  }
  std::string counts() {
    std::string text;
    for (std::size_t place = 0; place < kUnits; ++place) text += formatted("%d ", bench.booksOf(place));
    const auto now = record();
    for (const auto& unit : now->physicalUnits)
      text += formatted("\n%d %d %d:", unit.ulCount, unit.ulCashInCount, unit.ulMaximum);
    return text;
  }

  void restart() { startReady(); }

  void changeOption() {
    if (!isThere(kE)) return;  // it may get the rejects now
    const std::pair<const char*, std::vector<int>> kOptions[] = {
        {"dwP6Control", {0, 1}},
        {"dwRecycleMode", {0, 1}},
        {"dwServiceVersion", {0x310, 0x311}},
        {"dwRjToCashInIfBinFull", {0, 1, 2}},
        {"dwConvPCU2LCU",
         fitted_ == kE ? std::vector{0, 0x2000} : std::vector{0, 0x40, 0x80, 0x200, 0x400, 0x800, 0x4000, 0x10000}}};
    const auto& [name, values] = kOptions[upTo(std::size(kOptions) - 1)];
    const int value = values[upTo(values.size() - 1)];
    story_ += formatted("(%s %d) ", name, value);
    set(name, value);
    startReady();
  }

  // The note IDs move by one place.
  void changeDatabase() {
    bench.machine.with([&](marsk::State& state) {
      if (state.kinds.size() > kCassettes)
        state.kinds.erase(state.kinds.begin());
      else
        state.kinds.insert(state.kinds.begin(), {"USD", {1, 20, 1}, 1});
    });
    startReady();
  }

  void check() {
    const auto now = record();
    const UnitRoles roles(*now);
    const auto& units = now->physicalUnits;
    for (std::size_t place = 0; place < kUnits; ++place) {
      if (units[place].usPStatus == kUnitMissing || !roles.isCounted(place)) continue;
      if (place == roles.standIn() && units[place].usPStatus > kUnitEmpty) continue;  // nobody knows whose they are
      auto notes = sharesOf(place, units, roles).total();
      if (place == kRetractUnit && roles.takesForgeriesAlong()) notes -= units[kForgeryUnit].noteNumbers.total();
      EXPECT_EQ(notes, bench.booksOf(place)) << units[place].szPositionName.view();
    }
    for (std::size_t place = 0; place < kCassettes; ++place) {
      const auto name = units[place].szPositionName.view();
      EXPECT_TRUE((brings_ && !isThere(place)) || limitsOf(units[place]) == limitsAt(place)) << name;
      const bool inService = isThere(place) && units[place].usPStatus <= kUnitEmpty;
      EXPECT_TRUE(!inService || (brings_ && !waits_) || serialAt(place) == counted_[place])
          << name << " is in service, but not counted";
    }
    EXPECT_EQ(amountsOf(now->cashIn.notes), deposited_);
  }

  // "100:2 5:1": what the last customer has paid in, whatever its notes are called now.
  std::string amountsOf(const NOTENUMBERLIST& notes) {
    std::string text;
    const auto types = record()->noteTypes;
    for (const auto& note : notes) text += formatted("%d:%d ", noteValueOf(types, note.usNoteID), note.ulCount);
    return text;
  }

  std::mt19937 random_;
  const bool waits_;                             // a cassette that was out needs an exchange, whichever it is
  const bool brings_;                            // its limits along; without an exchange any other one goes on, too
  const std::size_t fitted_;                     // cassettes; E may be a unit that lives in the reject unit
  std::array<std::string, kCassettes> counted_;  // serial numbers
  std::map<std::string, Limits> limits_;
  std::string deposited_;
  std::string story_;
  int made_ = 0;
};

TEST(UnitHistoryTest, WhatIsToldOfTheUnitsIsTrue) {
  const auto given = GTEST_FLAG_GET(random_seed);
  const unsigned seed = given != 0 ? static_cast<unsigned>(given) : std::random_device()();
  const auto* wanted = std::getenv("QEL_STEPS");
  const int steps = wanted ? std::atoi(wanted) : 50;
  SCOPED_TRACE(formatted("seed %d", seed));
  UnitHistory terminal(seed);
  for (int i = 0; i < steps && !testing::Test::HasFailure(); ++i) {
    SCOPED_TRACE(formatted("step %d", i));
    terminal.step();
  }
}

}  // namespace
