#include "simulator/ferow/ferow.h"

#include <gtest/gtest.h>

#include "simulator/usb_endpoint.h"

namespace {

class Ferow : public testing::Test {
 protected:
  std::vector<Byte> send(std::string_view frame) {
    auto bytes = bytesFromHex(frame).value();
    Byte announcement[8] = {0xC0, 'A', 0, 0, 0, 0, 15};
    putNumber(announcement, 3, 3, static_cast<std::uint32_t>(bytes.size()));
    EXPECT_EQ(hexText(endpoint.control(announcement)->bytes), "004f41000000000000000000000000");
    endpoint.write(std::move(bytes))->then();
    return endpoint.read(1 << 24)->bytes;
  }
  static std::string at(const std::vector<Byte>& answer, std::size_t place, std::size_t size) {
    return hexText(std::span(answer).subspan(place, size));
  }

  SimulatedFerow machine;
  UsbEndpoint endpoint{machine, kCheckerFraming};
};

TEST_F(Ferow, DeletesADatabase) {
  const std::string version = "4a00001800000000" + std::string(48, '0');
  auto told = send(version);
  EXPECT_EQ(told.size(), 512u);
  EXPECT_EQ(at(told, 0, 16),
            "4a0000000200f40100000000"
            "4f303030")
      << "hosts read both lengths";
  EXPECT_EQ(at(told, 52, 10), "03803031303230330102");
  EXPECT_EQ(at(send("4408030000000000"), 12, 1), "4f");
  EXPECT_EQ(at(send(version), 52, 2), "0300");
  EXPECT_EQ(at(send("44080b0000000000"), 12, 1), "4e") << "there are ten";
}

// The length counts from byte 6 on when the device-control process asks, from byte 8 on for the toolkit.
TEST_F(Ferow, TakesImagesFromBothHosts) {
  send("4400000a0000000046495231 57415245");
  EXPECT_EQ(machine.with([](auto& state) { return textOf(state.images[0]).size(); }), 8u);
  send("448000080000000046495232 57415245");
  EXPECT_EQ(machine.with([](auto& state) { return std::string(textOf(state.images[0x80])); }), "FIR2WARE");
  EXPECT_EQ(at(send("4480000700000000463132"), 12, 4), "454c454e");
}

TEST_F(Ferow, SendsAPicture) {
  const auto picture = send("4603070000000000");
  EXPECT_EQ(picture.size(), 135'584u);
  EXPECT_EQ(at(picture, 0, 16), "460007a011020094110200004f303030");
  EXPECT_EQ(at(picture, 22, 8), "a00f020000000000");
  EXPECT_EQ(at(picture, 512 + 304, 6), "640028000100");
}

TEST_F(Ferow, RestartsWhenToldTo) {
  const Byte restart[8] = {0xC0, 'Q', 0, 0, 0, 0, 64};
  endpoint.control(restart)->then();
  EXPECT_FALSE(endpoint.present());
}

}  // namespace
