// Commands and answers over the simulated bus.
#include <gtest/gtest.h>

#include <csignal>
#include <future>
#include <numeric>

#include "QelUSBDevCommDLL30/answer_reader.h"
#include "QelUSBDevCommDLL30/test_device.h"

using std::chrono::milliseconds;

namespace {

constexpr std::int32_t kTimeout = 5'000;  // ms

std::vector<Byte> counting(std::size_t size) {
  std::vector<Byte> bytes(size);
  std::iota(bytes.begin(), bytes.end(), Byte{0});
  return bytes;
}

// Sends as much as anybody asks for.
struct EndlessPort final : UsbPort {
  ControlResult control(std::span<const Byte, 8>, std::span<Byte>) override { return {}; }
  bool claim() override { return true; }
  void release() override {}
  Transfer write(std::span<const Byte>, std::span<const Byte>, milliseconds) override { return {}; }
  Transfer read(std::span<Byte> room, milliseconds) override {
    sent += room.size();
    return {room.size(), Transfer::End::Full};
  }
  bool present() const override { return true; }
  bool recover(int) override { return false; }
  std::size_t sent = 0;
};

TEST(Answer, IsNoLongerThanAPictureCanBe) {
  EndlessPort port;
  constexpr std::size_t kHead = 24;
  const auto form = [](std::span<const Byte>) {
    ReadHead head;
    head.size = kHead, head.total = 0xFFFF'FFFF;
    return head;
  };
  AnswerReader answers(port, form, kHead);
  const Deadline end(milliseconds(60'000));
  ASSERT_TRUE(answers.next(end));
  std::vector<Byte> data;
  EXPECT_FALSE(answers.takeRest(data, end));
  EXPECT_LE(port.sent, std::size_t{257} << 20);
}

class Exchange : public TestDevice {
 protected:
  Exchange() {
    machine.answer('V', {.data = counting(40)});
    EXPECT_EQ(connect(), kDevDone);
  }
  // "C c0410100..." for each request of the given pipes.
  std::vector<std::string> requests() const {
    std::vector<std::string> all;
    for (const auto& request : device.requests()) all.push_back(request.pipe + (" " + hexText(request.bytes)));
    return all;
  }
};

TEST_F(Exchange, SendsTheDocumentedFrames) {
  waits.resynchronisation = Waits().resynchronisation;  // the first frame tells it
  const auto data = *bytesFromHex("01560200aabb");
  EXPECT_EQ(run({.bulkMi = 'V', .timeout = 255'000, .data = data}), kDevDone);
  EXPECT_EQ(response.result, kResultSuccess);
  EXPECT_EQ(response.errorCode, "000000");
  EXPECT_EQ(response.data, counting(40));
  EXPECT_EQ(response.declaredLength, 57u);
  EXPECT_EQ(run({.commandClass = kSensorPoll, .parameter = {1, 2, 3, 4}, .timeout = 300'000}), kDevDone);
  EXPECT_EQ(requests(), (std::vector<std::string>{
                            "C c0420a0000004000",
                            "C c041ff1600004000",
                            "O 5612000001000000000076b60000000001560200aabb",
                            "C c050ff0000044000",
                        }));
}

TEST_F(Exchange, ChecksArgumentsBeforeAnythingIsSent) {
  const auto data = counting(kLongestData + 1);
  const DEV_CMD fits{.bulkMi = 'V', .timeout = kTimeout, .data = std::span(data).first(kLongestData)};
  const DEV_CMD tooLong{.bulkMi = 'V', .timeout = kTimeout, .data = data};
  const DEV_CMD longControl{.controlAnswerLength = 65};
  const DEV_CMD shortHead{.bulkMi = 'V', .bulkHeadReadLength = 23};
  const struct {
    const char* name;
    const DEV_CMD* command;
    std::int32_t code;
  } kCases[] = {
      {"", &fits, kDevBadArgument},
      {nullptr, &fits, kDevBadArgument},
      {"Unknown", &fits, kDevNotConnected},
      {"qel GVorn", nullptr, kDevBadArgument},
      {"qel GVorn", &tooLong, kDevDataTooLong},
      {"qel GVorn", &longControl, kDevBadArgument},
      {"qel GVorn", &shortHead, kDevBadArgument},
  };
  for (const auto& [device_, command, code] : kCases)
    EXPECT_EQ(ExecuteCommand(device_, command, kTimeout, &response), code) << (device_ ? device_ : "null");
  EXPECT_TRUE(requests().empty());
  EXPECT_EQ(ConnectDevice("", nullptr), kDevBadArgument);
  EXPECT_EQ(ConnectDevice("Yarvel", nullptr), kDevNotOpened);

  EXPECT_EQ(run(fits), kDevDone);
  EXPECT_EQ(response.result, kResultSuccess);
  EXPECT_TRUE(std::ranges::equal(std::span(device.requests().back().bytes).subspan(16), fits.data));
  EXPECT_EQ(ReadNextData("qel GVorn", &fits, kTimeout, &response), kDevAnswerLost);
  EXPECT_EQ(response.result, kResultCommunication);
}

TEST_F(Exchange, NumbersCommandsAndDropsAnswersOfOthers) {
  for (int i = 0; i < 130; ++i) {
    if (i == 50) device.fault({FaultKind::OldAnswerFirst});
    if (i == 60) device.fault({FaultKind::ForeignAnswerFirst});
    ASSERT_EQ(run({.bulkMi = 'V', .timeout = kTimeout}), kDevDone);
    ASSERT_EQ(response.data, counting(40)) << i;
  }
  int expected = 1;
  for (const auto& request : device.requests()) {
    if (request.pipe != 'O') continue;
    ASSERT_EQ(request.bytes[4], expected);
    expected = expected == 127 ? 1 : expected + 1;
  }
  EXPECT_EQ(expected, 4);
  EXPECT_EQ(GetSequenceID("qel GVorn", nullptr), 0);
  const DEV_CMD any;
  EXPECT_EQ(GetSequenceID("qel GVorn", &any), 4);

  Sessions::instance().forgetAll();  // as a new process
  EXPECT_EQ(connect(), kDevDone);
  EXPECT_EQ(run({.commandClass = kSensorPoll, .controlAnswerLength = 3}), kDevDone);
  EXPECT_EQ(GetSequenceID("qel GVorn", &any), 4) << "also when the first command asks for less than an id";
}

TEST_F(Exchange, FetchesTheLastAnswerAgain) {
  EXPECT_EQ(run({.bulkMi = 'V', .timeout = kTimeout}), kDevDone);
  for (const Byte mi : {Byte{0}, Byte{'V'}}) {
    EXPECT_EQ(run({.commandClass = kAskForLastAnswer, .bulkMi = mi, .timeout = 5'000}), kDevDone);
    EXPECT_EQ(response.data, counting(40));
  }
  const DEV_CMD command{.bulkMi = 'V', .timeout = 5'000};
  EXPECT_EQ(ExecuteCommandEx("qel GVorn", &command, command.timeout, &response), kDevDone);
  EXPECT_EQ(response.data, counting(40));
  EXPECT_EQ(device.runs('V'), 2);
}

TEST_F(Exchange, NeverTakesADamagedAnswerForSuccess) {
  const auto spoilt = [&](FaultKind kind, int argument) {
    device.fault({kind, argument, Fault::kAlways});
    EXPECT_EQ(run({.bulkMi = 'V', .timeout = 20}), kDevAnswerLost) << argument;
    EXPECT_EQ(response.result, kResultCommunication) << argument;
    EXPECT_TRUE(response.data.empty());
    device.clearFaults();
  };
  for (int cut = 0; cut < 64; ++cut) spoilt(FaultKind::CutAnswer, cut);
  for (int bit = 0; bit < 40 * 8; ++bit) spoilt(FaultKind::FlipBit, bit);
  spoilt(FaultKind::CountTooLarge, 0);

  machine.answer('D', {});
  EXPECT_EQ(run({.bulkMi = 'D', .timeout = kTimeout}), kDevDone);
  EXPECT_EQ(response.result, kResultSuccess);
  EXPECT_TRUE(response.data.empty());
}

TEST_F(Exchange, CancelPassesAWaitingCommand) {
  for (int i = 0; i < 100; ++i) {
    device.forgetRequests();
    const bool lasts = i < 2;  // the others end about when the cancel comes
    device.fault({FaultKind::Slow, lasts ? 500 : 2});
    auto command = std::async(std::launch::async, [&] { return run({.bulkMi = 'V', .timeout = 5'000}); });
    while (device.runs('V') == 0) std::this_thread::yield();
    EXPECT_EQ(i % 2 ? CancelCommand("qel GVorn") : StopCommand("qel GVorn"), kDevDone);
    EXPECT_TRUE(!lasts || command.wait_for(milliseconds(0)) == std::future_status::timeout);
    ASSERT_EQ(command.get(), kDevDone);
    ASSERT_EQ(response.data, counting(40));
    const auto all = requests();
    ASSERT_EQ(std::ranges::count(all, i % 2 ? "C c053000000004000" : "C c053000100004000"), 1);
  }
  EXPECT_EQ(CancelCommand("Unknown"), kDevNotConnected);
  EXPECT_EQ(DisconnectDevice("qel GVorn"), kDevDone);
  EXPECT_EQ(CancelCommand("qel GVorn"), kDevNotConnected);
}

TEST_F(Exchange, ClosingADeviceWaitsForItsCommand) {
  std::atomic<bool> ends = false;
  const std::jthread closing([&] {
    while (!ends) EXPECT_EQ(DisconnectDevice("qel GVorn") + connect(), kDevDone);
  });
  for (int good = 0; good < 50 && !HasFailure();) {
    const auto code = run({.bulkMi = 'V', .timeout = 5'000});
    EXPECT_TRUE(code == kDevDone || code == kDevNotConnected) << code;
    good += code == kDevDone;
    EXPECT_EQ(response.data, code == kDevDone ? counting(40) : std::vector<Byte>());
  }
  ends = true;
}

TEST_F(Exchange, ProcessesTakeTurnsAtADevice) {
  Peer one("qel GVorn", 100), another("qel GVorn", 100);
  EXPECT_EQ(one.exitCode(), 0);
  EXPECT_EQ(another.exitCode(), 0);
  EXPECT_EQ(device.runs('V'), 200);
  std::string order, turns;
  for (const auto& request : device.requests())
    if (request.pipe == 'O' || request.bytes[1] == 'A') order += request.pipe;
  for (int i = 0; i < 200; ++i) turns += "CO";
  EXPECT_EQ(order, turns);
}

// Both count their commands for themselves.
TEST_F(Exchange, NeverTakesTheAnswerOfAnotherProcess) {
  EXPECT_EQ(run({.bulkMi = 'V', .timeout = kTimeout}), kDevDone);
  EXPECT_EQ(Peer("qel GVorn", 1).exitCode(), 0);
  device.fault({FaultKind::LostWrite, 10});
  EXPECT_EQ(run({.bulkMi = 'V', .timeout = kTimeout}), kDevAnswerLost);
  EXPECT_EQ(device.runs('V'), 2);
}

TEST_F(Exchange, GoesOnWhenTheHolderOfTheLockIsKilled) {
  device.fault({FaultKind::Slow, 3'000});
  Peer peer("qel GVorn", 1);
  while (device.runs('V') == 0) std::this_thread::sleep_for(milliseconds(1));
  peer.end(SIGKILL);
  device.restart(milliseconds(1));
  EXPECT_EQ(run({.bulkMi = 'V', .timeout = 1'000}), kDevDone);
  EXPECT_EQ(response.result, kResultSuccess);
}

TEST_F(Exchange, TracesByLevel) {
  const auto tracedAt = [&](unsigned level) {
    std::filesystem::remove_all(root / "Oscavel/Trace");
    ::setenv("QEL_ROOT", (root / std::to_string(level)).c_str(), 1);
    DevCommSetTraceLevel(level);
    device.fault({.kind = FaultKind::ShortControl, .mi = 'A'});
    EXPECT_EQ(run({.bulkMi = 'V', .timeout = kTimeout}), kDevDone);
    std::string all;
    for (const auto& file : std::filesystem::recursive_directory_iterator(root / std::to_string(level)))
      if (file.is_regular_file()) all += readFile(file.path()).value_or("");
    return all;
  };
  const std::string quiet = tracedAt(0), usual = tracedAt(2);
  for (const auto* text :
       {"ERROR\tCQelUsb6::SendControlData\t##iCheckLog Start CommError Retry. Invalid answer length",
        "NORMAL\tCQelUsb6::SendControlData\t##iCheckLog Start CommError Recovery. iCheckLog End##"}) {
    EXPECT_NE(quiet.find(text), quiet.npos) << quiet;
    EXPECT_NE(usual.find(text), usual.npos) << usual;
  }
  EXPECT_EQ(quiet.find("DATA"), quiet.npos);
  EXPECT_NE(usual.find("DATA\tCQelUsb6::SendBulkData\t=> [16] 0000h: 56 0C 00 00"), usual.npos) << usual;
}

TEST_F(Exchange, NeedsNoTrace) {
  std::filesystem::remove_all(root / "Oscavel");
  ::setenv("QEL_ROOT", (root / "other").c_str(), 1);
  std::filesystem::create_directory(root / "other");
  std::ofstream(root / "other/Oscavel") << "a file in the folder's place";
  EXPECT_EQ(run({.bulkMi = 'V', .timeout = kTimeout}), kDevDone);
}

TEST_F(Exchange, ReadsSettingsWithEachConnect) {
  EXPECT_EQ(run({.bulkMi = 'V', .timeout = kTimeout, .data = counting(3)}), kDevDone);
  EXPECT_NE(numberAt(device.requests().back().bytes, 10, 2), 0u);
  set("DWUSECRCCHECK", 0);
  EXPECT_EQ(connect(), kDevDone);
  EXPECT_EQ(run({.bulkMi = 'V', .timeout = kTimeout, .data = counting(3)}), kDevDone);
  EXPECT_EQ(numberAt(device.requests().back().bytes, 10, 2), 0u);
}

TEST(Connect, NamesTheMissingSetting) {
  TestRoot root;
  ::unsetenv("QEL_USB_BUS");
  EXPECT_EQ(ConnectDevice("qel GVorn", nullptr), kDevNotOpened);
  Sessions::instance().forgetAll();
  EXPECT_NE(traced(root).find("SOFTWARE\\ATM\\SPConfig\\DEVCOMM\\qel GVorn, value UsbId"), std::string::npos)
      << traced(root);
}

}  // namespace
