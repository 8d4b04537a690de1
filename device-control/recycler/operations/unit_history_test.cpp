// Cassettes come, go and change places, notes move, settings and note databases change, the service restarts: a
// terminal of some months, played at random. After each step all that the recycler tells of its units is true.
//
//   QEL_STEPS=10000 recycler-tests --gtest_filter='UnitHistoryTest.*' --gtest_random_seed=SEED
#include <cstdlib>
#include <map>
#include <random>
#include <ranges>

#include "device-control/recycler/rules/note_types.h"
#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/recycler/testing/operator_rig.h"

namespace {

constexpr std::size_t kE = 4;
constexpr std::uint32_t kValues[] = {100, 50, 20, 10, 5};
using Limits = std::array<std::int64_t, 3>;

Limits limitsOf(const PCUINFO& unit) { return {unit.ulInitialCount, unit.ulMinimum, unit.ulMaximum}; }

// The notes of one value: all of them, or only the first kind.
struct NoteSet {
  std::size_t value = 0;  // a place in kValues
  bool isWhole = false;
};

class UnitHistory : public OperatorRig {
 public:
  explicit UnitHistory(unsigned seed)
      : OperatorRig(seed % 2 ? 40 : 128),
        random_(seed),
        bySwitches_(seed % 2),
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
    bench.machine.with([](marsk::State& state) { state.kinds.push_back({"USD", {1, 1, 2}, 100}); });  // another 100
    for (std::size_t place = 0; place < kE; ++place) named_[place] = used_[place] = {place, !bySwitches_};
    for (std::size_t place = 0; place < kCassettes; ++place) note(place);
    startReady();
    noteOthers(record()->physicalUnits);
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
                                                       {"has half an exchange", &UnitHistory::exchangeHalfway},
                                                       {"is set as read", &UnitHistory::sendBack},
                                                       {"is to use other notes", &UnitHistory::nameNotes},
                                                       {"is to have other limits", &UnitHistory::nameLimits},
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
  bool isCounted(std::size_t place) {
    const auto& [serial, value] = counted_[place];
    return value == used_[place].value && (serial == serialAt(place) || (brings_ && !waits_));
  }
  void note(std::size_t place) { counted_[place] = {serialAt(place), used_[place].value}; }
  static std::string letterOf(std::size_t place) { return std::string(1, static_cast<char>('A' + place)); }

  // They belong to the place, or to the cassette.
  Limits& limitsAt(std::size_t place) { return limits_[brings_ ? serialAt(place) : std::to_string(place)]; }

  // What lies in the cassettes that are out of service. No command may change it.
  std::string withheld() {
    status();
    std::string text;
    const auto now = record();
    const UnitRoles roles(*now);
    for (std::size_t place = 0; place < kCassettes; ++place)
      if (now->physicalUnits[place].usPStatus > kUnitEmpty && !roles.isHidden(place) && place != roles.standIn())
        text += formatted("%s %d ", letterOf(place), bench.notesIn(place));
    return text;
  }

  // One note of a cassette that is in service, which then goes to the reject or the retract unit.
  void pay() {
    auto told = cdm();
    const auto wanted = upTo(told.units.size() - 1);
    const auto& unit = told.units[wanted];
    if (unit.fwType != kCdmRecycling && unit.fwType != kCdmCassette) return;
    if (unit.usStatus > kUnitLow || unit.ulCount == 0) return;
    NoteCounts notes{};
    notes[wanted] = 1;
    const auto before = withheld();
    EXPECT_EQ(recycler->Dispense(notes, false, delivered), 0);
    if (upTo(1)) {
      EXPECT_EQ(recycler->Reject(), 0);
    } else {
      EXPECT_EQ(recycler->Present(), 0);
      EXPECT_EQ(recycler->Retract({.area = kToRetractUnit}), 0);
    }
    EXPECT_EQ(withheld(), before);
  }

