#include <gtest/gtest.h>

#include <fstream>
#include <numeric>
#include <thread>

#include "QelTestModule/engine/test_module.h"
#include "QelTestModule/framework/base/data_model.h"
#include "platform/testing/test_root.h"
#include "platform/text.h"
#include "secure-channel/testing/known_session.h"
#include "simulator/plug.h"
#include "simulator/scripted_machine.h"
#include "simulator/secure_peer.h"

using std::chrono::milliseconds;
using Clock = std::chrono::steady_clock;

namespace {

constexpr milliseconds kLong(5000);

// Answers of the checker: code, length of the whole at 3, then what the machine gives from byte 12 on.
Command checkerCommand(std::span<const Byte> frame, std::size_t announced) {
  Command command{.mi = frame[0], .id = 1, .body = frame.subspan(8)};
  if (frame.size() != announced || numberAt(frame, 3, 3) + 8 != frame.size()) command.fault = "LENGTH";
  command.parameters = {frame[1], frame[2]};
  return command;
}
std::vector<Byte> checkerAnswer(const Command& command, const MachineAnswer& answer) {
  std::vector<Byte> frame(12);
  frame.insert(frame.end(), answer.data.begin(), answer.data.end());
  frame.resize(std::max<std::size_t>(frame.size(), 512));
  frame[0] = command.mi;
  putNumber(frame, 3, 3, static_cast<std::uint32_t>(frame.size()));
  frame[12] = static_cast<Byte>(command.fault ? 'F' : answer.status);
  return frame;
}
constexpr Framing kCheckerFraming{&checkerCommand, &checkerAnswer, 12, 3, false};

// A Marsk and the Ferow inside it.
struct Recycler {
  explicit Recycler(const std::filesystem::path& bus, Envelope* envelope = nullptr)
      : main(marsk, kCommonFraming, envelope),
        mainPlug(main, bus, {"qel GVorn", "Marsk"}),
        checkerPlug(checker, bus, {"Ferow"}) {
    setVersion(0);
    marsk.answer('L', {.data = std::vector<Byte>(12)});
    for (const Byte code : {'D', 'd'})
      marsk.on(code, [this](auto, auto body) {
        image.assign(body.begin(), body.end());
        return MachineAnswer{.restarts = true};
      });
    std::vector<Byte> versions(500);
    const auto put = [&](std::size_t place, std::string_view text) {
      std::ranges::copy(text, versions.begin() + place - 12);
    };
    put(16, "V020304"), put(23, "01234567"), put(132, "V050607"), put(139, "V080910");
    ferow.answer('J', {.data = versions});
    ferow.on('D', [this](auto, auto body) { return image.assign(body.begin(), body.end()), MachineAnswer(); });
    main.restartTime = milliseconds(20);
  }

  void setVersion(Byte capability) {
    std::vector<Byte> data(11265 - 24);
    const auto put = [&](std::size_t place, std::string_view text) {
      std::ranges::copy(text, data.begin() + place - 24);
    };
    put(36, "V011112"), put(43, "V021314"), put(50, "V031516"), put(71, "01020304"), put(79, "05060708"),
        put(87, "09101112");
    data[69 - 24] = 2;
    data[98 - 24] = capability;
    marsk.answer('V', {.data = std::move(data)});
  }

  ScriptedMachine marsk, ferow;
  std::vector<Byte> image;
  UsbEndpoint main, checker{ferow, kCheckerFraming};
  Plug mainPlug, checkerPlug;
};

class Engine : public testing::Test {
 protected:
  Engine() {
    CTmDataModel::ReleaseInstance();
    engine.waits = {.answer = milliseconds(300), .slowAnswer = milliseconds(600)};
    engine.showMessage = [this](const std::string& text) { shown += text + '\n'; };
  }
  ~Engine() override { engine.Finalize(); }

  bool initialize(int queue = 0, const std::string& model = "Marsk") {
    engine.SetNotifyWnd(client.id());
    return engine.Initialize(model, "0000000000", queue, 1, 9600) == 1;
  }
  bool connect(int queue = 0) { return initialize(queue) && until(WM_TM_MAIN_OPEN) && until(WM_TM_SUB_OPEN); }

  // Handles messages until this one has come, since the last time it was asked for.
  bool until(std::uint32_t message, milliseconds limit = kLong) {
    if (!message_loop::runUntil([&] { return count(message) > 0; }, limit)) return false;
    seen.erase(std::ranges::find(seen, message, &Message::number));
    return true;
  }
  std::ptrdiff_t count(std::uint32_t message) const { return std::ranges::count(seen, message, &Message::number); }

