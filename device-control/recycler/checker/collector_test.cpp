// Logs and note pictures follow the commands that dwEPLog names, and whatever becomes of them, no payout changes.
#include <gmock/gmock.h>

#include <latch>
#include <random>

#include "device-control/recycler/testing/checker_rig.h"
#include "platform/testing/picture_files.h"
#include "platform/testing/small_disk.h"
#include "platform/testing/traces.h"

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

struct Collecting : testing::Test, CheckerRig {
  // All logs, and all pictures of a payout. Whole notes make each start and end slow: their list has 46 MB.
  void startWithEverything(bool wholeNotes) {
    switchOn(1);
    set(keys::kSerialNumber, "dwSaveSerialNoteImage", wholeNotes ? 0x20 : 0);
    startWith(0xB4370021);
  }
};

TEST_F(Collecting, ByDefaultTheCheckerOnlyTellsWhoItIs) {
  startReady();
  std::string number;
  EXPECT_EQ(recycler->GetTibrantSerialNo(number), 0);
  EXPECT_EQ(number + extra("BCBoot", xfs::kCdmCapabilities) + extra("BCPreLoad", xfs::kCdmCapabilities),
            "FEROW00001D010101D010100");
  bench.machine.jamAfter(1, "123456");
  EXPECT_EQ(pay({3}), xfs::kHardwareError);
  EXPECT_EQ(endAfter(""), "J U1.0 ");
  EXPECT_EQ(commandsOf("L"), "");

  changeChecker([](auto& checker) { checker.board = "00540001"; });
  set(keys::kBcConfig, "dwUSBResetTimeout", 300);
  startReady();
  EXPECT_EQ(bench.takeCheckerCommands(), "J W1.6 ");
}

TEST_F(Collecting, APayoutNeedsNoAnswerOfTheChecker) {
  bench.checkerEndpoint.leave();
  startReady();
  EXPECT_EQ(bench.takeCheckerCommands(), "J Q J J ");
  std::string number;
  EXPECT_EQ(recycler->GetTibrantSerialNo(number), xfs::kUnsupportedCommand);
  EXPECT_EQ(pay({2}), 0);
}

TEST_F(Collecting, TheLogOfAFailedPayoutComesBeforeItsReject) {
  startWith(0x40001);
  for (int run = 0; run < 100; ++run) {
    removeFiles("/Vorn/LOG/");
    bench.machine.jamAfter(4, "123456");
    ASSERT_EQ(pay({5}), xfs::kHardwareError);
    ASSERT_EQ(commandsOf("7LI"), "7LI") << "run " << run;
    ASSERT_THAT(contentOf(R"(/Vorn/LOG/\d{4}/\d\d/\d\d/Marsk_B0_5123456_7_\d{8}_\d{6}\.log$)"),
                testing::MatchesRegex("Marsk log 0, full 0, after .*7\r\n"));
  }
}

TEST_F(Collecting, SettingsChooseTheUnitsLogsAndTheirNames) {
  const struct {
    std::uint32_t bits, rbuLog, nameType;
    const char *code, *commands, *logs;  // of each file: its word, its kind, and whether it is full
  } cases[] = {{0x20040001, 1, 0, "123456", "LLL", "B0 0 0;D0 1 0;D0 2 0;"},
               {0x20000001, 1, 0, "123456", "LLL", ""},
               {0x40041001, 0, 1, "123456", "L", "TR 0 1;"},
               {0x40041001, 0, 1, "WA0001", "LL", "SEN 2 1;TR 0 1;"},  // an error of the recycling unit
               {0x00040000, 1, 0, "123456", "", ""}};
  for (const auto& [bits, rbuLog, nameType, code, commands, logs] : cases) {
    SCOPED_TRACE(formatted("%X %s", bits, code));
    set(keys::kSysConfig, "dwRBULog", rbuLog);
    set(keys::kCommon, "dwLogNameType", nameType);
    startWith(bits);
    bench.machine.failNext('7', code);
    EXPECT_EQ(pay({1}), xfs::kHardwareError);
    recycler.reset();
    EXPECT_EQ(commandsOf("L"), commands);
    std::string found;
    for (const auto& file : files("/Vorn/LOG/"))
      found += std::regex_replace(file.filename().string() + readFile(file).value(),
                                  std::regex(R"(Marsk_([^_]+)_.*log (\d), full (\d).*\r\n)"), "$1 $2 $3;");
    EXPECT_EQ(found, logs);
    removeFiles("/Vorn/LOG/");
  }
}

