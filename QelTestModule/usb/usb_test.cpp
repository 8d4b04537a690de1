#include <gtest/gtest.h>

#include <array>
#include <map>
#include <numeric>

#include "QelTestModule/framework/base/data_model.h"
#include "QelTestModule/usb/frame_rules.h"
#include "QelTestModule/usb/qel_usb.h"
#include "QelTestModule/usb/usb_link.h"
#include "host-identity/testing/made_up_host.h"
#include "platform/message_window.h"
#include "platform/testing/test_root.h"
#include "platform/text.h"
#include "secure-channel/testing/known_session.h"
#include "simulator/plug.h"
#include "simulator/scripted_machine.h"
#include "simulator/secure_peer.h"

using std::chrono::milliseconds;

namespace {

constexpr milliseconds kLong(5000), kSoon(60);

// Keeps what the transport logs: direction and pipe, then the bytes.
struct Log final : IQelUsbLog {
  std::mutex mutex;
  std::vector<std::string> frames;
  int add(const char* what, const Byte* frame, int count) {
    const std::lock_guard lock(mutex);
    frames.push_back(what + hexText({frame, static_cast<std::size_t>(count)}));
    return -1;
  }
  int LogSendCtrl(Byte, Byte, const Byte*, const Byte* frame, int count) override { return add("c>", frame, count); }
  int LogRecvCtrl(Byte, Byte, const Byte*, const Byte* frame, int count) override { return add("c<", frame, count); }
  int LogSendBulk(Byte, Byte, const Byte*, const Byte* frame, int count) override { return add("b>", frame, count); }
  int LogRecvBulk(Byte, Byte, const Byte*, const Byte* frame, int count) override { return add("b<", frame, count); }
};

class Transport : public testing::Test {
 protected:
  Transport() {
    CTmDataModel::ReleaseInstance();
    CTmDataModel::GetInstance()->LoadFile("Marsk");
    machine.on('V', [](auto, auto body) -> MachineAnswer { return {.data = {body.begin(), body.end()}}; });
    QelUSB_Init();
  }
  ~Transport() override { QelUSB_Final(); }

  void attach(const char* name = "Marsk") { ASSERT_EQ(QelUSB_Attach(&handle, name, "0", window.id(), &log), 0); }

  // Kinds of results, until `last` has come. A message shows its error code.
  std::string until(QelUsbNotify last, milliseconds limit = kLong) {
    std::string kinds;
    bool found = false;
    message_loop::runUntil(
        [&] {
          for (QelUSB_DLL_DATA_EX result; !found && QelUSB_Read_Ex(&result) == 0;) {
            found = result.notifyType == last;
            kinds += std::to_string(result.notifyType);
            if (result.notifyType == kUsbMessage) kinds += ":" + std::to_string(result.errorCode);
            if (result.notifyType == kUsbReply) reply = std::move(result);
          }
          return found;
        },
        limit);
    return kinds;
  }

  int write(std::vector<Byte> data, int value = 0, Byte code = 'V') {
    std::vector<Byte> frame(16);
    frame.insert(frame.end(), data.begin(), data.end());
    QelUSB_DLL_DATA_EX command{
        .handle = handle, .CtrlMI = 'A', .BulkMI = code, .bulkData = std::move(frame), .value = value};
    return QelUSB_Write_Bulk_Ex(&command);
  }

