#include "device-control/recycler/booking/retract_plan.h"

#include <gtest/gtest.h>

#include "device-control/support/xfs_codes.h"

namespace {

using Way = RetractPlan::Way;

struct Box {
  int sensors = 0;  // byte 6; negative: they can't be read
  int retracted = 0, forgeries = 0, operations = 0;
  int retractMaximum = 0, forgeryMaximum = 0;
  bool missing = false;
};

RetractPlan planOf(std::uint16_t code, const Box& box, const RetractOptions& options) {
  PhysicalUnits units;
  units[kRetractUnit].ulInterCashInCount = box.retracted;
  units[kRetractUnit].ulCount = box.operations;
  units[kForgeryUnit].ulInterCashInCount = box.forgeries;
  UnitMaxima maxima{};
  maxima[kRetractUnit] = box.retractMaximum;
  maxima[kForgeryUnit] = box.forgeryMaximum;
  SensorRecord sensors{};
  sensors[6] = static_cast<Byte>(box.sensors);
  sensors[24] = box.missing ? 0x08 : 0;
  return planRetract(code, {units, maxima, box.sensors < 0 ? std::nullopt : std::optional(sensors)}, options);
}

TEST(RetractPlan, ChoosesTheHalfOfTheBoxOrTheRejectUnit) {
  constexpr RetractOptions kEqually{.fillsEqually = true}, kIfFull{.rejectsIfFull = true};
  constexpr RetractOptions kIfFullP6{.p6 = true, .rejectsIfFull = true};
  const struct {
    Box box;
    RetractOptions options;
    std::uint32_t area;
  } kCases[] = {{{}, {}, kAreaRetract},
                {{.sensors = -1, .retracted = 9}, {}, kAreaRetract},
                {{.sensors = 0x09, .missing = true}, {}, kAreaRetract},
                {{.sensors = 0x09}, {}, kAreaForgery},
                {{.sensors = 0x09}, {.p6 = true}, kAreaRetract},
                {{.sensors = 0x01, .retracted = 100, .retractMaximum = 160, .forgeryMaximum = 60}, {}, kAreaRetract},
                {{.sensors = 0x01, .retracted = 101, .retractMaximum = 160, .forgeryMaximum = 60}, {}, kAreaForgery},
                {{.sensors = 0x01, .retractMaximum = 9}, kEqually, kAreaForgery},
                {{.sensors = 0x11, .retracted = 5, .forgeries = 5}, kEqually, kAreaRetract},
                {{.sensors = 0x11, .retracted = 6, .forgeries = 5}, kEqually, kAreaForgery},
                {{.sensors = 0x99}, {}, kAreaForgery},
                {{.sensors = 0x99}, kIfFull, kAreaReject},
                {{.sensors = 0x19}, kIfFull, kAreaForgery},
                {{.sensors = 0x11, .operations = 3, .retractMaximum = 3}, kIfFull, kAreaReject},
                {{.sensors = 0x01, .operations = 3, .retractMaximum = 3}, kIfFull, kAreaRetract},
                {{.sensors = 0x09}, kIfFullP6, kAreaReject},
                {{.sensors = 0x08}, kIfFullP6, kAreaRetract},
                {{}, {.mode = UnitMode::SharedRetract}, kAreaReject},
                {{.sensors = 0x99}, {.mode = UnitMode::RejectOnCashInUnit, .rejectsIfFull = true}, kAreaRetract}};
  for (const auto& each : kCases)
    EXPECT_EQ(planOf(kToRetractUnit, each.box, each.options).area, each.area) << "case " << &each - kCases;
}

TEST(RetractPlan, FollowsCodeAndCommand) {
  const struct {
    std::uint16_t code;
    RetractOptions options;
    RetractPlan plan;
  } kCases[] = {
      {kToRejectUnit, {.readsSerialNumbers = true}, {Way::ToArea, kAreaReject, kAreaReject, true, 1}},
      {kToCassette, {.command = xfs::kCdmReset, .resetSparesCassettes = true}, {{}, kAreaCassettes, kAreaCassettes}},
      {kToCassette, {.command = xfs::kCimReset, .resetSparesCassettes = true}, {{}, kAreaRetract, kAreaCassettes}},
      {kToEscrow, {.command = xfs::kCdmRetract, .backToSlot = true}, {.way = Way::BackToSlot, .attempts = 1}},
      {kToEscrow, {.command = xfs::kCdmDispense, .backToSlot = true}, {{}, kAreaRetract, kAreaRetract}},
      {kToEscrow, {.command = xfs::kCimReset, .staysInEscrow = true}, {.way = Way::StayInEscrow, .attempts = 1}},
      {kToEscrow, {.command = xfs::kCdmRetract, .staysInEscrow = true}, {{}, kAreaRetract, kAreaRetract}}};
  for (const auto& each : kCases)
    EXPECT_EQ(planOf(each.code, {}, each.options), each.plan) << "case " << &each - kCases;
}

}  // namespace
