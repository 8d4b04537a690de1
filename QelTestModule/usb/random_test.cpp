// Units whose answers come late, twice, in pieces or never, without an end mark, or behind a write that seems to have
// failed. Whatever happens, a command gets its own answer, whole, or none; and one that is answered in time doesn't
// fail.
//
// The suite runs each kind of unit once, always alike. More by hand, each time with the next seed, which a failure
// tells:
//   usb-tests --gtest_filter='*AnyTrouble*' --gtest_repeat=40 --gtest_random_seed=1
#include <gtest/gtest.h>

#include <map>
#include <optional>
#include <random>

#include "QelTestModule/framework/base/data_model.h"
#include "QelTestModule/usb/usb_device.h"
#include "platform/testing/test_root.h"
#include "platform/text.h"
#include "simulator/plug.h"
#include "simulator/scripted_machine.h"

using std::chrono::milliseconds;

namespace {

constexpr int kExchanges = 25;
constexpr milliseconds kLong(30'000);
constexpr milliseconds kThinking(60);                    // of a client, between two commands that are no quick series
constexpr std::size_t kCommandHead = 16, kQuestion = 8;  // of the answer: its size and its mark
constexpr std::size_t kPacket = 512, kRoom = 64 * 1024;  // of a read, at first

struct Kind {
  const char* name;
  const Framing& framing;
};
constexpr Kind kKinds[] = {
    {"Marsk", kCommonFraming},        // numbers its answers
    {"Drosk", kCommonFraming},        // so does this one, but it may send more than it tells
    {"Obrix", kCommonFraming},        // names their codes only
    {"Ferow", kCheckerFraming},       // so does this one
    {"Gorvix", kLongCheckerFraming},  // tells their lengths only
    {"Hestle", kLongCheckerFraming},  // not even those
};

std::map<std::string, int> runs;  // of each kind

std::vector<Byte> markedData(std::span<const Byte> question) {
  std::vector<Byte> data(numberAt(question, 0, 4));
  for (std::size_t i = 0; i < data.size(); ++i) data[i] = question[4 + i % 4];
  return data;
}

class AnyTrouble : public testing::TestWithParam<Kind> {
 protected:
  AnyTrouble() {
    CTmDataModel::ReleaseInstance();
    CTmDataModel::GetInstance()->LoadFile("Marsk");
    for (const Byte code : {'V', 'L', 'D'})
      machine.on(code, [before = lengthBefore(code)](auto, auto body) {
        auto data = markedData(body.last(kQuestion));
        const auto size = static_cast<std::uint32_t>(data.size());
        data.insert(data.begin(), before, 0);
        if (before > 0) putNumber(data, before - 4, 4, size);
        return MachineAnswer{.data = data};
      });
    device.emplace(1, GetParam().name, nullptr, [this](auto result) { take(std::move(result)); });
  }

  void take(QelUSB_DLL_DATA_EX result) {
    const std::lock_guard lock(mutex);
    const bool isOwn = result.value == number;
    if (result.notifyType == kUsbOpened) ++openings;
    if (isOwn && result.notifyType == kUsbReply) answer = std::move(result.bulkData);
    if (isOwn && (result.notifyType == kUsbEnded || result.notifyType == kUsbMessage)) ended = true;
    changed.notify_all();
  }

  // Only the logs of a Hestle tell their length, behind four other bytes.
  static std::size_t lengthBefore(Byte code) { return code == 'L' && GetParam().name == std::string("Hestle") ? 8 : 0; }

  // Its end, or nothing when the client gave up before.
  std::optional<bool> answered(Byte code, std::size_t size, milliseconds patience) {
    std::vector<Byte> frame(kCommandHead + kQuestion);
    std::unique_lock lock(mutex);
    putNumber(frame, kCommandHead, 4, static_cast<std::uint32_t>(size));
    putNumber(frame, kCommandHead + 4, 4, static_cast<std::uint32_t>(++number) * 0x01010101);
    const auto question = std::vector(frame.end() - kQuestion, frame.end());
    answer.clear();
    ended = false;
    lock.unlock();
    EXPECT_TRUE(device->write({.CtrlMI = 'A', .BulkMI = code, .bulkData = std::move(frame), .value = number}));
    lock.lock();
    if (!changed.wait_for(lock, patience, [&] { return ended; })) return std::nullopt;
    if (answer.empty()) return false;
    const auto wanted = markedData(question);
    const auto head = GetParam().framing.head + lengthBefore(code);
    const bool isOwn =
        answer.size() >= head + size && std::ranges::equal(wanted, std::span(answer).subspan(head, size));
    EXPECT_TRUE(isOwn) << "got " << answer.size() << " bytes, marked " << int(answer.at(head));
    return true;
  }

  int below(std::size_t limit) { return static_cast<int>(random() % limit); }
  // One that fills the room has no empty packet behind it on the simulated bus.
  std::size_t anySize() {
    const std::size_t head = GetParam().framing.head;
    const std::size_t sizes[] = {1, 60, 60, kPacket - head, 3000, 3 * kRoom, kRoom - head};
    return sizes[below(std::size(sizes) - !tellsLength)];
  }

  const bool tellsLength = frameRulesOf(GetParam().name).lengthPlace > 0;
  TestRoot root;
  ScriptedMachine machine;
  UsbEndpoint endpoint{machine, GetParam().framing};
  Plug plug{endpoint, root / "usb", {GetParam().name}};
  const int seed = GTEST_FLAG_GET(random_seed) + runs[GetParam().name]++;
  std::mt19937 random{static_cast<unsigned>(seed)};

  std::mutex mutex;
  std::condition_variable changed;
  int openings = 0;
  bool ended = false;
  int number = 0;
  std::vector<Byte> answer;
  std::optional<UsbDevice> device;  // reads the settings as soon as it lives
};

TEST_P(AnyTrouble, NeverGivesACommandAnotherAnswer) {
  const auto opens = [this](int times) {
    std::unique_lock lock(mutex);
    return changed.wait_for(lock, kLong, [&] { return openings >= times; });
  };
  int returns = 0;
  ASSERT_TRUE(opens(1));
  enum Trouble {
    kNone,
    kLate,
    kLost,
    kTwice,
    kOldFirst,
    kNoEndMark,
    kPauses,
    kFailedWrite,
    kBreaksOff,
    kLeaves,
    kTroubles
  };
  std::string troubles = formatted("seed %d:", seed);
  bool isOwed = false, comesTwice = false;
  for (int round = 0; round < kExchanges && !HasFailure(); ++round) {
    endpoint.clearFaults();
    if (comesTwice) endpoint.fault({FaultKind::AnswerTwice});  // the late one, or if that has come this command's
    const bool isSeries = below(2) == 0;
    if (!isSeries) std::this_thread::sleep_for(kThinking);
    const bool isDownload = below(10) == 0;
    if (isDownload) {
      EXPECT_EQ(answered('V', 1, kLong), true) << "asked before each download";
    }

    auto trouble = static_cast<Trouble>(below(kTroubles));
    // Without a length nothing parts the late answer from the right one. And the device would leave with the former, or
    // break it off.
    if (isOwed && (trouble >= kBreaksOff || (trouble == kNoEndMark && !tellsLength))) trouble = kNone;
    // In a quick series it would be one that nothing waits for. What was given up may have been answered just now.
    if ((isSeries || isOwed) && trouble == kOldFirst) trouble = kTwice;
    comesTwice = trouble == kLate && below(2) == 0;
    const int pause = 1 + below(trouble == kPauses ? 30 : 300);
    const Byte code = isDownload ? 'D' : below(3) == 0 ? 'L' : 'V';
    if (trouble == kBreaksOff && !tellsLength && lengthBefore(code) == 0) trouble = kPauses;
    std::size_t size = isDownload ? 60 : anySize();
    // Nothing would part a late answer from its copy.
    if ((trouble == kLate || trouble == kBreaksOff) && size + GetParam().framing.head == kRoom) size = 3000;
    troubles += formatted(" %c%d/%d(%d)", char(code), size, int(trouble), pause);
    SCOPED_TRACE(troubles);
    milliseconds patience = kLong;
    switch (trouble) {
      case kLate: endpoint.fault({FaultKind::Slow, pause}), patience = milliseconds(below(400)); break;
      case kLost: endpoint.fault({FaultKind::Silent}), patience = milliseconds(pause); break;
      case kTwice: endpoint.fault({FaultKind::AnswerTwice}); break;
      case kOldFirst: endpoint.fault({FaultKind::OldAnswerFirst}); break;
      case kNoEndMark: endpoint.fault({FaultKind::NoEmptyPacket}); break;
      case kPauses: endpoint.fault({FaultKind::Hesitate, pause, 3}); break;
      case kFailedWrite: endpoint.fault({FaultKind::FailedWrite}); break;
      case kBreaksOff: endpoint.fault({FaultKind::BreakOff, pause}); break;
      case kLeaves: endpoint.fault({FaultKind::Leave, pause}), ++returns; break;
      case kNone:
      case kTroubles: break;
    }
    const auto end = answered(code, size, patience);
    isOwed = !end.value_or(false);
    if (patience == kLong) {
      EXPECT_TRUE(end && (*end || trouble >= kFailedWrite)) << device->failure();
    }
    EXPECT_TRUE(opens(1 + returns));
  }
}
INSTANTIATE_TEST_SUITE_P(Usb, AnyTrouble, testing::ValuesIn(kKinds), [](const auto& kind) { return kind.param.name; });

}  // namespace
