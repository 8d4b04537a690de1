// The simulated bus from end to end: what a host sees through `UsbPort`.
#include <gtest/gtest.h>

#include <numeric>
#include <thread>

#include "platform/testing/test_root.h"
#include "platform/usb_port.h"
#include "simulator/devices.h"
#include "simulator/plug.h"
#include "simulator/scripted_machine.h"

using std::chrono::milliseconds;
using Clock = std::chrono::steady_clock;

namespace {

constexpr milliseconds kSoon(30), kLong(2000);

std::vector<Byte> hex(std::string_view digits) { return bytesFromHex(digits).value(); }

class SimulatedUsb : public testing::Test {
 protected:
  SimulatedUsb() {
    std::vector<Byte> data(40);
    std::iota(data.begin(), data.end(), Byte{0});
    machine.answer('V', {.data = data});
    port = open("qel GVorn");
  }

  static std::shared_ptr<UsbPort> open(const std::string& name) {
    std::string why;
    return UsbPort::open(name, {}, why);
  }

  // The answer's bytes, or "refused" or "failed".
  std::string control(std::string_view frame) const {
    const auto bytes = hex(frame);
    std::vector<Byte> answer(64);
    const auto got = port->control(std::span(bytes).first<8>(), answer);
    if (got.state != ControlResult::State::Good)
      return got.state == ControlResult::State::Failed ? "failed" : "refused";
    return hexText(std::span(answer).first(got.count));
  }
  Transfer write(std::string_view frame) const { return port->write(hex(frame), kLong); }
  // The bytes, and how the read ended when it wasn't full.
  std::string read(std::size_t room, milliseconds limit = kLong) const {
    std::vector<Byte> bytes(room);
    const auto got = port->read(bytes, limit);
    constexpr const char* kEnds[] = {"", " end", " time-out", " gone"};
    return hexText(std::span(bytes).first(got.count)) + kEnds[static_cast<std::size_t>(got.end)];
  }
  // Sends 'V' without data; false when the device holds another answer.
  bool sendVersion(Byte id) const {
    if (control("c041ff1000004000").substr(0, 6) != "004f41") return false;
    const Byte frame[16] = {'V', 12, 0, 0, id};
    return port->write(frame, kLong).end == Transfer::End::Full;
  }
  bool comesBack() {
    const auto end = Clock::now() + kLong;
    while (Clock::now() < end) {
      port = open("qel GVorn");
      if (port && control("c043000000000300") == "004f43") return true;
      std::this_thread::sleep_for(milliseconds(1));
    }
    return false;
  }