TEST_F(Collecting, EachLogBitFollowsItsCommandAndNoOther) {
  const std::pair<std::uint32_t, char> cases[] = {
      {0x2, '3'},   {0x4, '4'},   {0x8, 'B'},   {0x10, '2'},  {0x20, '7'},   {0x40, 'A'},    {0x80, 'I'},
      {0x100, '1'}, {0x200, '6'}, {0x400, 'E'}, {0x800, 'F'}, {0x4000, '9'}, {0x800000, 'K'}};
  for (const auto& [bit, command] : cases) {
    set(keys::kSysConfig, "dwEPLog", 0x10000000 | bit);
    ASSERT_EQ(start().Initialize(true, false), 0);
    EXPECT_EQ(recycler->PrepareDispense(), 0);
    bench.machine.rejectNext(1);
    EXPECT_EQ(pay({1}), 0);
    EXPECT_EQ(recycler->Present(), 0);
    EXPECT_EQ(retract(), 0);
    pay_in::begin(*this);
    count({{100, 1}});
    EXPECT_EQ(recycler->CashInRollBack(), 0);
    pay_in::takeOut(*this);
    count({{100, 1}});
    EXPECT_EQ(store(), 0);
    recycler.reset();

    const auto sent = commandsOf("012346789ABEFIKLTVW");
    std::string expected;
    for (const char each : sent)
      if (each != 'L') expected += each == command ? std::string{each, 'L'} : std::string{each};
    EXPECT_EQ(sent, expected) << command;
    EXPECT_THAT(sent, testing::Contains(command));
  }
}

TEST_F(Collecting, TheCheckersLogsArePacked) {
  startWith(0x80030001);
  bench.failNext('7');
  EXPECT_EQ(pay({1}), xfs::kHardwareError);
  EXPECT_EQ(endAfter("L "), "L1.0 L2.0 L ");
  EXPECT_THAT(names(R"(\.zip$)"),
              ElementsAre("Tibrant/LOG/DAY/Ferow_B0_DAYTIME.zip", "Tibrant/LOG/DAY/Ferow_EO_DAYTIME.zip",
                          "Tibrant/LOG/DAY/Ferow_F0_DAYTIME.zip"));
  EXPECT_EQ(filtered(bench.root, "gunzip -c", contentOf(R"(\.zip$)")), "Ferow log 0\r\nFerow log 2\r\nFerow log 1\r\n");

  removeFiles(R"(\.zip$)");
  bench.afterCheckerCommand = [](const DEV_CMD&, DEV_RESP& response) { response.data.resize(503); };
  startWith(0x80030001);
  bench.failNext('7');
  pay({1});
  endAfter("L ");
  EXPECT_THAT(files(R"(\.zip$)"), IsEmpty()) << "an answer without a payload";
}

