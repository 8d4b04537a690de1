// The secure exports against a device that takes orders only from a host that has proved itself.
#include <gtest/gtest.h>

#include <regex>

#include "QelUSBDevCommDLL30/secure_path.h"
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
    for (const Byte mi : bytesOf("V7X"))
      machine.on(mi, [](auto, auto body) { return MachineAnswer{.data = {body.begin(), body.end()}}; });
    EXPECT_EQ(connect(), kDevDone);
  }

  std::int32_t send(bool hostIdentity, std::span<const Byte> body, std::int32_t timeout = kTimeout, Byte mi = 'V') {
    const DEV_CMD command{.bulkMi = mi, .timeout = timeout, .data = body};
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
struct SecureObrix : Secure {
  SecureObrix() : Secure("qel Obrix") {}
};
struct SecureFenwald : Secure {
  SecureFenwald() : Secure("Fenwald") {}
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

TEST_F(Secure, ACommandThatIsDeniedAndGivenUpMayHaveRun) {
  for (const bool hostIdentity : {true, false}) {
    connect();
    EXPECT_EQ(send(hostIdentity, data), kDevDone);
    device.fault({FaultKind::FailedWrite, 0, Fault::kAlways, 'V'});
    device.fault({.kind = FaultKind::Disown, .times = Fault::kAlways});
    EXPECT_EQ(send(hostIdentity, data), kDevAnswerLost);
    device.clearFaults();
    EXPECT_EQ(send(hostIdentity, data), kDevDone);
  }
}

// Whether a frame has arrived is told in the clear, so anybody at the cable can deny one that has just run.
TEST_F(Secure, WritesWhatWasCutAgainButNoPayout) {
  for (const bool hostIdentity : {true, false}) {
    for (const Byte mi : bytesOf("V7X")) {
      SCOPED_TRACE(formatted("%c %d", char(mi), hostIdentity));
      connect();
      EXPECT_EQ(send(hostIdentity, data, kTimeout, mi), kDevDone);
      const auto endsWith = [&](std::int32_t code, int runs) {
        device.forgetRequests();
        EXPECT_EQ(send(hostIdentity, data, kTimeout, mi), code);
        EXPECT_EQ(response.data, code == kDevDone ? data : std::vector<Byte>());
        EXPECT_EQ(device.runs(mi), runs);
      };
      const bool isPayout = mi != 'V';
      device.fault({FaultKind::PartialWrite, 5, 1, mi});
      endsWith(isPayout ? kDevAnswerLost : kDevDone, isPayout ? 0 : 1);
      endsWith(kDevDone, 1);

      device.fault({FaultKind::FailedWrite, 0, 1, mi});
      device.fault({FaultKind::Disown});
      endsWith(isPayout ? kDevAnswerLost : kDevDone, isPayout ? 1 : 2);
      endsWith(kDevDone, 1);
    }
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

// No id tells whose proof it is.
TEST_F(SecureObrix, ALateProofShutsNobodyOut) {
  for (const bool hostIdentity : {true, false}) {
    connect();
    device.fault({FaultKind::Slow, 2 * kShortTimeout, 1, 0xC1});
    EXPECT_NE(send(hostIdentity, data, kShortTimeout), kDevDone);
    ASSERT_TRUE(device.answers().wait(milliseconds(kTimeout)));
    EXPECT_EQ(send(hostIdentity, data), kDevDone);
  }
}

// When it has counted its restart, nobody knows how the image has ended.
TEST_F(SecureFenwald, FirmwareWithoutAVerdictIsNoSuccess) {
  DeviceProfile quick = profileOf(name);
  quick.firmware = milliseconds(1);
  for (const bool hostIdentity : {true, false}) {
    UsbDevice usb(name, quick, quick.deviceClass);
    SecureSession session;
    usb.connect();
    device.fault({.kind = FaultKind::RawAnswer, .mi = 'D', .text = "ee180000110000054f303030303030000000000000000000"});
    const DEV_CMD update{.bulkMi = 'D', .timeout = kTimeout, .data = data};
    EXPECT_EQ(executeSecurely(usb, session, update, milliseconds(kTimeout), {hostIdentity, true}, response), kDevDone);
    EXPECT_EQ(response.result, kResultCommunication);
    EXPECT_TRUE(response.data.empty());
  }
}

// Somebody at the cable has no key, but can record and forge.
TEST_F(Secure, OnlyWhatTheDeviceSealedForThisCommandIsASuccess) {
  const std::vector<Byte> earlier{9, 9, 9};
  const auto isOwnOrNone = [&](const std::string& what) {
    const bool succeeded = response.result == kResultSuccess;
    EXPECT_NE(response.result, kResultNegative) << what;
    EXPECT_TRUE(response.result == kResultDeviceError || response.data == (succeeded ? data : std::vector<Byte>()))
        << what;
    device.clearFaults();
    send(what.front() == '1', earlier);
    EXPECT_EQ(response.data, earlier) << "behind " << what;
    return succeeded;
  };
  for (const bool hostIdentity : {true, false}) {
    connect();
    send(hostIdentity, earlier);
    const std::string path = hostIdentity ? "1" : "0";
    for (const char status : std::string("ODNBW\0E", 7)) {
      device.fault({.kind = FaultKind::InTheClear, .times = kAlways, .text = {status}});
      send(hostIdentity, data);
      EXPECT_FALSE(isOwnOrNone(path + " in the clear " + status));
      device.fault({.kind = FaultKind::StatusOver, .text = {status}});
      send(hostIdentity, data);
      isOwnOrNone(path + " over a sealed one " + status);
    }
    device.fault({.kind = FaultKind::Replay, .argument = 1});
    send(hostIdentity, data);
    EXPECT_TRUE(isOwnOrNone(path + " replayed once")) << "the device still has the right one";
    for (const int back : {50, 125, 127}) {  // an id comes again after 127 commands, two of them a handshake's
      for (int i = 0; i < 130; ++i) send(hostIdentity, earlier);
      device.fault({.kind = FaultKind::Replay, .argument = back, .times = kAlways});
      send(hostIdentity, data);
      EXPECT_FALSE(isOwnOrNone(path + " replayed after " + std::to_string(back)));
    }
  }
  EXPECT_NE(traced(root).find("Answer to another command: "), std::string::npos);
}

// The device seals its last answer anew for each session. Which ids the host takes follows from control answers: in the
// clear somebody can bring him back to the one that this answer has, and then keep the command to himself.
TEST_F(Secure, AnAnswerThatTheDeviceStillHoldsIsNoneToALaterCommand) {
  const std::vector<Byte> earlier{9, 9, 9};
  for (const bool hostIdentity : {true, false}) {
    for (const int lostBetween : {0, 1}) {
      SCOPED_TRACE(std::to_string(hostIdentity) + " " + std::to_string(lostBetween));
      connect();
      EXPECT_EQ(send(hostIdentity, earlier), kDevDone);
      auto& ids = Sessions::instance().find(name)->usb->sequence();
      const int held = ids.lastSent();
      const auto loses = [&] {
        device.fault({FaultKind::LostWrite, 10, 1, 'V'});
        EXPECT_EQ(send(hostIdentity, data, kShortTimeout), kDevAnswerLost);
        EXPECT_TRUE(response.data.empty());
      };
      for (int i = 0; i < lostBetween; ++i) loses();
      connect();
      ids.setNext((held + kLastSequenceId - 3) % kLastSequenceId + 1);  // the handshake takes two
      loses();
      EXPECT_EQ(send(hostIdentity, data), kDevDone);
      EXPECT_EQ(response.data, data);
    }
  }
}

TEST_F(Secure, UnderstandsBothWaysToCountData) {
  device.fault({.kind = FaultKind::CountsBehind, .times = kAlways});
  for (const bool hostIdentity : {true, false}) {
    connect();
    for (const std::vector<Byte>& body : {data, {}, std::vector<Byte>(30, 7), data}) {
      EXPECT_EQ(send(hostIdentity, body), kDevDone) << hostIdentity << body.size();
      ASSERT_GE(response.data.size(), body.size());
      response.data.resize(body.size());
      EXPECT_EQ(response.data, body);
    }
  }
}

TEST_F(Secure, ASilentDeviceIsAskedNoMoreThanInTheClear) {
  host.addAdapter("02:00:00:00:00:02");
  const struct {
    bool hostIdentity;
    std::string silent;
    const char* reached;
    std::int32_t code;
  } cases[] = {
      {true, "\xC1", "c1 ", kDevNotAuthenticated},  {true, "\xC2", "c1 c2 ", kDevControlFailed},
      {true, "V\xC1", "ee c1 ", kDevAnswerLost},    {false, "\xC1", "c1 ", kDevControlFailed},
      {false, "\xC2", "c1 c2 ", kDevControlFailed}, {false, "V\xC1", "ee ", kDevAnswerLost},
  };
  for (const auto& row : cases) {
    SCOPED_TRACE(std::to_string(row.hostIdentity) + " " + hexText(bytesOf(row.silent)));
    DisconnectDevice(name.c_str());
    connect();
    if (row.silent[0] == 'V') send(row.hostIdentity, data);
    device.forgetRequests();
    for (const Byte mi : bytesOf(row.silent)) device.fault({.kind = FaultKind::Silent, .times = kAlways, .mi = mi});
    EXPECT_EQ(send(row.hostIdentity, data, kShortTimeout), row.code);
    EXPECT_EQ(messages(), row.reached);
    device.clearFaults();
    EXPECT_EQ(send(row.hostIdentity, data), kDevDone);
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