  // Something that no message tells.
  static bool becomes(const std::function<bool()>& condition) {
    const auto end = Clock::now() + kLong;
    while (Clock::now() < end)
      if (message_loop::runUntil(condition, milliseconds(2))) return true;
    return false;
  }
  // Runs an operation as a client does: the thread of the window handles messages meanwhile.
  template <class Operation>
  auto run(Operation operation) {
    decltype(operation()) result{};
    std::atomic<bool> done = false;
    std::jthread other([&] {
      result = operation();
      done = true;
      MessageWindow::post(client.id(), {});
    });
    message_loop::runUntil([&] { return done.load(); });
    return result;
  }
  std::string file(const std::string& name, std::string_view content = "FIRMWARE") {
    const auto path = root / name;
    std::ofstream(path, std::ios::binary) << content;
    return path;
  }
  std::string encryption() const {
    const auto& settings = CTmDataModel::GetInstance()->usbSettings;
    return std::to_string(settings.GetEncription("Marsk")) + " " + std::to_string(settings.GetEncriptionCE("Marsk"));
  }

  TestRoot root;
  std::vector<Message> seen;
  MessageWindow client{[this](const Message& message) { return seen.push_back(message), 0; }};
  std::string shown;
  CQelTestModule_BL engine;
};

std::vector<std::string> frames(const UsbEndpoint& device) {
  std::vector<std::string> all;
  for (const auto& request : device.requests()) all.push_back(hexText(request.bytes));
  return all;
}

TEST_F(Engine, DrivesARecyclerAndItsChecker) {
  Recycler device(root / "usb");
  ASSERT_TRUE(connect()) << shown;
  EXPECT_EQ(engine.IsConnected(1) + 2 * engine.IsConnected(2) + 4 * engine.IsConnected(3), 3);
  EXPECT_FALSE(initialize()) << "already initialised";

  EXPECT_EQ(run([&] { return engine.VersionRead(1); }), 1);
  EXPECT_EQ(run([&] { return engine.VersionRead(2); }), 1);
  EXPECT_EQ(run([&] { return engine.DownloadBin(file("Gaddow_MAIN.bin"), "MAIN", "EPAP"); }), kDownloadSent);
  EXPECT_EQ(textOf(std::span(device.image)), "FIRMWARE");
  const std::string zeros(32, '0');
  EXPECT_EQ(frames(device.main),
            (std::vector<std::string>{"c041002400004000",
                                      "562000000100000000000000000000000156100"
                                      "0" +
                                          zeros,
                                      "c041001e00004000", "4c1a0000020000000000000000000000014c0a00" + zeros.substr(12),
                                      "c041001800004000",
                                      "4414000003000000000000000054000046"
                                      "49524d57415245"}));
  EXPECT_EQ(engine.GetStatusCode(1, 'A', 'D', 0, 0), 'O');

  EXPECT_TRUE(until(WM_TM_MAIN_CLOSE) && until(WM_TM_MAIN_OPEN));
  EXPECT_EQ(run([&] { return engine.DownloadBin(file("any.db"), "bc", "EPDB"); }), kDownloadSent);
  const auto sent = frames(device.checker);
  ASSERT_EQ(sent.size(), 4u);
  EXPECT_EQ(sent[0], "c041002000004000");
  EXPECT_EQ(sent[1].substr(0, 36),
            "4a00001800000000"
            "5630312e30302e30302e");
  EXPECT_EQ(sent[2] + sent[3],
            "c041001000004000"
            "4480000800000000"
            "4649524d57415245");

  EXPECT_EQ(engine.GetVersionString(1, 0),
            "Main:: EP:V01.11.12, FP:01.02.03.04 \r\nRBU:: EP:V02.13.14, FP:05.06.07.08 \r\n"
            "BC:: EP:V03.15.16, FP:09.10.11.12");
  EXPECT_EQ(engine.GetVersionString(2, 0), "EP:V02.03.04, BT:V05.06.07, AL:V08.09.10, FP:V01.23.45.67");
  EXPECT_EQ(engine.GetVersionString("main", "epfp", ""), "01.02.03");
  EXPECT_EQ(engine.GetVersionString("MAIN", "BD", "") + engine.GetVersionString("RBU", "BD", ""), "TRUEFALSE");
  EXPECT_EQ(engine.GetVersionString("BC", "EPBT", ""), "V05.06.07");
  EXPECT_EQ(run([&] { return engine.RebootCommandToTibrant(); }), 1);
  EXPECT_EQ(frames(device.checker).back(), "c051000000004000");

  EXPECT_EQ(engine.Finalize(), 1);
  EXPECT_EQ(engine.Finalize(), 0);
}

TEST_F(Engine, AHundredRoundsLeaveNothingBehind) {
  const auto open = [] {
    return std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {}) +
           100 * std::distance(std::filesystem::directory_iterator("/proc/self/task"), {});
  };
  Recycler device(root / "usb");
  for (int i = 0; i < 2; ++i) ASSERT_TRUE(connect() && engine.Finalize());
  const auto settled = [&] {  // the simulator's own threads end a moment later
    const auto end = Clock::now() + kLong;
    auto last = open();
    for (auto now = last; Clock::now() < end; last = now) {
      std::this_thread::sleep_for(milliseconds(20));
      if ((now = open()) == last) break;
    }
    return last;
  };
  const auto before = settled();
  for (int i = 0; i < 100; ++i) ASSERT_TRUE(connect() && engine.Finalize()) << i;
  EXPECT_LE(settled(), before);
}

