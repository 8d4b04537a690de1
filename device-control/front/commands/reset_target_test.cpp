#include "device-control/front/commands/reset_target.h"

#include <gtest/gtest.h>

#include <memory>

#include "platform/testing/test_root.h"
#include "platform/text.h"

namespace {

// On either side unit 1 is a cassette, 2 the reject unit and 3 the retract unit.
std::unique_ptr<OPERATIONINFO> recordWith(int rejectStatus, int retractStatus) {
  auto record = std::make_unique<OPERATIONINFO>();
  for (const Side* side : {&kCdm, &kCim}) {
    auto& units = ((*record).*side->table).units;
    units.count = 3;
    for (int i = 0; i < 3; ++i) units[i].usNumber = i + 1;
    units[1].fwType = side->rejectUnit, units[1].usStatus = rejectStatus;
    units[2].fwType = side->retractUnit, units[2].usStatus = retractStatus;
  }
  return record;
}

std::string wordsFor(const ResetTarget& target) {
  if (target.refusal != 0)
    return std::to_string(target.refusal) +
           (target.abnormalUnit ? formatted(" unit %d", target.abnormalUnit->usNumber) : "");
  return formatted("unit %d area %d mode %d%s%s", target.unit, target.request.area, target.mode,
                   target.keepsShutterClosed ? " shut" : "", target.countsAsRetracted ? " counted" : "");
}

TEST(ResetTarget, Cases) {
  const TestRoot root;
  const auto to = [](int unit, int area = 0) {
    ItemPosition position{static_cast<std::uint16_t>(unit)};
    if (area != 0) position.lpRetractArea = RetractInput{0, static_cast<std::uint16_t>(area), 1};
    return position;
  };
  constexpr auto kReset = TargetOf::Reset, kTest = TargetOf::Test;
  const TargetOptions later{.laterVersion = true};
  const struct {
    const Side& side;
    TargetOf use;
    std::optional<ItemPosition> input;
    const char* outcome;
    TargetOptions options{};
    int rejectStatus = kUnitOk, retractStatus = kUnitOk;
  } cases[] = {
      {kCdm, kReset, {}, "unit 3 area 1 mode 17"},
      {kCdm, kReset, to(0, 2), "unit 0 area 2 mode 1"},
      {kCdm, kReset, to(1), "unit 1 area 8 mode 1"},
      {kCdm, kReset, to(2), "unit 2 area 32 mode 1"},
      {kCdm, kReset, to(3, 8), "unit 3 area 32 mode 1"},
      {kCdm, kReset, to(3, 32), "unit 3 area 1 mode 1"},
      {kCdm, kReset, to(3, 32), "unit 3 area 8 mode 1", later},
      {kCdm, kReset, to(3, 2), "-308"},
      {kCdm, kReset, to(99), "unit 99 area 8 mode 1"},
      {kCdm, kReset, to(4), "-315", {.checksNumber = true}},
      {kCdm, kReset, to(0, 4), "unit 1 area 4 mode 1", {.throughEscrow = true}},
      {kCdm, kReset, to(1, 4), "unit 1 area 8 mode 1", {.intoEscrow = true}},
      {kCdm, kReset, to(1, 1), "-330", {.mapping = 0x200}, kUnitOk, kUnitMissing},
      {kCdm, kReset, to(3, 1), "unit 3 area 1 mode 1", {}, kUnitOk, kUnitMissing},
      {kCdm, kTest, {}, "-302 unit 3", {}, kUnitOk, kUnitFull},
      {kCdm, kTest, to(0), "-308"},
      {kCdm, kTest, to(3, 8), "-302 unit 2", {}, kUnitMissing},
      {kCdm, kTest, to(3, 8), "unit 3 area 32 mode 1", {}, kUnitHigh, kUnitMissing},
      {kCdm, kTest, to(1, 4), "unit 1 area 8 mode 1", {.throughEscrow = true}},
      {kCim, kReset, {}, "unit 3 area 1 mode 32"},
      {kCim, kReset, to(98), "unit 98 area 8 mode 0 counted"},
      {kCim, kReset, to(99), "unit 0 area 0 mode 0 shut"},
      {kCim, kReset, to(98), "-1315", {.checksNumber = true}},
      {kCim, kReset, to(2), "unit 2 area 8 mode 0"},
      {kCim, kReset, to(2), "unit 2 area 32 mode 0", later},
      {kCim, kReset, to(3, 32), "unit 3 area 1 mode 0"},
      {kCim, kReset, to(3, 32), "unit 3 area 32 mode 0", later},
      {kCim, kReset, to(3, 8), "unit 3 area 8 mode 0", later},
      {kCim, kReset, to(3, 2), "-1308"},
      {kCim, kReset, to(2, 4), "unit 1 area 4 mode 0", {.intoEscrow = true}},
      {kCim, kReset, to(0, 4), "unit 0 area 4 mode 0", {.intoEscrow = true}},
      {kCim, kReset, to(1, 32), "-1335", {.mapping = 0x800}, kUnitMissing},
  };
  const DEVICECAPS capabilities{.cimRetractAreas = 41, .cdmRetractAreas = 41};
  for (const auto& test : cases) {
    const auto record = recordWith(test.rejectStatus, test.retractStatus);
    EXPECT_EQ(wordsFor(chooseTarget(test.side, test.use, test.input, *record, capabilities, test.options)),
              test.outcome)
        << "case " << &test - cases;
  }
  EXPECT_EQ(wordsFor(chooseTarget(kCdm, kReset, {}, *std::make_unique<OPERATIONINFO>(), capabilities, {})),
            "unit 1 area 1 mode 17")
      << "without tables of units the notes are retracted, too";
}

}  // namespace
