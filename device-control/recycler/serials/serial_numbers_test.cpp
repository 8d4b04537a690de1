// The step after each command, in front of the simulated device: lists, retracts, the worker, and what goes wrong.
#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>
#include <future>
#include <random>
#include <thread>

#include "device-control/recycler/serials/list_files.h"
#include "device-control/recycler/testing/serials_rig.h"
#include "platform/testing/traces.h"

using testing::ContainsRegex;

namespace {

struct Serials : testing::TestWithParam<int>, SerialsRig {
  Serials() : SerialsRig(GetParam()) {}
};
INSTANTIATE_TEST_SUITE_P(Codes, Serials, testing::Values(40, 128));

struct SerialsOnce : testing::Test, SerialsRig {
  SerialsOnce() : SerialsRig(40) {}

  void changeList(std::function<void(DEV_RESP&)> change) {
    bench.afterCommand = [change](char mi, DEV_RESP& response) {
      if (mi == 'G') change(response);
    };
  }
};

TEST_P(Serials, AreOffByDefault) {
  ASSERT_EQ(start().Initialize(true, false), 0);
  ASSERT_EQ(pay({2}), 0);
  ASSERT_EQ(retract(), 0);
  EXPECT_EQ(commandsOf("GH"), "");
  EXPECT_EQ(contentOf("SERIALNUMBERS|SNRInfo|FSN|SPSerialNo"), "");
}

TEST_P(Serials, APayoutLeavesItsList) {
  switchOn(0);
  startReady();
  bench.machine.rejectNext(1);
  ASSERT_EQ(pay({3}), 0);
  EXPECT_EQ(commandsOf("7GK"), "7GK");
  const std::string list =
      "001,AB00000001,21,00\r\n001,AB00000001,21,00\r\n002,AB00000002,00,00\r\n002,AB00000002,00,00\r\n"
      "003,AB00000003,00,00\r\n003,AB00000003,00,00\r\n004,AB00000004,00,00\r\n004,AB00000004,00,00\r\n";
  EXPECT_EQ(contentOf(R"(SERIALNUMBERS/\d{4}/\d\d/\d\d/OUT/Ferow_SERIALNUMBERLIST_\d{6}\.list$)"), list + "\x9E\x1F");
  EXPECT_EQ(transactions(), "OUT_004_O_0000000300______\r\n");
  EXPECT_EQ(extra("SerialNumberLists"), list);
  EXPECT_EQ(extra("NoteIDs"), "001,001,001,001");
}

TEST_F(SerialsOnce, EachPassageHasItsLineWithItsAmount) {
  switchOn(0);
  Qel_SetRegIntValue(keys::kCommon, "dwP6Control", 3);
  Qel_SetRegIntValue(keys::kCommon, "dwP6Level2StackPosition", 0x200);  // so all notes pass the bill checker
  Qel_SetRegStringValue(keys::kCommon, "Field2", "T7");
  startReady();
  pay_in::begin(*this);
  count({{100, 2}});
  count({{50, 1}, {0, 1}});
  pay_in::takeOut(*this);
  count({{0, 1}});
  pay_in::takeOut(*this);
  ASSERT_EQ(store(), 0);
  pay_in::begin(*this);
  count({{20, 1}});
  ASSERT_EQ(recycler->CashInRollBack(), 0);
  ASSERT_EQ(retract(), 0);
  std::array<bool, kUnits> tested{false, true, true, true, true};
  bool completed;
  ASSERT_EQ(recycler->TestCashUnit({.area = kToRejectUnit}, tested, completed), 0);
  NoteCounts requested{1}, taken{};
  TakenNotes notes;
  ASSERT_EQ(recycler->Takeup(requested, taken, notes, false), 0);
  EXPECT_EQ(transactions(),
            "IN_002_O_0000000200___T7__\r\nIN_002_O_0000000050___T7__\r\nIN_001_O_0000000000___T7__\r\n"
            "STORE_003_O_0000000250___T7__\r\n"
            "IN_001_O_0000000020___T7__\r\nROLLBACK_001_O_0000000020___T7__\r\n"
            "CSMRETRACT_001_O_0000000020___T7__\r\nTERETRACT_001_O_0000000020___T7__\r\n"
            "OUT_001_O_0000000100___T7__\r\nTERETRACT_001_O_0000000100___T7__\r\n");
}

TEST_F(SerialsOnce, RecordsNeedMoreThanTheList) {
  const struct {
    const char* name;
    int images, checker;
    bool jams, recorded;
  } cases[] = {{"all on", 0x20, 1, false, true},
               {"only other passages", 0x1E, 1, false, false},
               {"no bill checker", 0x20, 0, false, false},
               {"after errors only", 0x01, 1, false, false},
               {"an error", 0x01, 1, true, true}};
  for (const auto& [name, images, checker, jams, recorded] : cases) {
    SCOPED_TRACE(name);
    switchOn(1, images);
    Qel_SetRegIntValue(keys::kSysConfig, "dwBillChecker", checker);
    startReady();
    bench.machine.giveSerials({"X1", "X2"});
    if (jams) bench.machine.jamAfter(1, "123456");
    EXPECT_EQ(pay({2}), jams ? xfs::kHardwareError : 0);
    EXPECT_THAT(commandsOf("7G"), testing::StartsWith("7G"));
    // The reject that clears the failed payout away leaves its records alone.
    EXPECT_EQ(inIni("SerialNumber"), recorded ? "X1 X2 " : "");
  }
  bench.machine.with([](marsk::State& state) { state.readsSerialNumbers = false; });
  startReady();
  EXPECT_EQ(pay({1}), 0);
  EXPECT_EQ(commandsOf("G"), "");
}

TEST_F(SerialsOnce, ListsAreEncipheredAndNeverPlainInstead) {
  PassedNotes passed{.passage = Passage::Count, .time = {2024, 3, 27, 14, 5, 9}, .amount = 12345};
  passed.notes.assign(12, {{.code = {{1, 1, 1}}, .level = 4, .rejectCode = 0x1A, .information = {}}});
  const SerialList list{{7, "", ""}};
  Qel_SetRegStringValue(keys::kSysConfig, "KeyManagement", "12345678");
  writeListFiles(CQelVornProperty(), list, passed);
  EXPECT_EQ(hexText(bytesOf(contentOf("2024/03/27/TransactionInfo_27.txt"))),
            "782d1b65c5c0804b4d0446d00cdc6a4e5eef3091d5450ab329ff75ecd25ed04c701848157460ac9b");
  // "007,,1A,00" twice and the sum, as openssl enciphers them.
  EXPECT_EQ(hexText(bytesOf(contentOf("2024/03/27/IN/Ferow_SERIALNUMBERLIST_140509.list"))),
            "c9c9989b8392eca4f71da50a3a1ab51b5fd775ec79ef2e54e2dd732a56d584e2");

  // No key can be drawn while the settings can't be changed.
  Qel_SetRegStringValue(keys::kSysConfig, "KeyManagement", "");
  std::filesystem::remove(bench.root / "keys/serial-numbers.key");
  std::filesystem::remove(bench.root / "settings.ini.lock");
  std::filesystem::create_directory(bench.root / "settings.ini.lock");
  const CQelVornProperty withoutKey;
  ASSERT_EQ(withoutKey.GetKeyManagement(), "");
  passed.time.day = 28;
  writeListFiles(withoutKey, list, passed);
  EXPECT_EQ(contentOf("2024/03/28"), "");
}

TEST_P(Serials, ARetractListsItsNotesFromTheLastToTheFirst) {
  switchOn(1);
  startReady();
  std::string backwards;
  for (int i = 12; i >= 1; --i) backwards += formatted("AB%08d ", i);
  ASSERT_EQ(pay({12}), 0);
  ASSERT_EQ(recycler->Present(), 0);
  ASSERT_EQ(retract(), 0);
  EXPECT_EQ(inIni("SerialNumber"), backwards);
  EXPECT_EQ(inIni("OperationType"), "05 ");
  EXPECT_THAT(items(kGenuine), testing::StartsWith("1:AB00000012 1:AB00000011 "));

  // These never lay in the slot: the numbers of the retract before aren't theirs.
  pay_in::begin(*this);
  count({{100, 2}});
  ASSERT_EQ(retract(), 0);
  EXPECT_EQ(inIni("SerialNumber"), "");

  ASSERT_EQ(pay({0, 0, 3, 0, 1}), 0);
  ASSERT_EQ(recycler->Reject(), 0);
  std::string values;
  for (const char* name : {"100", "50", "20", "10", "NG"}) values += extra(name, xfs::kCdmPresentStatus) + ' ';
  EXPECT_EQ(values, "0 0 3 0 1 ");
  EXPECT_EQ(inIni("Value"), "5 20 20 20 ");
}

TEST_F(SerialsOnce, ARetractWalksOnlyOverNotesThatItHasRead) {
  switchOn(2);
  startReady();
  pay_in::begin(*this);
  count({{100, 2}});
  pay_in::putIn(*this, {{50, 2}});
  ASSERT_EQ(retract(), 0);
  EXPECT_EQ(inIni("SNR-Number"), "AB00000004 AB00000003 ") << "though the units have gained four";

  ASSERT_EQ(pay({2}), 0);
  bench.failNext('B');
  EXPECT_EQ(retract(), xfs::kHardwareError);
  EXPECT_EQ(inIni("Total-Records"), "0 ") << "none has arrived";
}

TEST_F(SerialsOnce, ARetractThatFailsHalfWayNamesOnlyNotesThatHaveArrived) {
  switchOn(1);
  startReady();
  pay_in::begin(*this);
  count({{100, 2}});
  pay_in::putIn(*this, {{50, 2}});
  bench.afterCommand = [&](char mi, DEV_RESP&) {
    if (mi == 'A') bench.failNext('B');
  };
  EXPECT_EQ(retract(), xfs::kHardwareError);
  EXPECT_EQ(extra("100", xfs::kCdmPresentStatus) + extra("50", xfs::kCdmPresentStatus), "20");
  EXPECT_EQ(inIni("SerialNumber"), "") << "the notes from the slot are still in the escrow";
}

TEST_F(SerialsOnce, ARetractWithAListThatIsCutOffKeepsEachNoteInItsPlace) {
  switchOn(1);
  startReady();
  ASSERT_EQ(pay({1, 1, 1}), 0);
  changeList([](DEV_RESP& response) { response.data.resize(14 + 24); });
  ASSERT_EQ(retract(), 0);
  EXPECT_EQ(items(kGenuine), "3: 2: 1:AB00000001");
}

TEST_F(SerialsOnce, ANoteThatWasNotReadHasNoNumberAnywhere) {
  for (const int worker : {0, kByWorker}) {
    SCOPED_TRACE(worker);
    switchOn(1, kRecords | kPlain | worker);
    Qel_SetRegIntValue(keys::kCommon, "dwEnableGetItemInfo", 1);
    startReady();
    ASSERT_EQ(pay({2}), 0);
    bench.machine.giveSerials({"", "X2"});
    if (worker) bench.endpoint.fault({.kind = FaultKind::Slow, .argument = 500, .mi = 'G'});
    ASSERT_EQ(pay({1, 1}), 0);
    EXPECT_EQ(inIni("SerialNumber"), " X2 ");
    EXPECT_EQ(items(kGenuine), "1: 2:X2");
    EXPECT_EQ(extra("BillSn"), ",X2,");
    EXPECT_THAT(extra("SerialNumberLists"), testing::StartsWith("001,,00,00\r\n"));
  }
}

TEST_F(SerialsOnce, TheNextCommandThatMovesNotesWaitsForTheList) {
  switchOn(0, kPlain | kByWorker);  // no records wait for it
  startReady();
  bench.endpoint.fault({.kind = FaultKind::Slow, .argument = 50, .times = Fault::kAlways, .mi = 'G'});
  for (int i = 0; i < 5; ++i) {
    bench.machine.rejectNext(1);
    ASSERT_EQ(pay({1}), 0);
    ASSERT_EQ(commandsOf("7GK"), "7GK");
    EXPECT_EQ(extra("NoteIDs"), "001,001") << "not the one note of the reject";
  }
}

TEST_F(SerialsOnce, AListThatComesTooLateLeavesTheRecordsWithoutNumbers) {
  switchOn(1, kRecords | kPlain | kByWorker);
  Qel_SetRegIntValue(keys::kBcConfig, "dwTimeout4SerialImage", 20);
  startReady();
  extraValues.publish(xfs::kCimStatus, "SerialNumberLists", "of the command before");
  std::promise<void> paid;
  changeList([late = paid.get_future().share()](DEV_RESP&) { late.wait(); });
  EXPECT_EQ(pay({2}), 0);
  EXPECT_EQ(items(kGenuine), "1: 1:");
  EXPECT_EQ(extra("SerialNumberLists"), "");
  paid.set_value();
  recycler.reset();
  EXPECT_EQ(inIni("SerialNumber"), "  ");
}

TEST_F(SerialsOnce, ABadListNeverTouchesThePayout) {
  using Data = std::vector<Byte>;
  constexpr std::size_t kCount = 12, kFirst = 14, kEntry = 24;
  const struct {
    const char* name;
    std::function<void(DEV_RESP&)> change;
    std::string numbers;
    int lines;
  } cases[] = {
      {"an error", [](DEV_RESP& r) { r.result = kResultDeviceError; }, "  ", 0},
      {"no data", [](DEV_RESP& r) { r.data.clear(); }, "  ", 0},
      {"no entries", [](DEV_RESP& r) { putNumber(r.data, kCount, 2, 0); }, "  ", 0},
      {"cut in the second entry", [](DEV_RESP& r) { r.data.resize(kFirst + 2 * kEntry - 1); }, "X000000001  ", 2},
      {"cut in a position", [](DEV_RESP& r) { r.data.resize(kFirst + kEntry + 1); }, "X000000001  ", 2},
      {"65,535 entries",
       [](DEV_RESP& r) {
         putNumber(r.data, kCount, 2, 0xFFFF);
         for (int i = 0; i < 400; ++i) r.data.insert(r.data.end(), {9, 0, 1, 'Z', 0});
       },
       "X000000001 X000000002 ", 600},
      {"a text that would break the files",
       [](DEV_RESP& r) {
         Data text(255, 'y');
         std::ranges::copy(std::string_view("A\r\n[B]\nC=1"), text.begin());
         r.data.resize(kFirst + 2);
         for (int i = 0; i < 2; ++i) r.data.push_back(255), r.data.insert(r.data.end(), text.begin(), text.end());
       },
       "A??[B]?C=1yyyyyyyyyyy  ", 2},
  };
  switchOn(1);
  startReady();
  for (const auto& [name, change, numbers, lines] : cases) {
    SCOPED_TRACE(name);
    changeList([](DEV_RESP&) {});
    ASSERT_EQ(pay({1}), 0);
    changeList(change);
    bench.machine.giveSerials({"X000000001", "X000000002"});
    EXPECT_EQ(pay({2}), 0);
    EXPECT_EQ(delivered.amount, 200u);
    EXPECT_EQ(differences(), "");
    EXPECT_EQ(recycler->GetStatusFlags(), 0);
    EXPECT_EQ(inIni("SerialNumber"), numbers);
    EXPECT_EQ(ini().sections().size(), 3u);
    EXPECT_EQ(std::ranges::count(extra("SerialNumberLists"), '\n'), lines);
  }
}

TEST_F(SerialsOnce, FilesThatCanNotBeWrittenAreNamed) {
  switchOn(1);
  setBank(2);
  Qel_SetRegIntValue(keys::kSerialNumber, "dwSaveFsnFile", 1);
  Qel_SetRegIntValue(keys::kCommon, "dwUseSnMdb", 1);
  for (const char* folder : {"WSAP", "SPSerialNo", "Oscavel/Exe/Tibrant"}) replaceFile(bench.root / folder, "a file");
  startReady();
  recycler->SetTransInfo({"J1", ""});
  EXPECT_EQ(pay({2}), 0);
  const auto traces = tracesOf(bench.root);
  for (const char* file : {"[0-9]\\.list", "TransactionInfo_", "SNRInfo\\.ini", "Data/[0-9]+\\.txt", "GZH", "\\.mdb"})
    EXPECT_THAT(traces, ContainsRegex(formatted("ERROR[^\n]*Could not (write|append)[^\n]*%s", file)));
}

TEST_F(SerialsOnce, AFullDiskLeavesNoPieceOfALine) {
  constexpr std::size_t kSize = 8'000'000;  // more than any other file has
  switchOn(1);
  setBank(2);
  startReady();
  ASSERT_EQ(pay({1}), 0);
  std::vector<std::filesystem::path> growing;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(bench.root.path()))
    if (std::regex_search(entry.path().native(), std::regex(R"((/Data/\d{8}|TransactionInfo_\d\d)\.txt$)")))
      growing.push_back(entry);
  ASSERT_EQ(growing.size(), 2u);
  for (const auto& file : growing) std::filesystem::resize_file(file, kSize);

