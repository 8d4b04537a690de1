#include <gtest/gtest.h>

#include <cstdio>
#include <fstream>
#include <iostream>
#include <numeric>
#include <thread>

#include "QelTestModule/engine/testing/engine_client.h"
#include "QelTestModule/engine/testing/simulated_unit.h"
#include "QelTestModule/framework/base/data_model.h"
#include "platform/testing/test_root.h"
#include "platform/text.h"
#include "secure-channel/testing/known_session.h"
#include "simulator/ferow/ferow.h"
#include "simulator/marsk/marsk.h"
#include "simulator/plug.h"
#include "simulator/secure_peer.h"

using std::chrono::milliseconds;
using Clock = std::chrono::steady_clock;

namespace {

struct Marsk final : SimulatedMarsk {
  MachineAnswer command(Byte mi, std::span<const Byte, 4> parameters, std::span<const Byte> body) override {
    auto answer = SimulatedMarsk::command(mi, parameters, body);
    answer.restarts = answer.restarts && restarts;
    return answer;
  }
  std::atomic<bool> restarts = true;
};

// A Marsk and the Ferow inside it.
struct Recycler {
  explicit Recycler(const std::filesystem::path& bus, Envelope* envelope = nullptr)
      : main(marsk, kCommonFraming, envelope),
        mainPlug(main, bus, {"qel GVorn", "Marsk"}),
        checkerPlug(checker, bus, {"Ferow"}) {
    main.restartTime = milliseconds(20);
  }
  void setCapability(Byte capability) {
    marsk.with([&](auto& state) { state.capability = capability; });
  }

  Marsk marsk;
  SimulatedFerow ferow;
  UsbEndpoint main, checker{ferow, kCheckerFraming};
  Plug mainPlug, checkerPlug;
};

// A base, so that the root outlives the engine.
struct Installed {
  TestRoot root;
};

class Engine : public testing::Test, protected Installed, protected EngineClient {
 protected:
  Engine() { CTmDataModel::ReleaseInstance(); }
  ~Engine() override {
    engine.Finalize();
    ::unsetenv("QEL_SYSFS");
  }

  std::string file(const std::string& name, std::string_view content = "FIRMWARE") {
    const auto path = root / name;
    std::ofstream(path, std::ios::binary) << content;
    return path;
  }
  std::string logged(const std::string& unit) const {
    std::string all;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(root / "TMLog/EP" / unit))
      if (entry.is_regular_file()) all += readFile(entry.path()).value_or("");
    return all;
  }
  void giveTheHostAnAdapter() const {
    std::filesystem::create_directories(root / "sys/class/net/eth0");
    for (const auto& [name, text] : {std::pair("address", "02:00:00:00:00:01"), {"type", "1"}, {"ifindex", "1"}})
      std::ofstream(root / "sys/class/net/eth0" / name) << text;
    ::setenv("QEL_SYSFS", (root / "sys").c_str(), 1);
  }
  std::string encryption() const {
    const auto& settings = CTmDataModel::GetInstance()->usbSettings;
    return std::to_string(settings.GetEncription("Marsk")) + " " + std::to_string(settings.GetEncriptionCE("Marsk"));
  }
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
  EXPECT_EQ(CQelTestModule_BL().Initialize("Marsk", "", 0, 1, 9600), 0) << "a process has one engine";

  EXPECT_EQ(run([&] { return engine.VersionRead(1); }), 1);
  EXPECT_EQ(run([&] { return engine.VersionRead(2); }), 1);
  EXPECT_EQ(run([&] { return engine.DownloadBin(file("Gaddow_MAIN.bin"), "MAIN", "EPAP"); }), kDownloadSent);
  EXPECT_EQ(textOf(device.marsk.image('D')), "FIRMWARE");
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
  EXPECT_EQ(engine.GetErrorCode(1, 'A', 'D', 0, 0), "5000000") << "the engine gives it as it stands";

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

