#include "device-control/recycler/booking/cash_in_rules.h"

#include <gtest/gtest.h>

#include <memory>

#include "device-control/support/xfs_codes.h"
#include "platform/testing/traces.h"

namespace {

TEST(CashInRules, FortyCodesAreRefusedAtMost) {
  const TestRoot root;
  const auto record = std::make_unique<OPERATIONINFO>();
  for (int id = 1; id <= 43; ++id) {
    NOTETYPEINFO type;
    type.usNoteID = id;
    type.device.code = {{1, static_cast<Byte>(id), 1}};
    record->noteTypes.append(type);
  }
  EXPECT_EQ(refusedCodes(*record, {}).size(), 40u);
  const auto traces = tracesOf(root);
  EXPECT_NE(traces.find("Max Over Refused Note ID Count(40) : 1/41/1"), traces.npos);
  EXPECT_EQ(traces.find("Max Over"), traces.rfind("Max Over"));
}

TEST(CashInRules, OneSensorAloneIsNoNote) {
  const struct {
    Byte byte2, byte3, byte5, byte7;
    bool note;
  } kCases[] = {{0x07, 0, 0, 0, false},    {0x09, 0, 0, 0, true},     {0x18, 0, 0, 0, true},
                {0, 0, 0x01, 0x01, true},  {0, 0, 0x01, 0x02, false}, {0x20, 0x01, 0, 0, true},
                {0x20, 0x02, 0, 0, false}, {0, 0x80, 0, 0x02, true}};
  for (const auto& [byte2, byte3, byte5, byte7, note] : kCases) {
    SensorRecord sensors;
    sensors[2] = byte2, sensors[3] = byte3, sensors[5] = byte5, sensors[7] = byte7;
    EXPECT_EQ(seesNoteInSlot(sensors), note) << hexText(sensors);
  }
}

TEST(CashInRules, AnEndHasFailedWhenNotesStayOrNoneCameOut) {
  const struct {
    EscrowEnd end;
    bool fails;
  } kCases[] = {{{Notes::None, true, 2}, false},  {{Notes::Some, true, 2}, true},  {{Notes::None, false, 2}, true},
                {{Notes::None, false, 0}, false}, {{Notes::Some, false, 0}, true}, {{Notes::Unknown, true, 2}, false}};
  for (const auto& [end, fails] : kCases)
    EXPECT_EQ(failureOf(end).has_value(), fails)
        << static_cast<int>(end.left) << ' ' << end.cameOut << ' ' << end.listed;
}

TEST(CashInRules, AStateThatHasEndedStaysUnlessTheDeviceIsCleared) {
  EXPECT_TRUE(setsCashInStatus(kCashInActive, kCashInRetracted, xfs::kCdmRetract, false));
  EXPECT_FALSE(setsCashInStatus(kCashInOk, kCashInRetracted, xfs::kCdmRetract, false));
  EXPECT_TRUE(setsCashInStatus(kCashInUnknown, kCashInRetracted, xfs::kCimRetract, false));
  EXPECT_FALSE(setsCashInStatus(kCashInUnknown, kCashInOk, xfs::kCimRollBack, false));
  EXPECT_TRUE(setsCashInStatus(kCashInUnknown, kCashInOk, xfs::kCimRollBack, true));
}

}  // namespace