TEST_F(Engine, ASilentOrLateDeviceNeverPassesForOneThatAnswered) {
  Recycler device(root / "usb");
  ASSERT_TRUE(connect());
  device.main.fault({.kind = FaultKind::Silent, .mi = 'V'});
  EXPECT_EQ(run([&] { return engine.VersionRead(1); }), 0);
  EXPECT_TRUE(until(WM_TM_COMM_STATE));
  EXPECT_EQ(run([&] { return engine.VersionRead(1); }), 1);

  // The first image's answer comes while the second one is on its way.
  device.marsk.answer('D', {});
  device.main.fault({.kind = FaultKind::Slow, .argument = 800, .mi = 'D'});
  const auto path = file("GADDOW_main");
  EXPECT_EQ(run([&] { return engine.DownloadBin(path, "MAIN", ""); }), kDownloadUnanswered);
  EXPECT_TRUE(until(WM_TM_COMM_STATE));
  device.main.fault({.kind = FaultKind::Slow, .argument = 100, .mi = 'D'});
  EXPECT_EQ(run([&] { return engine.DownloadBin(path, "MAIN", ""); }), kDownloadSent);
  EXPECT_EQ(device.main.runs('D'), 2);
  EXPECT_EQ(count(WM_TM_COMM_STATE), 0);
}

TEST_F(Engine, ALossAStopAndTheEndAreNoticedAtOnce) {
  Recycler device(root / "usb");
  ASSERT_TRUE(connect());
  engine.waits = {};
  engine.Finalize();
  ASSERT_TRUE(connect());

  device.main.fault({.kind = FaultKind::Leave, .mi = 'V'});
  auto begin = Clock::now();
  EXPECT_EQ(run([&] { return engine.VersionRead(1); }), 0);
  EXPECT_TRUE(until(WM_TM_MAIN_CLOSE));
  EXPECT_LT(Clock::now() - begin, milliseconds(1000));
  device.main.comeBack();
  EXPECT_TRUE(until(WM_TM_MAIN_OPEN));
  EXPECT_EQ(run([&] { return engine.VersionRead(1); }), 1) << "the answer from before is fetched and dropped";

  for (const bool finalize : {false, true}) {
    device.main.fault({.kind = FaultKind::Silent, .mi = 'V'});
    device.main.forgetRequests();
    std::atomic<int> result = -1;
    std::jthread sender([&] { result = engine.VersionRead(1); });
    EXPECT_TRUE(becomes([&] { return device.main.runs('V') == 1; }));
    begin = Clock::now();
    if (finalize)
      EXPECT_EQ(engine.Finalize(), 1);
    else
      engine.Stop();
    sender.join();
    EXPECT_EQ(result, 0);
    EXPECT_LT(Clock::now() - begin, milliseconds(finalize ? 1000 : 100));
    if (!finalize) {
      engine.Stop();
      EXPECT_EQ(run([&] { return engine.VersionRead(1); }), 1) << "a stop with nothing to stop has no effect later";
    }
  }
}

