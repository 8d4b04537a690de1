// Images, restarts, and the bill checker with its short heads.
#include <gtest/gtest.h>

#include <numeric>

#include "QelUSBDevCommDLL30/test_device.h"

using std::chrono::milliseconds;

namespace {

std::vector<Byte> picture() {
  std::vector<Byte> bytes(12 << 20);
  for (std::size_t i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<Byte>(i * 7 + i / 256);
  return bytes;
}

class Firmware : public TestDevice {
 protected:
  explicit Firmware(const char* deviceName = "qel GVorn", const Framing& framing = kCommonFraming)
      : TestDevice(deviceName, framing) {
    machine.on('D', [this](auto, auto body) {
      arrived.assign(body.begin(), body.end());
      return MachineAnswer{.restarts = true};
    });
    device.restartTime = milliseconds(20);
    set("dwWaitTime4DownloadEP", 50);  // the device leaves a moment after its answer
    EXPECT_EQ(connect(), kDevDone);
  }
  std::int32_t update(const DEV_CMD& command) {
    return UpdateFirmware(name.c_str(), &command, command.timeout, &response);
  }

  std::vector<Byte> arrived;
};

TEST_F(Firmware, ArrivesWholeAndFindsTheDeviceAgain) {
  const auto image = picture();
  for (const char* when : {"first call after a restart", "second image"}) {
    EXPECT_EQ(update({.bulkMi = 'D', .timeout = 60'000, .data = image}), kDevDone) << when;
    EXPECT_EQ(response.result, kResultSuccess);
    EXPECT_TRUE(arrived == image);
  }
  EXPECT_EQ(update({.timeout = 5'000}), kDevDone);
  EXPECT_EQ(response.errorCode, "000000");

  device.fault({FaultKind::StayAway});
  EXPECT_EQ(update({.bulkMi = 'D', .timeout = 100}), kDevAnswerLost);
  const std::vector<Byte> tooLong(kLongestFirmware + 1);
  EXPECT_EQ(update({.bulkMi = 'D', .timeout = 100, .data = tooLong}), kDevDataTooLong);
}

TEST_F(Firmware, IsSentOnce) {
  const DEV_CMD any;
  EXPECT_EQ(GetSequenceID("qel GVorn", &any), 1);
  device.fault({FaultKind::PartialWrite, 5});
  EXPECT_EQ(update({.bulkMi = 'D', .timeout = 100}), kDevAnswerLost);
  EXPECT_EQ(device.runs('D'), 0);
  device.fault({FaultKind::Silent});
  EXPECT_EQ(update({.bulkMi = 'D', .timeout = 100}), kDevAnswerLost);
  EXPECT_EQ(device.runs('D'), 1);
}

struct BillChecker : Firmware {
  BillChecker() : Firmware("qel Pindrel", kCheckerFraming) {}
  DEV_CMD command(Byte mi) const {
    return {.bulkMi = mi, .timeout = 255'000, .controlAnswerLength = 15, .bulkHeadReadLength = 512, .data = body};
  }
  const std::vector<Byte> body = std::vector<Byte>(506);
};

TEST_F(BillChecker, AnAnswerTooManyIsNotTakenForTheNextPicture) {
  machine.answer('F', {.data = std::vector<Byte>(200'000, 1)});
  device.fault({.kind = FaultKind::OldAnswerFirst});
  run(command('F'));
  machine.answer('F', {.data = std::vector<Byte>(200'000, 2)});
  ASSERT_EQ(run(command('F')), kDevDone);
  EXPECT_EQ(response.data.back(), 2);
}

TEST_F(BillChecker, AnswersInItsOwnFrames) {
  machine.answer('J', {.data = {1, 2, 3}});
  EXPECT_EQ(run(command('J')), kDevDone);
  EXPECT_EQ(response.result, kResultSuccess);
  EXPECT_EQ(response.data.size(), 512u - 9);
  EXPECT_EQ(response.declaredLength, 512u - 12);
  ASSERT_EQ(device.requests().size(), 2u);
  EXPECT_EQ(hexText(device.requests()[0].bytes), "c041ff0002000f00");
  EXPECT_EQ(hexText(std::span(device.requests()[1].bytes).first(8)), "4a0000fa01000000");
  EXPECT_EQ(device.requests()[1].bytes.size(), 512u);

  const auto image = picture();
  machine.answer('F', {.data = image});
  EXPECT_EQ(run(command('F')), kDevDone);
  EXPECT_TRUE(std::ranges::equal(std::span(response.data).last(image.size()), image));
  EXPECT_EQ(response.data.size(), response.declaredLength + 1);

  EXPECT_EQ(update({.commandClass = 'Q', .timeout = 1'000, .controlAnswerLength = 15}), kDevDone);
  EXPECT_EQ(response.result, kResultSuccess);
  EXPECT_EQ(update({.bulkMi = 'D', .timeout = 60'000, .bulkHeadReadLength = 512, .data = image}), kDevDone);
  EXPECT_EQ(response.result, kResultSuccess);
}

}  // namespace
