// What differs between devices, as it shows on the wire.
#include <gtest/gtest.h>

#include <atomic>

#include "QelUSBDevCommDLL30/command_driver.h"
#include "QelUSBDevCommDLL30/test_device.h"

namespace {

struct Named : TestDevice, testing::WithParamInterface<const char*> {
  explicit Named(const char* deviceName = GetParam(), const Framing& framing = kCommonFraming)
      : TestDevice(deviceName, framing) {
    connect();
    device.forgetRequests();
  }
  std::int32_t resultOf(char status) {
    machine.answer('V', {.status = status});
    EXPECT_EQ(run({.bulkMi = 'V', .timeout = 5'000}), kDevDone);
    return response.result;
  }
};

class Poll : public Named {};
TEST_P(Poll, CarriesItsParameters) {
  const bool isLikeC = name == "Tibrant Series.1";
  EXPECT_EQ(run({.commandClass = kSensorPoll, .parameter = {1, 2, 3, 4}}), kDevDone);
  EXPECT_EQ(hexText(device.requests().back().bytes), isLikeC ? "c050000203004000" : "c050000000044000");
}
INSTANTIATE_TEST_SUITE_P(Variants, Poll, testing::Values("Tibrant Series.1", "Hamrel", "qel Dovrik", "qel Shutter"));

// "qel GVorn" when the site asks for it.
struct WithoutIds : Named {
  WithoutIds() {
    set("dwSequenceID", 0);
    set("dwWaitTime4DownloadEP", 1);
    connect();
  }
};
TEST_P(WithoutIds, AnAnswerTooManyIsNotTakenForTheNext) {
  for (const bool isFirmware : {false, true}) {
    if (isFirmware && name != "qel GVorn") continue;  // the others restart for five seconds
    machine.answer('D', {});
    device.fault({.kind = FaultKind::OldAnswerFirst});
    const DEV_CMD command{.bulkMi = 'D', .timeout = 5'000};
    run(command);
    machine.answer('D', {.status = 'N'});
    EXPECT_EQ(isFirmware ? UpdateFirmware(name.c_str(), &command, command.timeout, &response) : run(command), kDevDone);
    EXPECT_EQ(response.result, kResultNegative) << isFirmware;
  }
}
TEST_P(WithoutIds, NorIsALateOneThatComesTwice) {
  machine.on('V', [](auto, auto body) { return MachineAnswer{.data = {body.begin(), body.end()}}; });
  const std::vector<Byte> first{1}, second{2};
  device.fault({.kind = FaultKind::AnswerTwice});
  for (int i = 0; i < 2; ++i) device.fault({.kind = FaultKind::Slow, .argument = 100});
  EXPECT_EQ(run({.bulkMi = 'V', .timeout = 20, .data = first}), kDevAnswerLost);
  EXPECT_EQ(run({.bulkMi = 'V', .timeout = 5'000, .data = second}), kDevDone);
  EXPECT_EQ(response.data, second);
}
TEST_P(WithoutIds, NorDoTwoCutOnesMakeAWhole) {
  machine.on('V', [](auto, auto body) { return MachineAnswer{.data = {body.begin(), body.end()}}; });
  const std::vector<Byte> data(90, 1);
  for (const bool endsByTimeOut : {false, true})
    for (const int cut : {5, 20, 30, 113}) {
      device.fault({.kind = FaultKind::AnswerTwice});
      if (endsByTimeOut) device.fault({.kind = FaultKind::NoEmptyPacket});
      device.fault({.kind = FaultKind::CutAnswer, .argument = cut});
      const auto code = run({.bulkMi = 'V', .timeout = 200, .data = data});
      EXPECT_EQ(response.data, code == kDevDone ? data : std::vector<Byte>()) << cut;
      device.clearFaults();
    }
}
// Each of its answers may be the right one, in place of the one before.
TEST_P(WithoutIds, ADeviceThatSendsWithoutEndKeepsNobody) {
  set("dwReadPrevData", 0);
  DeviceProfile quick = profileOf(name);
  quick.firmware = std::chrono::milliseconds(1);
  UsbDevice usb(name, quick, quick.deviceClass);
  ASSERT_TRUE(usb.connect());
  machine.answer('D', {});
  device.fault({.kind = FaultKind::AnswerAnew, .times = Fault::kAlways});
  const DEV_CMD command{.bulkMi = 'D', .timeout = 300};
  for (const auto send : {executeCommand, updateFirmware, updateFirmware})
    EXPECT_EQ(send(usb, command, std::chrono::milliseconds(command.timeout), {}, response), kDevAnswerLost);
}
INSTANTIATE_TEST_SUITE_P(Variants, WithoutIds, testing::Values("qel GVorn", "qel Obrix", "qel Dovrik"));

struct SortingModule : Named {
  SortingModule() : Named("QUARRAND VELMORA DEVICE 2") {}
};
TEST_F(SortingModule, HasResultsOfItsOwn) {
  const std::pair<char, std::int32_t> kResults[] = {{'O', 0}, {'D', 0}, {'N', 1}, {'E', 2}, {'W', 10}, {'R', 11}};
  for (const auto& [status, result] : kResults) EXPECT_EQ(resultOf(status), result) << status;
}

// Wants the command again in an answer of another message id.
std::vector<Byte> sendAgainAnswer(const Command& command, const MachineAnswer& answer) {
  auto frame = kCommonFraming.answer(command, answer);
  if (answer.status == 'F') frame[0] = 0;
  return frame;
}

struct DepositModule : Named {
  static const Framing& framing() {
    static const Framing own{kCommonFraming.command, &sendAgainAnswer, 24, 4, true};
    return own;
  }
  DepositModule() : Named("qel Obrix", framing()) {
    set("dwCmdRetryWaitTime", 1);
    connect();
  }
  void refuse(int times) {
    refusals = times;
    device.forgetRequests();
    machine.on('V', [this](auto, auto) {
      return refusals-- > 0 ? MachineAnswer{.status = 'F', .code = "us3123"} : MachineAnswer{};
    });
  }
  std::atomic<int> refusals = 0;
};

TEST_F(DepositModule, IsSentItsCommandAgainWhenItAsks) {
  const DEV_CMD command{.bulkMi = 'V', .timeout = 100};
  refuse(4);
  EXPECT_EQ(run(command), kDevDone);
  EXPECT_EQ(response.result, kResultSuccess);
  EXPECT_EQ(device.runs('V'), 5);
  refuse(9);
  EXPECT_EQ(run(command), kDevAnswerLost);
  EXPECT_EQ(response.result, kResultSendAgain);
  EXPECT_EQ(device.runs('V'), 5);
  refuse(9);
  EXPECT_EQ(ExecuteCommand2(name.c_str(), &command, 100, 0, &response), kDevAnswerLost);
  EXPECT_EQ(response.result, kResultTimeOut);
  EXPECT_EQ(device.runs('V'), 1);
}

TEST_F(DepositModule, HasAnExpandByteAndItsOwnStatus) {
  EXPECT_EQ(SetExpandConfig("qel Obrix", 0x5A), kDevDone);
  EXPECT_EQ(resultOf('B'), kResultSuccess);
  EXPECT_EQ(device.requests().back().bytes[6], 0x5A);
}

}  // namespace
