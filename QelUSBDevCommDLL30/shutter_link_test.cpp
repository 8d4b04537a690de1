// The outer shutter on a serial line, which is a pseudo-terminal here.
#include <gtest/gtest.h>

#include <thread>

#include "QelUSBDevCommDLL30/test_device.h"
#include "simulator/shutter/serial_shutter.h"

using std::chrono::milliseconds;
using Clock = std::chrono::steady_clock;
using Trouble = SerialShutter::Trouble;

namespace {

constexpr auto kName = "qel SerialShutter";

class SerialLine : public testing::Test {
 protected:
  SerialLine() {
    waits = kShortWaits;
    Settings::ofInstallation().setText("SOFTWARE\\ATM\\SPConfig\\DEVCOMM\\qel SerialShutter", "PortNumber",
                                       shutter.path());
    EXPECT_EQ(ConnectDevice(kName, nullptr), kDevDone);
  }
  ~SerialLine() override { Sessions::instance().forgetAll(); }

  std::int32_t run(Byte mi, std::span<const Byte> data = {}) {
    const DEV_CMD command{.bulkMi = mi, .data = data};
    return ExecuteCommand(kName, &command, 0, &response);
  }

  TestRoot root;
  SimulatedShutter machine{SimulatedShutter::Face::Serial};
  SerialShutter shutter{machine};
  DEV_RESP response;
};

TEST_F(SerialLine, CarriesCommandsAndAnswers) {
  EXPECT_EQ(run('O'), kDevDone);
  EXPECT_EQ(response.result, kResultSuccess);
  EXPECT_EQ(response.errorCode, "000000");
  EXPECT_EQ(response.data, (std::vector<Byte>{1, 0}));
  EXPECT_TRUE(machine.isOpen());
  EXPECT_EQ(run('V'), kDevDone);
  EXPECT_EQ(textOf(response.data), "V010111");
  shutter.trouble(Trouble::Refusal);
  EXPECT_EQ(run('C'), kDevControlFailed);
  EXPECT_EQ(response.result, kResultDeviceError);
  EXPECT_EQ(response.errorCode, "5FF02");
  EXPECT_EQ(response.data, (std::vector<Byte>{1, 0}));
  EXPECT_EQ(shutter.commands(), "SOVC");

  EXPECT_EQ(CancelCommand(kName), kDevNotSupported);
  EXPECT_EQ(run('O', std::vector<Byte>(1025)), kDevControlFailed);
  EXPECT_EQ(run('O', std::vector<Byte>(1024)), kDevDone);
  EXPECT_EQ(DisconnectDevice(kName), kDevDone);
  EXPECT_EQ(run('V'), kDevDone) << "opens the line again";
}

TEST_F(SerialLine, SurvivesTrouble) {
  waits.shutterSend = Waits().shutterSend;  // the counts decide here, not the time
  const struct {
    Trouble trouble;
    int times;
    std::int32_t code, result;
  } kCases[] = {
      {Trouble::Nak, 3, kDevDone, 0},
      {Trouble::Nak, 4, kDevControlFailed, 6},
      {Trouble::Silent, 3, kDevDone, 0},
      {Trouble::Silent, 4, kDevControlFailed, 6},
      {Trouble::SilentAfterAck, 5, kDevDone, 0},
      {Trouble::SilentAfterAck, 6, kDevAnswerLost, 3},
      {Trouble::NakToEnquiry, 5, kDevDone, 0},
      {Trouble::NakToEnquiry, 6, kDevAnswerLost, 3},
      {Trouble::WrongChecksum, 1, kDevDone, 0},
      {Trouble::TwoPieces, 1, kDevDone, 0},
  };
  for (const auto& [trouble, times, code, result] : kCases) {
    shutter.trouble(trouble, times);
    EXPECT_EQ(run('V'), code) << int(trouble) << " " << times;
    EXPECT_EQ(response.result, result) << int(trouble) << " " << times;
    shutter.trouble(Trouble::None);
    EXPECT_EQ(run('V'), kDevDone) << "after " << int(trouble);
  }
}

TEST_F(SerialLine, TellsTheTechnicianWhatHappened) {
  DevCommSetTraceLevel(2);
  const std::pair<Trouble, const char*> kCases[] = {
      {Trouble::None, "Command send data(Device Command : 'V')"},
      {Trouble::UnknownStatus, "Unknown Situation : Status - 58, ErrCode - 12345"},
      {Trouble::Refusal, "Negative Response ErrorCode(5FF02)"},
      {Trouble::SilentAfterAck, "Failed to Receive Data!!"},
      {Trouble::Silent, "Send command is time over!!"}};
  for (const auto& [trouble, text] : kCases) {
    shutter.trouble(Trouble::None);
    run('S');  // it is online again
    shutter.trouble(trouble, 6);
    run('V');
    EXPECT_NE(traced(root).find(text), std::string::npos) << text;
  }
  EXPECT_EQ(traced(root).find("Negative Response ErrorCode(12345)"), std::string::npos);
}

TEST_F(SerialLine, NoiseDoesntHoldACommand) {
  shutter.trouble(Trouble::Noise);
  const auto start = Clock::now();
  EXPECT_EQ(run('V'), kDevControlFailed);
  EXPECT_LT(Clock::now() - start, milliseconds(1500));
}

TEST_F(SerialLine, CommandWithoutAnswerLeavesTheLineFree) {
  std::jthread([&] {
    const DEV_CMD command{.commandClass = 'O'};
    DEV_RESP unused;
    EXPECT_EQ(ExecuteCommand(kName, &command, 0, &unused), kDevDone);
    EXPECT_EQ(unused.result, kResultCommunication);
  }).join();
  EXPECT_EQ(run('V'), kDevDone);
  EXPECT_EQ(textOf(response.data), "V010111");
}

TEST(SerialPortName, IsANumberOrAPath) {
  ::setenv("QEL_USB_BUS", "/bus", 1);
  EXPECT_EQ(SerialPort::pathOf("com3"), "/bus/COM3");
  ::unsetenv("QEL_USB_BUS");
  EXPECT_EQ(SerialPort::pathOf("COM3"), "/dev/ttyS2");
  EXPECT_EQ(SerialPort::pathOf("com12"), "/dev/ttyS11");
  EXPECT_EQ(SerialPort::pathOf("/dev/ttyUSB0"), "/dev/ttyUSB0");
  EXPECT_EQ(SerialPort::pathOf("LPT1"), "");
  EXPECT_FALSE(SerialPort().write(bytesOf("x"), std::chrono::hours(1))) << "it isn't open";
}

}  // namespace