  // A note of each value for which a cassette is in service, in a pay-in or left in the slot.
  void takeIn() {
    status();
    const auto now = record();
    std::vector<pay_in::Bundle> notes;
    for (const auto value : kValues) {
      const bool isTaken = std::ranges::any_of(now->cimUnits.units, [&](const LCUINFO& unit) {
        return (unit.fwType == kCimRecycling || unit.fwType == kCimCashIn) && unit.usStatus <= kUnitEmpty &&
               unit.usStatus != kUnitFull && std::ranges::any_of(unit.noteNumbers, [&](const NoteNumber& note) {
                 return note.usNoteID != 0 && noteValueOf(now->noteTypes, note.usNoteID) == value;
               });
      });
      if (isTaken) notes.push_back({value, 1});
    }
    if (notes.empty()) return;
    const auto before = withheld();
    if (upTo(2)) {
      pay_in::begin(*this);
      pay_in::count(*this, notes);
      EXPECT_EQ(pay_in::store(*this), 0);
    } else {
      EXPECT_EQ(recycler->OpenShutter(kPlainMove, false), 0);
      bench.machine.insertNotes(notes);
      EXPECT_EQ(recycler->Retract({.area = kToCassette}), 0);
    }
    EXPECT_EQ(withheld(), before);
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
        const auto& before = counted_[place].serial;
        const bool isElsewhere = std::ranges::any_of(std::views::iota(std::size_t{0}, kCassettes),
                                                     [&](std::size_t each) { return serialAt(each) == before; });
        const bool returns = !before.empty() && !isElsewhere && upTo(2);
        bench.machine.swapCassette(static_cast<int>(place), returns ? before : formatted("NEWCST%04d", ++made_));
        fill(place, 100);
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

  void fill(std::size_t place, int notes) {
    bench.machine.load(static_cast<int>(place), notes);
    const auto kind = static_cast<Byte>(1 + (place < kE ? used_[place].value : kE));
    changeUnit(place, [&](marsk::UnitState& unit) { unit.notes = {{{{1, kind, 1}}, notes}}; });
  }

  void limit() {
    auto told = cdm();
    const auto place = upTo(kCassettes - 1);
    if (!isThere(place)) return;
    auto* unit = shown(told, letterOf(place));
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
    refill();
    EXPECT_EQ(exchange(service, told), 0);
    EXPECT_EQ(counts(), before) << "after an exchange that has changed nothing";
    noteCounted(told);
  }
  void refill() {  // with the notes that each cassette is for now
    for (std::size_t place = 0; place < kE; ++place)
      if (isThere(place) && bench.notesIn(place) > 0) fill(place, bench.notesIn(place));
  }
  void noteCounted(Told& told) {
    noteOthers(record()->physicalUnits);  // the exchange may be the first to know of another cassette
    refill();
    const auto now = record();
    const UnitRoles roles(*now);
    // Whoever tells the units as empty that a cassette stands in for has counted it, too.
    const auto isEmptyStandIn = [&](std::size_t place) {
      return place == roles.standIn() && now->physicalUnits[place].ulCount == 0;
    };
    for (std::size_t place = 0; place < kCassettes; ++place)
      if (isThere(place) && (shown(told, letterOf(place)) || roles.isHidden(place) || isEmptyStandIn(place)))
        note(place);
  }

  // The operator tells other counts, and one of the commands that bring them to the device fails. Or the service dies
  // then, and its record doesn't know of them.
  void exchangeHalfway() {
    const auto service = upTo(1) ? Service::Cdm : Service::Cim;
    auto told = read(service);
    refill();
    std::array<int, kE> books;
    for (std::size_t place = 0; place < kE; ++place) {
      books[place] = bench.booksOf(place);
      if (auto* unit = shown(told, letterOf(place))) unit->ulCount = 500 + static_cast<std::int64_t>(upTo(400));
    }
    const auto path = file();
    const auto kept = readFile(path).value();
    // Where E lives in the reject unit, its share follows from the cassettes' counters, which go with their counts.
    bench.failNext(fitted_ == kE ? 'F' : "PTF"[upTo(2)]);
    const int result = exchange(service, told);
    bench.machine.mend();
    if (result == 0) return noteCounted(told);
    for (std::size_t place = 0; place < kE; ++place)
      if (bench.booksOf(place) != books[place] && !isCounted(place)) counted_[place] = {"", std::size(kValues)};
    if (upTo(1)) {
      EXPECT_EQ(reset(), 0);
    } else {
      recycler.reset();
      replaceFile(path, kept);
      startReady();
    }
  }
  std::string counts() {
    std::string text;
    for (std::size_t place = 0; place < kUnits; ++place) text += formatted("%d ", bench.booksOf(place));
    const auto now = record();
    for (const auto& unit : now->physicalUnits)
      text +=
          formatted("\n%d %d %d:", unit.ulCount, unit.ulCount == 0 ? 0 : counted(unit.ulCashInCount), unit.ulMaximum);
    return text;
  }

  // What the settings name counts once the units are built anew.
  void restart() {
    const auto before = record();
    startReady();
    const auto now = record();
    const auto optionsOf = [](const OPERATIONINFO& record) {
      return formatted("%d %d %d %d %d %d", record.recycleMode, record.unitMapping, record.p6Control,
                       record.serviceVersion, record.deviceType, record.noteTypes.size());
    };
    const bool hasOtherOptions = optionsOf(*before) != optionsOf(*now);
    const auto codeOf = [](const NOTETYPEINFO& type) { return type.device.code; };
    if (!hasOtherOptions && std::ranges::equal(before->noteTypes, now->noteTypes, {}, codeOf, codeOf)) return;
    for (std::size_t place = 0; place < kE; ++place) {
      used_[place] = named_[place];
      auto& limits = limitsAt(place);
      for (std::size_t i = 0; i < limits.size(); ++i)
        if (namedLimits_[place][i] != 0 && (hasOtherOptions || limits[i] == 0)) limits[i] = namedLimits_[place][i];
    }
  }

  void nameNotes() {
    const auto place = upTo(kE - 1);
    const auto& named = named_[place] = {upTo(2) ? place : upTo(kE), !bySwitches_ || upTo(1)};
    const auto set = place + 1, kind = named.value + 1;
    if (!bySwitches_)
      Qel_SetRegIntValue(formatted("%s\\Cassette%s", keys::kCassette, letterOf(place)), "ulValues",
                         static_cast<int>(kValues[named.value]));
    else
      Qel_SetRegStringValue(std::string(keys::kCassette) + "\\DIPSWITCH\\USD",
                            formatted("%d%d%d0", set & 1, set >> 1 & 1, set >> 2 & 1),
                            formatted(named.isWhole ? "1/%d/1,1/%d/2" : "1/%d/1", kind, kind));
  }
  void nameLimits() {
    const auto place = upTo(kE - 1);
    auto& [initial, minimum, maximum] = namedLimits_[place];
    minimum = static_cast<std::int64_t>(upTo(20));
    maximum = upTo(1) ? 0 : 1500 + static_cast<std::int64_t>(upTo(50));
    Qel_SetRegIntValue(keys::kCassette, "dwMinCassette" + letterOf(place), static_cast<int>(minimum));
    Qel_SetRegIntValue(keys::kCassette, "dwMaxCassette" + letterOf(place), static_cast<int>(maximum));
  }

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
    restart();
  }

