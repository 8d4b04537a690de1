// Every unit on USB, with the checker inside it, through engine and transport against its simulated device.
// A new unit adds its line to the table and nothing else.
#include <gtest/gtest.h>

#include <set>

#include "QelTestModule/engine/testing/engine_client.h"
#include "QelTestModule/engine/testing/simulated_unit.h"
#include "QelTestModule/framework/testing/model_checks.h"
#include "platform/text.h"

namespace fs = std::filesystem;

namespace {

struct UnitLine {
  std::string_view word;
  std::string_view version;   // the line that the texts of its simulated device give
  std::string_view download;  // what stands before the image FIRMWARE in a first command: EPAP, of a checker EPDB
  std::string_view refusal;   // the error code of a download that is refused with "US3123"
  int savedFiles;
  bool tellsLength = true;  // of its answers
};

constexpr std::string_view kRecyclerDownload = "44 140000 01 00000000000000 00 54 0000";
constexpr std::string_view kThreeBoards =
    "Main:: EP:V11.02.03, FP:41.02.03.04 \r\nRBU:: EP:V12.03.04, FP:42.03.04.05 \r\nBC:: EP:V13.04.05, FP:43.04.05.06";
constexpr std::string_view kPlainDownload = "44 140000 01 00000000000000 00 000000";
constexpr std::string_view kDispenserDownload = "55 140000 01 00000000000000 00 000000";
constexpr std::string_view kGorvixVersion = "EP:V61.02.03, BL:B63.04.05, FP:62.03.04.05, PL:P65.06.07.08, AL:A64.05.06";

constexpr UnitLine kLines[] = {
    {"Marsk",
     "Main:: EP:D01.11.12, FP:11.01.10.06 \r\nRBU:: EP:D01.02.03, FP:11.01.01.01 \r\nBC:: EP:D01.03.05, FP:11.02.02.02",
     kRecyclerDownload, "5US3123", 28},
    {"Sorvel",
     "Main:: EP:V11.02.03.04, FP:41.02.03.04, BT:B21.02.03, PL:P31.02.03, PRT:: EP:V15.06.07.08 \r\n"
     "RBU:: EP:V12.03.04.05, FP:42.03.04.05, BT:B22.03.04, PL:P32.03.04 \r\n"
     "CSM:: EP:V13.04.05.06, FP:43.04.05.06, BT:B23.04.05 \r\nBC:: EP:V14.05.06.07, FP:44.05.06.07",
     kRecyclerDownload, "5US3123", 36},
    {"Kintra",
     "Main:: EP:V11.02.03.04, FP:41.02.03.04, BT:B21.02.03, RBU:: EP:V12.03.04.05, FP:42.03.04.05, BT:B22.03.04, "
     "BC:: EP:V14.05.06.07, FP:44.05.06.07",
     kRecyclerDownload, "5US3123", 32},
    {"Jespar",
     "Main:: EP:V11.02.03.04, FP:41.02.03.04, BT:B21.02.03.04, PL:P31.02.03.04 \r\n"
     "RBU:: EP:V12.03.04.05, FP:42.03.04.05, BT:B22.03.04.05, PL:P32.03.04.05 \r\n"
     "CSM:: EP:V13.04.05.06, FP:43.04.05.06, BT:B23.04.05.06 \r\nBC:: EP:V14.05.06.07, FP:44.05.06.07",
     kRecyclerDownload, "5US3123", 31},
    {"Pelvo", kThreeBoards, kRecyclerDownload, "5US3123", 32},
    {"Quillo", kThreeBoards, kRecyclerDownload, "5US3123", 27},
    {"Tazel", "Main:: EP:V11.02.03, FP:41.02.03.04 \r\nRBU:: EP:V12.03.04, FP:42.03.04.05 \r\nBC:: EP:, FP:43.04.05.06",
     "44 080000", "5US3123", 25},

    {"Zendar", "EP:V11.020304, BT:B12.030405, FP:1304050607", kDispenserDownload, "4US3123", 19},
    {"Trilsa", "EP:V020304050, FP:21030405", kDispenserDownload, "4US3123", 18},
    {"Wemble", "EP:V230405060, FP:24050607", "55 140000 01 00000000000000 10 000000", "4US3123", 18},
    {"Drosk", "EP:V31.02.03.040, BT:B32.04.05.060, FP:04.03.04.05.06", kDispenserDownload, "MUS3123", 19},
    {"Melvic", "Main:: EP:V41.02.03.040, PLD:4203040506", kPlainDownload, "mUS3123", 21},
    {"Krellan", "Main :: EP:V43.040506, BT:B44.050607, FP:4506070809", kPlainDownload, "mUS3123", 9},
    {"Obrix", "Main :: EP:V51.02.03.040, PLD:5203040506 \r\nBC :: EP:V53.04.05.060, PLD:5405060708", kPlainDownload,
     "IUS31", 20},
    {"Harlune", "EP:550203, PLD:570405\r\nBC :: EP:560304, PLD:58050607", "44 0c0000", "US31", 30, false},

    {"Tolvar", "EP:V46.02.03, BT:B48.04.05, AL:A49.05.06, FP:47.03.04.05, PL:P50.06.07.08",
     "44 140000 01 00000000000000 80 000000", "IUS3123", 5},
    {"Ferow", "EP:D01.03.05, BT:D01.01.01, AL:D01.01.02, FP:V01.02.03.04", "44 80 00 080000 0000", "IUS3", 4},
    {"Gorvix", kGorvixVersion, "44 140000 01 00000000000000 80 000000", "IUS3123", 4},
    {"Kintra_Ferow", kGorvixVersion, "44 140000 01 00000000000000 80 000000", "IUS3123", 4},
    {"Hestle", "EP:V66.02.03, BT:B68.04.05, FP:67.03.04.05", "44 140000 01 00000000000000 80 000000", "IUS3", 4, false},
    {"Bazlet", "EP:V71.02.03, BT:B73.04.05, AL:A74.05.06, FP:01.02.03.04, PL:P75.06.07", "44 0000 080000 0000", "IUS3",
     5},
    {"Nadrin", "EP:V76.02.03, BT:B78.04.05, AL:A79.05.06, FP:77.03.04.05", "44 0000 080000 0000", "IUS3", 5},
    {"Yandro", "EP:V82.03.04, BL:V84.05.06.07.08, FP:81.02.03.04, AL:V83.04.05.06.07",
     "44 140000 01 00000000000000 41 01 0000", "IUS31", 3, false},
    {"Ostrel", "EP:EP91020, DN:DN92030, IR:IR93040, MR:MR94050, UV:UV95060, CS:CS96070, DD:DD97080", "44 44 01 080000",
     "", 11},
};

// A main unit or its checker.
struct Side {
  Byte number;
  const UnitRow& row;
  const UnitLine& line;
  UsbEndpoint& device;
  const Framing& framing;

