// The secure exports against a device that takes orders only from a host that has proved itself.
#include <gtest/gtest.h>

#include <regex>

#include "QelUSBDevCommDLL30/test_device.h"
#include "host-identity/testing/made_up_host.h"
#include "secure-channel/testing/known_session.h"
#include "simulator/secure_peer.h"

using std::chrono::milliseconds;

namespace {

constexpr int kAlways = Fault::kAlways;
constexpr std::int32_t kTimeout = 5'000, kShortTimeout = 250;  // ms
constexpr std::string_view kSerial = "SIMDISK0000000000001";

struct PeerHolder {
  std::vector<std::vector<Byte>> drawn;  // the device's random numbers
  SecurePeer peer{[this](std::span<Byte> bytes) {
    QelDevCrypto_random(bytes);
    drawn.emplace_back(bytes.begin(), bytes.end());
  }};
};

class Secure : public PeerHolder, public TestDevice {
 protected:
  explicit Secure(const char* deviceName = "qel GVorn") : TestDevice(deviceName, kCommonFraming, &peer) {
    known::writeKeys(root.path());
    host.addAdapter("02:5e:c2:e7:ad:d7");  // such bytes stand in no frame by chance
    host.setDiskSerial(std::string(kSerial));
    machine.on('V', [](auto, auto body) { return MachineAnswer{.data = {body.begin(), body.end()}}; });
    EXPECT_EQ(connect(), kDevDone);
  }

  std::int32_t send(bool hostIdentity, std::span<const Byte> body, std::int32_t timeout = kTimeout) {
    const DEV_CMD command{.bulkMi = 'V', .timeout = timeout, .data = body};
    return hostIdentity ? SecureExecuteCommandEx(name.c_str(), &command, timeout, 0, &response)
                        : SecureExecuteCommand(name.c_str(), &command, timeout, &response);
  }
  std::string messages() const {  // ids of the bulk messages that reached the device
    std::string all;
    for (const auto& request : device.requests())
      if (request.pipe == 'O') all += hexText(std::span(request.bytes).first(1)) + " ";
    return all;
  }