  // The note IDs move by one place, or two notes trade theirs.
  void changeDatabase() {
    const bool hasOthers = upTo(1);
    bench.machine.with([&](marsk::State& state) {
      if (!hasOthers)
        std::swap(state.kinds.end()[-3], state.kinds.end()[-4]);
      else if (state.kinds.size() > kCassettes + 1)
        state.kinds.erase(state.kinds.begin());
      else
        state.kinds.insert(state.kinds.begin(), {"USD", {1, 20, 1}, 1});
    });
    restart();
  }

  void check() {
    const auto now = record();
    noteOthers(now->physicalUnits);
    const UnitRoles roles(*now);
    const auto& units = now->physicalUnits;
    for (std::size_t place = 0; place < kUnits; ++place) {
      if (units[place].usPStatus == kUnitMissing || !roles.isCounted(place)) continue;
      if (place == roles.standIn() && units[place].usPStatus > kUnitEmpty) continue;  // nobody knows whose they are
      auto notes = sharesOf(place, units, roles).total();
      if (place == kRetractUnit && roles.takesForgeriesAlong()) notes -= units[kForgeryUnit].noteNumbers.total();
      // What is in there may be other notes than those of its list.
      if (place < kE && (units[place].usPStatus > kUnitEmpty || (brings_ && !waits_))) notes = units[place].ulCount;
      EXPECT_EQ(notes, bench.booksOf(place)) << units[place].szPositionName.view();
    }
    for (std::size_t place = 0; place < kCassettes; ++place) {
      const auto name = units[place].szPositionName.view();
      EXPECT_TRUE((brings_ && !isThere(place)) || limitsOf(units[place]) == limitsAt(place)) << name;
      const bool inService = isThere(place) && units[place].usPStatus <= kUnitEmpty;
      EXPECT_TRUE(!inService || isCounted(place)) << name << " is in service, but not counted";
      EXPECT_TRUE(!inService || place == kE || notesOf(units[place], now->noteTypes) == notesOf(used_[place]))
          << name << " is for other notes than its settings name";
    }
    for (const auto* table : {&now->cdmUnits, &now->cimUnits})
      for (const auto& logical : table->units)
        for (const auto place : cassettesOf(logical, units)) {
          const bool isItself = roles.holderOf(place) == place && place != roles.standIn() && !roles.isHidden(place);
          EXPECT_TRUE(!isThere(place) || !isItself || logical.ulCount == bench.booksOf(place))
              << units[place].szPositionName.view() << " is told as " << logical.ulCount;
        }
    EXPECT_EQ(amountsOf(now->cashIn.notes), deposited_);
  }