TEST_F(Engine, TheQueueWaitsUntilADeviceHasRestarted) {
  Recycler device(root / "usb");
  ASSERT_TRUE(connect(1));
  device.main.restartTime = milliseconds(5);
  const auto path = file("gaddow main.bin");
  EXPECT_EQ(engine.DownloadBin(path, "MAIN", "EPAP"), kDownloadSent);
  EXPECT_EQ(engine.VersionRead(1), 1);
  EXPECT_TRUE(until(WM_TM_MAIN_RECV));
  EXPECT_EQ(device.main.runs('V'), 0);
  EXPECT_TRUE(until(WM_TM_MAIN_CLOSE) && until(WM_TM_MAIN_OPEN));
  EXPECT_TRUE(until(WM_TM_MAIN_RECV) && until(WM_TM_MAIN_RECV)) << "version and trace log";
  EXPECT_EQ(device.main.runs('D') + device.main.runs('V') + device.main.runs('L'), 3);
}

TEST_F(Engine, TheVersionAnswerDecidesAboutEncryption) {
  Recycler device(root / "usb");
  ASSERT_TRUE(connect());
  const std::pair<Byte, const char*> cases[] = {
      {0x00, "0 0"}, {0x01, "1 0"}, {0x02, "0 0"}, {0x13, "0 0"}, {0x12, "1 1"}};
  for (const auto& [capability, settings] : cases) {
    CTmDataModel::GetInstance()->usbSettings.SetEncription("Marsk", 0);
    device.setVersion(capability);
    run([&] { return engine.VersionRead(1); });
    EXPECT_EQ(encryption(), settings) << int(capability);
  }
  CTmDataModel::GetInstance()->usbSettings.SetEncription("Marsk", 0);
  device.marsk.answer('V', {'N', "US3123", std::vector<Byte>(12)});
  run([&] { return engine.VersionRead(1); });
  EXPECT_EQ(encryption(), "0 1") << "a refusal of 36 bytes tells nothing";
  EXPECT_EQ(engine.GetErrorCode(1, 'A', 'V', 0, 0), "5US3123");
  EXPECT_EQ(engine.Finalize(), 1);
  EXPECT_EQ(encryption(), "0 0");
}

TEST_F(Engine, ASecuredRecycler) {
  SecurePeer peer;
  known::writeKeys(root.path());
  Recycler device(root / "usb", &peer);
  device.setVersion(0x12);
  std::filesystem::create_directories(root / "sys/class/net/eth0");
  for (const auto& [name, text] : {std::pair("address", "02:00:00:00:00:01"), {"type", "1"}, {"ifindex", "1"}})
    std::ofstream(root / "sys/class/net/eth0" / name) << text;
  ::setenv("QEL_SYSFS", (root / "sys").c_str(), 1);
  ASSERT_TRUE(connect());
  EXPECT_EQ(run([&] { return engine.VersionRead(1); }), 1);
  EXPECT_EQ(device.main.runs('L'), 1) << "the first command over the secure channel";
  const std::string image(300'000, 'x');
  EXPECT_EQ(run([&] { return engine.DownloadBin(file("GADDOW-MAIN", image), "MAIN", "EPAP"); }), kDownloadSent);
  EXPECT_EQ(textOf(std::span(device.image)), image);
  EXPECT_TRUE(until(WM_TM_MAIN_CLOSE) && until(WM_TM_MAIN_OPEN));

  device.main.forgetRequests();
  device.main.fault({.kind = FaultKind::Refuse, .times = Fault::kAlways, .mi = 0xC1, .text = "E@HOST1"});
  EXPECT_EQ(run([&] { return engine.VersionRead(1); }), 0);
  EXPECT_TRUE(until(WM_TM_MAIN_MESSAGE));
  for (const auto& frame : frames(device.main))
    EXPECT_TRUE(frame.starts_with("c0") || frame.starts_with("c1")) << frame;
  ::unsetenv("QEL_SYSFS");
}

TEST_F(Engine, AMissingTransportOrModelSaysSo) {
  EXPECT_FALSE(initialize(0, "Ruskel"));
  EXPECT_NE(shown.find("Unable to load QELSERIAL.DLL"), shown.npos) << shown;
  EXPECT_EQ(engine.Finalize(), 1);
  EXPECT_FALSE(initialize(0, "Sorvel"));
  EXPECT_NE(shown.find("no records for the model Sorvel"), shown.npos) << shown;
  EXPECT_EQ(engine.Finalize(), 1);
  EXPECT_TRUE(initialize(0, "Unknown")) << "with nothing attached";
  EXPECT_EQ(engine.VersionRead(1) + engine.RebootCommandToTibrant(), 0);
  EXPECT_EQ(engine.DownloadBin(file("x"), "MAIN", ""), kDownloadNotConnected);
  EXPECT_EQ(engine.DownloadBin("/missing", "MAIN", ""), kDownloadRefused);
}

}  // namespace