  EXPECT_EQ(engine.GetVersionString("main", "epfp", ""), "11.01.10");
  EXPECT_EQ(engine.GetVersionString("MAIN", "BD", "") + engine.GetVersionString("RBU", "BD", ""), "FALSEFALSE");
  EXPECT_EQ(engine.GetVersionString("BC", "EPBT", ""), "D01.01.01");
  EXPECT_EQ(run([&] { return engine.RebootCommandToTibrant(); }), 1);
  EXPECT_EQ(frames(device.checker).back(), "c051000000004000");

  const auto marskLog = logged("Marsk");
  for (const char* frame : {"BULK SEND 36 bytes", "BULK RECEIVE 66 bytes", "BULK RECEIVE 24 bytes"})
    EXPECT_NE(marskLog.find(frame), std::string::npos) << frame;
  EXPECT_EQ(engine.Finalize(), 1);
  EXPECT_EQ(engine.Finalize(), 0);
}

TEST_F(Engine, TheFramesOfATazel) {
  SimulatedUnit unit(root / "usb", "Tazel");
  ASSERT_TRUE(connect(0, "Tazel"));
  EXPECT_EQ(run([&] { return engine.VersionRead(1); }), 1);
  EXPECT_EQ(engine.GetStatusCode(1, 'A', 'Y', 0, 0), 0x10);
  unit.main.fault({.kind = FaultKind::CutAnswer, .argument = 25, .mi = 'D'});
  EXPECT_EQ(run([&] { return engine.DownloadBin(file("any"), "MAIN", "EPAP"); }), kDownloadUnanswered)
      << "one byte short";
  auto sent = frames(unit.main);
  std::erase_if(sent, [](const std::string& frame) { return frame.starts_with("c0"); });
  EXPECT_EQ(sent, (std::vector<std::string>{"56010119000002140001561000" + std::string(32, '0') + "0350",
                                            "59020109000002040001590000035f", "440800004649524d574152450000"}));
}