  TestRoot root;
  ScriptedMachine machine;
  UsbEndpoint device{machine};
  Plug plug{device, root / "usb", {"qel GVorn", "Marsk"}};
  std::shared_ptr<UsbPort> port;
};

const std::string kData = "000102030405060708090a0b0c0d0e0f101112131415161718191a1b1c1d1e1f2021222324252627";
const std::string kVersionAnswer = "56400000390000014f303030303030000000c44500000000" + kData;

TEST_F(SimulatedUsb, CarriesACommandByteForByte) {
  const std::string zeros(122, '0');
  EXPECT_EQ(control("c0420a0000004000"), "004f42" + zeros);  // no last id
  EXPECT_EQ(control("c041ff1600004000"), "004f41" + zeros);
  EXPECT_EQ(write("56120000010000000000 76b6 00000000 01560200aabb").count, 22u);
  EXPECT_EQ(read(64), kVersionAnswer);
  EXPECT_EQ(read(1, kSoon), " time-out");

  EXPECT_EQ(control("c0420a0000004000").substr(0, 8), "004f4201");
  EXPECT_EQ(read(24), kVersionAnswer.substr(0, 48));
  EXPECT_EQ(read(100), kData + " end");
  EXPECT_EQ(device.runs('V'), 1);
  ASSERT_EQ(device.requests().size(), 4u);
  EXPECT_EQ(hexText(device.requests()[2].bytes), "5612000001000000000076b60000000001560200aabb");
}

TEST_F(SimulatedUsb, RefusesBrokenFrames) {
  const struct {
    const char *control, *frame, *code;
  } kCases[] = {
      {"c041ff1700004000", "56120000010000000000 76b6 00000000 01560200aabb", "LENGTH"},  // another length announced
      {"c041ff1600004000", "56110000010000000000 76b6 00000000 01560200aabb", "LENGTH"},
      {"c041ff1600004000", "56120000000000000000 76b6 00000000 01560200aabb", "SEQUID"},
      {"c041ff1600004000", "56120000800000000000 76b6 00000000 01560200aabb", "SEQUID"},
      {"c041ff1600004000", "56120000010000000000 76b6 00000000 01560200aaba", "CRC-16"},
      {"c041ff0300004000", "561200", "LENGTH"},
  };
  for (const auto& [announcement, frame, code] : kCases) {
    control(announcement);
    write(frame);
    EXPECT_EQ(read(24).substr(16, 14), "45" + hexText(bytesOf(std::string_view(code)))) << frame;
  }
  EXPECT_EQ(device.runs('V'), 0);
}

TEST_F(SimulatedUsb, AnswersSensorPollsWhileACommandRuns) {
  machine.setSensors({7, 8, 9});
  device.fault({FaultKind::Slow, 200});
  ASSERT_TRUE(sendVersion(1));
  EXPECT_EQ(control("c050000000000600"), "004f50070809");
  EXPECT_EQ(control("c0420a0000000400"), "00424200");  // still busy
  EXPECT_EQ(read(64), kVersionAnswer);
}

TEST_F(SimulatedUsb, BelongsToOneHostAtATime) {
  auto other = open("Marsk");
  ASSERT_TRUE(other);
  EXPECT_TRUE(port->claim());
  EXPECT_FALSE(other->claim());
  port->release();
  EXPECT_TRUE(other->claim());
  other.reset();  // a host that dies
  const auto end = Clock::now() + kLong;
  while (!port->claim() && Clock::now() < end) std::this_thread::yield();
  EXPECT_TRUE(port->claim());
}

TEST_F(SimulatedUsb, KeepsAnAnswerFromAHostThatHungUp) {
  Event hungUp;
  machine.on('V', [&](auto, auto) -> MachineAnswer {
    hungUp.wait(kLong);
    return {};
  });
  ASSERT_TRUE(sendVersion(1));
  auto dying = LocalSocket::connect(root / "usb/qel GVorn");
  EXPECT_TRUE(dying.write(hex("49 08000000 01000000 00000000")));  // waits for a byte for ever
  dying.close();
  hungUp.set();
  EXPECT_EQ(read(1), "56");
  EXPECT_FALSE(sendVersion(2));  // the rest is uncollected
}

TEST_F(SimulatedUsb, LeavesAndReturns) {
  ASSERT_TRUE(sendVersion(5));
  EXPECT_EQ(read(1), "56");
  EXPECT_TRUE(port->present());
  device.leave();
  EXPECT_EQ(read(1), " gone");
  EXPECT_FALSE(port->present());
  EXPECT_EQ(control("c0420a0000000400"), "refused");
  EXPECT_FALSE(open("Marsk"));
  device.comeBack();
  ASSERT_TRUE(comesBack());
  EXPECT_EQ(control("c0420a0000000400"), "004f4205");

  device.restart(milliseconds(10));
  ASSERT_TRUE(comesBack());
  EXPECT_EQ(control("c0420a0000000400"), "004f4200");
}

TEST_F(SimulatedUsb, RestartsOnceItsLastAnswerIsRead) {
  machine.answer('D', {.restarts = true});
  device.restartTime = milliseconds(20);
  control("c041ff1000004000");
  write("440c0000010000000000000000000000");
  EXPECT_EQ(read(64).size(), 48 + std::string_view(" end").size());
  EXPECT_EQ(read(1), " gone");
  ASSERT_TRUE(comesBack());
  EXPECT_EQ(control("c0420a0000000400"), "004f4200");
}

TEST_F(SimulatedUsb, SpoilsControlAnswersAndWrites) {
  const std::pair<const char*, const char*> kControls[] = {
      {"refuse-control", "refused"}, {"fail-control", "failed"}, {"empty-control", ""},
      {"short-control", "004f41"},   {"wrong-echo", "004fbe00"}, {"driver-error", "014f4100"},
  };
  for (const auto& [line, answer] : kControls) {
    device.fault(faultFrom(line + std::string(" mi=A")).value());
    EXPECT_EQ(control("c041ff1000000400"), answer) << line;
    EXPECT_EQ(control("c041ff1000000400"), "004f4100") << line;
  }

  const std::string frame = "560c0000010000000000000000000000";
  device.fault({FaultKind::PartialWrite, 5});
  EXPECT_EQ(write(frame).count, 5u);
  EXPECT_EQ(device.runs('V'), 0);
  control("c041ff1000000400");
  device.fault({FaultKind::FailedWrite});
  EXPECT_EQ(write(frame).end, Transfer::End::TimeOut);
  EXPECT_EQ(read(1), "56");
  EXPECT_EQ(device.runs('V'), 1);
  device.fault({FaultKind::LostWrite, 5});
  EXPECT_EQ(write(frame).end, Transfer::End::Gone);
  EXPECT_TRUE(comesBack());
  EXPECT_EQ(device.runs('V'), 1);
}

TEST_F(SimulatedUsb, SpoilsAnswersUntilAskedAgain) {
  const struct {
    const char *fault, *first;  // and what a read of 26 bytes gives
  } kCases[] = {
      {"silent", " time-out"},
      {"cut-answer 3", "564000 end"},
      {"count-too-large", "56400000400000014f303030303030000000c445000000000001"},
      {"flip-bit 9", "56400000390000014f303030303030000000c445000000000003"},
      {"old-answer-first", "566800006100007f4f3030303030300000000000000000000000"},
      {"foreign-answer-first", "57d00b00c90b00014f303030303030000000"},
  };
  for (const auto& [line, first] : kCases) {
    device.restart({});
    device.comeBack();
    ASSERT_TRUE(comesBack());
    device.fault(faultFrom(line).value());
    ASSERT_TRUE(sendVersion(1));
    const bool silent = std::string_view(first) == " time-out";
    EXPECT_EQ(read(26, silent ? kSoon : kLong).substr(0, std::string_view(first).size()), first) << line;
    EXPECT_EQ(control("c0420a0000000400"), "004f4201") << line;
    EXPECT_EQ(read(64), kVersionAnswer) << line;
  }
}

TEST_F(SimulatedUsb, ObeysAnOperator) {
  const auto marsk = SimulatedDevice::named("Marsk");
  EXPECT_EQ(marsk->tell("fill B 20"), "done");
  EXPECT_EQ(marsk->tell("contents"),
            "A=1000 B=20 C=1000 D=1000 E=1000 reject=0 retract=0 forgery=0 escrow=0 path=0 slot=0 shutter=shut");
  for (const auto* hand :
       {"load B 7", "cassette E nation 251", "cassette E letter", "switches 0x18", "inoperative C 1"})
    EXPECT_EQ(marsk->tell(hand), "done");
  EXPECT_TRUE(marsk->tell("contents").starts_with("A=1000 B=7 "));
  EXPECT_TRUE(marsk->tell("books").starts_with("A=1000 B=20 "));
  EXPECT_EQ(marsk->tell("shutter sticks"), "not understood: shutter sticks");
  EXPECT_THROW(marsk->tell("load reject 0"), std::out_of_range) << "its number is 5";
  const auto scripted = SimulatedDevice::named("qel Shutter");
  scripted->plugInto(root / "usb");
  port = open("qel Shutter");
  scripted->tell("answer V 0102");
  scripted->tell("wrong-echo");
  EXPECT_EQ(control("c043000000000300"), "004fbc");
  ASSERT_TRUE(sendVersion(1));
  EXPECT_EQ(read(64).substr(48), "0102 end");
  EXPECT_EQ(scripted->tell("runs V"), "1");
  EXPECT_EQ(scripted->tell("requests"), "Cc043000000000300 Cc041ff1000004000 O560c0000010000000000000000000000");
}

TEST(Fault, IsReadFromALine) {
  const auto fault = faultFrom("cut-answer 30 times=always mi=0xC1").value();
  EXPECT_EQ(fault.kind, FaultKind::CutAnswer);
  EXPECT_EQ(fault.argument, 30);
  EXPECT_EQ(fault.times, Fault::kAlways);
  EXPECT_EQ(fault.mi, 0xC1);
  for (const char* line : {"", "nonsense", "silent often", "refuse", "refuse N12"})
    EXPECT_FALSE(faultFrom(line)) << line;
}

}  // namespace
