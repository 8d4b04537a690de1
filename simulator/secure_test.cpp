// The secure channel's two sides against each other: a host's session and a simulated device.
#include <gtest/gtest.h>

#include <numeric>
#include <thread>

#include "host-identity/testing/made_up_host.h"
#include "platform/testing/test_root.h"
#include "platform/text.h"
#include "secure-channel/handshake.h"
#include "secure-channel/testing/known_session.h"
#include "simulator/scripted_machine.h"
#include "simulator/secure_peer.h"
#include "simulator/usb_endpoint.h"

namespace {

std::vector<Byte> numbers(std::size_t count) {
  std::vector<Byte> bytes(count);
  std::iota(bytes.begin(), bytes.end(), Byte{0});
  return bytes;
}

// A secured device without a bus.
struct Device {
  explicit Device(SecurePeer::Random random = PeerSession::systemRandom) : peer(std::move(random)) {
    machine.answer('V', {.data = numbers(20)});
  }

  // The last id, 0 also when the device is away.
  Byte askPrevious(PreviousAnswer which) {
    const Byte request[8] = {0xC0, 'B', 10, static_cast<Byte>(which), 0, 0, 64, 0};
    const auto reply = endpoint.control(request);
    return reply ? reply->bytes.at(3) : Byte(0);
  }
  // The frame, and the answer to it.
  std::vector<Byte> ask(std::span<const Byte> frame) {
    Byte request[8] = {0xC0, 'A'};
    putNumber(request, 3, 3, static_cast<std::uint32_t>(frame.size()));
    endpoint.control(request);
    endpoint.write({frame.begin(), frame.end()}).value().then();
    return read();
  }
  std::vector<Byte> read() { return endpoint.read(1 << 24).value_or(UsbEndpoint::Reply()).bytes; }

  ScriptedMachine machine;
  SecurePeer peer;
  UsbEndpoint endpoint{machine, kCommonFraming, &peer};
};

struct Carrier : SecureCarrier {
  explicit Carrier(Device& to) : device(to) {}

  unsigned openings() const override { return opening; }
  SecureReply exchange(const SecureMessage& message) override {
    const Byte id = sequenceId = sequenceId % 127 + 1;
    const auto bytes = message.bytes(id);
    if (bytes.empty()) return {};
    std::vector<Byte> frame(16);
    frame[0] = message.id, frame[4] = id, frame[5] = message.hostIdentity;
    putNumber(frame, 1, 3, static_cast<std::uint32_t>(12 + bytes.size()));
    frame.insert(frame.end(), bytes.begin(), bytes.end());
    sent += formatted("%02x ", int(message.id));
    return SecureReply(device.ask(frame));
  }
  bool holdsAnswer() override { return device.askPrevious(PreviousAnswer::Ask) != 0; }
  SecureReply previousAnswer(PreviousAnswer which) override {
    return device.askPrevious(which) == 0 ? SecureReply(kDevAnswerLost) : SecureReply(device.read());
  }
  void trace(Trace, const std::string& text) override { traced += text + '\n'; }

  Device& device;
  Byte sequenceId = 0;
  unsigned opening = 1;
  std::string sent, traced;
};

struct SecureChannel : testing::Test {
  SecureChannel() {
    known::writeKeys(root.path());
    for (const char* address : {"02:00:00:00:00:01", "02:00:00:00:00:02", "02:00:00:00:00:03"})
      host.addAdapter(address);
    host.setDiskSerial("SIMDISK0000000000001");
  }
  SecureReply run(bool hostIdentity = true, std::vector<Byte> data = {1, 2, 3}) {
    return session->execute({.id = 'V', .data = data},
                            {.deviceName = "qel GVorn", .hostIdentity = hostIdentity, .useCrc = true}, carrier);
  }

