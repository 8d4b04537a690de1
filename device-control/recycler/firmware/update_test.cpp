// The start of a recycler that finds files in its download folder.
#include <sys/fsuid.h>
#include <unistd.h>

#include <set>

#include "device-control/recycler/testing/firmware_images.h"
#include "device-control/recycler/testing/marsk_rig.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"
#include "platform/testing/traces.h"

namespace fs = std::filesystem;
using Checker = SimulatedFerow::State;

namespace {

// At first the main board runs D011112 and the recycling unit D010203. The checker, of model 02, runs D010305 and has
// the database USD-REAL V010203 in its third place.
struct Rig : MarskRig {
  explicit Rig(std::string_view folderName = "images") : MarskRig(128), folder(bench.root / folderName) {
    GetTraceViewer().level = 2;
    Qel_SetRegIntValue(keys::kSysConfig, "dwBillChecker", 1);
    Qel_SetRegStringValue(keys::kCommon, "EPDownloadDir", folder.string());
    bench.afterCommand = [this](char mi, DEV_RESP&) {
      if (mi == 'D' || mi == 'd' || mi == 'u') note(bench.lastSent(mi).data);
    };
    bench.afterCheckerCommand = [this](const DEV_CMD& command, DEV_RESP&) {
      if (command.commandClass == 'Q')
        sent += "reboot ";
      else if (command.bulkMi == 'D' && command.parameter[1] == kDeletesDatabase)
        sent += formatted("delete%d ", command.parameter[2]);
      else if (command.bulkMi == 'D')
        note(command.data.subspan(2));
    };
  }
  void note(std::span<const Byte> image) {
    const auto text = textOf(image);
    if (const auto end = text.find('\n'); end < 32) sent.append(text.substr(0, end)) += ' ';
  }
  int update() { return start().Initialize(true, false); }

  template <class Change>
  void device(Change change) {
    bench.machine.with(change);
  }
  void checker(std::string board, std::string application = "V010001") {
    bench.checker.with([&](Checker& state) { state.board = board, state.application = application; });
  }
  void refuse(char mi, int times = Fault::kAlways) {
    bench.endpoint.fault({.kind = FaultKind::Refuse, .times = times, .mi = mi, .text = "E123456"});
  }
  bool traced(std::string_view line) const { return tracesOf(bench.root).find(line) != std::string::npos; }
  void expectPayout() {
    EXPECT_EQ(recycler->GetStatusFlags(), 0);
    EXPECT_EQ(recycler->Dispense({2}, false, delivered), 0);
    EXPECT_EQ(delivered.amount, 200u);
    EXPECT_EQ(differences(), "");
  }