  // Another cassette is for the notes that its switches name now.
  void noteOthers(const PhysicalUnits& units) {
    for (std::size_t place = 0; place < kE; ++place) {
      const auto cassette = formatted("%s %s", units[place].serialNumber.view(), units[place].CstType.view());
      if (std::exchange(known_[place], cassette) == cassette) continue;
      if (bySwitches_) used_[place] = named_[place];
      if (!brings_ || waits_) continue;
      counted_[place].value = used_[place].value;  // it goes on without an exchange
      if (bench.notesIn(place) > 0) fill(place, bench.notesIn(place));
    }
  }

  // "100 100", of two kinds.
  std::string notesOf(const NoteSet& set) {
    const auto value = formatted("%d ", kValues[set.value]);
    return set.isWhole && set.value == 0 ? value + value : value;
  }
  static std::string notesOf(const PCUINFO& unit, const NoteTypes& types) {
    std::string text;
    for (const auto& note : unit.noteNumbers) text += formatted("%d ", noteValueOf(types, note.usNoteID));
    return text;
  }

  // "100:2 5:1": what the last customer has paid in, whatever its notes are called now.
  std::string amountsOf(const NOTENUMBERLIST& notes) {
    std::string text;
    const auto types = record()->noteTypes;
    for (const auto& note : notes) text += formatted("%d:%d ", noteValueOf(types, note.usNoteID), note.ulCount);
    return text;
  }

  std::mt19937 random_;
  const bool bySwitches_;                         // the cassettes name their notes; else the settings do, by place
  const bool waits_;                              // a cassette that was out needs an exchange, whichever it is
  const bool brings_;                             // its limits along; without an exchange any other one goes on, too
  const std::size_t fitted_;                      // cassettes; E may be a unit that lives in the reject unit
  std::array<NoteSet, kCassettes> named_, used_;  // by the settings, and since the units were last built
  struct Counted {
    std::string serial;
    std::size_t value = 0;  // as in the note set
  };
  std::array<Counted, kCassettes> counted_;
  std::array<std::string, kE> known_;             // serial numbers and switches, by the record
  std::array<Limits, kCassettes> namedLimits_{};  // 0: none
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