  TestRoot root;
  MadeUpHost host{root.path()};
  Device device;
  Carrier carrier{device};
  std::unique_ptr<SecureSession> session = std::make_unique<SecureSession>();
};

// Both sides of the session that was computed apart from them, as it travels on the bus.
TEST_F(SecureChannel, DeviceOfAKnownSessionByteForByte) {
  const auto fixed = [round = 0](std::span<Byte> bytes) mutable {
    const char* const values[] = {"202122232425262728292a2b2c2d2e2f", "a1b2c3d4", "0badcafe"};
    std::ranges::copy(bytesFromHex(values[round++]).value(), bytes.begin());
  };
  Device known(fixed);
  const std::pair<const char*, const char*> exchanges[] = {
      {"c188000001010000 00003e7e00000000 010100000100000030000000010000000000000027 71656c2047566f726e00000000000000"
       "101112131415161718191a1b1c1d1e1f 20240131123456"
       "0200000000010000000000000000000000000000000000000000000000000000"
       "53494d4449534b30303030303030303030303031000000000000000000000000",
       "c16500005e0000014f30303030303000000000210000000001010000010000003d000000020000000000000034"
       "45502d53494d554c41544f522d303031202122232425262728292a2b2c2d2e2f8f234a219a94ec6aefa8103994931927cc2159bb"
       "a1b2c3d4"},
      {"c241000002010000 0000ac3f00000000 010100000200000029000000030000000000000020"
       "4a3bb174f441529ddddbef0877ec977cfc21238aa30930aaf1941428bb15e3bc",
       "c23400002d0000024f303030303030000000a0f100000000020100000200000010000000fb7f01939d73704431fed312709ed610"},
      {"ee38000003010000 00009c7000000000 02010000030000002000000061b9a285e50a7ac29fcc9ae4055c0e6759242e719a62d9c8"
       "32a7752eaaa3f09e",
       "ee6400005d0000034f3030303030300000004ba800000000020100000300000040000000649e466a33fe564eb2b172723dfa18e7"
       "f8aa1126b581a78bcddf6819e080bcecdca22bdfc9b2c7337347e4b59b37b75516d748d53a9db7883db9433390786bc9"}};
  for (const auto& [host_, device_] : exchanges) EXPECT_EQ(hexText(known.ask(bytesFromHex(host_).value())), device_);
}

TEST_F(SecureChannel, OneHandshakeServesManyCommandsOnBothPaths) {
  for (const bool hostIdentity : {true, false}) {
    carrier.sent.clear();
    session = std::make_unique<SecureSession>();
    for (std::size_t size = 0; size < 200; ++size) {
      device.machine.on('V', [&](auto, auto body) -> MachineAnswer { return {.data = {body.begin(), body.end()}}; });
      const auto reply = run(hostIdentity, numbers(size));
      ASSERT_EQ(reply.code(), kDevDone) << size << '\n' << carrier.traced;
      EXPECT_EQ(hexText(std::span(reply.answer()).subspan(24)), hexText(numbers(size)));
      EXPECT_EQ(numberAt(reply.answer(), 1, 3), 24 + size);
      EXPECT_EQ(reply.answer()[8], 'O');
    }
    EXPECT_EQ(carrier.sent.substr(0, 12), "c1 c2 ee ee ");
    EXPECT_EQ(carrier.sent.size(), 3 * 204u) << "a second one before an id comes again";
  }
}

TEST_F(SecureChannel, OnlyAProvenHostReachesTheMachine) {
  const struct {
    const char* what;
    SecurePeer::Switches switches;
    int code;
    const char* sent;
  } cases[] = {
      {"wrong base key", {.wrongBaseKey = true}, kDevNotAuthenticated, "c1 c1 c1 c1 c1 c1 "},
      {"wrong proof", {.wrongProof = true}, kDevNotAuthenticated, "c1 c1 c1 c1 c1 c1 "},
      {"confirmation garbled", {.garbledConfirmation = true}, kDevNotAuthenticated, "c1 c2 c1 c2 "},
      {"no adapter known", {.knownAdapter = Bytes<6>()}, kDevNotAuthenticated, "c1 c1 c1 c1 c1 c1 c1 c1 c1 c1 c1 c1 "},
      {"second adapter known", {.knownAdapter = Bytes<6>({2, 0, 0, 0, 0, 2})}, kDevDone, "c1 c1 c1 c2 ee "},
      {"swapped serial", {.knownDiskSerial = "ISDMSI0K000000000010"}, kDevDone, "c1 c1 c2 ee "},
  };
  for (const auto& row : cases) {
    session = std::make_unique<SecureSession>();
    carrier.sent.clear();
    device.endpoint.forgetRequests();
    device.peer.set(row.switches);
    const auto reply = run();
    EXPECT_EQ(reply.code(), row.code) << row.what << '\n' << carrier.traced;
    EXPECT_EQ(device.endpoint.runs('V'), row.code == kDevDone) << row.what;
    EXPECT_EQ(carrier.sent, row.sent) << row.what;
    EXPECT_TRUE(reply.hasAnswer() || reply.result() == kResultAuthentication) << row.what;
  }
  session->reset();
  carrier.sent.clear();
  run();
  EXPECT_EQ(carrier.sent, "c1 c1 c2 ee ") << "the adapter that was known is the only one now";
}

TEST_F(SecureChannel, WithoutAKeyOrAnAdapterNothingIsSent) {
  std::filesystem::remove_all(root / "sys/class/net");
  session = std::make_unique<SecureSession>();
  EXPECT_EQ(run().code(), kDevControlFailed);
  EXPECT_NE(carrier.traced.find("no wired network adapter"), std::string::npos);
  std::filesystem::remove(root / "keys/secure-channel.ini");
  EXPECT_EQ(run(false).code(), kDevNoSecureChannel);
  EXPECT_EQ(carrier.sent, "");
}

TEST_F(SecureChannel, ARestartOrALostAnswerNeedsANewSession) {
  EXPECT_EQ(run().code(), kDevDone);
  device.endpoint.restart(std::chrono::milliseconds(0));
  device.endpoint.comeBack();
  ++carrier.opening;  // as a host notices it
  EXPECT_EQ(run().code(), kDevDone);
  EXPECT_EQ(carrier.sent, "c1 c2 ee c1 c2 ee ");

  device.endpoint.forgetRequests();
  device.endpoint.fault({.kind = FaultKind::Silent, .mi = 'V'});
  const auto fetched = run();
  EXPECT_EQ(fetched.code(), kDevDone) << carrier.traced;
  EXPECT_EQ(fetched.answer().size(), 44u);
  EXPECT_EQ(device.endpoint.runs('V'), 1);
  EXPECT_EQ(run().code(), kDevDone) << "the random number runs on";

  device.endpoint.fault({.kind = FaultKind::Restart, .mi = 'V'});
  device.endpoint.forgetRequests();
  EXPECT_EQ(run().code(), kDevAnswerLost);
  EXPECT_EQ(device.endpoint.runs('V'), 1) << "never again on a guess";
}

TEST_F(SecureChannel, ADeviceErrorComesAsItIs) {
  device.machine.answer('V', {'E', "US3123"});
  for (const bool hostIdentity : {true, false}) {
    session = std::make_unique<SecureSession>();
    const auto reply = run(hostIdentity);
    EXPECT_EQ(reply.code(), kDevDone);
    EXPECT_EQ(textOf(std::span(reply.answer()).subspan(8, 7)), "EUS3123");
    EXPECT_EQ(reply.answer()[0], hostIdentity ? 0xEE : 'V') << "in the clear with the host identity";
  }
}

TEST_F(SecureChannel, TwoDevicesShakeHandsAtTheSameTime) {
  const auto shakeHands = [] {
    Device own;
    Carrier to(own);
    for (int i = 0; i < 500; ++i) {
      SecureSession fresh;
      const Byte data = 1;
      EXPECT_EQ(fresh.execute({.id = 'V', .data = {&data, 1}}, {.deviceName = "qel GVorn"}, to).code(), kDevDone);
    }
  };
  std::jthread other(shakeHands);
  shakeHands();
}

}  // namespace