  const fs::path folder;
  std::string sent;  // the first line of each image, and what else the checker was told
};

void setOption(int option) { Qel_SetRegIntValue(keys::kVorn, "EPDownloadOption", option); }
void setRetries(int count) { Qel_SetRegIntValue(keys::kCommon, "EPDownloadRetryCount", count); }
void setCurrencies(std::string_view list) { Qel_SetRegStringValue(keys::kBcConfig, "Currency", list); }
void addTestNotes(Rig& rig) {
  rig.bench.checker.with([](Checker& state) { state.databases[0] = {true, "010000", false, 2, "EUR"}; });
}

struct Case {
  struct File {
    std::string name, label;
    std::string becomes = name;  // empty: it is deleted
  };
  std::string name;
  void (*prepare)(Rig&);
  std::vector<File> files;
  std::string sent;
  std::string trace = "";
};
void PrintTo(const Case& each, std::ostream* out) { *out << each.name; }
void asItIs(Rig&) {}

const Case kCases[] = {
    {"NewestOfSeveral",
     asItIs,
     {{"a-EPAP-Marsk-MAINBD-D011113.bin", "main=D011113", ""},
      {"b-epap-marsk-mainbd-d011115.BIN", "main=D011115"},
      {"._b-EPAP-Marsk-MAINBD-D011115.bin", "its companion, which some systems write"},
      {"c-EPAP-Marsk-MAINBD-D011114.bin", "main=D011114", ""},
      {"d-EPAP-Marsk-MAINBD-D011115.bin", "the same again", ""},
      {"EPAP-Marsk-MAINBD-X011116.bin", "no version", ""},
      {"EPAP-Marsk-MAINBD.bin", "none at all", ""}},
     "main=D011115 "},
    {"OtherFilesStay",
     asItIs,
     {{"VornOPERATIONINFO.dat", "x"},
      {"EPAP-Marsk-MAINBD-D011113.bin.part", "x"},
      {"EPAP-Marsk-MAINBD-D011113.dat", "x"},
      {"EPAP-Marsk-MAINBD-D011114.bin/EPAP-Marsk-MAINBD-D011113.bin", "x"},
      {"EPAP-Tibrant54-old.bin", "of another model"},
      {"a.bin", "x"}},
     ""},
    {"NotNewer",
     asItIs,
     {{"EPAP-Marsk-MAINBD-D011112.bin", "equal"}, {"EPAP-Marsk-RBUBD-D010202.bin", "older"}},
     "",
     "Firmware version equal or greater than Bin file version"},
    {"ImageThatChangesNothing", asItIs, {{"EPAP-Marsk-MAINBD-D011113.bin", "idle"}}, "idle idle idle idle "},
    {"AllInTheirOrder",
     [](Rig& rig) { rig.bench.fit(OuterKind::Tessly); },
     {{"EPAP-Marsk-MAINBD-D011113.bin", "main=D011113"},
      {"EPAP-Marsk-RBUBD-D010204.bin", "rbu=D010204"},
      {"EPAP-Marsk-Quess-V020000.bin", "for the other shutter"},
      {"EPAP-Wirra-SUSB-V010002.bin", "shutter=V010002"},
      {"EPPL-Tibrant02-D010101.bin", "preloader=D010101"},
      {"EPBT-Tibrant02-D010102.bin", "boot=D010102"},
      {"EPAP-Tibrant02-V000001.bin", "application=V000001"},
      {"EPDB-Tibrant02-USD-REAL-V010204.dat", "USD=V010204"},
      {"EPFP-Tibrant02-01020305.bin", "board=01020305"},
      {"EPFP-Tibrant02-V010204.bin", "no version of an FPGA", ""}},
     "board=01020305 USD=V010204 application=V000001 boot=D010102 preloader=D010101 shutter=V010002 rbu=D010204 "
     "main=D011113 reboot "},
    {"OnlyWhatIsFitted",
     [](Rig& rig) {
       rig.bench.fit(OuterKind::Usb);
       Qel_SetRegIntValue(keys::kSysConfig, "dwBillChecker", 0);
       setCurrencies("USD");
       addTestNotes(rig);
     },
     {{"EPAP-Wirra-SUSB-V020000.bin", "x"}, {"EPAP-Wirra-SUSB.bin", "x"}, {"EPAP-Tibrant02-V020000.bin", "x"}},
     ""},
    {"ByProcessor",
     [](Rig& rig) { rig.device([](marsk::State& state) { state.boards = {2, 0}; }); },
     {{"EPAP-Marsk-MAINBD-D011114.bin", "x"},
      {"EPAP-MarskTI-MAINBD-D011113.bin", "main=D011113"},
      {"EPAP-Marsk-RBUBD-D010204.bin", "rbu=D010204"},
      {"EPAP-MarskTI-RBUBD-D010205.bin", "x"}},
     "rbu=D010204 main=D011113 "},
    {"BlankRecyclingUnit",
     [](Rig& rig) { rig.device([](marsk::State& state) { state.versions.recyclingUnit = "VXXXXXX"; }); },
     {{"EPAP-Marsk-RBUBD-V000001.bin", "rbu=V000001"}},
     "rbu=V000001 "},
    {"UnreadableVersion",
     [](Rig& rig) { rig.checker("01020304", "???????"); },
     {{"EPAP-Tibrant02-V020000.bin", "x"}},
     "",
     "Firmware version is invalid"},

    {"OptionOffStillDeletesDatabases",
     [](Rig& rig) { setOption(0), addTestNotes(rig); },
     {{"EPAP-Marsk-MAINBD-D011113.bin", "x"}, {"EPAP-Marsk-MAINBD.bin", "x"}},
     "delete1 reboot "},
    {"OptionDifferent",
     [](Rig&) { setOption(2); },
     {{"EPAP-Marsk-MAINBD-D011112.bin", "running", ""},
      {"z-EPAP-Marsk-MAINBD-D011113.bin", "main=D011113"},
      {"EPAP-Marsk-RBUBD-D010203.bin", "running"},
      {"EPAP-Tibrant02-D010304.bin", "application=D010304"}},
     "application=D010304 main=D011113 reboot "},
    {"DowngradeDeletes",
     asItIs,
     {{"EPAP-Marsk-RBUBD-D010204.bin", "rbu=D010100", ""}},
     "rbu=D010100 ",
     "Firmware has been downgraded"},
    {"DowngradeRenames",
     [](Rig&) { Qel_SetRegIntValue(keys::kCommon, "dwDelBinFileWhenDowngrade", 0); },
     {{"EPAP-Marsk-RBUBD-D010204.bin", "rbu=D010100", "EPAP-Marsk-RBUBD-D010204_D010100.bin"}},
     "rbu=D010100 "},

    {"LostFirmwareIsNoDowngrade",
     [](Rig& rig) { rig.device([](marsk::State& state) { state.versions.recyclingUnit = "V010203"; }); },
     {{"EPAP-Marsk-RBUBD-V010204.bin", "rbu=VXXXXXX"}},
     "rbu=VXXXXXX rbu=VXXXXXX rbu=VXXXXXX rbu=VXXXXXX "},

    {"FailedRecyclingUnitInTheLastPass",
     [](Rig& rig) { setRetries(0), rig.refuse('d'); },
     {{"EPAP-Marsk-RBUBD-D010204.bin", "rbu=D010204"}, {"EPAP-Marsk-MAINBD-D011113.bin", "x"}},
     "rbu=D010204 ",
     "<-- Because Failed to Download RBU Module skipped the downlaod to Main Module!!"},
    {"FailedRecyclingUnitEarlier",
     [](Rig& rig) { rig.refuse('d', 1); },
     {{"EPAP-Marsk-RBUBD-D010204.bin", "rbu=D010204"}, {"EPAP-Marsk-MAINBD-D011113.bin", "main=D011113"}},
     "rbu=D010204 main=D011113 rbu=D010204 ",
     "Failed to UpdateDownload with error=[123456]"},

    {"LoadersNeedTheirApplication",
     [](Rig& rig) { rig.checker("00550001", "V010020"); },
     {{"EPBT-Tibrant55-V010000.bin", "x"}, {"EPPL-Tibrant55-V010000.bin", "x"}},
     "",
     "It doesn't support to update Preloader & Bootloader!!"},
    {"LoadersFollowTheirApplication",
     [](Rig& rig) { rig.checker("00550001", "V010020"); },
     {{"EPBT-Tibrant55-V010000.bin", "boot=V010000"}, {"EPAP-Tibrant55-V010021.bin", "application=V010021"}},
     "application=V010021 reboot boot=V010000 reboot "},
    {"UvModel",
     [](Rig& rig) { rig.checker("00548001"); },
     {{"EPAP-Tibrant54-V020000.bin", "x"},
      {"EPAP-M-Tibrant54-V010002.bin", "application=V010002"},
      {"EPDB-Tibrant5x-USD-REAL-V010204.dat", "USD=V010204"}},
     "USD=V010204 application=V010002 reboot "},
    {"Model24OfAnotherFamily",
     [](Rig& rig) { rig.checker("01240001"); },
     {{"EPAP-Tibrant24-V020000.bin", "x"}},
     "",
     "<-- It does not support serialNumber but skipped the download for Vostin!!"},

    {"OtherCurrency",
     [](Rig&) { setCurrencies("EUR"); },
     {{"EPDB-Tibrant02-EUR-REAL-V010000.dat", "EUR=V010000"},
      {"EPDB-Tibrant02-EUR-TEST-T020000.dat", "x"},
      {"EPDB-Tibrant02-USD-REAL-V020000.dat", "x"}},
     "EUR=V010000 delete3 reboot "},
    {"WithoutCurrenciesOnlyTestNotesGo",
     addTestNotes,
     {{"EPDB-Tibrant02-CHF-REAL-V010000.dat", "x"}},
     "delete1 reboot "},
    {"TestNotesAreWanted",
     [](Rig& rig) { addTestNotes(rig), Qel_SetRegIntValue(keys::kBcConfig, "dwBCMode", 3); },
     {{"EPDB-Tibrant02-EUR-TEST-T010001.dat", "EUR=T010001"}},
     "EUR=T010001 reboot "},
};

class Folder : public testing::TestWithParam<Case> {};
INSTANTIATE_TEST_SUITE_P(Cases, Folder, testing::ValuesIn(kCases), testing::PrintToStringParamName());

// The folder's name is that of an FPGA's files, whose versions are longer.
TEST_P(Folder, DecidesWhatIsSentDeletedAndRenamed) {
  Rig rig("EPFP");
  GetParam().prepare(rig);
  std::set<std::string> expected, left;
  fs::create_directories(rig.folder);
  for (const auto& file : GetParam().files) {
    dropImage(rig.folder / file.name, file.label);
    if (!file.becomes.empty()) expected.insert(file.becomes);
  }
  EXPECT_EQ(rig.update(), 0);
  EXPECT_EQ(rig.sent, GetParam().sent);
  for (const auto& entry : fs::recursive_directory_iterator(rig.folder))
    if (entry.is_regular_file()) left.insert(entry.path().lexically_relative(rig.folder));
  EXPECT_EQ(left, expected);
  EXPECT_TRUE(rig.traced(GetParam().trace));
}

struct Update : Rig, testing::Test {
  std::string dropMain() { return dropImage(folder / "EPAP-Marsk-MAINBD-D011113.bin", "main=D011113", 1000); }
};

TEST_F(Update, ACheckerWithoutADatabaseGetsOneAndTheMoneyIsKnown) {
  bench.checker.with([](Checker& state) { state.databases = {}; });
  setCurrencies("USD");
  dropImage(folder / "EPDB-Tibrant02-USD-REAL-V010000.dat", "USD=V010000");
  ASSERT_EQ(update(), 0);
  EXPECT_EQ(sent, "USD=V010000 reboot ");
  EXPECT_EQ(Qel_GetRegStringValue("SOFTWARE\\ATM\\EP_Version", "Vorn_BCDB1", "", false), "V 01.00.00");
  EXPECT_NE(record()->physicalUnits[kRejectUnit].noteNumbers.find(1), nullptr);
  expectPayout();
}

TEST_F(Update, AnEmptyImageLeavesTheGoodOneBesideIt) {
  dropMain();
  replaceFile(folder / "EPAP-Marsk-MAINBD-D011114.bin", "");
  EXPECT_EQ(update(), 0);
  EXPECT_EQ(sent, "main=D011113 ");
}

TEST_F(Update, OnlyAStartUpdates) {
  startReady();
  dropMain();
  EXPECT_EQ(reset(), 0);
  EXPECT_EQ(sent, "");
}

TEST_F(Update, TheShutterGetsBlocks) {
  bench.fit(OuterKind::Usb);
  std::vector<std::size_t> sizes;
  bench.afterCommand = [&](char mi, DEV_RESP&) {
    if (mi == 'd') sizes.push_back(bench.lastSent(mi).data.size());
  };
  const auto image = dropImage(folder / "EPAP-Marsk-Quess-V010204.bin", "shutter=V010204", 8193);
  EXPECT_EQ(update(), 0);
  EXPECT_EQ(std::exchange(sizes, {}), (std::vector<std::size_t>{3, 4096, 4096, 1, 2}));
  EXPECT_TRUE(textOf(bench.outer->machine.image()) == image);

  dropImage(folder / "EPAP-Marsk-Quess-V010205.bin", "shutter=V010205", 255 * 4096 + 1);
  EXPECT_EQ(update(), 0);
  EXPECT_TRUE(sizes.empty());

  // Behind a block that is refused comes no sum, but the whole image again.
  dropImage(folder / "EPAP-Marsk-Quess-V010205.bin", "shutter=V010205", 4097);
  bench.afterCommand = [&](char mi, DEV_RESP&) {
    if (mi == 'd') sizes.push_back(bench.lastSent(mi).data.size());
    if (mi == 'd' && sizes.size() == 1) bench.failNext('d');
  };
  EXPECT_EQ(update(), 0);
  EXPECT_EQ(sizes, (std::vector<std::size_t>{3, 4096, 3, 4096, 1, 2}));
}

TEST_F(Update, ARefusedImageIsADeviceErrorUntilTheReset) {
  Qel_SetRegIntValue(keys::kSysConfig, "dwEPLog", 0x10000001);
  dropMain();
  refuse('D');
  EXPECT_EQ(update(), 0);
  EXPECT_EQ(bench.takeCommands().substr(0, 6), "VVRWDL");
  EXPECT_EQ(sent, "main=D011113 main=D011113 main=D011113 main=D011113 ");
  EXPECT_FALSE(traced("## Success to download"));
  EXPECT_EQ(status().device, kDeviceError);
  EXPECT_EQ(reset(), 0);
  expectPayout();
}

TEST_F(Update, ABoardThatFallsBackAfterAFailedDownloadGetsItsFileAgain) {
  dropMain();
  refuse('D', 1);
  bench.afterCommand = [this](char mi, DEV_RESP& response) {
    if (mi == 'D' && response.result == kResultDeviceError)
      device([](marsk::State& state) { state.versions.main = "D011014"; });
  };
  EXPECT_EQ(update(), 0);
  EXPECT_TRUE(recycler->IsFirmwareVersionAtLeast("011113"));
  EXPECT_FALSE(fs::is_empty(folder));
}

TEST_F(Update, ADeviceThatHasRestartedUnheardIsConfiguredAgain) {
  dropMain();
  bench.loseAnswer('D');
  EXPECT_EQ(update(), 0);
  const auto commands = bench.takeCommands();
  EXPECT_EQ(sent, "main=D011113 ");
  EXPECT_NE(commands.find('W', commands.find('D')), commands.npos) << commands;
  expectPayout();
}

TEST_F(Update, ADeviceThatStaysAwayFailsTheStart) {
  dropMain();
  bench.endpoint.fault({.kind = FaultKind::StayAway});
  EXPECT_EQ(update(), xfs::kHardwareError);
  EXPECT_FALSE(traced("## Success to download"));
  EXPECT_EQ(status().device, kDeviceOffline);
  bench.endpoint.comeBack();
  EXPECT_EQ(reset(), 0);
  expectPayout();
}

TEST_F(Update, WithoutASessionNothingCountsAsSent) {
  dropMain();
  auto entries = bench.entries();
  entries.UpdateFirmware = [](const char*, const DEV_CMD*, std::int32_t, DEV_RESP* response) -> std::int32_t {
    response->result = kResultAuthentication;
    return kDevNotAuthenticated;
  };
  CQelVornProperty settings;
  CMarsk refused(settings, extraValues, entries);
  refused.ConnectDevice();
  refused.Initialize(true, false);
  EXPECT_TRUE(traced("AuthFailure UpdateDownload with return=[31]"));
}

// Permissions don't hold for root: this thread and those that it starts use files as somebody else.
class OrdinaryUser {
 public:
  explicit OrdinaryUser(const fs::path& home) {
    constexpr uid_t kNobody = 65534;
    if (::geteuid() != 0) return;
    EXPECT_EQ(::chown(home.c_str(), kNobody, kNobody), 0);
    for (const auto& entry : fs::recursive_directory_iterator(home))
      EXPECT_EQ(::chown(entry.path().c_str(), kNobody, kNobody), 0);
    ::setfsuid(kNobody);
  }
  ~OrdinaryUser() { ::setfsuid(::geteuid()); }
};

TEST_F(Update, FilesThatCannotBeReadOrDeletedStopNothing) {
  dropMain();
  dropImage(folder / "EPAP-Marsk-MAINBD-D011100.bin", "old");
  dropImage(folder / "EPAP-Marsk-RBUBD-D010204.bin", "secret");
  fs::permissions(folder / "EPAP-Marsk-RBUBD-D010204.bin", fs::perms::none);
  replaceFile(folder / "EPAP-Tibrant02-V020000.bin", "");
  fs::permissions(folder, fs::perms::owner_read | fs::perms::owner_exec);
  const OrdinaryUser user(bench.root.path());
  EXPECT_EQ(update(), 0);
  EXPECT_EQ(sent, "main=D011113 ");
  EXPECT_TRUE(traced("Failed to open bin file with error=13"));
  EXPECT_TRUE(traced("Could not delete"));
  expectPayout();

  fs::permissions(folder, fs::perms::none);
  EXPECT_EQ(update(), 0);
  EXPECT_TRUE(traced("Could not look for EPAP-Marsk-MAINBD"));
  fs::permissions(folder, fs::perms::owner_all);
}

}  // namespace