  bool isChecker() const { return number == kSubUnit; }
  const char* board() const { return isChecker() ? "BC" : "MAIN"; }
  const char* kind() const { return isChecker() ? "EPDB" : "EPAP"; }
  const DownloadRow& program() const { return *downloadRowOf(row, board(), kind()); }
  std::vector<Byte> lastFrame() const {
    const auto all = device.requests();
    const auto last = std::ranges::find(all.rbegin(), all.rend(), 'O', &UsbRequest::pipe);
    return last == all.rend() ? std::vector<Byte>() : last->bytes;
  }
};

struct Bench {
  const SampleRoot root;
  std::optional<SimulatedUnit> unit;
};

class Units : public testing::TestWithParam<std::string>, protected Bench, protected EngineClient {
 protected:
  void SetUp() override {
    const UnitRow& main = *unitRowOf(GetParam());
    unit.emplace(root / "usb", main.word);
    unit->main.restartTime = unit->checker.restartTime = milliseconds(5);
    ASSERT_NO_FATAL_FAILURE(add(kMainUnit, main, unit->main, unit->mainFraming(), unit->mainPlug.has_value()));
    if (const UnitRow* checker = unitRowOf(main.checker))
      add(kSubUnit, *checker, unit->checker, unit->checkerFraming(), unit->checkerPlug.has_value());
    replaceFile(firmware, "FIRMWARE");
  }
  void add(Byte number, const UnitRow& row, UsbEndpoint& device, const Framing& framing, bool plugged) {
    ASSERT_TRUE(row.store) << row.word << " has no store";
    const auto line = std::ranges::find(kLines, row.word, &UnitLine::word);
    ASSERT_NE(line, std::end(kLines)) << row.word << " has a store, but no line in this test";
    ASSERT_TRUE(plugged) << row.word << " has a store, but no sheet";
    sides.push_back({number, row, *line, device, framing});
  }

  int readVersion(const Side& side) {
    return run([&] { return engine.VersionRead(side.number); });
  }
  int download(const std::string& board, const std::string& kind) {
    return run([&] { return engine.DownloadBin(firmware, board, kind); });
  }
  bool comesBack(const Restart& restart) {
    if (restart.opensOnly) return true;
    const bool main = !restart.unit || (until(WM_TM_MAIN_CLOSE) && until(WM_TM_MAIN_OPEN));
    return main && (!restart.checker || sides.size() < 2 || (until(WM_TM_SUB_CLOSE) && until(WM_TM_SUB_OPEN)));
  }