  rlimit before;
  ::getrlimit(RLIMIT_FSIZE, &before);
  const rlimit full{kSize + 20, before.rlim_max};
  std::signal(SIGXFSZ, SIG_IGN);
  ::setrlimit(RLIMIT_FSIZE, &full);
  const int result = pay({2});
  ::setrlimit(RLIMIT_FSIZE, &before);
  EXPECT_EQ(result, 0);
  for (const auto& file : growing) EXPECT_EQ(std::filesystem::file_size(file), kSize) << file;
}

TEST_F(SerialsOnce, AReaderAlwaysFindsAWholeFile) {
  switchOn(2);
  startReady();
  ASSERT_EQ(pay({1}), 0);
  std::jthread reader([&](const std::stop_token& stop) {
    while (!stop.stop_requested()) {
      ASSERT_TRUE(ini().get("General-Info", "Operation-Time"));
      std::this_thread::yield();
    }
  });
  for (int i = 0; i < 200; ++i) ASSERT_EQ(pay({1}), 0);
}

TEST_F(SerialsOnce, TheEndWaitsForTheWorker) {
  switchOn(0, kPlain | kByWorker);
  startReady();
  std::minstd_rand random(1);
  for (int i = 0; i < 200; ++i) {
    bench.endpoint.fault({.kind = FaultKind::Slow, .argument = static_cast<int>(random() % 4), .mi = 'G'});
    ASSERT_EQ(pay({1}), 0);
    if (random() % 2) status();
    if (random() % 16 == 0) startReady();
  }
  recycler.reset();
  EXPECT_EQ(std::ranges::count(transactions(), '\n'), 200);
}

}  // namespace
