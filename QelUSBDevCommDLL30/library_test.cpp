// The built library, bound by name as its callers do it: this program links nothing of it.
#include <gtest/gtest.h>

#include "QelUSBDevCommDLL30/dev_comm.h"
#include "platform/dynamic_library.h"
#include "platform/settings.h"
#include "platform/testing/test_root.h"

namespace {

TEST(Library, BindsItsFunctionsByName) {
  TestRoot root;
  DynamicLibrary library("QelUSBDevCommDLL30.dll");
  ASSERT_TRUE(library) << library.why();
  for (const auto* name :
       {"GetDllInformation", "ConnectDevice", "DisconnectDevice", "CancelCommand", "StopCommand", "GetSequenceID",
        "SetExpandConfig", "ExecuteCommand", "ExecuteCommandEx", "ExecuteCommand2", "ReadNextData", "UpdateFirmware",
        "SecureExecuteCommand", "SecureUpdateFirmware", "SecureExecuteCommandEx", "SecureUpdateFirmwareEx",
        "SecureResendExecuteCommand", "SecureResendUpdateFirmware"})
    EXPECT_TRUE(library.symbol<void()>(name)) << name;

  Settings::ofInstallation().setText("SOFTWARE\\ATM\\SPConfig\\DEVCOMM\\qel GVorn", "UsbId", "1234:00ab,1234:00ac");
  DllInformation information;
  EXPECT_EQ(library.symbol<decltype(GetDllInformation)>("GetDllInformation")(&information), kDevDone);
  EXPECT_EQ(information.version, "V 03.00.09.00");
  ASSERT_EQ(information.devices.size(), 2u);
  EXPECT_EQ(information.devices[1].match, "pid_00AC");
  EXPECT_EQ(information.devices[1].name, "qel GVorn");
  EXPECT_EQ(library.symbol<decltype(ConnectDevice)>("ConnectDevice")("qel GVorn", nullptr), kDevNotOpened);
}

}  // namespace
