#include "secure-channel/context.h"

#include <gtest/gtest.h>

#include "platform/files.h"
#include "platform/testing/test_root.h"
#include "secure-channel/testing/known_session.h"

namespace {

using Bytes_ = std::vector<Byte>;

std::string hex(std::span<const Byte> bytes) { return hexText(bytes); }
Bytes_ fromHex(std::string_view digits) { return bytesFromHex(digits).value(); }

constexpr auto kEpOut1 =
    "01010000010000003d000000020000000000000034"
    "45502d53494d554c41544f522d303031"
    "202122232425262728292a2b2c2d2e2f"
    "8f234a219a94ec6aefa8103994931927cc2159bb";
constexpr auto kEpOut2 = "020100000200000010000000fb7f01939d73704431fed312709ed610";  // the plain byte 01

struct Engine : testing::Test {
  TestRoot root;
  QelDevCrypto_Context context;
  Bytes_ out;

  Engine() { known::writeKeys(root.path()); }

  void open(int algorithm = kTripleDes) {
    QelDevCrypto_initEx(&context);
    QelDevCrypto_setSPidEx(bytesOf("qel GVorn"), &context);
    QelDevCrypto_setalgoEx(&context, algorithm);
    EXPECT_EQ(QelDevCrypto_SPopenWith(known::fresh(), out, &context), 1);
  }
  void establish() {
    open();
    ASSERT_EQ(QelDevCrypto_SPdoneEx(fromHex(kEpOut1), out, &context), 1);
    ASSERT_EQ(QelDevCrypto_recvMessageEx(fromHex(kEpOut2), out, &context), 1);
  }
  int receive(std::string_view message) { return QelDevCrypto_recvMessageEx(fromHex(message), out, &context); }
};

TEST_F(Engine, HandshakeOfAKnownSession) {
  open();
  EXPECT_EQ(hex(out),
            "01010000010000003000000001000000000000002771656c2047566f726e00000000000000"
            "101112131415161718191a1b1c1d1e1f20240131123456");
  EXPECT_EQ(QelDevCrypto_SPdoneEx(fromHex(kEpOut1), out, &context), 1);
  EXPECT_EQ(
      hex(out),
      "0101000002000000290000000300000000000000204a3bb174f441529ddddbef0877ec977cfc21238aa30930aaf1941428bb15e3bc");
  EXPECT_EQ(hex(context.keys.deviceProof), "480f7c1afe627c65b77b8c113ddef1b9");
  EXPECT_EQ(hex(context.keys.hostProof), "7b2ed9a9d8852e9d859a5e56f1d294bb");
  EXPECT_EQ(QelDevCrypto_sendMessageEx(bytesOf("x"), out, &context), 0) << "not before EP Out2";
  EXPECT_EQ(receive(kEpOut2), 1);
  EXPECT_EQ(hex(out), "01");
  EXPECT_EQ(QelDevCrypto_getstateEx(&context), AUTH_SUCCESS);

  open(kAes128);
  EXPECT_EQ(QelDevCrypto_SPdoneEx(fromHex(kEpOut1), out, &context), 1);
  EXPECT_EQ(hex(out).substr(24), "030000000100000020c57197c4b125124c576476a00876adb9c108294a0e4397b3fd1d5919d4bac0e0");
}

TEST_F(Engine, BodiesInBothDirectionsAndCiphers) {
  establish();
  Bytes_ plain(20);
  for (Byte i = 0; i < 20; ++i) plain[i] = i;
  const struct {
    int role, algorithm;
    const char* body;
  } cases[] = {
      {kHostRole, kTripleDes, "e92290d286e68b3ace02f1c033236cfddf17708ab301d1390691e61c4044a812"},
      {kDeviceRole, kTripleDes, "485e5bcc56db23fe5cb525e24bbd00cf629192306bcb69c66edf070ca0c3f6ba"},
      {kHostRole, kAes128, "80ded9bfe6f0cd0fc2740e05f4f03c71af4016a0d6b63a7b66958b6bde7e30db"},
      {kDeviceRole, kAes128, "53c33690cab160fa7f3f96aa5af15fc4ae291602e45e520140ab7fc8a1ae4b94"},
  };
  for (const auto& [role, algorithm, body] : cases) {
    context.role = role, context.algorithm = algorithm;
    Bytes_ sealed;
    EXPECT_EQ(QelDevCrypto_encrypt(plain, sealed, &context), 1);
    EXPECT_EQ(hex(sealed), body);
    context.role = role == kHostRole ? kDeviceRole : kHostRole;
    EXPECT_EQ(QelDevCrypto_decrypt(sealed, out, &context), 1);
    EXPECT_EQ(out, plain);
  }
}

TEST_F(Engine, EveryLengthComesBackAlsoWhenItEndsLikePadding) {
  establish();
  for (const int algorithm : {kTripleDes, kAes128})
    for (std::size_t size = 0; size <= 64; ++size) {
      Bytes_ plain(size, 0x5A), sealed, back;
      if (size > 1) plain[size - 2] = 0x80, plain[size - 1] = 0;
      context.algorithm = algorithm, context.role = kHostRole;
      ASSERT_EQ(QelDevCrypto_encrypt(plain, sealed, &context), 1);
      EXPECT_EQ(sealed.size(), encryptedSize(size));
      context.role = kDeviceRole;
      EXPECT_EQ(QelDevCrypto_decrypt(sealed, back, &context), 1);
      EXPECT_EQ(back, plain);
    }
}

TEST_F(Engine, AWrongOrMalformedProofEndsTheHandshake) {
  const struct {
    std::size_t place, size;
    int result;
  } cases[] = {{72, 73, 0}, {12, 73, 2}, {0, 73, 2}, {73, 72, 2}, {73, 0, 2}};
  for (const auto& [place, size, result] : cases) {
    open();
    auto answer = fromHex(kEpOut1);
    if (place < answer.size()) answer[place] ^= 1;
    answer.resize(size);
    EXPECT_EQ(QelDevCrypto_SPdoneEx(answer, out, &context), result) << place << ", " << size;
    EXPECT_TRUE(out.empty());
    EXPECT_EQ(context.state, AUTH_FAIL);
    EXPECT_EQ(hex(context.keys.deviceProof), std::string(32, '0')) << "no key stays";
  }
}

TEST_F(Engine, WithoutABaseKeyNothingOpens) {
  QelDevCrypto_initEx(&context);
  std::filesystem::remove(root / "keys/secure-channel.ini");
  EXPECT_EQ(QelDevCrypto_SPopenEx(out, &context), 0);
  EXPECT_EQ(context.state, AUTH_FAIL);
  std::string trace;
  for (const auto& file : std::filesystem::directory_iterator(root / "Oscavel/Trace")) trace += *readFile(file.path());
  EXPECT_NE(trace.find("No base key 0 in " + (root / "keys/secure-channel.ini").string()), trace.npos) << trace;
}

TEST_F(Engine, IdentitiesCountersAndStamps) {
  open();
  EXPECT_EQ(QelDevCrypto_setSPidEx(bytesOf("seventeen letters"), &context), 0);
  QelDevCrypto_SPopenEx(out, &context);
  EXPECT_EQ(hex(out).substr(42, 18), hex(bytesOf("qel GVorn")));
  EXPECT_EQ(out[4], 2) << "counts on";
  EXPECT_NE(hex(context.identity.hostRandom), hex(known::fresh().random));

  establish();
  context.counter = 1000000;
  for (const unsigned counter : {1000001u, 1u, 2u}) {
    EXPECT_EQ(QelDevCrypto_sendMessageEx(bytesOf("x"), out, &context), 1);
    EXPECT_EQ(numberAt(out, 4, 4), counter);
  }
}

// Messages of every length, with true and false length fields, are refused and counted; the eleventh in a row ends
// the session.
TEST_F(Engine, DamagedMessagesAreRefusedAndCounted) {
  for (std::size_t size = 0; size <= 120; ++size)
    for (const int claimed : {0, 15, 16, 104, 112, -16, 0x7FFFFFF0}) {
      open();
      Bytes_ message(size, 0xA5);
      if (size > 0) message[0] = 1;
      EXPECT_NE(QelDevCrypto_SPdoneEx(message, out, &context), 1);

      establish();
      if (size > 0) message[0] = 2;
      if (size >= 12) putNumber(message, 8, 4, static_cast<std::uint32_t>(claimed));
      EXPECT_NE(QelDevCrypto_recvMessageEx(message, out, &context), 1);
      EXPECT_EQ(context.failures, 1);
      EXPECT_EQ(receive(kEpOut2), 1);
      EXPECT_EQ(context.failures, 0);
    }
  for (int failure = 1; failure <= 11; ++failure) {
    EXPECT_EQ(context.state, AUTH_SUCCESS);
    EXPECT_EQ(receive("01"), 2);
  }
  EXPECT_EQ(context.state, AUTH_FAIL);
  EXPECT_EQ(receive(kEpOut2), 0) << "only a new handshake helps";
}

TEST_F(Engine, PlainFormsShareTheContextOfTheProcess) {
  EXPECT_EQ(QelDevCrypto_init(), QelDevCrypto_setalgo(kAes128));
  EXPECT_EQ(QelDevCrypto_setSPid(bytesOf("host")), 1);
  EXPECT_EQ(QelDevCrypto_SPopen(out), 1);
  EXPECT_EQ(QelDevCrypto_getstate(), AUTH_INIT);
  EXPECT_EQ(QelDevCrypto_SPdone({}, out), 2);
  EXPECT_EQ(QelDevCrypto_sendMessage({}, out), 0);
  EXPECT_EQ(QelDevCrypto_recvMessage({}, out), 0);
  EXPECT_EQ(QelDevCrypto_reset(), 0);
  EXPECT_EQ(QelDevCrypto_getstate(), AUTH_NONE);
  EXPECT_EQ(hex(QelDevCrypto_getversion()), "010000");
}

}  // namespace