TEST_F(Collecting, EachModelGivesItsPictureOfEachNote) {
  const struct {
    const char *board, *application;
    std::size_t planes;
    int kind;
    const char* extension;
    std::size_t size;
  } cases[] = {{"01020304", "V010015", 2, 3, "gbc", kNoteFile},
               {"01020304", "V010015", 4, 3, "gbc", 490'888},
               {"00540001", "V010014", 2, 3, "gbc", kNoteFile},
               {"00540001", "V010015", 2, 8, "bcd", kNoteFile},
               {"00548001", "V010015", 2, 0x13, "bcd", kNoteFile}};
  for (const auto& each : cases) {
    SCOPED_TRACE(formatted("%s %s", each.board, each.application));
    changeChecker([&](auto& checker) {
      checker.board = each.board;
      checker.application = each.application;
      checker.planes = each.planes;
    });
    startWith(0x84000000);
    ASSERT_EQ(pay({3}), 0);
    handOut();
    EXPECT_EQ(endAfter(".3 "), formatted("F1.0 F%d.1 F%d.2 F%d.3 ", each.kind, each.kind, each.kind));
    const auto pictures = files(formatted(R"(/IMG/\d{4}/\d\d/\d\d/Ferow_IM_\d{14}_00\d\.%s$)", each.extension));
    ASSERT_EQ(pictures.size(), 3u);
    for (int position = 0; const auto& picture : pictures) {
      EXPECT_EQ(fs::file_size(picture), each.size);
      EXPECT_EQ(readFile(picture)->at(136'072), ++position);
    }
    removeFiles("/IMG/");
  }
}

// On their way into the retract box they don't pass the checker again.
TEST_F(Collecting, NotesFromTheSlotGetTheirPictures) {
  startWith(0x80400000);
  ASSERT_EQ(pay({3}), 0);
  ASSERT_EQ(recycler->Present(), 0);
  ASSERT_EQ(retract(), 0);
  EXPECT_EQ(endAfter("F3.3 "), "F1.0 F3.1 F3.2 F3.3 ");
  EXPECT_EQ(files(R"(\.gbc$)").size(), 3u);
}

// The 'K' that puts the note away stops the first job, and asks again.
TEST_F(Collecting, ARejectedNoteAloneGetsAPicture) {
  const std::pair<const char*, std::set<std::string>> cases[] = {
      {"01020304", {"Tibrant/IMG/DAY/Ferow_IM_DAYTIME_002.gbc"}},
      {"00540001", {"Tibrant/IMG/DAY/Ferow_IM_DAYTIME_002.gbc", "Tibrant/IMG/DAY/Ferow_IM_DAYTIME_002.bcd"}}};
  for (const auto& [board, pictures] : cases) {
    changeChecker([board](auto& checker) {
      checker.board = board;
      checker.application = "V010015";
    });
    bench.afterCommand = [&](char mi, DEV_RESP&) {
      if (mi == 'K') bench.takeCheckerCommands();
    };
    startWith(0x80200000);
    bench.machine.rejectNext(1, 1);
    ASSERT_EQ(pay({1, 1}), 0);
    handOut();
    endAfter(pictures.size() == 1 ? "F3.2 " : "F8.2 ");
    EXPECT_EQ(names("/IMG/"), pictures);
    removeFiles("/IMG/");
  }
}

TEST_F(Collecting, APayoutDoesNotWaitForThePicturesOfTheLast) {
  startWith(0x84000000);
  std::atomic<int> pictures = 0;
  bench.afterCheckerCommand = [&](const DEV_CMD& command, DEV_RESP&) {
    if (command.parameter[1] != 3) return;
    ++pictures;
    pictures.notify_all();
    std::this_thread::sleep_for(200ms);
  };
  ASSERT_EQ(pay({200}), 0);
  handOut();
  pictures.wait(0);
  const int before = pictures;
  int waitedFor = -1;
  bench.afterCommand = [&](char mi, DEV_RESP&) {
    if (mi == '7') waitedFor = pictures - before;
  };
  ASSERT_EQ(pay({1}), 0);
  recycler.reset();
  EXPECT_LT(waitedFor, 20) << "none but the one under way, unless this thread was held up";
}

TEST_F(Collecting, NoFaultOfPicturesOrLogsTouchesThePayout) {
  constexpr std::size_t kFirstPacket = 501, kRecord = 41'216;
  using Damage = std::function<void(const DEV_CMD&, DEV_RESP&)>;
  const auto block = [](std::function<void(std::vector<Byte>&)> change) -> Damage {
    return [change](const DEV_CMD& command, DEV_RESP& response) {
      if (command.bulkMi == 'F' && command.parameter[1] == 4) change(response.data);
    };
  };
  const auto imagesOf = [&](std::uint32_t side) {
    return block([side](auto& data) {
      for (std::size_t record = kFirstPacket; record < data.size(); record += kRecord)
        for (const std::size_t place : {16, 18, 124, 126}) putNumber(data, record + place, 2, side);
    });
  };
  const auto answersOf = [](std::size_t size) -> Damage {
    return [size](const DEV_CMD&, DEV_RESP& response) { response.data.resize(size - 11); };
  };
  const struct {
    const char* name;
    Damage damage;
    const char* trace;
    std::size_t serialPictures;
  } cases[] = {
      {"short block", block([](auto& data) { data.resize(kFirstPacket + kRecord - 1); }), "mismatch data", 0},
      {"301 records", block([](auto& data) { data.resize(kFirstPacket + 301 * kRecord); }), "ImageCount(301)", 3},
      {"huge images", imagesOf(5000), "doesn't fit its area: 5000 x 5000", 0},
      {"empty images", imagesOf(0), "doesn't fit its area: 0 x 0", 0},
      {"512 bytes", answersOf(512), "", 0},
      {"700 bytes", answersOf(700), "", 0},
      {"900 bytes", answersOf(900), "", 0},
      {"65,535 notes",
       [](const DEV_CMD& command, DEV_RESP& response) {
         if (command.bulkMi == 'F' && command.parameter[1] == 1) putNumber(response.data, 5, 2, 65'535);
       },
       "", 3},
      {"it leaves", block([&](auto&) { bench.checkerEndpoint.leave(); }), "Failed to _GetBcImageRead with return", 3},
      {"no folders", [](auto&, auto&) {}, "Could not write", 0}};
  startWithEverything(true);
  for (const auto& [name, damage, trace, serialPictures] : cases) {
    SCOPED_TRACE(name);
    if (name == std::string_view("no folders")) {
      for (const auto* folder : {"Oscavel/Exe/Tibrant", "Oscavel/Exe/Vorn"}) {
        std::error_code none;
        fs::rename(bench.root / folder, bench.root / (folder + std::string("-before")), none);
        replaceFile(bench.root / folder, "a file in its place");
      }
    }
    ASSERT_EQ(recycler->ConnectDevice(), 0);
    bench.afterCheckerCommand = damage;
    EXPECT_EQ(pay({2, 1}), 0);
    EXPECT_EQ(delivered.amount, 250u);
    EXPECT_EQ(bench.notesInSlot() + bench.notesInEscrow(), 3);
    EXPECT_EQ(differences(), "");
    EXPECT_EQ(recycler->GetStatusFlags(), 0);
    EXPECT_EQ(inIni("Value"), "100 100 50 ");
    EXPECT_EQ(static_cast<std::size_t>(std::ranges::count(inIni("ImageFile"), '.')), serialPictures);
    handOut();
    recycler->DisconnectDevice();  // ends the jobs
    EXPECT_THAT(tracesOf(bench.root), HasSubstr(trace));
    bench.afterCheckerCommand = [](auto&, auto&) {};
    bench.checkerEndpoint.comeBack();
  }
}

TEST_F(Collecting, PicturesLeaveRoomForTheRecord) {
  const SmallDisk disk(bench.root / "Oscavel/Exe", 35'000);
  if (!disk) GTEST_SKIP() << "needs the right to mount";
  startWith(0x84000000);
  ASSERT_EQ(pay({120}), 0);
  handOut();
  endAfter("F3.120 ");
  EXPECT_THAT(files(R"(\.gbc$)"), testing::Not(IsEmpty()));
  EXPECT_THAT(tracesOf(bench.root), HasSubstr("_120.gbc: No space left"));
  startWith(0);
  EXPECT_EQ(pay({1}), 0);
  EXPECT_EQ(recycler->Present(), 0);
  recycler.reset();
}

TEST_F(Collecting, ALateAnswerPassesForNoOtherPicture) {
  startWith(0x84000000);
  // The host reads another answer and is told of a time-out: the true one still lies in the checker.
  bench.checkerEndpoint.fault({.kind = FaultKind::OldAnswerFirst, .mi = 'F'});
  std::atomic<bool> isLate = false;
  bench.afterCheckerCommand = [&](const DEV_CMD&, DEV_RESP& response) {
    if (!isLate.exchange(true)) response = {.result = kResultTimeOut};
    isLate.notify_all();
  };
  ASSERT_EQ(pay({3}), 0);
  isLate.wait(false);
  handOut();
  ASSERT_EQ(pay({3}), 0);
  endAfter("F3.3 ");
  std::vector<int> notes;
  for (const auto& picture : files(R"(\.gbc$)")) notes.push_back(readFile(picture)->at(136'072));
  EXPECT_THAT(notes, ElementsAre(1, 2, 3));
}

TEST_F(Collecting, NoPayoutWaitsForTheEndOfAnExchangeWithTheChecker) {
  set(keys::kBcConfig, "dwTimeout4SerialImage", 20);
  set(keys::kSysConfig, "dwTerminateThreadTimeOut", 20);
  switchOn(1, 0x20);
  startWith(0x84000000);
  std::latch answers(1);
  bench.afterCheckerCommand = [&](const DEV_CMD& command, DEV_RESP&) {
    if (command.parameter[1] != 1) answers.wait();  // the summary comes, no picture does
  };
  for (int payout = 0; payout < 3; ++payout) {
    EXPECT_EQ(pay({2}), 0);
    EXPECT_EQ(inIni("Value") + inIni("ImageFile"), "100 100   ");
    handOut();
  }
  EXPECT_EQ(pay({1}), 0);
  EXPECT_EQ(recycler->Reject(), 0);
  answers.count_down();
  recycler.reset();
  EXPECT_THAT(files(R"(\.(gsn|gbc)$)"), IsEmpty()) << "what comes so late may be of other notes";
}

// 200 payouts, in runs that are short enough for the thread sanitizer.
struct Ending : Collecting, testing::WithParamInterface<unsigned> {};
INSTANTIATE_TEST_SUITE_P(Seeds, Ending, testing::Range(0u, 8u));

TEST_P(Ending, AtAnyMomentLeavesWholeFiles) {
  constexpr int kPayouts = 25;
  std::mt19937 random(GetParam());
  std::set<std::string> kinds;
  for (int payout = 1; payout <= kPayouts; ++payout) {
    if (!recycler) startWithEverything(payout == 1 && GetParam() % 4 == 0);
    ASSERT_EQ(pay({1, random() % 2 == 0}), 0);
    handOut();
    if (payout < kPayouts && random() % 10 != 0) continue;

    std::this_thread::sleep_for(std::chrono::microseconds(random() % 3000));
    recycler.reset();
    for (const auto& file : files("/Exe/(Tibrant|Vorn)/")) {
      const std::string kind = file.extension();
      kinds.insert(kind);
      EXPECT_TRUE(kind != ".gbc" || fs::file_size(file) == kNoteFile) << file;
      EXPECT_TRUE(kind != ".gsn" || !jpegIn(file).empty()) << file;
      EXPECT_TRUE(kind != ".log" || readFile(file)->ends_with("\r\n")) << file;
    }
    if (const auto packed = contentOf(R"(\.zip$)"); !packed.empty()) filtered(bench.root, "gunzip -t", packed);
    for (const auto* folder : {"Oscavel/Exe/Tibrant", "Oscavel/Exe/Vorn"}) fs::remove_all(bench.root / folder);
  }
  EXPECT_THAT(kinds, testing::IsSubsetOf({".gbc", ".gsn", ".list", ".log", ".txt", ".zip"}));
  EXPECT_THAT(kinds, testing::IsSupersetOf({".gsn", ".log"}));
  start();
  EXPECT_EQ(differences(), "");
}

}  // namespace