TEST_F(Engine, APictureOfTheCheckerLiesOnTheDisk) {
  Recycler device(root / "usb");
  ASSERT_TRUE(connect());
  DynamicLibrary usb("QelUsb");
  const auto write = usb.symbol<decltype(QelUSB_Write_Bulk_Ex)>("QelUSB_Write_Bulk_Ex");
  QelUSB_DLL_DATA_EX command{
      .handle = 10'000, .CtrlMI = 'A', .BulkMI = 'F', .SC = {3}, .bulkData = std::vector<Byte>(8)};
  while (command.handle > 0 && write(&command) != 0) --command.handle;  // the checker was attached last
  EXPECT_TRUE(until(WM_TM_SUB_RECV));
  std::size_t size = 0;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(root.path()))
    if (entry.path().extension() == ".gbc") size = entry.file_size();
  EXPECT_EQ(size, 131'072u + 100 * 40);
}

TEST_F(Engine, AHundredRoundsLeaveNoThreadAndNoDescriptor) {
  const auto rounds = [&](int count) {
    Recycler device(root / "usb");
    for (int i = 0; i < count; ++i) ASSERT_TRUE(connect() && engine.Finalize()) << i;
  };
  const auto entries = [](const char* folder) {
    return std::distance(std::filesystem::directory_iterator(folder), {});
  };
  rounds(1);
  const auto threads = entries("/proc/self/task"), descriptors = entries("/proc/self/fd");
  rounds(100);
  EXPECT_EQ(entries("/proc/self/task"), threads);
  EXPECT_EQ(entries("/proc/self/fd"), descriptors);
}

TEST_F(Engine, ASilentOrLateDeviceNeverPassesForOneThatAnswered) {
  const SendWaits shortWaits{.answer = milliseconds(300), .slowAnswer = milliseconds(300)};
  Recycler device(root / "usb");
  ASSERT_TRUE(connect());
  device.main.fault({.kind = FaultKind::Silent, .mi = 'V'});
  engine.waits = shortWaits;
  EXPECT_EQ(run([&] { return engine.VersionRead(1); }), 0);
  EXPECT_TRUE(until(WM_TM_COMM_STATE));
  engine.waits = {};
  EXPECT_EQ(run([&] { return engine.VersionRead(1); }), 1);

  // The first image's answer comes while the second one is on its way.
  device.marsk.restarts = false;
  device.main.fault({.kind = FaultKind::Slow, .argument = 500, .mi = 'D'});
  const auto path = file("GADDOW_main");
  engine.waits = shortWaits;
  EXPECT_EQ(run([&] { return engine.DownloadBin(path, "MAIN", ""); }), kDownloadUnanswered);
  EXPECT_TRUE(until(WM_TM_COMM_STATE));
  engine.waits = {};
  device.main.fault({.kind = FaultKind::Slow, .argument = 100, .mi = 'D'});
  EXPECT_EQ(run([&] { return engine.DownloadBin(path, "MAIN", ""); }), kDownloadSent);
  EXPECT_EQ(device.main.runs('D'), 2);
  EXPECT_EQ(count(WM_TM_COMM_STATE), 0);
}

TEST_F(Engine, ALateAnswerOfOneUnitDoesNotHideTheRefusalOfTheOther) {
  Recycler device(root / "usb");
  ASSERT_TRUE(connect());
  device.checker.fault({.kind = FaultKind::Slow, .argument = 500, .mi = 'J'});
  engine.waits.answer = milliseconds(100);
  EXPECT_EQ(run([&] { return engine.VersionRead(2); }), 0);
  engine.waits = {};
  device.main.fault({.kind = FaultKind::Refuse, .mi = 'V', .text = "NUS3123"});
  EXPECT_EQ(run([&] { return engine.VersionRead(1); }), 1);
  EXPECT_TRUE(until(WM_TM_SUB_RECV));
  EXPECT_EQ(engine.GetLastStatusCode(), 'N');
  EXPECT_EQ(engine.GetLastErrorCode(), "5US3123");
}

TEST_F(Engine, ALossAStopAndTheEndAreNoticedAtOnce) {
  Recycler device(root / "usb");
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

TEST_F(Engine, DownloadsOfTwoThreadsKeepTheirImages) {
  Recycler device(root / "usb");
  device.marsk.restarts = false;
  engine.waits.leaving = milliseconds(1);
  ASSERT_TRUE(connect(1));
  constexpr int kEach = 10;
  std::vector<std::jthread> threads;
  for (const char letter : {'a', 'b'})
    threads.emplace_back([&, path = file(std::string("gaddow main ") + letter, std::string(100'000, letter))] {
      for (int i = 0; i < kEach; ++i) EXPECT_EQ(engine.DownloadBin(path, "MAIN", ""), 0);
    });
  ASSERT_TRUE(becomes([&] { return device.main.runs('D') == 2 * kEach; }));
  const auto all = device.main.requests();
  for (const Byte letter : {'a', 'b'})
    EXPECT_EQ(std::ranges::count_if(all, [&](auto& r) { return r.bytes.size() > 1000 && r.bytes.back() == letter; }),
              kEach);
}

TEST_F(Engine, ADeleteAndADownloadOfTwoThreadsDontMix) {
  Recycler device(root / "usb");
  ASSERT_TRUE(connect(1));
  constexpr int kEach = 150;
  const std::string image(2000, 'x');
  const std::jthread deleting([&] {
    for (int i = 0; i < kEach; ++i) EXPECT_EQ(engine.DeleteDBonBC(3), 1);
  });
  const std::jthread loading([&, path = file("any.db", image)] {
    for (int i = 0; i < kEach; ++i) EXPECT_EQ(engine.DownloadBin(path, "BC", "EPDB"), kDownloadSent);
  });
  for (int i = 0; i < 2 * kEach; ++i) ASSERT_TRUE(until(WM_TM_SUB_RECV));
  const auto sent = frames(device.checker);
  EXPECT_EQ(std::ranges::count(sent, "4408030000000000"), kEach);
  EXPECT_EQ(std::ranges::count(sent, "448000d007000000" + hexText(bytesOf(std::string_view(image)))), kEach);
}

TEST_F(Engine, AQueuedCommandForAUnitThatIsAwayStopsTheQueue) {
  Recycler device(root / "usb");
  ASSERT_TRUE(connect(1));
  device.checker.leave();
  ASSERT_TRUE(until(WM_TM_SUB_CLOSE));
  EXPECT_EQ(engine.VersionRead(2), 1);
  EXPECT_TRUE(until(WM_TM_COMM_STATE));
}

TEST_F(Engine, AReplyIsJudgedBeforeTheQueueGoesOn) {
  Recycler device(root / "usb");
  ASSERT_TRUE(connect(1));
  std::string judged;
  const MessageWindow judge([&](const Message& message) {
    if (message.number != WM_TM_MAIN_RECV || message.first >> 16 != 'U') return 0;
    std::this_thread::sleep_for(milliseconds(2));  // a client that draws first
    judged += engine.CheckBulkMI(1, kEepromWritten, 'U', 0, 0) ? 'W' : 'R';
    return 0;
  });
  engine.SetNotifyWnd(judge.id());
  std::string asked;
  for (int round = 0; round < 20; ++round, asked += "WR") {
    engine.SetReadyForWriteEEPROM();
    ASSERT_TRUE(engine.WriteEEPROM() && engine.ReadEEPROM());
  }
  EXPECT_TRUE(becomes([&] { return judged.size() == asked.size(); }));
  EXPECT_EQ(judged, asked);
}

TEST_F(Engine, ASerialNumberReachesTheModuleInItsOwnEncoding) {
  Recycler device(root / "usb");
  ASSERT_TRUE(connect());
  engine.SetReadyForWriteEEPROM();
  engine.SetDataForWriteEEPROM(kEepromSerial, 1, "123456모듈9");
  EXPECT_EQ(run([&] { return engine.WriteEEPROM(); }), 1);
  EXPECT_EQ(frames(device.main).back().substr(2 * 28, 20), "313233343536b8f0b5e2");
}

TEST_F(Engine, TheVersionAnswerDecidesAboutEncryption) {
  Recycler device(root / "usb");
  ASSERT_TRUE(connect());
  const std::pair<Byte, const char*> cases[] = {
      {0x00, "0 0"}, {0x01, "1 0"}, {0x02, "0 0"}, {0x13, "0 0"}, {0x12, "1 1"}};
  for (const auto& [capability, settings] : cases) {
    CTmDataModel::GetInstance()->usbSettings.SetEncription("Marsk", 0);
    device.setCapability(capability);
    run([&] { return engine.VersionRead(1); });
    EXPECT_EQ(encryption(), settings) << int(capability);
  }
  engine.ReleaseCrypto(1);
  EXPECT_EQ(engine.CheckCryptoEP(2, 'A', 'V'), 1);
  EXPECT_EQ(encryption(), "0 0");
  EXPECT_EQ(engine.CheckCryptoEP(1, 'A', 'V'), 1);
  EXPECT_EQ(encryption(), "1 1");
  CTmDataModel::GetInstance()->usbSettings.SetEncription("Marsk", 0);
  device.marsk.failNext('V', "US3123");
  run([&] { return engine.VersionRead(1); });
  EXPECT_EQ(encryption(), "0 1") << "a refusal tells nothing";
  EXPECT_EQ(engine.GetErrorCode(1, 'A', 'V', 0, 0), "5US3123");
  EXPECT_EQ(engine.Finalize(), 1);
  EXPECT_EQ(encryption(), "0 0");
}

TEST_F(Engine, ASecuredRecycler) {
  SecurePeer peer;
  known::writeKeys(root.path());
  Recycler device(root / "usb", &peer);
  device.setCapability(0x12);
  giveTheHostAnAdapter();
  ASSERT_TRUE(connect());
  EXPECT_EQ(run([&] { return engine.VersionRead(1); }), 1);
  EXPECT_EQ(device.main.runs('L'), 1) << "the first command over the secure channel";
  const std::string image(300'000, 'x');
  EXPECT_EQ(run([&] { return engine.DownloadBin(file("GADDOW-MAIN", image), "MAIN", "EPAP"); }), kDownloadSent);
  EXPECT_EQ(textOf(device.marsk.image('D')), image);
  EXPECT_TRUE(until(WM_TM_MAIN_CLOSE) && until(WM_TM_MAIN_OPEN));

  device.main.forgetRequests();
  device.main.fault({.kind = FaultKind::Refuse, .times = Fault::kAlways, .mi = 0xC1, .text = "E@HOST1"});
  EXPECT_EQ(run([&] { return engine.VersionRead(1); }), 0);
  EXPECT_TRUE(until(WM_TM_MAIN_MESSAGE));
  for (const auto& frame : frames(device.main))
    EXPECT_TRUE(frame.starts_with("c0") || frame.starts_with("c1")) << frame;
}

TEST_F(Engine, ASecuredSorvel) {
  SecurePeer peer;
  known::writeKeys(root.path());
  giveTheHostAnAdapter();
  SimulatedUnit unit(root / "usb", "Sorvel", &peer);
  unit.mainMachine->with([](auto& state) { state.changes['V'] = {{169, "\x12"}}; });
  ASSERT_TRUE(connect(0, "Sorvel"));
  EXPECT_EQ(run([&] { return engine.VersionRead(1); }), 1);
  const std::string image(300'000, 'x');
  EXPECT_EQ(run([&] { return engine.DownloadBin(file("any", image), "RBU", "EPAP"); }), kDownloadSent);
  EXPECT_EQ(engine.GetLastStatusCode(), 'O');
  EXPECT_EQ(textOf(unit.mainMachine->with([](auto& state) { return state.images['d']; })), image);
}

TEST_F(Engine, DispensersAskForTheSecureChannelWithTheHostIdentity) {
  known::writeKeys(root.path());
  giveTheHostAnAdapter();
  // A good answer to the first command, but for its first byte and 400 bytes that nobody can read.
  const auto enciphered = [](const char* first) {
    return first + std::string("a80100a10100014f") + std::string(830, '4');
  };
  const struct {
    const char* word;
    std::string firstAnswer;
    std::size_t ownHeads;  // before the messages of the handshake
  } cases[] = {{"Zendar", "", 76}, {"Trilsa", enciphered("ee"), 160}, {"Wemble", enciphered("fe"), 0}};
  for (const auto& [word, firstAnswer, ownHeads] : cases) {
    SCOPED_TRACE(word);
    SecurePeer peer;
    peer.set({.ownHeads = ownHeads});
    SimulatedUnit unit(root / "usb", word, &peer);
    if (firstAnswer.empty())
      unit.mainMachine->with([](auto& state) { state.changes['V'] = {{220, "TC"}}; });
    else
      unit.main.fault({.kind = FaultKind::RawAnswer, .mi = 'V', .text = firstAnswer});
    ASSERT_TRUE(connect(0, word));
    EXPECT_EQ(run([&] { return engine.VersionRead(1); }), 1);
    EXPECT_EQ(engine.GetLastStatusCode(), firstAnswer.empty() ? 'O' : kSealed);
    EXPECT_EQ(engine.GetVersionString(1, 0).empty(), !firstAnswer.empty());

    EXPECT_EQ(run([&] { return engine.DownloadBin(file("any"), "MAIN", "EPAP"); }), kDownloadSent)
        << engine.failureOf(1);
    EXPECT_EQ(engine.GetLastStatusCode(), 'O');
    EXPECT_EQ(textOf(unit.mainMachine->with([](auto& state) { return state.images['U']; })), "FIRMWARE");
    const auto download = unit.main.requests().back().bytes;
    EXPECT_EQ(download.at(0), kSealed);
    EXPECT_EQ(download.at(5), 1) << "with the host identity";
    engine.Finalize();
  }
}

// A host that never shook hands asks a device that still has a session with another one.
TEST_F(Engine, AnEncipheredVersionAnswerLeadsToASecondRead) {
  SecurePeer peer;
  known::writeKeys(root.path());
  Recycler device(root / "usb", &peer);
  device.setCapability(1);
  ASSERT_TRUE(connect());
  EXPECT_EQ(run([&] { return engine.VersionRead(1); }), 1);
  EXPECT_EQ(encryption(), "1 0");
  engine.Finalize();
  ASSERT_TRUE(connect());
  EXPECT_EQ(encryption(), "0 0");
  run([&] { return engine.VersionRead(1); });
  EXPECT_EQ(encryption(), "1 0");
  EXPECT_EQ(engine.GetLastStatusCode(), 0xEE) << "a client must see that there is no version yet";
  EXPECT_EQ(engine.GetVersionString("MAIN", "EPAP", "") + engine.GetVersionString(1, 0), "");
  run([&] { return engine.VersionRead(1); });
  EXPECT_EQ(engine.GetLastStatusCode(), 'O');
  EXPECT_EQ(engine.GetVersionString("MAIN", "EPAP", ""), "D01.11.12");
}

// The next test runs this one from a folder with other libraries, too.
TEST_F(Engine, StartsOrSaysWhyNot) {
  engine.showMessage = [&](const std::string& text) { shown += text + engine.GetErrorCode(1, 'A', 'V', 0, 0) + '\n'; };
  for (const char* model : {"Marsk", "Ruskel"}) {
    const bool started = initialize(1, model);
    EXPECT_EQ(started, shown.empty()) << shown;
    std::cout << std::exchange(shown, {});
    EXPECT_EQ(engine.CheckReadEEPROM(), model != std::string_view("Marsk") || started);
    if (!started) {
      EXPECT_EQ(engine.DeleteDBonBC(1), 0);
    }
    EXPECT_EQ(engine.Finalize(), 1);
  }
}

TEST(Transport, AMissingOrIncompleteLibraryIsRefused) {
  TestRoot root;
  const auto program = std::filesystem::read_symlink("/proc/self/exe"), built = program.parent_path();
  std::filesystem::copy_file(program, root / "engine");
  for (const auto& entry : std::filesystem::directory_iterator(built))
    if (entry.path().extension() == ".so" && entry.path().stem() != "libQelUsb" &&
        entry.path().stem() != "libQelSerial")
      std::filesystem::create_symlink(entry.path(), root / entry.path().filename());
  const auto initialize = [&] {
    const auto command = (root / "engine").string() + " --gtest_filter=*StartsOrSaysWhyNot";
    std::FILE* output = ::popen(command.c_str(), "r");
    std::string text;
    for (char line[512]; std::fgets(line, sizeof line, output);) text += line;
    EXPECT_EQ(::pclose(output), 0) << text;
    return text;
  };
  const auto withoutAny = initialize();
  EXPECT_NE(withoutAny.find("Unable to load QELUSB.DLL: "), std::string::npos);
  EXPECT_NE(withoutAny.find("Unable to load QELSERIAL.DLL: "), std::string::npos);
  std::filesystem::create_symlink(built / "usb-stub/libQelUsb.so", root / "libQelUsb.so");
  EXPECT_NE(initialize().find("Unable to load QELUSB.DLL: it has no function QelUSB_Read_Ex"), std::string::npos);
}

TEST_F(Engine, AnUnknownModelLeavesItWithoutAUnit) {
  EXPECT_TRUE(initialize(0, "Unknown")) << "with nothing attached";
  EXPECT_EQ(engine.VersionRead(1) + engine.RebootCommandToTibrant(), 0);
  EXPECT_EQ(engine.DownloadBin(file("x"), "MAIN", ""), kDownloadNotConnected);
  EXPECT_EQ(engine.DownloadBin("/missing", "MAIN", ""), kDownloadRefused);
}

}  // namespace
