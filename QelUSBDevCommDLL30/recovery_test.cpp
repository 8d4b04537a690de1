// What goes wrong on the way, and what the caller learns of it. A command runs once at most, whatever happens.
#include <gtest/gtest.h>

#include <future>

#include "QelUSBDevCommDLL30/test_device.h"

using std::chrono::milliseconds;

namespace {

constexpr int kAlways = Fault::kAlways;
constexpr DEV_CMD kVersion{.bulkMi = 'V', .timeout = 250};

struct Trouble {
  const char* name;
  std::vector<Fault> faults;
  std::int32_t code, result;
  int runs;
};
void PrintTo(const Trouble& trouble, std::ostream* out) { *out << trouble.name; }

class OneCommand : public TestDevice, public testing::WithParamInterface<Trouble> {
 protected:
  OneCommand() {
    machine.answer('V', {.data = std::vector<Byte>(40, 7)});
    EXPECT_EQ(connect(), kDevDone);
    EXPECT_EQ(run(kVersion), kDevDone);  // the sequence ids are known now
    device.forgetRequests();
  }
};

TEST_P(OneCommand, EndsAsDocumented) {
  for (const Fault& fault : GetParam().faults) device.fault(fault);
  EXPECT_EQ(run(kVersion), GetParam().code);
  EXPECT_EQ(response.result, GetParam().result);
  EXPECT_EQ(response.data.size(), response.result == kResultSuccess ? 40u : 0u);
  EXPECT_EQ(device.runs('V'), GetParam().runs);

  device.clearFaults();
  comeBack();
  EXPECT_EQ(run(kVersion), kDevDone);
  EXPECT_EQ(response.data.size(), 40u);
  EXPECT_EQ(device.runs('V'), GetParam().runs + 1);
}

INSTANTIATE_TEST_SUITE_P(
    Recovery, OneCommand,
    testing::Values(Trouble{"ControlRefused", {{FaultKind::RefuseControl, 0, 4}}, kDevDone, 0, 1},
                    Trouble{"ControlEmpty", {{FaultKind::EmptyControl, 0, 4}}, kDevDone, 0, 1},
                    Trouble{"ControlShort", {{FaultKind::ShortControl, 0, 4}}, kDevDone, 0, 1},
                    Trouble{"WrongEcho", {{FaultKind::WrongEcho, 0, 4}}, kDevDone, 0, 1},
                    Trouble{"DriverError", {{FaultKind::DriverError, 0, 4}}, kDevDone, 0, 1},
                    Trouble{"ControlAlwaysRefused", {{FaultKind::RefuseControl, 0, kAlways}}, kDevControlFailed, 6, 0},
                    Trouble{"ControlAlwaysFailed", {{FaultKind::FailControl, 0, kAlways}}, kDevControlFailed, 6, 0},
                    Trouble{"Uncollected", {{FaultKind::Uncollected}}, kDevDone, 0, 1},
                    Trouble{"AnswerWithheld", {{FaultKind::Silent}}, kDevDone, 0, 1},
                    Trouble{"AnswerWithheldAndBusy", {{FaultKind::Silent}, {FaultKind::Busy, 0, 3}}, kDevDone, 0, 1},
                    Trouble{"AnswerNeverGiven", {{FaultKind::Silent, 0, kAlways}}, kDevAnswerLost, 3, 1},
                    Trouble{"WrongCrc", {{FaultKind::FlipBit}}, kDevDone, 0, 1},
                    Trouble{"AnswerCut", {{FaultKind::CutAnswer, 30}}, kDevDone, 0, 1},
                    Trouble{"CountTooLarge", {{FaultKind::CountTooLarge}}, kDevDone, 0, 1},
                    Trouble{"AlwaysWrongCrc", {{FaultKind::FlipBit, 0, kAlways}}, kDevAnswerLost, 3, 1},
                    Trouble{"OlderAnswerFirst", {{FaultKind::OldAnswerFirst}}, kDevDone, 0, 1},
                    Trouble{"AnotherCommandsAnswerFirst", {{FaultKind::ForeignAnswerFirst}}, kDevDone, 0, 1},
                    Trouble{"FramePartlyTaken", {{FaultKind::PartialWrite, 5}}, kDevDone, 0, 1},
                    Trouble{"FrameNeverTaken", {{FaultKind::PartialWrite, 5, kAlways}}, kDevControlFailed, 6, 0},
                    Trouble{"WriteReportedAsFailed", {{FaultKind::FailedWrite}}, kDevDone, 0, 1},
                    Trouble{"VanishedDuringTheWrite", {{FaultKind::LostWrite, 10}}, kDevAnswerLost, 3, 0},
                    Trouble{"CableOutForAMoment", {{FaultKind::Leave, 20}}, kDevDone, 0, 1},
                    Trouble{"CableOutForGood", {{FaultKind::Leave}}, kDevAnswerLost, 3, 1},
                    Trouble{"RestartedMeanwhile", {{FaultKind::Restart, 10}}, kDevAnswerLost, 3, 1}),
    [](const auto& trouble) { return trouble.param.name; });

class Recovery : public TestDevice {
 protected:
  Recovery() { machine.answer('V', {.data = std::vector<Byte>(40, 7)}); }
};

TEST_F(Recovery, LadderBeginsAnewAfterAGoodAnswer) {
  EXPECT_EQ(connect(), kDevDone);
  EXPECT_EQ(run(kVersion), kDevDone);
  const auto steps = [&] {
    std::string all;
    for (const auto& request : device.requests())
      if (request.pipe == 'R') all += static_cast<char>('0' + request.bytes[0]);
    return all;
  };
  device.fault({FaultKind::DriverError, 0, 4});
  EXPECT_EQ(run(kVersion), kDevDone);
  EXPECT_EQ(steps(), "1234");
  device.fault({FaultKind::DriverError, 0, 2});
  EXPECT_EQ(run(kVersion), kDevDone);
  EXPECT_EQ(steps(), "123412");
  const std::string trace = traced(root);
  std::size_t at = 0;
  for (const auto* title : {"step1. Clear stall", "step2. Reset Hub port", "step3. Change Target power state",
                            "step4. Rebuild drivers stack", "step1. Clear stall"})
    ASSERT_NE(at = trace.find(title, at), trace.npos) << title;
}

TEST_F(Recovery, AbsentDeviceServesTheNextCommandWithoutANewConnect) {
  device.leave();
  EXPECT_EQ(connect(), kDevNotOpened);
  EXPECT_EQ(run({.commandClass = kSensorPoll}), kDevControlFailed);
  comeBack();
  EXPECT_EQ(run(kVersion), kDevDone);
  EXPECT_EQ(response.result, kResultSuccess);
}

TEST_F(Recovery, ADeviceThatWasSoughtInVainIsLookedForOnce) {
  device.leave();
  EXPECT_EQ(connect(), kDevNotOpened);
  EXPECT_EQ(run(kVersion), kDevControlFailed);
  const std::string search = traced(root);
  EXPECT_EQ(run(kVersion), kDevControlFailed);
  EXPECT_EQ(traced(root), search) << "there was another search";
  comeBack();
  EXPECT_EQ(run(kVersion), kDevDone);
}

// The device still has the answer to another command. Whoever waits for a better one waits for minutes.
TEST_F(Recovery, ACommandThatNeverArrivedIsSoonGivenUp) {
  machine.answer('W', {});
  EXPECT_EQ(connect(), kDevDone);
  EXPECT_EQ(run({.bulkMi = 'V'}), kDevDone);
  device.fault({FaultKind::LostWrite, 10});
  EXPECT_EQ(run({.bulkMi = 'W'}), kDevAnswerLost);
  EXPECT_EQ(response.result, kResultCommunication);
  EXPECT_EQ(run({.bulkMi = 'W'}), kDevDone);
  EXPECT_EQ(device.runs('W'), 1);
}

TEST_F(Recovery, ALateAnswerStaysThatOfItsCommandWhenNoIdsAreKnown) {
  waits.resynchronisation = milliseconds(10);
  machine.on('V', [](auto, auto body) { return MachineAnswer{.data = {body.begin(), body.end()}}; });
  EXPECT_EQ(connect(), kDevDone);
  device.fault({FaultKind::Busy, 0, kAlways});
  device.fault({FaultKind::Slow, 300});
  const std::vector<Byte> first{1}, second{2};
  EXPECT_EQ(run({.bulkMi = 'V', .timeout = 10, .data = first}), kDevAnswerLost);
  EXPECT_EQ(run({.bulkMi = 'V', .timeout = 5'000, .data = second}), kDevDone);
  EXPECT_EQ(response.data, second);
}

TEST_F(Recovery, OthersAnswerWhileADeviceIsWaitedFor) {
  ScriptedMachine otherMachine;
  otherMachine.answer('V', {});
  UsbEndpoint other(otherMachine);
  const Plug otherPlug(other, root / "usb", {"Yarvel"});
  EXPECT_EQ(ConnectDevice("Yarvel", nullptr), kDevDone);
  EXPECT_EQ(connect(), kDevDone);
  device.fault({FaultKind::Leave});
  auto waiting = std::async(std::launch::async, [&] { return run({.bulkMi = 'V', .timeout = 500}); });
  while (device.runs('V') == 0) std::this_thread::yield();

  DEV_RESP theirs;
  EXPECT_EQ(ExecuteCommand("Yarvel", &kVersion, kVersion.timeout, &theirs), kDevDone);
  EXPECT_EQ(waiting.wait_for(milliseconds(0)), std::future_status::timeout);
  EXPECT_EQ(waiting.get(), kDevAnswerLost);
}

TEST_F(Recovery, ArmsTheEndpointReset) {
  const auto poll = [&](int milliseconds, int arm) {
    set("dwEPReset", arm);
    set("dwUSBResetTimeout", milliseconds);
    EXPECT_EQ(connect(), kDevDone);
    EXPECT_EQ(run({.commandClass = kSensorPoll, .parameter = {0, 0, 0, 9}}), kDevDone);
    return hexText(device.requests().back().bytes);
  };
  EXPECT_EQ(poll(30'000, 1), "c05000011e004000");
  EXPECT_EQ(poll(300'000, 1), "c0500001ff004000");
  EXPECT_EQ(poll(30'000, 2), "c050000000094000");
}

struct ArmedShutter : TestDevice {
  ArmedShutter() : TestDevice("qel Shutter") {}
};
TEST_F(ArmedShutter, IsArmedAtConnect) {
  set("dwShutterEPReset", 1);
  set("dwUSBResetTimeout", 30'000);
  EXPECT_EQ(connect(), kDevDone);
  EXPECT_EQ(hexText(device.requests().back().bytes), "c04300001e000f00");
}

}  // namespace
