#include "secure-channel/handshake.h"

#include <gtest/gtest.h>

#include "host-identity/testing/made_up_host.h"
#include "platform/testing/test_root.h"
#include "secure-channel/testing/known_session.h"

namespace {

std::vector<Byte> fromHex(std::string_view digits) { return bytesFromHex(digits).value(); }

// Answers of a device with triple-DES whose bytes were computed apart from this code.
struct KnownDevice : SecureCarrier {
  Byte sequenceId = 0;
  std::vector<std::string> sent, plain;

  unsigned openings() const override { return 1; }
  SecureReply exchange(const SecureMessage& message) override {
    const auto bytes = message.bytes(++sequenceId);
    EXPECT_EQ(bytes.size(), message.size);
    EXPECT_TRUE(message.hostIdentity);
    sent.push_back(hexText({&message.id, 1}) + " " + hexText(bytes));
    return SecureReply(
        fromHex(message.id == 0xC1 ? "c16500005e0000014f3030303030300000000021000000"
                                     "00"
                                     "01010000010000003d000000020000000000000034"
                                     "45502d53494d554c41544f522d303031"
                                     "202122232425262728292a2b2c2d2e2f"
                                     "8f234a219a94ec6aefa8103994931927cc2159bb"
                                     "a1b2c3d4"
                : message.id == 0xC2
                    ? "c23400002d0000024f303030303030000000a0f100000000"
                      "020100000200000010000000fb7f01939d73704431fed312709ed610"
                    : "ee6400005d0000034f3030303030300000004ba800000000"
                      "020100000300000040000000649e466a33fe564eb2b172723dfa18e7f8aa1126b581a78bcddf6819e080bcec"
                      "dca22bdfc9b2c7337347e4b59b37b75516d748d53a9db7883db9433390786bc9"));
  }
  bool holdsAnswer() override { return false; }
  SecureReply previousAnswer(PreviousAnswer) override { return {}; }
  void sentPlain(std::span<const Byte> frame) override { plain.push_back(hexText(frame)); }
  void receivedPlain(std::span<const Byte> frame) override { plain.push_back(hexText(frame)); }
};

TEST(SecureSession, KnownSessionByteForByte) {
  TestRoot root;
  MadeUpHost host(root.path());
  known::writeKeys(root.path());
  host.giveIdentity();
  SecureSession session;
  session.fresh = known::fresh;
  KnownDevice device;
  const auto data = fromHex("01560200aabb");
  const auto reply = session.execute({.id = 'V', .data = data},
                                     {.deviceName = "qel GVorn", .hostIdentity = true, .useCrc = true}, device);
  EXPECT_EQ(reply.code(), kDevDone);
  ASSERT_EQ(device.sent.size(), 3u);
  EXPECT_EQ(device.sent[0],
            "c1 01010000010000003000000001000000000000002771656c2047566f726e00000000000000"
            "101112131415161718191a1b1c1d1e1f20240131123456"
            "0200000000010000000000000000000000000000000000000000000000000000"
            "53494d4449534b30303030303030303030303031000000000000000000000000");
  EXPECT_EQ(device.sent[1],
            "c2 0101000002000000290000000300000000000000204a3bb174f441529ddddbef0877ec977cfc21238aa30930aaf1941428bb15"
            "e3bc");
  EXPECT_EQ(device.sent[2],
            "ee 02010000030000002000000061b9a285e50a7ac29fcc9ae4055c0e6759242e719a62d9c832a7752eaaa3f09e");

  // Neither the caller nor the log sees the device's random number.
  const std::string answer =
      "562c0000250000034f303030303030000000aa7400000000"
      "000102030405060708090a0b0c0d0e0f10111213";
  EXPECT_EQ(hexText(reply.answer()), answer);
  EXPECT_EQ(device.plain, (std::vector<std::string>{"5616000003000000000028da0000000001560200aabb", answer}));
}

}  // namespace
