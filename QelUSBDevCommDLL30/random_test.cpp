// Troubles in any order and number, in the clear and over the secure channel. Whatever happens, a command runs once at
// most, success means that its own answer is there, and the next command works again. One bad
// moment of the cable stops none.
#include <gtest/gtest.h>

#include <random>
#include <utility>

#include "QelUSBDevCommDLL30/test_device.h"
#include "host-identity/testing/made_up_host.h"
#include "secure-channel/testing/known_session.h"
#include "simulator/secure_peer.h"

namespace {

constexpr int kRounds = 250;                        // of three exchanges, in each of four ways
constexpr std::int32_t kShort = 60, kLong = 5'000;  // ms

// All faults but a refusal, which is an answer, and those that strike after the command.
constexpr FaultKind kKinds[] = {
    FaultKind::RefuseControl, FaultKind::FailControl,   FaultKind::EmptyControl,   FaultKind::ShortControl,
    FaultKind::WrongEcho,     FaultKind::DriverError,   FaultKind::Uncollected,    FaultKind::Busy,
    FaultKind::PartialWrite,  FaultKind::FailedWrite,   FaultKind::LostWrite,      FaultKind::Slow,
    FaultKind::Leave,         FaultKind::Restart,       FaultKind::Silent,         FaultKind::CutAnswer,
    FaultKind::CountTooLarge, FaultKind::FlipBit,       FaultKind::OldAnswerFirst, FaultKind::ForeignAnswerFirst,
    FaultKind::AnswerTwice,   FaultKind::NoEmptyPacket, FaultKind::InTheClear,     FaultKind::StatusOver,
    FaultKind::Replay};

// Each costs a moment, and no command. The last ones only where a device gives an answer again.
constexpr FaultKind kMoments[] = {FaultKind::RefuseControl, FaultKind::FailControl, FaultKind::EmptyControl,
                                  FaultKind::ShortControl,  FaultKind::WrongEcho,   FaultKind::DriverError,
                                  FaultKind::PartialWrite,  FaultKind::FailedWrite, FaultKind::CutAnswer,
                                  FaultKind::FlipBit};
constexpr std::size_t kMomentsOfControl = 6;

constexpr char kPayout = '7';

enum Way { kPlain, kSecure, kSecureWithIdentity, kWithoutIds };

struct Envelopes {
  std::unique_ptr<SecurePeer> peer;
};

class AnyTrouble : public Envelopes, public TestDevice, public testing::WithParamInterface<Way> {
 protected:
  AnyTrouble()
      : Envelopes{isSecure() ? std::make_unique<SecurePeer>() : nullptr},
        TestDevice(GetParam() == kWithoutIds ? "qel Dovrik" : "qel GVorn", kCommonFraming, peer.get()) {
    known::writeKeys(root.path());
    host.giveIdentity();
    for (const Byte mi : {'V', kPayout})
      machine.on(mi, [](auto, auto body) { return MachineAnswer{.data = {body.begin(), body.end()}}; });
    waits.resynchronisation = waits.uncollected = std::chrono::milliseconds(100);
    EXPECT_EQ(connect(), kDevDone);
  }

  static bool isSecure() { return GetParam() == kSecure || GetParam() == kSecureWithIdentity; }
  bool succeeds(char mi, std::span<const Byte> data, std::int32_t timeout) {
    const DEV_CMD command{.bulkMi = static_cast<Byte>(mi), .timeout = timeout, .data = data};
    const auto send = [&] {
      if (!isSecure()) return run(command);
      if (GetParam() == kSecure) return SecureExecuteCommand(name.c_str(), &command, timeout, &response);
      return SecureExecuteCommandEx(name.c_str(), &command, timeout, 0, &response);
    };
    device.forgetRequests();
    code = send();
    return code == kDevDone && response.result == kResultSuccess;
  }
  int below(int limit) { return static_cast<int>(random() % static_cast<unsigned>(limit)); }

  MadeUpHost host{root.path()};
  // Others with --gtest_shuffle --gtest_random_seed=N.
  std::mt19937 random{static_cast<unsigned>(GetParam() + 4 * testing::UnitTest::GetInstance()->random_seed())};
  std::int32_t code = 0;
};

TEST_P(AnyTrouble, NeverRepeatsACommandOrTakesAnotherAnswer) {
  for (int round = 0; round < kRounds && !HasFailure(); ++round) {
    const char mi = below(2) ? 'V' : kPayout;
    std::string troubles = formatted("%d: %c", round, mi);
    for (int count = 1 + below(3); count > 0; --count) {
      const Fault fault{kKinds[below(std::size(kKinds))], 1 + below(80), 1 + below(3)};
      if (fault.kind == FaultKind::FlipBit && GetParam() == kWithoutIds) continue;  // it has no checksums either
      device.fault(fault);
      troubles += formatted(" %d(%d)x%d", int(fault.kind), fault.argument, fault.times);
    }
    // Somebody at the cable may deny what has arrived. Only a payout over the secure channel withstands that.
    if (mi == kPayout && isSecure() && below(2)) device.fault({FaultKind::Disown});
    SCOPED_TRACE(troubles);
    // Never zeros: their checksum is 0, which stands for none.
    const std::vector<Byte> data(static_cast<std::size_t>(1 + below(100)), static_cast<Byte>(1 + round));
    const bool succeeded = succeeds(mi, data, kShort);
    EXPECT_GE(device.runs(mi), succeeded ? 1 : 0);
    EXPECT_LE(device.runs(mi), code == kDevControlFailed ? 0 : 1);
    EXPECT_EQ(response.data, succeeded ? data : std::vector<Byte>());

    device.clearFaults();
    comeBack();
    const auto shortWait = std::exchange(waits.resynchronisation, std::chrono::milliseconds(kLong));  // it answers now
    const auto works = [&] {
      device.forgetRequests();
      const std::vector<Byte> next(data.size(), static_cast<Byte>(~data[0]));
      EXPECT_TRUE(succeeds('V', next, kLong)) << code << " " << response.result;
      EXPECT_EQ(response.data, next);
      EXPECT_EQ(device.runs('V'), 1);
    };
    works();
    const auto moment = kMoments[below(GetParam() == kWithoutIds ? kMomentsOfControl : std::size(kMoments))];
    SCOPED_TRACE(int(moment));
    device.fault({moment, 1 + below(15)});  // less than a whole frame
    works();
    device.clearFaults();
    waits.resynchronisation = shortWait;
  }
}
INSTANTIATE_TEST_SUITE_P(Random, AnyTrouble, testing::Values(kPlain, kSecure, kSecureWithIdentity, kWithoutIds));

}  // namespace
