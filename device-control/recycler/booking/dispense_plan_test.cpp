#include "device-control/recycler/booking/dispense_plan.h"

#include <gtest/gtest.h>

namespace {

// One logical unit of cassettes A and B with 5 and 20 notes, one of cassette C with 20.
struct Record : OPERATIONINFO {
  Record() {
    for (const auto& [name, count] : {std::pair("CassetteA", 5), {"CassetteB", 20}, {"CassetteC", 20}}) {
      PCUINFO unit;
      unit.szPositionName = name;
      unit.ulCount = count;
      physicalUnits.append(unit);
    }
    for (const std::size_t first : {0, 2}) {
      LCUINFO unit;
      for (auto i = first; i < (first == 0 ? 2 : 3); ++i) {
        unit.physicalUnits.append(physicalUnits[i]);
        unit.ulCount += physicalUnits[i].ulCount;
      }
      cdmUnits.units.append(unit);
    }
  }
};

std::string plan(const NoteCounts& requested, const PlanOptions& options = {}, const Record& record = {}) {
  const auto plan = planDispense(requested, record, options);
  if (!plan) return "none";
  std::string text;
  for (std::size_t i = 0; i < 3; ++i) text += std::to_string(plan->notes[i]) + ' ';
  return text + (plan->byUnit ? "by unit" : "helped out");
}

TEST(DispensePlan, TheFirstCassetteThatHoldsEnoughGivesAll) {
  EXPECT_EQ(plan({10}), "0 10 0 helped out");
  EXPECT_EQ(plan({10}, {.countsLogical = true}), "10 0 0 helped out");
  EXPECT_EQ(plan({0, 7}), "0 0 7 helped out");  // a unit with two cassettes is enough for that
  EXPECT_EQ(plan({21}), "none");
  EXPECT_EQ(plan({0, 70000}), "none");
  EXPECT_EQ(plan({0, 70000}, {.ignoresCounts = true}), "0 0 70000 helped out");
  EXPECT_EQ(plan({0, 0, 1}), "none");  // no such unit

  Record single;
  single.cdmUnits.units[0].physicalUnits.count = 1;
  EXPECT_EQ(plan({5, 7}, {}, single), "5 0 7 by unit");
  EXPECT_EQ(plan({5, 7}, {.helpsByCurrency = true}, single), "5 0 7 helped out");

  Record broken;
  broken.physicalUnits[0].usPStatus = broken.physicalUnits[1].usPStatus = kUnitInoperative;
  EXPECT_EQ(plan({1}, {.ignoresCounts = true}, broken), "none");
}

}  // namespace