  const std::string firmware = root / "Gaddow_MAIN_RBU.bin";  // a name that every board takes
  std::vector<Side> sides;
};

TEST_P(Units, TellTheirVersionsAndTheirLog) {
  ASSERT_TRUE(connect(0, GetParam())) << shown;
  for (const Side& side : sides) {
    EXPECT_EQ(readVersion(side), 1) << side.row.word;
    EXPECT_EQ(engine.GetLastStatusCode(), 'O') << side.row.word;
    EXPECT_EQ(engine.GetVersionString(side.number, 0), side.line.version);
  }
  if (sides.size() == 1) {
    EXPECT_EQ(engine.VersionRead(kSubUnit) + engine.DeleteDBonBC(1) + engine.IsConnected(kSubUnit), 0);
  }
  EXPECT_EQ(unit->main.runs(sides[0].row.trace.code), 1);
  EXPECT_EQ(count(WM_TM_COMM_STATE), 0);
  engine.Finalize();
  EXPECT_EQ(toolkitLog().find("PARSING ERROR"), std::string::npos) << toolkitLog();
}

TEST_P(Units, TakeEveryProgram) {
  ASSERT_TRUE(connect(0, GetParam())) << shown;
  for (const Side& side : sides) {
    std::set<const DownloadRow*> tried;
    for (const std::string board : {side.board(), "RBU", "CSM", "CST"}) {
      for (const std::string kind : {side.kind(), "EPAP", "EPBT", "EPFP", "EPPRT", "EPPL", "EPFT", "EPDB", "EPDL",
                                     "EPDB_IR", "EPDB_MR", "EPDB_UV", "EPDB_DD"}) {
        const DownloadRow* program = downloadRowOf(side.row, board, kind);
        if (!program || !tried.insert(program).second) continue;
        SCOPED_TRACE(formatted("%s %s %s", side.row.word, board, kind));
        ASSERT_EQ(download(board, kind), kDownloadSent);
        EXPECT_EQ(engine.GetStatusCode(side.number, 'A', program->code, program->program, 0), 'O');

        const auto frame = side.lastFrame();
        const Command seenThere = side.framing.command(frame, frame.size());
        EXPECT_EQ(seenThere.mi, program->code);
        EXPECT_EQ(textOf(seenThere.body), "FIRMWARE");
        const bool carried = std::ranges::count(side.row.downloadFill, Filling::Source::Program, &Filling::source);
        EXPECT_TRUE(!carried || !program->told || seenThere.parameters[side.framing.program] == program->program);
        if (tried.size() == 1) {
          const auto head = hexText(bytesFromHex(side.line.download).value());
          EXPECT_TRUE(hexText(frame).starts_with(head + hexText(bytesOf(std::string_view("FIRMWARE")))))
              << hexText(frame);
        }
        ASSERT_TRUE(comesBack(restartAfter(side.row, {'A', program->code, program->program})));
      }
    }
  }
}

// A command that went out while its unit is away would fail.
TEST_P(Units, AreWaitedForWhenTheyRestart) {
  ASSERT_TRUE(connect(1, GetParam())) << shown;
  unit->main.restartTime = unit->checker.restartTime = milliseconds(150);
  EXPECT_EQ(engine.DownloadBin(firmware, "MAIN", "EPAP"), kDownloadSent);
  if (sides.size() > 1) {
    EXPECT_EQ(engine.VersionRead(kSubUnit) + engine.RebootCommandToTibrant() + engine.VersionRead(kSubUnit), 3);
  }
  EXPECT_EQ(engine.VersionRead(kMainUnit), 1);
  ASSERT_TRUE(becomes([&] { return unit->main.runs(sides[0].row.trace.code) == 1; }));
  EXPECT_EQ(count(WM_TM_MAIN_OPEN), 1);
  if (sides.size() > 1) {
    EXPECT_EQ(count(WM_TM_SUB_OPEN), sides[0].row.checkerRestarts ? 2 : 1);
    EXPECT_EQ(unit->checker.runs(sides[1].row.version.code), 2);
  }
  EXPECT_EQ(count(WM_TM_COMM_STATE), 0);
}

TEST_P(Units, NeverPassARefusalOrACutAnswerForSuccess) {
  ASSERT_TRUE(connect(0, GetParam())) << shown;
  for (const Side& side : sides) {
    SCOPED_TRACE(side.row.word);
    const DownloadRow& program = side.program();
    side.device.fault({.kind = FaultKind::Refuse, .mi = program.code, .text = "NUS3123"});
    EXPECT_EQ(download(side.board(), side.kind()), kDownloadSent);
    EXPECT_EQ(engine.GetStatusCode(side.number, 'A', program.code, program.program, 0), 'N');
    EXPECT_EQ(engine.GetLastErrorCode(), side.line.refusal);

    if (side.isChecker()) {
      const auto codeAndZeros = hexText({&program.code, 1}) + std::string(1022, '0');
      side.device.fault({.kind = FaultKind::RawAnswer, .mi = program.code, .text = codeAndZeros});
      EXPECT_EQ(download(side.board(), side.kind()), kDownloadUnanswered);
    }

    if (!side.line.tellsLength) continue;
    for (const int size : {12, 90}) {  // every version answer is longer
      side.device.fault({.kind = FaultKind::CutAnswer, .argument = size, .mi = side.row.version.code});
      EXPECT_EQ(readVersion(side), 0) << size;
    }
    EXPECT_EQ(readVersion(side), 1);
  }
}

TEST_P(Units, RememberWhatIsWrittenToTheirModules) {
  const EepromRules* rules = sides[0].row.eeprom;
  ASSERT_TRUE(connect(0, GetParam())) << shown;
  const int rows = rules ? static_cast<int>(rules->modules.size()) : 0;
  const auto serialOf = [](int row) { return formatted("SERIAL%04d", row); };
  // One at a time, so that a wrong selection bit shows.
  for (int row = 1; row <= rows; ++row) {
    engine.SetReadyForWriteEEPROM();
    engine.SetDataForWriteEEPROM(kEepromSerial, row, serialOf(row));
    engine.SetDataForWriteEEPROM(kEepromId, row, "x");
    ASSERT_EQ(run([&] { return engine.WriteEEPROM(); }), 1);
  }
  ASSERT_EQ(run([&] { return engine.ReadEEPROM(); }), rules != nullptr);
  for (int row = 1; row <= rows; ++row) {
    EXPECT_EQ(engine.GetDataFromEEPROM(kEepromSerial, row), serialOf(row));
    EXPECT_EQ(engine.GetDataFromEEPROM(kEepromId, row), rules->has(kEepromId) ? "x" : "");
  }
  engine.Finalize();
  EXPECT_EQ(toolkitLog().find("PARSING ERROR"), std::string::npos) << toolkitLog();
}

// Every simulated checker begins with a database of the United States.
TEST_P(Units, ListAndDeleteTheDatabasesOfTheirChecker) {
  ASSERT_TRUE(connect(0, GetParam())) << shown;
  int number = 0;
  const auto listed = [&] {
    std::string nation, version, type, currency;
    run([&] { return engine.VersionRead(kSubUnit); });
    for (int row = 0; row < 10; ++row)
      if (engine.GetStatusDBonBC(row, number, nation, version, type, currency) && currency == "USD")
        return version + " " + type;
    return std::string();
  };
  EXPECT_EQ(listed(), sides.size() > 1 ? "01.02.03 REAL" : "");
  EXPECT_EQ(run([&] { return engine.DeleteDBonBC(static_cast<Byte>(number)); }), engine.CanDeleteDBonBC());
  if (engine.CanDeleteDBonBC()) {
    EXPECT_EQ(listed(), "");
  }
}

std::vector<std::string> savedFrames(CommandStore& store, const SavedSet& set) {
  std::vector<std::string> frames;
  for (const SavedRecord& saved : set.records) {
    std::vector<Byte> frame(1 << 20);
    CSerializer to(frame.data(), static_cast<int>(frame.size()));
    EXPECT_EQ(store.Parse_Send(&to, saved.key.CtrlMI, saved.key.BulkMI, saved.key.SC0), 1);
    frames.push_back(hexText(std::span(frame).first(static_cast<std::size_t>(to.GetSerializedBytes()))));
  }
  return frames;
}

TEST_P(Units, SaveTheirCommandsForAFreshStore) {
  for (const Side& side : sides) {
    SCOPED_TRACE(side.row.word);
    const StoreRow& row = *side.row.store;
    const auto folder = saveFolder() / side.row.word;
    expectCommandsComeBack(row.create());  // which fills them
    const auto frames = savedFrames(row.create(), row.saved);
    EXPECT_TRUE(saveRecords(row.create(), row.saved, folder));
    EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), side.line.savedFiles);
    row.release();
    EXPECT_NE(savedFrames(row.create(), row.saved), frames);
    EXPECT_TRUE(loadRecords(row.create(), row.saved, folder)) << toolkitLog();
    EXPECT_EQ(savedFrames(row.create(), row.saved), frames);
    row.release();
  }
}

std::vector<std::string> mainUnitsOnUsb() {
  std::vector<std::string> words;
  for (const UnitRow& row : unitRows())
    if (!row.isChecker && !row.serial) words.emplace_back(row.word);
  return words;
}

INSTANTIATE_TEST_SUITE_P(All, Units, testing::ValuesIn(mainUnitsOnUsb()), [](const auto& word) { return word.param; });

}  // namespace
