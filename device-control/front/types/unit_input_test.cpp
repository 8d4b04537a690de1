#include "device-control/front/types/unit_input.h"

#include <gtest/gtest.h>

#include <functional>
#include <memory>

#include "device-control/front/types/cash_units.h"
#include "platform/testing/test_root.h"
#include "platform/text.h"

namespace {

// One unit, whose cassettes hold 100 notes each and have given 7.
std::unique_ptr<LogicalUnits> tableOf(int cassettes) {
  auto table = std::make_unique<LogicalUnits>();
  table->units.count = 1;
  auto& unit = table->units[0];
  unit.usNumber = 1;
  unit.szUnitID = "LCU00";
  unit.szCurrencyID = "CNY";
  unit.ulCount = 100 * cassettes;
  unit.physicalUnits.count = cassettes;
  for (char letter = 'A'; auto& cassette : unit.physicalUnits) {
    cassette.szPositionName = std::string("Cassette") + letter++;
    cassette.ulCount = 100;
    cassette.ulDispensedCount = 7;
  }
  return table;
}

// The logical number, then those of the cassettes.
std::string wordsFor(const LCUINFO& unit) {
  const auto row = [&](U32 LCUINFO::* logical, U32 PCUINFO::* physical) {
    auto text = formatted("%d:", unit.*logical);
    for (const auto& cassette : unit.physicalUnits) text += formatted(" %d", cassette.*physical);
    return text;
  };
  return "count " + row(&LCUINFO::ulCount, &PCUINFO::ulCount) + ", minimum " +
         row(&LCUINFO::ulMinimum, &PCUINFO::ulMinimum) + formatted(", dispensed %d", unit.ulDispensedCount);
}

TEST(MakeInput, Cases) {
  const TestRoot root;
  using Told = WFSCIMCASHIN;
  const auto minimum = [](Told& told) { told.ulMinimum = 10; };
  const auto logical = [](Told& told) { told.ulCount = 50; };
  const auto counter = [](Told& told) { told.lppPhysical[0].ulDispensedCount = 0; };
  const auto hidden = [](Told& told) {
    for (auto& cassette : told.lppPhysical) cassette.ulCount = 0;
    told.ulCount = 50;
  };
  const InputOptions later{.laterVersion = true};
  const struct {
    const Side& side;
    InputOptions options;
    std::function<void(Told&)> change;
    const char* outcome;
    int cassettes = 3;
  } cases[] = {
      {kCdm, {}, minimum, "count 300: 100 100 100, minimum 10: 4 3 3, dispensed 21"},
      {kCim, {}, minimum, "count 300: 100 100 100, minimum 0: 0 0 0, dispensed 21"},
      {kCim, later, minimum, "count 300: 100 100 100, minimum 10: 4 3 3, dispensed 21"},
      {kCdm, {}, counter, "count 300: 100 100 100, minimum 0: 0 0 0, dispensed 21"},
      {kCdm, later, counter, "count 300: 100 100 100, minimum 0: 0 0 0, dispensed 14"},
      {kCdm, {.sharesWhenZero = true}, logical, "count 300: 100 100 100, minimum 0: 0 0 0, dispensed 21"},
      {kCdm, {.sharesAlways = true}, logical, "count 50: 18 16 16, minimum 0: 0 0 0, dispensed 21"},
      {kCim, {}, hidden, "count 0: 0 0 0, minimum 0: 0 0 0, dispensed 21"},
      {kCim, {.sharesWhenZero = true}, hidden, "count 50: 18 16 16, minimum 0: 0 0 0, dispensed 21"},
      {kCdm,
       {},
       [&](Told& told) { hidden(told), told.cCurrencyID = "USD"; },
       "count 300: 100 100 100, minimum 0: 0 0 0, dispensed 0"},
      {kCdm, {.sharesAlways = true}, minimum, "count 0:, minimum 10:, dispensed 0", 0},
      {kCim, {}, [](Told& told) { told.lpNoteNumberList.resize(260); }, "count 100: 100, minimum 0: 0, dispensed 7", 1},
      {kCim, {}, [](Told& told) { told.lpNoteNumberList.resize(261); }, "refused"},
  };
  for (const auto& test : cases) {
    const auto table = tableOf(test.cassettes);
    Told told = cimUnitOf(table->units[0]);
    test.change(told);
    const bool made = MakeInput(test.side, {&told, 1}, test.options, *table);
    EXPECT_EQ(made ? wordsFor(table->units[0]) : "refused", test.outcome) << "case " << &test - cases;
  }
}

}  // namespace
