#include "device-control/recycler/rules/unit_status.h"

#include <gtest/gtest.h>

namespace {

PhysicalUnits eightUnits() {
  PhysicalUnits units;
  units.count = kUnits;
  for (std::size_t i = 0; i < kCassettes; ++i) units[i].fwType = kTakesCashIn | kDispenses, units[i].ulCount = 100;
  return units;
}

SensorRecord sensors(std::initializer_list<std::pair<int, int>> bytes) {
  SensorRecord record;
  for (const auto& [place, bits] : bytes) record[place] = static_cast<Byte>(bits);
  return record;
}

TEST(UnitStatus, TheDeviceDecidesOnceItHasToldItsUnits) {
  auto units = eightUnits();
  OutOfService::broken(units[3]);
  OutOfService().pulled(units[4]);
  const auto seen = sensors({{9, 0x1F}, {20, 0x04}});
  updateStatus(units, seen, UnitStatusBytes({0x10, 0x08, 0x01, 0x00, 0x00, 0x03, 0, 0}), {}, {});
  const int expected[] = {kUnitFull,        kUnitHigh, kUnitMissing, kUnitInoperative,
                          kUnitManipulated, kUnitHigh, kUnitEmpty,   kUnitEmpty};
  for (std::size_t i = 0; i < kUnits; ++i) EXPECT_EQ(units[i].usPStatus, expected[i]) << i;
  EXPECT_TRUE(OutOfService::wasOut(units[2]));

  units = eightUnits();
  updateStatus(units, seen, {}, {}, {});
  EXPECT_EQ(units[0].usPStatus, kUnitOk);
  EXPECT_EQ(units[1].usPStatus, kUnitEmpty);
}

TEST(UnitStatus, CountsDecideAboutLowAndEmptyCassettes) {
  const auto status = [](int count, int device) {
    auto units = eightUnits();
    units[0].ulCount = count;
    updateStatus(units, {}, UnitStatusBytes({static_cast<Byte>(device)}), {}, {.lowBelow = 20, .emptyBelow = 5});
    return static_cast<int>(units[0].usPStatus);
  };
  EXPECT_EQ(status(20, 0x00), kUnitLow);
  EXPECT_EQ(status(21, 0x02), kUnitOk);
  EXPECT_EQ(status(5, 0x10), kUnitEmpty);
  EXPECT_EQ(status(-3, 0x00), kUnitEmpty);
}

TEST(UnitStatus, TheRetractUnitFillsByItsOwnMaximum) {
  const auto status = [](int notes, int sensorBits, const StatusOptions& options) {
    auto units = eightUnits();
    units[kRetractUnit].ulInterCashInCount = notes;
    updateStatus(units, sensors({{6, sensorBits}}), {}, {0, 0, 0, 0, 0, 0, 300, 100}, options);
    return static_cast<int>(units[kRetractUnit].usPStatus);
  };
  EXPECT_EQ(status(249, 0x07, {}), kUnitOk);
  EXPECT_EQ(status(250, 0x07, {}), kUnitHigh);
  EXPECT_EQ(status(300, 0x07, {}), kUnitFull);
  EXPECT_EQ(status(300, 0x07, {.highInsteadOfFull = true}), kUnitHigh);
  EXPECT_EQ(status(300, 0x07, {.highIfSensorsDisagree = true}), kUnitHigh);
  EXPECT_EQ(status(10, 0x88, {}), kUnitFull);
  EXPECT_EQ(status(10, 0x08, {}), kUnitEmpty);  // full by the sensor of one half only
  EXPECT_EQ(status(10, 0x0F, {.p6 = true}), kUnitFull);
}

}  // namespace
