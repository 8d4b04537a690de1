#include <gtest/gtest.h>

#include "host-identity/ce_info_reader.h"
#include "host-identity/read_ce_info.h"
#include "host-identity/testing/made_up_host.h"
#include "platform/dynamic_library.h"
#include "platform/testing/test_root.h"
#include "platform/text.h"

namespace {

struct HostIdentity : testing::Test {
  TestRoot root;
  MadeUpHost host{root.path()};
};

TEST_F(HostIdentity, TwentyWiredAdaptersInTheSystemsOrder) {
  std::filesystem::create_directory(host.addAdapter("02:00:00:00:00:aa") / "wireless");
  host.addAdapter("00:00:00:00:00:00");      // loopback
  host.addAdapter("02:00:00:00:00:bb", 32);  // InfiniBand
  EXPECT_FALSE(CCEInfoReader().ReadMacAddresses());
  for (int i = 1; i <= 25; ++i) host.addAdapter(formatted("02:00:00:00:00:%02x", i));

  CCEInfoReader reader;
  ASSERT_EQ(reader.addresses().size(), 20u);
  for (int i = 0; i < 20; ++i) EXPECT_EQ(reader.addresses()[i][5], i + 1);
  reader.SetSuccessMacAddressIndex(20);
  EXPECT_EQ(reader.addresses().size(), 20u) << "there is no such entry";
  reader.SetSuccessMacAddressIndex(3);
  EXPECT_TRUE(reader.ReadMacAddresses());
  ASSERT_EQ(reader.addresses().size(), 1u);
  EXPECT_EQ(reader.addresses()[0][5], 4);
}

// A device that knew the host by one would refuse it after the next boot.
TEST_F(HostIdentity, RandomAddressesComeLast) {
  replaceFile(host.addAdapter("02:00:00:00:00:0a") / "addr_assign_type", "1\n");
  replaceFile(host.addAdapter("02:00:00:00:00:01") / "addr_assign_type", "0\n");
  replaceFile(host.addAdapter("02:00:00:00:00:02") / "addr_assign_type", "3\n");
  const CCEInfoReader reader;
  std::string order;
  for (const auto& address : reader.addresses()) order += hexText(std::span(address).last(1));
  EXPECT_EQ(order, "01020a");
}

TEST_F(HostIdentity, DiskSerialFromSysfsOrUdev) {
  EXPECT_FALSE(CCEInfoReader().HasDiskSerial());
  host.setDiskSerialInUdev("WD-12345");
  EXPECT_EQ(CCEInfoReader().diskSerial(), "WD-12345]");
  host.setDiskSerial("  SIMDISK000000000000199 ");
  EXPECT_EQ(CCEInfoReader().diskSerial(), "SIMDISK0000000000001");
}

TEST(DiskSerial, FormsThatDevicesKnow) {
  EXPECT_EQ(identitySerial(""), "");
  EXPECT_EQ(identitySerial("WD-12345"), "WD-12345]");
  EXPECT_EQ(identitySerial(std::string(39, '3')), std::string(20, '3'));
  EXPECT_EQ(identitySerial("3357"
                           "2d4A" +
                           std::string(32, '3')),
            "3W-J" + std::string(16, '3'));
  EXPECT_EQ(SwapSerialNumber("WD-12"), "DW1-2");
  EXPECT_EQ(DecodeSwappedHexSerial("5733"
                                   "0041"),
            "3WA");
}

TEST_F(HostIdentity, ThroughTheLibrary) {
  host.giveIdentity();
  host.addAdapter("02:00:00:00:00:02");
  DynamicLibrary library("QelReadCEInfo.dll");
  ASSERT_TRUE(library) << library.why();
  std::uint8_t address[6];
  char serial[21];
  EXPECT_EQ(library.symbol<decltype(ReadMacAddresses)>("ReadMacAddresses")(), 1);
  const auto getMacAddress = library.symbol<decltype(GetMacAddress)>("GetMacAddress");
  EXPECT_EQ(getMacAddress(0, address), 1);
  EXPECT_EQ(hexText(address), "020000000001");
  EXPECT_EQ(library.symbol<decltype(SetSuccessMacAddressIndex)>("SetSuccessMacAddressIndex")(1), 1);
  EXPECT_EQ(getMacAddress(0, address), 1);
  EXPECT_EQ(hexText(address), "020000000002");
  EXPECT_EQ(getMacAddress(1, address), 0);
  const auto getDiskSerial = library.symbol<decltype(GetDiskSerial)>("GetDiskSerial");
  EXPECT_EQ(getDiskSerial(serial, 20), 0) << "no room for the zero byte";
  EXPECT_EQ(getDiskSerial(serial, sizeof serial), 1);
  EXPECT_STREQ(serial, "SIMDISK0000000000001");
}

}  // namespace