  MadeUpHost host{root.path()};
  const std::vector<Byte> data{1, 'V', 2, 0, 0xAA, 0xBB};
};

struct SecureShutter : Secure {
  SecureShutter() : Secure("qel Shutter") {}
};

TEST_F(Secure, OneHandshakeServesManyCommands) {
  for (const bool hostIdentity : {true, false}) {
    connect();
    device.forgetRequests();
    for (int i = 0; i < 200; ++i) {
      ASSERT_EQ(send(hostIdentity, data), kDevDone) << i;
      ASSERT_EQ(response.result, kResultSuccess) << i << response.errorCode;
      ASSERT_EQ(response.data, data) << i;
    }
    EXPECT_EQ(messages().substr(0, 12), "c1 c2 ee ee ");
    EXPECT_EQ(device.runs('V'), 200);
  }
}

TEST_F(SecureShutter, TakesSealedCommands) {
  ASSERT_EQ(send(false, {}), kDevDone);
  EXPECT_EQ(response.result, kResultSuccess);
}

TEST_F(Secure, WithoutTheRightKeyNothingReachesTheMachine) {
  peer.set({.wrongBaseKey = true});
  EXPECT_EQ(send(false, data), kDevNotAuthenticated);
  EXPECT_EQ(response.result, kResultAuthentication);
  EXPECT_EQ(messages(), "c1 c1 ");
  std::filesystem::remove(root / "keys/secure-channel.ini");
  EXPECT_EQ(send(false, data), kDevNoSecureChannel);
  EXPECT_EQ(device.runs('V'), 0);
  EXPECT_NE(traced(root).find("secure-channel.ini"), std::string::npos);
}

// The recycler counts a refused identity as a hardware error, which stays until a reset.
TEST_F(Secure, AnAbsentDeviceHasRefusedNobody) {
  device.leave();
  for (const bool hostIdentity : {true, false}) {
    EXPECT_EQ(send(hostIdentity, data), kDevControlFailed);
    EXPECT_EQ(response.result, kResultNone);
  }
}

TEST_F(Secure, ReportsToAHostInTheClearInAMessageOfItsOwn) {
  for (const bool hostIdentity : {true, false}) {
    connect();
    EXPECT_EQ(send(hostIdentity, data), kDevDone);
    const DEV_CMD version{.bulkMi = 'V', .timeout = kTimeout};
    EXPECT_EQ(ExecuteCommand2("qel GVorn", &version, kTimeout, 0, &response), kDevDone);
    ASSERT_GT(response.data.size(), 24u);
    EXPECT_EQ(response.data[0], 0xEE);
    EXPECT_EQ(response.data[15], hostIdentity);
  }
}

TEST_F(Secure, ControlRequestsGoInTheClear) {
  machine.setSensors({5, 6});
  const DEV_CMD poll{.commandClass = kSensorPoll, .controlAnswerLength = 5};
  EXPECT_EQ(SecureExecuteCommandEx("qel GVorn", &poll, 0, 0, &response), kDevDone);
  EXPECT_EQ(response.data, (std::vector<Byte>{5, 6}));
  EXPECT_EQ(messages(), "");
  EXPECT_EQ(SecureUpdateFirmware("qel GVorn", &poll, 0, &response), kDevDataTooLong);
}

// The peer refuses a sealed message whose sequence id isn't that of its head.
TEST_F(Secure, SealsAnewAfterARestartAndWhenTheIdMoves) {
  for (const bool hostIdentity : {true, false}) {
    connect();
    const auto runsOnce = [&](const char* what) {
      device.forgetRequests();
      EXPECT_EQ(send(hostIdentity, data), kDevDone) << what;
      EXPECT_EQ(response.result, kResultSuccess) << what << response.errorCode;
      EXPECT_EQ(response.data, data) << what;
      EXPECT_EQ(device.runs('V'), 1) << what;
    };
    runsOnce("first");
    device.restart(milliseconds(5));
    runsOnce("restarted");
    device.fault({FaultKind::PartialWrite, 5, 1, 'V'});
    runsOnce("cut short");
    device.fault({FaultKind::Uncollected});
    runsOnce("uncollected");
  }
}

// A device without a last command says that there is nothing to ask for.
TEST_F(Secure, DropsAnAnswerThatAHandshakeLeftInTheDevice) {
  device.fault({FaultKind::Leave, 10, 1, 0xC1});
  EXPECT_EQ(send(false, data), kDevDone);
  EXPECT_EQ(response.data, data);
}

// Its handshake ended this one's session.
TEST_F(Secure, SharesTheDeviceWithAnotherProcess) {
  for (const bool hostIdentity : {true, false}) {
    connect();
    EXPECT_EQ(send(hostIdentity, data), kDevDone);
    EXPECT_EQ(Peer("qel GVorn", 1, "SecureExecuteCommand").exitCode(), 0);
    EXPECT_EQ(send(hostIdentity, data), kDevDone);
    EXPECT_EQ(response.result, kResultSuccess) << response.errorCode;
  }
}

TEST_F(Secure, ShakesHandsAnewWithADeviceThatForgotItsKeys) {
  for (const bool hostIdentity : {true, false}) {
    connect();
    EXPECT_EQ(send(hostIdentity, data), kDevDone);
    peer.restart();  // without leaving the bus
    send(hostIdentity, data);
    EXPECT_NE(response.result, kResultSuccess);
    EXPECT_EQ(send(hostIdentity, data), kDevDone);
    EXPECT_EQ(response.result, kResultSuccess) << response.errorCode;
  }
}

struct Trouble {
  Fault fault;
  std::int32_t code;
};

TEST_F(Secure, TroubleWithAnAnswerEndsAsInTheClear) {
  const Trouble kTroubles[] = {
      {{FaultKind::Silent, 0, 1, 'V'}, kDevDone},           {{FaultKind::Silent, 0, kAlways, 'V'}, kDevAnswerLost},
      {{FaultKind::FlipBit, 0, 1, 'V'}, kDevDone},          {{FaultKind::FlipBit, 0, kAlways, 'V'}, kDevAnswerLost},
      {{FaultKind::CutAnswer, 30, 1, 'V'}, kDevDone},       {{FaultKind::CountTooLarge, 0, 1, 'V'}, kDevDone},
      {{FaultKind::OldAnswerFirst, 0, 1, 'V'}, kDevDone},   {{FaultKind::ForeignAnswerFirst, 0, 1, 'V'}, kDevDone},
      {{FaultKind::Leave, 10, 1, 'V'}, kDevDone},           {{FaultKind::Restart, 10, 1, 'V'}, kDevAnswerLost},
      {{FaultKind::LostWrite, 10, 1, 'V'}, kDevAnswerLost}, {{FaultKind::FailedWrite, 0, 1, 'V'}, kDevDone},
  };
  for (const bool hostIdentity : {true, false}) {
    connect();
    for (const auto& [fault, code] : kTroubles) {
      const int kind = static_cast<int>(fault.kind);
      ASSERT_EQ(send(hostIdentity, data), kDevDone) << "before " << kind;
      device.forgetRequests();
      device.fault(fault);
      EXPECT_EQ(send(hostIdentity, data, kShortTimeout), code) << hostIdentity << " " << kind << " " << messages();
      EXPECT_EQ(response.result == kResultSuccess, code == kDevDone) << kind;
      EXPECT_EQ(response.data, code == kDevDone ? data : std::vector<Byte>()) << kind;
      EXPECT_EQ(device.runs('V'), fault.kind == FaultKind::LostWrite ? 0 : 1) << kind;
      device.clearFaults();
    }
  }
}

TEST_F(Secure, SendsFirmwareWithoutALog) {
  set("dwWaitTime4DownloadEP", 50);
  connect();
  std::vector<Byte> arrived;
  machine.on('D', [&](auto, auto body) {
    arrived.assign(body.begin(), body.end());
    return MachineAnswer{.restarts = true};
  });
  device.restartTime = milliseconds(20);
  std::vector<Byte> image(12 << 20);
  for (std::size_t i = 0; i < image.size(); ++i) image[i] = static_cast<Byte>(i * 7 + i / 256);
  const DEV_CMD update{.bulkMi = 'D', .timeout = 60'000, .data = image};
  EXPECT_EQ(send(true, data), kDevDone);
  const std::string before = traced(root);
  EXPECT_EQ(SecureUpdateFirmwareEx("qel GVorn", &update, update.timeout, 0, &response), kDevDone);
  EXPECT_EQ(response.result, kResultSuccess);
  EXPECT_TRUE(arrived == image);
  const auto records = [](const std::string& text) {
    std::size_t count = 0;
    for (std::size_t at = 0; (at = text.find("BULK SEND", at)) != text.npos; ++at) ++count;
    return count;
  };
  EXPECT_EQ(records(traced(root)), records(before));
  EXPECT_EQ(send(true, data), kDevDone);
  EXPECT_GT(records(traced(root)), records(before));
}

TEST_F(Secure, NoSecretIsTracedOrLogged) {
  Settings::ofInstallation().setNumber("SOFTWARE\\ATM\\SPConfig\\TXTLOG\\qel GVorn", "TypeLevel", 4080);
  Sessions::instance().forgetAll();
  connect();
  QelDevCrypto_Identity identity;
  std::ranges::copy(bytesOf("qel GVorn"), identity.hostId.begin());
  std::ranges::copy(bytesOf("EP-SIMULATOR-001"), identity.deviceId.begin());
  identity.hostRandom = known::fresh().random, identity.stamp = known::fresh().stamp;
  Sessions::instance().find(name)->secure.fresh = known::fresh;

  DevCommSetTraceLevel(4);
  for (const bool hostIdentity : {true, false}) {
    connect();
    device.fault({FaultKind::Silent, 0, 1, 'V'});
    EXPECT_EQ(send(hostIdentity, data, kShortTimeout), kDevDone);
    EXPECT_EQ(send(hostIdentity, data), kDevDone);
  }
  DevCommSetTraceLevel(2);

  const auto key = baseKey(0).value();
  std::vector<std::vector<Byte>> secrets{
      {key.begin(), key.end()}, {0x02, 0x5E, 0xC2, 0xE7, 0xAD, 0xD7}, {kSerial.begin(), kSerial.end()}};
  for (const auto& number : drawn) {
    secrets.push_back(number);  // the device's proofs of the next command, and what the session keys are made of
    if (number.size() != identity.deviceRandom.size()) continue;
    std::ranges::copy(number, identity.deviceRandom.begin());
    const auto keys = QelDevCrypto_keysFrom(key, bytesOf(identity));
    for (const auto& one : {keys.hostToDeviceKey, keys.deviceToHostKey}) secrets.emplace_back(one.begin(), one.end());
  }
  EXPECT_GT(secrets.size(), 10u);
  const std::string log = traced(root);
  EXPECT_NE(log.find("AA BB"), log.npos) << "the command itself is logged";
  const std::string digits = upperCase(std::regex_replace(log, std::regex("\r\n[0-9a-f]{4,}h: | |\r\n"), ""));
  for (const auto& secret : secrets) {
    EXPECT_EQ(log.find(textOf(secret)), log.npos) << hexText(secret);
    EXPECT_EQ(digits.find(upperCase(hexText(secret))), log.npos) << hexText(secret);
  }
}

}  // namespace
