#include <gtest/gtest.h>

#include "device-control/config/qel_vorn_property.h"
#include "platform/testing/test_root.h"

namespace {

TEST(Property, AnEmptySettingsFileGivesTheDefaults) {
  TestRoot root;
  const CQelVornProperty property;
  EXPECT_EQ(property.GetMaxDispenseCount(), 200u);
  EXPECT_EQ(property.GetTimeout("ReadyCashIn"), 255000u);
  EXPECT_EQ(property.GetLogDir(), root / "Oscavel/Exe");
  EXPECT_EQ(property.GetSerialNo(), "SerialNo");
}

}  // namespace