  TestRoot root;
  ScriptedMachine machine;
  SecurePeer peer;
  UsbEndpoint device{machine};
  UsbEndpoint secured{machine, kCommonFraming, &peer};
  Log log;
  int notified = 0;
  MessageWindow window{[this](const Message& message) { return notified += message.number == WM_USB_NOTIFY; }};
  long handle = 0;
  QelUSB_DLL_DATA_EX reply;
};

TEST(FrameRules, HeadsOfEachModel) {
  const struct {
    const char* device;
    Byte code;
    const char* head;  // of a frame of 20 bytes that were all ee
  } cases[] = {
      {"Marsk", 'V', "5610000009eeeeeeeeee98f1eeeeeeeeeeeeeeee"},
      {"Ferow", 'D', "44eeee0c0000eeeeeeeeeeeeeeeeeeeeeeeeeeee"},
      {"Ostrel", 'D', "44eeee0e0000eeeeeeeeeeeeeeeeeeeeeeeeeeee"},
      {"Harlune", 'J', "4aeeee0e0000eeeeeeeeeeeeeeeeeeeeeeeeeeee"},
      {"Harlune", 'D', "44eeeeeeeeeeeeeeeeeeeeeeeeeeeeeeeeeeeeee"},
      {"Tazel", 'V', "5609010e000002090001560500eeeeeeeeee03b6"},
      {"Tazel", 'd', "640e0000eeeeeeeeeeeeeeeeeeeeeeeeeeeeeeee"},
  };
  for (const auto& [name, code, head] : cases) {
    std::vector<Byte> frame(20, 0xEE);
    frameRulesOf(name).fill(frame, {.code = code, .sequenceId = 9, .useCrc = true});
    EXPECT_EQ(hexText(frame), head) << name << code;
    std::vector<Byte> tiny(3);
    frameRulesOf(name).fill(tiny, {.code = code});
  }
}

TEST(FrameRules, WhenAnAnswerIsWhole) {
  constexpr auto kShortPacket = Transfer::End::OfTransfer, kPause = Transfer::End::TimeOut,
                 kRoomIsFull = Transfer::End::Full;
  const struct {
    const char* device;
    std::size_t told, came;
    Transfer::End last;
    int whole;  // after so many ms without a byte; -1: never
  } cases[] = {
      {"Marsk", 100, 100, kShortPacket, 0},
      {"Marsk", 100, 30, kShortPacket, 0},  // it is cut
      {"Marsk", 100, 30, kPause, -1},
      {"Marsk", 100, 100, kPause, 0},
      {"Marsk", 100, 100, kRoomIsFull, 5},
      {"Marsk", 100, 101, kRoomIsFull, 5},
      {"Drosk", 100, 100, kPause, 5},
      {"Drosk", 100, 101, kPause, 1000},  // it can't tell the length of a picture
      {"Hestle", 0, 19, kPause, -1},
      {"Hestle", 0, 20, kPause, 1000},  // nor can this one any
      {"Hestle", 0, 64 * 1024, kRoomIsFull, 1000},
  };
  for (const auto& [device, told, came, last, whole] : cases) {
    const FrameRules& rules = frameRulesOf(device);
    std::vector<Byte> answer(came);
    if (told != 0)
      putNumber(answer, rules.lengthPlace, rules.lengthWidth, static_cast<std::uint32_t>(told - rules.lengthLess));
    const auto isWhole = [&](int quiet) { return rules.isWhole(answer, last, milliseconds(quiet)); };
    SCOPED_TRACE(formatted("%s %d of %d", device, came, told));
    EXPECT_EQ(isWhole(whole < 0 ? 60'000 : whole), whole >= 0);
    EXPECT_EQ(isWhole(whole - 1), whole == 0);
  }
}

// Where others bring the number of their command back, it has part of a length: 01 for this one.
TEST_F(Transport, AGorvixDoesNotNumberItsAnswers) {
  UsbEndpoint gorvix(machine, kLongCheckerFraming);
  const Plug plug(gorvix, root / "usb", {"Gorvix"});
  attach("Gorvix");
  until(kUsbOpened);
  gorvix.fault({.kind = FaultKind::Silent});
  ASSERT_EQ(write({}), 0);
  until(kUsbSent);
  while (gorvix.runs('V') == 0) std::this_thread::yield();
  ASSERT_EQ(write(std::vector<Byte>(70'004)), 0);
  until(kUsbEnded);
  EXPECT_EQ(reply.bulkData.size(), 70'024u);
}

TEST_F(Transport, ALateAnswerWithoutANumberIsNotTakenForThatOfALaterCommand) {
  UsbEndpoint gorvix(machine, kLongCheckerFraming);
  const Plug plug(gorvix, root / "usb", {"Gorvix"});
  attach("Gorvix");
  until(kUsbOpened);
  gorvix.fault({.kind = FaultKind::AnswerTwice});
  for (const int time : {500, 100}) gorvix.fault({.kind = FaultKind::Slow, .argument = time});
  ASSERT_EQ(write({1}), 0);
  until(kUsbSent);
  while (gorvix.runs('V') == 0) std::this_thread::yield();
  for (const Byte mark : {Byte{2}, Byte{3}}) {
    ASSERT_EQ(write({mark}), 0);
    until(kUsbEnded);
    EXPECT_EQ(numberAt(reply.bulkData, 20, 1), mark);
  }
}

TEST_F(Transport, ARefusedDownloadIsNotJudgedByAnotherAnswer) {
  UsbEndpoint gorvix(machine, kLongCheckerFraming), ferow(machine, kCheckerFraming);
  const Plug plugs[] = {{gorvix, root / "usb", {"Gorvix", "Hestle"}}, {ferow, root / "usb", {"Ferow"}}};
  machine.answer('D', {});
  const auto slow = [](int time) { return Fault{.kind = FaultKind::Slow, .argument = time}; };
  const Fault oldFirst{.kind = FaultKind::OldAnswerFirst}, noEndMark{.kind = FaultKind::NoEmptyPacket};
  const struct {
    std::string name;
    std::string before;  // commands; the first is given up
    std::vector<Fault> faults;
  } cases[] = {
      {"Gorvix", "", {oldFirst}},
      {"Ferow", "", {oldFirst}},
      {"Gorvix", "", {oldFirst, noEndMark}},
      {"Hestle", "", {oldFirst, noEndMark}},  // its answers don't tell their lengths
      {"Ferow", "", {oldFirst, noEndMark}},
      {"Gorvix", "V", {slow(300), slow(1300)}},
      {"Ferow", "D", {slow(300), slow(1300)}},
      {"Gorvix", "VV", {slow(300), slow(1300), slow(300)}},  // the second gets the answer to the first
      {"Gorvix", "VV", {{.kind = FaultKind::FailedWrite}, slow(300), slow(1300), slow(300)}},  // so it does here
  };
  for (const auto& [name, before, faults] : cases) {
    SCOPED_TRACE(name + " " + before);
    UsbEndpoint& endpoint = name == "Ferow" ? ferow : gorvix;
    endpoint.forgetRequests();
    for (const Fault& fault : faults) endpoint.fault(fault);
    attach(name.c_str());
    until(kUsbOpened);
    if (!before.empty()) {
      write({}, 0, before[0]);
      while (endpoint.runs(before[0]) == 0) std::this_thread::yield();
    }
    if (before.size() > 1) {
      write({}, 0, before[1]);
      until(kUsbEnded);
    }
    endpoint.fault({.kind = FaultKind::Refuse, .mi = 'D', .text = "NUS3123"});
    write({}, 0, 'D');
    until(kUsbEnded);
    EXPECT_EQ(textOf(reply.bulkData).find("NUS3"), name == "Ferow" ? 12u : 10u);
    QelUSB_Detach(handle);
    reply = {};
  }
}

// No empty packet parts them, so one read brings both.
TEST_F(Transport, ALateAnswerMayComeWithTheRightOne) {
  for (const auto& [name, framing] : {std::pair("Marsk", &kCommonFraming),
                                      {"Drosk", &kCommonFraming},
                                      {"Ferow", &kCheckerFraming},
                                      {"Gorvix", &kLongCheckerFraming}}) {
    UsbEndpoint endpoint(machine, *framing);
    const Plug plug(endpoint, root / "usb", {name});
    attach(name);
    until(kUsbOpened);
    endpoint.fault({.kind = FaultKind::Silent});
    write({1});
    while (endpoint.runs('V') == 0) std::this_thread::yield();
    const auto answer = [&](Byte id) { return hexText(framing->answer({.mi = 'V', .id = id}, {.data = {id}})); };
    endpoint.fault({.kind = FaultKind::RawAnswer, .text = answer(1) + answer(2)});
    write({2});
    until(kUsbEnded);
    EXPECT_EQ(numberAt(reply.bulkData, framing->head, 1), 2u) << name;
    QelUSB_Detach(handle);
  }
}

TEST_F(Transport, AnAnswerThatComesTwiceIsNotTakenForTheNextInAQuickSeries) {
  UsbEndpoint ferow(machine, kCheckerFraming);
  const Plug plug(ferow, root / "usb", {"Ferow"});
  machine.on('V', [](auto, auto body) -> MachineAnswer { return {.data = {body.back()}}; });
  attach("Ferow");
  until(kUsbOpened);
  ferow.fault({.kind = FaultKind::AnswerTwice, .times = Fault::kAlways});
  for (Byte mark = 1; mark < 10; ++mark) {
    write({mark});
    until(kUsbEnded);
    EXPECT_EQ(reply.bulkData.at(kCheckerFraming.head), mark);
  }
}

TEST_F(Transport, AnAnswerThatWasCutBeginsNoQuickSeries) {
  machine.on('V', [](auto, auto body) -> MachineAnswer { return {.data = {body.back()}}; });
  for (const auto& [name, framing] : {std::pair("Ferow", &kCheckerFraming), {"Obrix", &kCommonFraming}}) {
    UsbEndpoint endpoint(machine, *framing);
    const Plug plug(endpoint, root / "usb", {name});
    attach(name);
    until(kUsbOpened);
    write({1});
    until(kUsbEnded);
    endpoint.fault({.kind = FaultKind::BreakOff, .argument = 30});
    write({2});
    EXPECT_EQ(until(kUsbMessage), "635:1");
    for (Byte mark = 3; mark < 6; ++mark) {
      write({mark});
      until(kUsbEnded);
      EXPECT_EQ(reply.bulkData.at(framing->head), mark) << name;
    }
    QelUSB_Detach(handle);
  }
}

TEST_F(Transport, AUnitThatIsSlowWithEachAnswerOwesThemLonger) {
  UsbEndpoint tolvar(machine, kLongCheckerFraming);
  const Plug plug(tolvar, root / "usb", {"Tolvar"});
  UsbLink link("Tolvar", nullptr, {.waits = {.silence = milliseconds(100)}});
  tolvar.fault({.kind = FaultKind::Slow, .argument = 1300, .times = Fault::kAlways});
  tolvar.fault({.kind = FaultKind::Refuse, .mi = 'D', .text = "NUS3123"});
  ASSERT_TRUE(link.open());
  const auto send = [&](Byte code) {
    std::vector<Byte> frame(16);
    link.rules().fill(frame, {.code = code, .sequenceId = link.nextSequenceId()});
    return link.begin({.CtrlMI = 'A', .BulkMI = code}, {}) && link.control('A', frame.size()) && link.write(frame);
  };
  EXPECT_TRUE(send('V') && send('V')) << "the first is given up";
  EXPECT_TRUE(link.read('V')) << "that is its answer";
  EXPECT_TRUE(send('D'));
  EXPECT_NE(textOf(link.read('D').value_or(std::vector<Byte>())).find("NUS3"), std::string_view::npos);
}

TEST_F(Transport, ADroskSendsMoreThanItsLengthCanTell) {
  machine.on('V', [](auto, auto) -> MachineAnswer { return {.data = std::vector<Byte>(20'000'000)}; });
  const Plug plug(device, root / "usb", {"Drosk"});
  ASSERT_EQ(QelUSB_Attach(&handle, "Drosk", "0", window.id(), nullptr), 0);
  until(kUsbOpened);
  device.fault({.kind = FaultKind::Hesitate, .times = Fault::kAlways});
  ASSERT_EQ(write({}), 0);
  until(kUsbEnded, 10 * kLong);
  EXPECT_EQ(reply.bulkData.size(), 20'000'024u);
}

TEST_F(Transport, ADeviceThatSendsWithoutEndFailsItsCommands) {
  const Plug plug(device, root / "usb", {"Marsk"});
  UsbLink link("Marsk", nullptr, {.transfer = 1 << 20});
  const QelUSB_DLL_DATA_EX command{.CtrlMI = 'A', .BulkMI = 'V'};
  device.fault({.kind = FaultKind::Babble, .times = Fault::kAlways});
  ASSERT_TRUE(link.open() && link.begin(command, {}) && link.write(std::vector<Byte>(16)));
  EXPECT_FALSE(link.read('V'));
  EXPECT_EQ(link.failure(), "the device sends without end");
  link.end();
  EXPECT_FALSE(link.begin(command, {})) << "what is left of that answer";
  EXPECT_EQ(link.failure(), "the device sends without end");
}

TEST_F(Transport, AnObrixNeedNotBringTheNumberBack) {
  const Plug plug(device, root / "usb", {"Obrix"});
  attach("Obrix");
  until(kUsbOpened);
  device.fault({.kind = FaultKind::RawAnswer, .text = "56090000020000004f"});
  ASSERT_EQ(write({}), 0);
  EXPECT_EQ(until(kUsbEnded), "6347");
}

TEST_F(Transport, OneExchangeByteForByteAndOneMessageForEachResult) {
  Plug plug(device, root / "usb", {"qel GVorn", "Marsk"});
  EXPECT_EQ(write({}), -1) << "nothing is attached";
  attach();
  EXPECT_EQ(until(kUsbOpened), "1");
  ASSERT_EQ(write({1, 2, 3}, 77), 0);
  EXPECT_EQ(until(kUsbEnded), "6347");
  EXPECT_TRUE(message_loop::runUntil([&] { return notified == 5; }, kLong));
  EXPECT_EQ(reply.handle, handle);
  EXPECT_EQ(reply.value, 77);
  EXPECT_EQ(hexText(std::span(reply.controlData).first(4)), "004f4100");
  EXPECT_EQ(textOf(std::span(reply.bulkData).subspan(24)), "\1\2\3");
  const auto requests = device.requests();
  ASSERT_EQ(requests.size(), 2u);
  EXPECT_EQ(hexText(requests[0].bytes), "c041001300004000");
  EXPECT_EQ(hexText(requests[1].bytes), "560f0000010000000000000000000000010203");
  ASSERT_EQ(log.frames.size(), 4u);
  EXPECT_EQ(log.frames[0], "c>c041001300004000");
  EXPECT_EQ(log.frames[3], "b<" + hexText(reply.bulkData));

  QelUSB_DLL_DATA_EX restart{.handle = handle, .CtrlMI = 'Q', .controlData = {9, 9}};
  EXPECT_EQ(QelUSB_Write_Ctrl_Ex(&restart), 0);
  EXPECT_EQ(until(kUsbEnded), "6347");
  EXPECT_EQ(hexText(device.requests().back().bytes), "c051000000004000");
}

TEST_F(Transport, ALossIsNoticedAlsoWhenTheDeviceIsBackAtOnce) {
  Plug plug(device, root / "usb", {"Marsk"});
  attach();
  EXPECT_EQ(until(kUsbOpened), "1");
  device.leave(milliseconds(10));
  EXPECT_EQ(until(kUsbOpened), "21");

  device.fault({.kind = FaultKind::Leave, .argument = 10});
  EXPECT_EQ(write({}), 0);
  EXPECT_EQ(until(kUsbOpened), "635:121");
  device.leave();
  EXPECT_EQ(until(kUsbClosed), "2");
  EXPECT_EQ(write({}), -1) << "never kept for later";
  device.comeBack();
  EXPECT_EQ(until(kUsbOpened), "1");
  EXPECT_EQ(QelUSB_Detach(handle), 0);
  EXPECT_EQ(QelUSB_Detach(handle), -1);
}

TEST_F(Transport, AnAnswerFromBeforeALossIsDropped) {
  Plug plug(device, root / "usb", {"Marsk"});
  attach();
  until(kUsbOpened);
  device.fault({.kind = FaultKind::Slow, .argument = 300});
  write({1});
  while (device.runs('V') == 0) std::this_thread::yield();
  device.leave(milliseconds(10));
  until(kUsbOpened);
  write({2});
  until(kUsbEnded);
  EXPECT_EQ(reply.bulkData.back(), 2);
}

// The last program was killed while it waited. Its answer lies ready already, or comes after the next command.
TEST_F(Transport, AnAnswerToAnEarlierProgramIsDropped) {
  UsbEndpoint checker{machine, kCheckerFraming}, nameless{machine, kLongCheckerFraming};
  const Plug plugs[] = {
      {device, root / "usb", {"Marsk"}}, {checker, root / "usb", {"Ferow"}}, {nameless, root / "usb", {"Gorvix"}}};
  machine.answer('D', {.data = {1}});
  machine.answer('V', {.data = {2}});
  const struct {
    const char* name;
    UsbEndpoint& endpoint;
    const char* control;
    const char* frame;
    std::size_t dataPlace;
    int late;  // ms
  } devices[] = {{"Marsk", device, "c041001000004000", "440c0000010000000000000000000000", 24, 100},
                 {"Ferow", checker, "c041000800004000", "4400000000000000", 16, 100},
                 {"Gorvix", nameless, "c041001000004000", "440c0000010000000000000000000000", 20, 600}};
  for (const auto& [name, endpoint, control, frame, dataPlace, late] : devices)
    for (const int delay : {0, late}) {
      attach(name);
      until(kUsbOpened);
      endpoint.fault({.kind = FaultKind::Slow, .argument = delay, .mi = 'D'});
      endpoint.fault({.kind = FaultKind::Slow, .argument = delay / 2, .mi = 'V'});
      const auto announcement = bytesFromHex(control).value();
      endpoint.control(std::span(announcement).first<8>());
      std::jthread answering(endpoint.write(bytesFromHex(frame).value())->then);
      if (delay == 0) answering.join();
      write({});
      EXPECT_EQ(until(kUsbEnded), "6347");
      EXPECT_EQ(reply.bulkData.at(dataPlace), 2) << name << delay;
      QelUSB_Detach(handle);
    }
}

// It names no command, so it passes for the answer to our first one, and each answer then comes one command late.
TEST_F(Transport, AnAnswerToAnEarlierProgramHidesNoRefusal) {
  UsbEndpoint gorvix(machine, kLongCheckerFraming);
  const Plug plug(gorvix, root / "usb", {"Gorvix"});
  machine.answer('D', {});
  for (const int time : {100, 100}) gorvix.fault({.kind = FaultKind::Slow, .argument = time, .mi = 'D'});
  gorvix.fault({.kind = FaultKind::Slow, .argument = 500, .mi = 'V'});
  gorvix.control(std::array<Byte, 8>{0xC0, 'A', 0, 16, 0, 0, 64});
  const std::jthread answering(gorvix.write(bytesFromHex("440c0000010000000000000000000000").value())->then);
  attach("Gorvix");
  until(kUsbOpened);
  write({});
  until(kUsbEnded);
  gorvix.fault({.kind = FaultKind::Refuse, .mi = 'D', .text = "NUS3123"});
  write({}, 0, 'D');
  until(kUsbEnded);
  EXPECT_NE(textOf(reply.bulkData).find("NUS3"), std::string_view::npos);
}

TEST_F(Transport, OnlyTheRightAndWholeAnswerCounts) {
  Plug plug(device, root / "usb", {"Marsk"});
  attach();
  until(kUsbOpened);
  for (int cut = 1; cut < 27; ++cut) {
    device.fault({.kind = FaultKind::CutAnswer, .argument = cut});
    write({1, 2, 3});
    EXPECT_EQ(until(kUsbMessage), "635:1") << cut;
  }
  device.fault({.kind = FaultKind::Uncollected});
  write({4});
  EXPECT_EQ(until(kUsbEnded), "6347");

  // The first command's answer comes while the second one waits for its own.
  device.fault({.kind = FaultKind::Slow, .argument = 200});
  write({5}, 1);
  EXPECT_EQ(until(kUsbSent), "63");
  write({6}, 2);
  EXPECT_EQ(until(kUsbEnded), "5:16347");
  EXPECT_EQ(reply.value, 2);
  EXPECT_EQ(reply.bulkData.back(), 6);
}

TEST_F(Transport, AnAnswerThatEndsBeforeItsLengthIsCut) {
  UsbEndpoint checker(machine, kCheckerFraming), acceptor(machine, kHarluneFraming);
  const Plug plugs[] = {{checker, root / "usb", {"Ferow"}}, {acceptor, root / "usb", {"Harlune"}}};
  for (const auto& [name, endpoint, cut] : {std::tuple("Ferow", &checker, 1),
                                            {"Ferow", &checker, 5},
                                            {"Ferow", &checker, 6},
                                            {"Ferow", &checker, 511},
                                            {"Harlune", &acceptor, 53}}) {  // only its head is known
    attach(name);
    until(kUsbOpened);
    endpoint->fault({.kind = FaultKind::CutAnswer, .argument = cut});
    write({1});
    EXPECT_EQ(until(kUsbMessage), "635:1") << name << cut;
    endpoint->restart(milliseconds(10));
    until(kUsbOpened);
    std::string why;
    QelUSB_GetFailure(handle, &why);
    EXPECT_TRUE(why.starts_with("the answer ended after")) << why;
    QelUSB_Detach(handle);
  }
}

TEST_F(Transport, AnAnswerMayPauseWhereTheRoomEnds) {
  Plug plug(device, root / "usb", {"Marsk"});
  attach();
  until(kUsbOpened);
  machine.answer('V', {.data = std::vector<Byte>(64 * 1024 - 24)});
  device.fault({.kind = FaultKind::CountTooLarge});
  write({});
  EXPECT_EQ(until(kUsbSent), "63");
  std::this_thread::sleep_for(milliseconds(30));
  device.write({0})->then();  // what else the device says serves as the rest
  EXPECT_EQ(until(kUsbEnded), "47");
  EXPECT_EQ(reply.bulkData.size(), 64u * 1024 + 24);
}

TEST_F(Transport, AHestleTellsTheLengthOfItsLogs) {
  UsbEndpoint hestle(machine, kLongCheckerFraming);
  const Plug plug(hestle, root / "usb", {"Hestle"});
  std::vector<Byte> data(8 + 70'000);
  putNumber(data, 4, 4, 70'000);
  machine.answer('L', {.data = data});
  attach("Hestle");
  until(kUsbOpened);
  const struct {
    Fault fault;
    const char* records;
    std::size_t size;
  } cases[] = {
      {{.kind = FaultKind::CutAnswer, .argument = 70'027}, "635:1", 0},
      {{.kind = FaultKind::Refuse, .text = "NUS3123"}, "6347", 20},
      {{.kind = FaultKind::Hesitate, .argument = 1'500}, "6347", 70'028},
  };
  for (const auto& [fault, records, size] : cases) {
    reply = {};
    hestle.fault(fault);
    write({}, 0, 'L');
    EXPECT_EQ(until(size > 0 ? kUsbEnded : kUsbMessage), records);
    EXPECT_EQ(reply.bulkData.size(), size);
  }
}

// Its other answers tell none.
TEST_F(Transport, APictureOfAHestleMayPauseWhereTheRoomEnds) {
  UsbEndpoint hestle(machine, kLongCheckerFraming);
  const Plug plug(hestle, root / "usb", {"Hestle"});
  machine.answer('V', {.data = std::vector<Byte>(300'000)});
  attach("Hestle");
  until(kUsbOpened);
  hestle.fault({.kind = FaultKind::Hesitate, .argument = 100, .times = Fault::kAlways});
  write({});
  EXPECT_EQ(until(kUsbEnded), "6347");
  EXPECT_EQ(reply.bulkData.size(), 300'020u);
}

TEST_F(Transport, AWholeAnswerNeedsNoEmptyPacketBehindIt) {
  UsbEndpoint checker(machine, kCheckerFraming), hestle(machine, kLongCheckerFraming);
  const Plug plugs[] = {
      {device, root / "usb", {"Marsk"}}, {checker, root / "usb", {"Ferow"}}, {hestle, root / "usb", {"Hestle"}}};
  for (const auto& [name, endpoint] : {std::pair("Marsk", &device), {"Ferow", &checker}, {"Hestle", &hestle}}) {
    attach(name);
    until(kUsbOpened);
    endpoint->fault({.kind = FaultKind::NoEmptyPacket});
    write({});
    EXPECT_EQ(until(kUsbEnded), "6347") << name;
    QelUSB_Detach(handle);
  }
}

TEST_F(Transport, SecuredExchange) {
  Plug plug(secured, root / "usb", {"Marsk"});
  known::writeKeys(root.path());
  auto& settings = CTmDataModel::GetInstance()->usbSettings;
  settings.SetEncription("Marsk", 1);
  attach();
  until(kUsbOpened);
  for (int i = 0; i < 3; ++i) {
    write({1, 2, 3});
    EXPECT_EQ(until(kUsbEnded), "6347");
    EXPECT_EQ(textOf(std::span(reply.bulkData).subspan(24)), "\1\2\3");
    EXPECT_EQ(reply.bulkData[0], 'V');
  }
  EXPECT_EQ(secured.runs(0xC1), 1);
  EXPECT_EQ(std::ranges::count_if(log.frames, [](auto& frame) { return frame.starts_with("b>560f0000"); }), 3);

  for (const auto& [refused, message] : std::map<int, const char*>{{0xC1, "65:18"}, {0xC2, "65:19"}}) {
    secured.restart(milliseconds(10));
    until(kUsbOpened);
    secured.forgetRequests();
    secured.fault({.kind = FaultKind::Refuse, .times = 2, .mi = refused, .text = "E@USL00"});
    write({1});
    EXPECT_EQ(until(kUsbMessage), message);
    EXPECT_EQ(secured.runs('V'), 0);
  }
}

TEST_F(Transport, BelievesOnlyWhatTheDeviceHasSealedForTheCommand) {
  Plug plug(secured, root / "usb", {"Marsk"});
  MadeUpHost host(root.path());
  host.giveIdentity();
  known::writeKeys(root.path());
  for (const int withIdentity : {0, 1}) {
    CTmDataModel::GetInstance()->usbSettings.SetEncription("Marsk", 1);
    CTmDataModel::GetInstance()->usbSettings.SetEncriptionCE("Marsk", withIdentity);
    attach();
    until(kUsbOpened);
    const Fault forged[] = {{.kind = FaultKind::Replay, .argument = 6, .times = Fault::kAlways},
                            {.kind = FaultKind::InTheClear, .times = Fault::kAlways, .text = "N"},
                            {.kind = FaultKind::InTheClear, .times = Fault::kAlways, .text = {'\0'}}};
    for (const auto& fault : forged) {
      for (int i = 0; i < 7; ++i) {
        write({1});
        EXPECT_EQ(until(kUsbEnded), "6347") << "like any other";
      }
      secured.fault(fault);
      write({2});
      EXPECT_EQ(until(kUsbMessage), "635:1") << withIdentity << int(fault.kind);
      secured.clearFaults();
    }
    QelUSB_Detach(handle);
  }
}

TEST_F(Transport, ACommandThatWasGivenUpShakesNoMoreHands) {
  Plug plug(secured, root / "usb", {"Marsk"});
  known::writeKeys(root.path());
  CTmDataModel::GetInstance()->usbSettings.SetEncription("Marsk", 1);
  attach();
  until(kUsbOpened);
  secured.fault({.kind = FaultKind::Silent, .mi = 0xC1});
  write({1});
  while (secured.runs(0xC1) == 0) std::this_thread::yield();
  write({2});
  EXPECT_EQ(until(kUsbEnded), "65:186347");
  EXPECT_EQ(secured.runs(0xC1), 2);
}

TEST_F(Transport, SensorPolling) {
  Plug plug(device, root / "usb", {"Marsk"});
  machine.setSensors({7});
  attach();
  until(kUsbOpened);
  EXPECT_EQ(until(kUsbReply, kSoon), "") << "off unless it is asked for";
  QelUSB_SetOption(handle, 2, 1);
  QelUSB_SetOption(handle, 1, 1);
  EXPECT_EQ(until(kUsbReply), "4");
  EXPECT_EQ(reply.CtrlMI, 'P');
  EXPECT_EQ(reply.controlData[3], 7);
}

}  // namespace
