#include <fcntl.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <ctime>
#include <map>
#include <numeric>
#include <optional>
#include <random>

#include "QelTestModule/framework/base/data_model.h"
#include "QelTestModule/serial/serial_bl.h"
#include "QelTestModule/serial/serial_manager.h"
#include "platform/message_window.h"
#include "platform/testing/program.h"
#include "platform/testing/test_root.h"
#include "secure-channel/testing/known_session.h"
#include "simulator/serial/serial_dispenser.h"
#include "simulator/serial/terminal_link.h"

using std::chrono::milliseconds;
using Trouble = SerialLine::Trouble;

namespace {

constexpr milliseconds kLong(20'000);
// The first is for devices that never answer. The second is one that a busy machine doesn't reach.
constexpr std::uint32_t kShortTimeOut = 200, kLongTimeOut = 30'000;
const std::string kVersion = "020100560354", kPayout = "02050044010000000343";
const std::string kVersionAnswer = "0213004f3030303030" + std::string(26, '0') + "036f";

template <class Condition>
bool becomes(const Condition& condition) {
  for (const Deadline end(kLong); !condition(); std::this_thread::sleep_for(milliseconds(2)))
    if (end.passed()) return false;
  return true;
}

// Reads one record for each message, as clients do.
class Client final : public IQelSerialLog {
 public:
  ~Client() override { QelSERIAL_Detach(handle); }

  std::string attach(const char* name = "Fandor", std::uint32_t timeOut = kLongTimeOut, int port = 1) {
    QelSERIAL_Detach(handle);
    EXPECT_EQ(QelSERIAL_AttachEx(&handle, name, "12345", port, 9600, window_.id(), this, timeOut), 0);
    messages_ = 0;
    return next(1);
  }
  CQelSerialDevice& session() const { return *CQelSerialManager::GetInstance()->FindDeviceFromHDev(handle); }

  void write(const std::string& hex) {
    auto frame = bytesFromHex(hex).value();
    const QelSERIAL_DLL_DATA command{.handle = handle, .command = frame.at(3), .header = {1, 2, 3}, .data = frame};
    EXPECT_EQ(QelSERIAL_WriteData(&command), 0);
  }
  // The types of so many records; a message shows its code instead.
  std::string next(int count) {
    std::string types;
    for (; count > 0 && message_loop::runUntil([&] { return messages_ > 0; }, kLong); --count, --messages_) {
      last = {.handle = handle};
      EXPECT_EQ(QelSERIAL_ReadData(&last), 0);
      types += (types.empty() ? "" : " ") +
               std::to_string(last.notifyType == NOTIFY_MESSAGE ? last.errorCode : last.notifyType);
      if (last.notifyType == NOTIFY_SEND) sent.push_back(hexText(last.data));
      if (last.notifyType == NOTIFY_RECV) reply = hexText(last.data);
    }
    return types;
  }
  void expect(const std::string& types) {
    EXPECT_EQ(next(1 + static_cast<int>(std::ranges::count(types, ' '))), types);
  }
  void exchange(const std::string& hex, const std::string& types = "6 3 4 7") {
    reply.clear();
    write(hex);
    expect(types);
  }
  bool waitsForRecords(int count) {
    return message_loop::runUntil([&] { return messages_ >= count; }, kLong);
  }

  std::string logged() {
    const std::lock_guard lock(mutex_);
    return std::exchange(logged_, {});
  }
  int LogSend(Byte, const Byte*, const Byte* frame, int count) override { return log(">", frame, count); }
  int LogRecv(Byte, const Byte*, Byte* frame, int count) override { return log("<", frame, count); }

  long handle = 0;
  QelSERIAL_DLL_DATA last;
  std::vector<std::string> sent;
  std::string reply;

 private:
  int log(const char* direction, const Byte* frame, int count) {
    const std::lock_guard lock(mutex_);
    logged_ += direction + hexText({frame, static_cast<std::size_t>(count)});
    return 0;
  }

  int messages_ = 0;
  MessageWindow window_{[this](const Message& message) {
    return messages_ += message.number == WM_SERIAL_NOTIFY && static_cast<long>(message.first) == handle;
  }};
  std::mutex mutex_;
  std::string logged_;
};

struct Root : TestRoot {
  Root() {
    CTmDataModel::ReleaseInstance();
    CTmDataModel::GetInstance()->LoadFile("Fandor");
  }
};

struct Serial : testing::Test {
  std::string received() { return hexText(line.received()); }
  void encrypt(int on) { CTmDataModel::GetInstance()->usbSettings.SetEncription("Fandor", on); }

  Root root;
  SerialDispenser dispenser{SerialDispenser::Model::Fandor};
  SerialLine& line = dispenser.line();
  TerminalLink link{root / "usb", line.path()};
  Client client;
};

TEST(SerialProgram, AnswersUntilItEndsAndThenCostsNothing) {
  const Root root;
  Program simulator(Program::folder() / "simulator", {"Fandor", "Ruskel"});
  ASSERT_TRUE(becomes([&] { return std::filesystem::exists(root / "usb/COM2"); }));
  Client client;
  ASSERT_EQ(client.attach(), "1");
  client.exchange(kVersion);
  EXPECT_EQ(client.logged(), ">" + kVersion + "<" + kVersionAnswer);
  EXPECT_EQ(client.reply, kVersionAnswer);
  EXPECT_EQ(hexText(client.last.header), "010203");
  client.exchange(kPayout);
  EXPECT_EQ(client.reply.size(), 2 * 63u);
  EXPECT_EQ(client.logged(), ">" + kPayout + "<" + client.reply);
  client.exchange("020100530351");
  EXPECT_EQ(client.logged(), "");

  simulator.end(SIGTERM);
  const auto before = std::clock();
  std::this_thread::sleep_for(milliseconds(200));
  EXPECT_LT(std::clock() - before, CLOCKS_PER_SEC / 50);
  client.exchange(kVersion, "6 10");
  EXPECT_EQ(client.last.value, EIO);
}

TEST_F(Serial, ACommandLeavesWhenTheEndOfTheLastWasRead) {
  ASSERT_EQ(client.attach(), "1");
  const QelSERIAL_DLL_DATA empty{.handle = client.handle, .command = 'D'};
  EXPECT_EQ(QelSERIAL_WriteData(&empty), 0);
  for (const auto& frame : {kVersion, kPayout, kVersion}) client.write(frame);
  ASSERT_TRUE(client.waitsForRecords(4));
  client.write("020100530351");
  client.expect("6 3");
  EXPECT_TRUE(becomes([&] { return received() == kVersion + "0506"; })) << received();
  client.expect("4 7 6 3 4 7 6 3 4 7");

  const QelSERIAL_DLL_DATA huge{.handle = client.handle, .command = 'U', .data = std::vector<Byte>(0x300001)};
  EXPECT_EQ(QelSERIAL_WriteData(&huge), 0);
  client.expect("21");
  client.exchange(kVersion);
  EXPECT_EQ(line.commands(), "VDVV");
}

TEST_F(Serial, ALateReplyIsNoneToTheNextCommand) {
  ASSERT_EQ(client.attach(), "1");
  line.trouble(Trouble::Late);
  client.exchange(kPayout, "6 3 11");
  client.exchange(kVersion);
  EXPECT_EQ(client.reply, kVersionAnswer);
}

TEST_F(Serial, EachTroubleIsToldAndTheNextCommandWorks) {
  const struct {
    Trouble trouble;
    const char* records;
    std::string received;
  } cases[] = {
      {Trouble::Nak, "6 3 11", kVersion},
      {Trouble::TwoPieces, "6 3 4 7", kVersion + "0506"},
      {Trouble::AtOnce, "6 3 4 7", kVersion + "06"},
      {Trouble::ByteTooMany, "6 3 4 7", kVersion + "0506"},
      {Trouble::WrongChecksum, "6 3 4 7", kVersion + "0506"},
      {Trouble::DleFirst, "6 3 4 7", kVersion + "0506"},
      {Trouble::Silent, "6 3 6 3 6 3 22 7", kVersion + kVersion + kVersion},
      {Trouble::SilentAfterAck, "6 3 22 7", kVersion + "050505"},
      {Trouble::HalfFrame, "6 3 11", kVersion + "05"},
      {Trouble::TwoBytes, "6 3 11", kVersion + "05"},
  };
  ASSERT_EQ(client.attach(), "1");
  // The time-out becomes short only once the device has said all that it will.
  static const char* shortFrom;  // this trace line
  static std::uint32_t timeOut;
  const auto shorten = [](const char* text, std::uint32_t handle) {
    if (std::string_view(text).starts_with(shortFrom))
      CQelSerialManager::GetInstance()->FindDeviceFromHDev(handle)->SetDeviceTimeout(timeOut);
    return 0;
  };
  for (const auto& [trouble, records, bytes] : cases) {
    SCOPED_TRACE(static_cast<int>(trouble));
    const bool halts = trouble == Trouble::HalfFrame || trouble == Trouble::TwoBytes;
    shortFrom = trouble == Trouble::Silent ? "[SEND]" : "[ACK<]";
    timeOut = halts ? 1000 : std::string_view(records).ends_with("22 7") ? kShortTimeOut : kLongTimeOut;
    client.session().SetCallbackLog(shorten, static_cast<std::uint32_t>(client.handle));
    line.forget();
    line.trouble(trouble, SerialLine::kAlways);
    client.exchange(kVersion, records);
    EXPECT_EQ(client.last.command, 'V');
    EXPECT_TRUE(client.reply.empty() || client.reply.size() == kVersionAnswer.size());
    EXPECT_TRUE(becomes([&] { return received() == bytes; })) << received();

    client.session().SetCallbackLog(nullptr, 0);
    client.session().SetDeviceTimeout(kLongTimeOut);
    line.trouble(Trouble::None);
    client.exchange(kVersion);
    EXPECT_EQ(client.reply, kVersionAnswer);
    EXPECT_TRUE(becomes([&] { return received() == bytes + kVersion + "0506"; }));
  }
}

TEST_F(Serial, ABusyDeviceIsWaitedForBeyondTheTimeOut) {
  ASSERT_EQ(client.attach("Fandor", 2000), "1");
  line.trouble(Trouble::Busy, 40);
  client.exchange(kVersion);
  EXPECT_TRUE(becomes([&] { return received() == kVersion + "0506"; })) << received();
}

TEST_F(Serial, TwoModelsHaveALinkOfTheirOwn) {
  client.attach("Prandel");
  line.trouble(Trouble::Bare);
  client.exchange(kVersion);
  EXPECT_EQ(client.reply, kVersionAnswer.substr(6, 38));
  for (const auto& [name, records] : {std::pair("Ulmeth", "6 3 4 7"), {"Ruskel", "6 3 11"}}) {
    client.attach(name);
    line.trouble(Trouble::BehindAck);
    client.exchange(kVersion, records);
  }
}

TEST_F(Serial, APortHasOneOwnerAndCanBeClosed) {
  ASSERT_EQ(client.attach(), "1");
  line.trouble(Trouble::Busy, SerialLine::kAlways);
  client.exchange(kVersion, "6 3");
  Client other;
  EXPECT_EQ(other.attach(), "12");
  EXPECT_EQ(other.last.value, EBUSY);
  EXPECT_EQ(other.attach("Fandor", kLongTimeOut, 2), "12");
  EXPECT_EQ(other.last.value, ENOENT);
  EXPECT_EQ(other.handle, client.handle + 2) << "no handle comes again";
  line.trouble(Trouble::None);
  client.expect("4 7");

  EXPECT_EQ(QelSERIAL_Close(client.handle), 0);
  client.exchange(kVersion, "2 6 10");
  EXPECT_EQ(QelSERIAL_Open(client.handle, 1, 9601), -1);
  client.expect("12");
  EXPECT_EQ(client.last.value, EINVAL);
  EXPECT_EQ(QelSERIAL_Open(client.handle, 1, 9600), 0);
  client.exchange(kVersion, "1 6 3 4 7");
  EXPECT_EQ(QelSERIAL_Close(999) + QelSERIAL_Detach(999) + QelSERIAL_ReadData(&client.last), -3);
}

TEST_F(Serial, ADetachNeverWaitsForTheDevice) {
  const auto detachesAtOnce = [&] {
    const Deadline end(milliseconds(1000));
    return QelSERIAL_Detach(client.handle) == 0 && !end.passed();
  };
  for (const auto trouble :
       {Trouble::Silent, Trouble::SilentAfterAck, Trouble::HalfFrame, Trouble::Busy, Trouble::Noise}) {
    client.attach();
    line.trouble(trouble, SerialLine::kAlways);
    client.exchange(kVersion, "6 3");
    std::this_thread::sleep_for(milliseconds(130));  // into the state
    EXPECT_TRUE(detachesAtOnce()) << static_cast<int>(trouble);
  }

  const Descriptor deaf(::posix_openpt(O_RDWR | O_NOCTTY));  // nobody reads, so a long write gets stuck
  ASSERT_EQ(::grantpt(deaf.get()) + ::unlockpt(deaf.get()), 0);
  const TerminalLink second(root / "usb", ::ptsname(deaf.get()));
  ASSERT_EQ(client.attach("Fandor", kLongTimeOut, 2), "1");
  client.exchange(kVersion + std::string(2'000'000, '0'), "6");
  ASSERT_EQ(waitForAny({deaf.get()}, kLong), 0)
      << "the write has begun; before it the frame is logged, which takes long";
  EXPECT_TRUE(detachesAtOnce());

  long leftBehind = 0;  // the process ends with it
  EXPECT_EQ(QelSERIAL_Attach(&leftBehind, "Fandor", "", 1, 9600, 1, nullptr), 0);
}

TEST_F(Serial, ASecureChannelCarriesWhatMovesNotes) {
  known::writeKeys(root.path());
  ASSERT_EQ(client.attach(), "1");
  EXPECT_EQ(QelSERIAL_Crypto_Init(&client.handle), 0);
  client.exchange(kPayout);
  EXPECT_EQ(line.commands(), "D") << "the settings don't ask for it";
  const auto answer = client.reply;
  client.logged();

  encrypt(1);
  EXPECT_EQ(QelSERIAL_Crypto_Init(&client.handle), 0);
  client.write(kPayout);
  client.expect("4");
  EXPECT_EQ(client.last.command, 0xC2);
  EXPECT_EQ(client.last.data.at(3), 'O');
  EXPECT_EQ(dispenser.hostIdentity(), "12345_Fandor");
  client.expect("6 3 4 7");
  EXPECT_EQ(client.logged(), ">" + kPayout + "<" + answer);
  EXPECT_EQ(client.reply, answer);
  client.exchange("020100530351");
  EXPECT_EQ(line.commands(), "D\xC1\xC2\xEES");

  client.session().SetDeviceTimeout(kShortTimeOut);
  line.trouble(Trouble::Silent, SerialLine::kAlways);
  client.exchange(kPayout, "6 3 22 7");  // it mustn't pay twice
  client.sent.clear();
  client.exchange("020100570355", "6 3 6 3 6 3 22 7");
  EXPECT_EQ(client.sent, std::vector(3, client.sent.at(0))) << "it isn't sealed again";
}

TEST_F(Serial, AfterAFailedChannelNothingIsPaidInTheClear) {
  encrypt(1);
  ASSERT_EQ(client.attach(), "1");
  const auto shakeHands = [&] { EXPECT_EQ(QelSERIAL_Crypto_Init(&client.handle), 0); };
  shakeHands();  // without keys
  client.exchange(kPayout, "6 23");
  known::writeKeys(root.path());
  dispenser.set({.wrongBaseKey = true});
  shakeHands();
  client.exchange(kPayout, "6 23");
  EXPECT_EQ(line.commands(), "\xC1");

  dispenser.set({});
  shakeHands();
  client.exchange(kPayout, "4 6 3 4 7");
  for (const auto trouble : {Trouble::NotOpened, Trouble::Garbled}) {
    line.trouble(trouble);
    client.exchange(kPayout, "6 3 23");
  }
  client.exchange(kPayout, "6 23");
  EXPECT_EQ(line.commands(), "\xC1\xC1\xC2\xEE\xEE\xEE");
  shakeHands();
  client.exchange(kPayout, "4 6 3 4 7");
}

TEST_F(Serial, TheStandAloneObjectTellsItsOwner) {
  static std::string trace;
  SerialDispenser own(SerialDispenser::Model::Fandor, 0x82, 0x83);
  const TerminalLink second(root / "usb", own.line().path());
  std::vector<std::uint32_t> told;
  const MessageWindow owner([&](const Message& message) { return told.push_back(message.number), 0; });
  const auto hears = [&](std::vector<std::uint32_t> messages) {
    message_loop::runUntil([&] { return told.size() >= messages.size(); }, kLong);
    EXPECT_EQ(std::exchange(told, {}), messages);
  };
  CQelSerial_BL serial(owner.id());
  serial.SetTimeout(kLongTimeOut);
  serial.SetCallbackLog([](const char* text, std::uint32_t) { return trace.append(text, 0, 11).append("|"), 0; }, 0);
  const auto frame = SerialLine::framed(std::array<Byte, 1>{'V'}, 0x82, 0x83);

  EXPECT_EQ(serial.OpenPort(2) + serial.SendSTX(frame), 2);
  hears({0x7FA, 0x7FC, 0x7FD});
  std::array<Byte, 24> room{};
  EXPECT_EQ(serial.RecvData(std::span(room).first(23)), -1);
  EXPECT_EQ(serial.RecvData(room), 24);
  EXPECT_EQ(trace, "[SEND] : 82|[ACK<] : 06|[ENQ>] : 05|[RECV] : 82|[ACK>] : 06|");

  EXPECT_EQ(serial.OpenPort(1) + serial.SendSTX(bytesFromHex(kVersion).value()), 2);
  hears({0x7FA, 0x7FC, 0x7FE});
  line.trouble(Trouble::Silent, SerialLine::kAlways);
  serial.SetTimeout(kShortTimeOut);
  serial.SendSTX(bytesFromHex(kVersion).value());
  hears({0x7FC, 0x7FC, 0x7FC, 0x7FE});
}

// The number of a command or an answer. -1: it was garbled. The frame's check byte doesn't see a byte that is lost when
// an equal one comes twice.
constexpr int kSeal = 0x5AA5;
int numberIn(std::span<const Byte> payload) {
  if (payload.size() < 5) return -1;
  const auto number = static_cast<int>(numberAt(payload, 1, 2));
  return (number ^ static_cast<int>(numberAt(payload, 3, 2))) == kSeal ? number : -1;
}

// Each command has a number, which the answers of these devices repeat; without a command they answer 0. One in four
// answers with its ACK, and one in four without any and only when it has paid, which takes up to two time-outs. The
// line loses, repeats and holds up bytes, at most twice in a row: three such troubles can cheat any host.
// QEL_EXCHANGES=2000 plays more, and other troubles each time.
TEST(SerialRandom, NothingIsPaidTwiceAndNoPayoutGetsAnothersAnswer) {
  constexpr int kDevices = 16, kBytesForATrouble = 60;
  const auto* wanted = std::getenv("QEL_EXCHANGES");
  const int rounds = (wanted ? std::atoi(wanted) : 5 * kDevices) / kDevices;
  const unsigned seed = wanted ? std::random_device()() : 1;
  SCOPED_TRACE("seed " + std::to_string(seed));
  const Root root;
  struct Device {
    bool paysSlowly = false;
    std::map<int, int> paid;
    SerialLine line{[this](std::span<const Byte> command, Trouble) {
      SerialLine::Payload answer(command.begin(), command.end());
      if (command.empty()) answer = {'S', 0, 0, kSeal & 0xFF, kSeal >> 8};
      const int number = numberIn(answer);
      if (std::exchange(answer[0], 'O') == 'D' && number >= 0) {
        ++paid[number];
        if (paysSlowly) std::this_thread::sleep_for(milliseconds(number % 3 * kShortTimeOut));
      }
      answer.push_back(0);  // the sensors
      return answer;
    }};
    std::optional<TerminalLink> link;
    Client client;
    bool mustAsk = false;  // what has become of the last command, before anything is paid again
  };
  std::vector<Device> devices(kDevices);
  for (int i = 0; i < kDevices; ++i) {
    auto& device = devices[i];
    device.link.emplace(root / "usb", device.line.path());
    ASSERT_EQ(device.client.attach("Fandor", kShortTimeOut, i + 1), "1");
    // Who answers without an enquiry and is late for longer can't be told from a device that answers the next command.
    constexpr Trouble kManners[] = {Trouble::AtOnce, Trouble::None, Trouble::Unasked, Trouble::None};
    const Trouble manner = kManners[i % 4];
    device.paysSlowly = manner == Trouble::Unasked;
    device.line.disturb(kBytesForATrouble, milliseconds((manner == Trouble::None ? 3 : 1) * kShortTimeOut), seed + i);
    device.line.trouble(manner, SerialLine::kAlways);
  }
  std::minstd_rand random(seed);
  int answered = 0, others = 0;
  for (int number = 1; number <= rounds; ++number) {
    std::array<Byte, 4> data{};
    putNumber(data, 0, 2, number);
    putNumber(data, 2, 2, number ^ kSeal);
    for (auto& device : devices) {
      const bool pays = random() % 2 != 0 && !device.mustAsk;
      device.client.write(hexText(serialFrame(pays ? 'D' : 'P', data)));
      device.mustAsk = true;
    }
    for (auto& device : devices) {
      const auto& heard = device.client.last;
      do ASSERT_NE(device.client.next(1), "") << "it hangs";
      while (heard.notifyType != NOTIFY_RECV && heard.notifyType != NOTIFY_MESSAGE);
      if (heard.notifyType == NOTIFY_MESSAGE || heard.data.size() != kSerialHead + 1 + data.size() + 1 + kSerialTail ||
          xorOf(std::span(heard.data).subspan(1)) != 0)
        continue;  // a byte was lost, and the client sees it
      const int answeredNumber = numberIn(std::span(heard.data).subspan(kSerialHead));
      if (answeredNumber < 0 || answeredNumber > number) continue;
      device.mustAsk = false;
      ++answered;
      if (heard.command == 'D') {
        EXPECT_EQ(answeredNumber, number) << "device " << &device - devices.data();
      }
      others += answeredNumber != number;
    }
  }
  EXPECT_GT(answered, 0);
  if (wanted) std::printf("%d answers, %d polls had that of another\n", answered, others);
  for (auto& device : devices) {
    QelSERIAL_Detach(device.client.handle);
    device.line.disturb(0, milliseconds(1), 0);  // behind the line's lock
    for (const auto& [number, times] : device.paid) EXPECT_EQ(times, 1) << number;
  }
}

TEST(SerialParts, TextsDigitsAndTheRing) {
  char text[30];
  QelSERIAL_GetErrorString(text, sizeof text, 23);
  EXPECT_STREQ(text, "Unknown error code: 23");
  QelSERIAL_GetErrorString(text, 10, 22);
  EXPECT_STREQ(text, "Command t");
  std::array<Byte, 2> bytes{};
  CQelSerialDevice::CONV_A_H("fE0a", bytes.data(), 2);
  EXPECT_EQ(hexText(bytes), "fe0a");

  CQueue ring;
  std::vector<Byte> in(0x2FFFFF), out(0x300000);
  std::iota(in.begin(), in.end(), Byte{0});
  EXPECT_EQ(ring.PutByte(1) + ring.PutByte(2) + ring.PutByte(3) + ring.GetByte(out.data(), 10), 6);
  EXPECT_TRUE(ring.put(in));
  EXPECT_EQ(ring.PutByte(0), 0);
  out.resize(static_cast<std::size_t>(ring.GetByte(out.data(), 0x300000)));
  EXPECT_TRUE(out == in);
}

}  // namespace
