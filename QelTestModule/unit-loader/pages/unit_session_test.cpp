// The window's logic against the simulator. The test is operator and clock.
#include "QelTestModule/unit-loader/pages/unit_session.h"

#include <gmock/gmock.h>

#include <map>
#include <thread>

#include "QelTestModule/engine/testing/engine_client.h"
#include "QelTestModule/engine/testing/simulated_unit.h"
#include "QelTestModule/framework/base/helpers/crypto_helper.h"
#include "QelTestModule/framework/dispenser-protocols/testing/made_frames.h"
#include "platform/text.h"
#include "secure-channel/testing/known_session.h"
#include "simulator/secure_peer.h"

using namespace std::chrono_literals;
using testing::AllOf, testing::ElementsAre, testing::HasSubstr, testing::StartsWith;
using Texts = std::vector<std::string>;

namespace {

constexpr char kMain[] = "Marsk_Gaddow_MAIN_EPAP_V010203.bin", kRbu[] = "Marsk_Gaddow_RBU_EPAP.bin",
               kChecker[] = "Ombrel_BC_EPAP.bin";
constexpr char kNoAnswer[] = "Error: Communication Error\r\n\r\n";

Fault refusal(Byte code, const char* text = "NUS3123", int times = 1) {
  return {.kind = FaultKind::Refuse, .times = times, .mi = code, .text = text};
}

// Also those that it refused. A control request has its class in the second byte.
std::ptrdiff_t seen(const UsbEndpoint& device, char pipe, Byte code) {
  return std::ranges::count_if(device.requests(), [&](const UsbRequest& request) {
    return request.pipe == pipe && request.bytes.at(pipe == 'C') == code;
  });
}

std::ptrdiff_t entriesOf(const char* folder) { return std::distance(std::filesystem::directory_iterator(folder), {}); }

// The engine goes on only while the test handles messages, so nothing is answered between two of a test's clicks.
class Session : public testing::Test {
 protected:
  Session() { engine.waits = {}; }

  void open(const std::string& word = "Marsk", Envelope* envelope = nullptr) {
    session.reset();
    unit.emplace(root / "usb", word, envelope);
    unit->main.restartTime = unit->checker.restartTime = 20ms;
    unit->marsk.with([](auto& state) { state.versions.main = "V011112"; });
    told.clear(), timers.clear();
    session.emplace(
        Texts{word, "Tazel", "Pelvo"},
        UnitSession::Hooks{[] {}, [this](auto& caption, auto& text) { told.push_back(caption + ": " + text); },
                           [this](auto time, auto call) { timers.emplace(time, call); }},
        ArgumentWaits{.settling = 1ms, .loss = 1ms});
  }
  // Clicks on the unit, and waits until all pages are filled. Blank modules show that only by losing their check.
  void connect() {
    session->chooseUnit(1);
    session->toggleModule(1, 1);
    ASSERT_TRUE(until([&] {
      const ModuleTable& modules = session->modules();
      return !session->files().versionText.empty() && !session->databases().versionText.empty() &&
             (modules.rowCount() == 0 || !modules.isChecked(1));
    }));
  }
  void start(const std::string& word = "Marsk") { open(word), connect(); }
  // As two cells of the unit grid.
  std::string cells() const {
    return {session->isConnected(kMainUnit) ? 'O' : 'X', session->isConnected(kSubUnit) ? 'O' : 'X'};
  }
  bool cellsBecome(const std::string& wanted) {
    return until([&] { return cells() == wanted; });
  }

  static bool until(const std::function<bool()>& holds) { return EngineClient::becomes(holds); }
  bool becomesIdle() {
    return until([&] { return !session->isBusy(); });
  }
  // Ends the timers that were set for this time.
  void pass(std::chrono::milliseconds time) {
    while (const auto timer = timers.extract(time)) timer.mapped()();
    message_loop::handleWaiting();
  }

  // Each holds its own name.
  void load(const Texts& names) {
    Texts paths;
    for (const std::string& name : names) replaceFile(paths.emplace_back(root / name), name, 0600, Flush::No);
    session->load(paths);
  }
  Texts results() const {
    Texts all;
    for (const ListedFile& file : session->files().rows()) all.push_back(file.result);
    return all;
  }
  Texts databases() const {
    Texts all;
    for (const auto& [number, texts, checked] : session->databases().rows())
      all.push_back(formatted("%d %s %s %s", number, texts[0], texts[1], texts[2]));
    return all;
  }
  void chooseSerialNumber() {
    session->toggleModule(1, 1), session->toggleModule(kEepromSerial, 0);
    session->editModule(kEepromSerial, 1, "ABCDE12345");
  }
  int argTest(const std::string& line) {
    session->runArgTest(line);
    EXPECT_EQ(cells(), "XX");
    return becomesIdle() ? session->result() : -1;
  }

  const SampleRoot root;
  SecurePeer peer;
  std::optional<SimulatedUnit> unit;
  CQelTestModule_BL& engine = *CQelTestModule_BL::GetInstance();
  Texts told;
  std::multimap<std::chrono::milliseconds, std::function<void()>> timers;
  std::optional<UnitSession> session;
};

TEST_F(Session, DownloadsFilesInTheirOrder) {
  start();
  load({kMain, kRbu, kChecker, "Ombrel_BC_USD.dat", "Ombrel_BC_KRW.dat"});
  const ListedFile first = session->files().rows().at(0);
  EXPECT_THAT((Texts{first.board, first.type, first.unitVersion, first.fileVersion}),
              ElementsAre("MAIN", "EPAP", "V01.11.12", "V01.02.03"));
  session->toggleFile(5);
  unit->main.fault({.kind = FaultKind::StayAway, .mi = 'D'});
  session->download();

  ASSERT_TRUE(cellsBecome("XO"));
  EXPECT_THAT(results(), ElementsAre("OK", "", "", "", ""));
  EXPECT_EQ(seen(unit->checker, 'O', 'D'), 0);
  unit->main.comeBack();
  ASSERT_TRUE(becomesIdle());
  EXPECT_THAT(results(), ElementsAre("OK", "OK", "OK", "OK", ""));
  EXPECT_EQ(textOf(unit->marsk.image('D')), kMain);
  EXPECT_EQ(textOf(unit->marsk.image('d')), kRbu);
  EXPECT_EQ(textOf(unit->ferow.with([](auto& state) { return state.images[0]; })), kChecker);

  ASSERT_TRUE(cellsBecome("OX") && cellsBecome("OO"));
  EXPECT_EQ(seen(unit->checker, 'C', 'Q'), 1);
  pass(5s);
  EXPECT_THAT(results(), ElementsAre(""));
  EXPECT_THAT(told, ElementsAre());
}

TEST_F(Session, SaysOkOnlyOfFilesThatTheUnitTook) {
  start();
  load({kMain, kRbu, "Marsk_MAIN_EPBT.bin", kChecker});
  unit->main.fault(refusal('D'));
  unit->main.fault(refusal('d', "N"));
  session->download();
  ASSERT_TRUE(becomesIdle());
  EXPECT_THAT(results(), ElementsAre("5US3123", "Fail", "Fail", "OK"));
  pass(5s);
  EXPECT_THAT(results(), ElementsAre("5US3123", "Fail", "Fail"));

  session->toggleFile(1), session->toggleFile(2);
  session->download();
  EXPECT_FALSE(session->isBusy());
  EXPECT_THAT(results(), ElementsAre("", "", "Fail"));
}

TEST_F(Session, SendsNoFileThatIsStillBeingCopied) {
  start();
  load({kMain});
  replaceFile(root / kMain, "the whole file");
  session->download();
  EXPECT_FALSE(session->isBusy());
  EXPECT_THAT(results(), ElementsAre("Fail"));
  session->download();
  ASSERT_TRUE(becomesIdle());
  EXPECT_THAT(results(), ElementsAre("OK")) << "it hasn't changed since";
  EXPECT_EQ(textOf(unit->marsk.image('D')), "the whole file");
}

TEST_F(Session, FindsItsRowsWhenAnEarlierDownloadLeaves) {
  start();
  load({kMain});
  session->download();
  ASSERT_TRUE(becomesIdle() && cellsBecome("XO") && cellsBecome("OO"));
  load({kRbu});
  unit->main.fault(refusal('d'));
  session->download();
  ASSERT_TRUE(until([&] { return results().at(0) == "OK"; }));
  pass(5s);
  ASSERT_TRUE(becomesIdle());
  EXPECT_THAT(results(), ElementsAre("5US3123"));
}

TEST_F(Session, RefusesFilesThatAreListedAndProgramsThatComeTwice) {
  start();
  load({kMain, "Marsk_Gaddow_MAIN_EPAP_V010204.bin", kMain});
  session->toggleFile(2);
  session->download();
  EXPECT_FALSE(session->isBusy());
  EXPECT_THAT(told, ElementsAre("Fail to load: " + std::string(kMain) + "\r\n",
                                "Error: Find the same B/D, E/P types of files on Download list. (Row:2)"));
}

TEST_F(Session, TakesNoOtherAnswerForThatOfADownload) {
  start();
  load({kMain, kChecker});
  unit->main.leave(20ms);
  ASSERT_TRUE(cellsBecome("XO") && cellsBecome("OO"));
  session->toggleDatabase(1);
  session->deleteDatabases();
  ASSERT_TRUE(becomesIdle());
  connect();
  EXPECT_THAT(results(), ElementsAre("", ""));

  ASSERT_TRUE(cellsBecome("OO"));
  unit->checker.leave(20ms);
  ASSERT_TRUE(cellsBecome("OX") && cellsBecome("OO"));
  unit->ferow.with([](auto& state) { state.application = "D090909"; });
  engine.VersionRead(kSubUnit);
  session->download();
  ASSERT_TRUE(until([&] { return session->files().rows().at(1).unitVersion == "D09.09.09"; }));
  EXPECT_TRUE(session->isBusy());
  EXPECT_THAT(results(), ElementsAre("", ""));
}

TEST_F(Session, TakesNoLateAnswerForThatOfTheNextDownload) {
  for (const auto limit : {100ms, 0ms}) {  // given up after the file has gone out, and before
    start();
    load({kMain});
    unit->main.fault({.kind = FaultKind::Slow, .argument = 500, .mi = 'D'});
    unit->main.fault({.kind = FaultKind::StayAway, .mi = 'D'});
    engine.waits.slowAnswer = limit;
    session->download();
    ASSERT_TRUE(becomesIdle());
    // The unit takes the file after all and leaves; the window hears of both only after the next click.
    while (unit->main.present()) std::this_thread::sleep_for(1ms);
    engine.waits = {};
    session->download();
    ASSERT_TRUE(becomesIdle());
    EXPECT_THAT(results(), ElementsAre("Fail")) << limit.count();
  }
}

// Else the window would be idle, and could be closed, while the unit takes the file.
TEST_F(Session, SendsNoFileBehindAFailureThatItHasNotHeardOf) {
  start();
  load({kMain});
  unit->checker.leave(0ms);
  ASSERT_TRUE(cellsBecome("OX"));
  engine.VersionRead(kSubUnit);
  std::this_thread::sleep_for(50ms);  // it fails while the window reads a large file
  session->download();
  std::this_thread::sleep_for(50ms);  // and another one
  ASSERT_TRUE(becomesIdle());
  EXPECT_THAT(results(), ElementsAre("Fail"));

  session->toggleModule(1, 1), engine.ReadEEPROM();
  EXPECT_TRUE(until([&] { return !session->modules().isChecked(1); })) << "the queue goes on";
  EXPECT_EQ(unit->main.runs('D'), 0);
}

TEST_F(Session, AlwaysComesBack) {
  const auto download = [&] { load({kMain, kRbu}), session->download(); };
  const auto deletion = [&] { session->toggleDatabase(0), session->deleteDatabases(); };
  const auto write = [&] { chooseSerialNumber(), session->writeModules(); };
  const struct {
    const char* what;
    Fault fault;
    std::function<void()> click;
    std::string reason;
    Texts results = {};
  } stories[] = {
      {"no answer",
       {.kind = FaultKind::Slow, .argument = 500, .mi = 'D'},
       download,
       "EPAP_V010203.bin: no answer",
       {"Fail", "Fail"}},
      {"cable pulled", {.kind = FaultKind::Leave, .mi = 'D'}, download, "EPAP_V010203.bin: ", {"Fail", "Fail"}},
      {"gone for good",
       {.kind = FaultKind::StayAway, .mi = 'D'},
       download,
       "RBU_EPAP.bin: no simulated device",
       {"OK", "Fail"}},
      {"checker gone", {.kind = FaultKind::StayAway, .mi = 'Q'}, deletion, "Restart: no simulated device"},
      {"silent write",
       {.kind = FaultKind::Silent, .times = Fault::kAlways, .mi = 'U'},
       write,
       "EEPROM Write: no answer"},
  };
  for (const auto& story : stories) {
    SCOPED_TRACE(story.what);
    engine.waits = {.returning = 50ms};
    start();
    if (story.reason.ends_with("no answer")) engine.waits.answer = engine.waits.slowAnswer = 200ms;
    (story.fault.mi == 'Q' ? unit->checker : unit->main).fault(story.fault);
    story.click();
    EXPECT_TRUE(session->isBusy());
    ASSERT_TRUE(becomesIdle());
    EXPECT_THAT(told, ElementsAre(AllOf(StartsWith(kNoAnswer), HasSubstr(story.reason))));
    EXPECT_EQ(results(), story.results);
  }
}

TEST_F(Session, NamesAUnitThatIsLostWhileNobodyWaits) {
  start();
  unit->main.fault({.kind = FaultKind::Leave, .mi = 'V'});
  engine.VersionRead(kMainUnit);
  ASSERT_TRUE(until([&] { return !told.empty(); }));
  EXPECT_THAT(told, ElementsAre(StartsWith(kNoAnswer + std::string("Main: the device has left the bus"))));
}

TEST_F(Session, TakesNoClickWhileItIsBusy) {
  start();
  load({kMain});
  chooseSerialNumber();
  session->toggleDatabase(1);
  session->download();
  EXPECT_FALSE(session->canLoad() || session->canDeleteDatabases() || session->canWriteModules() ||
               session->canEditModule(kEepromSerial, 1));
  session->chooseUnit(2), session->runArgTest("-U:Marsk -C:V -S:BC");
  session->removeFiles(), session->download(), session->deleteDatabases(), session->writeModules();
  ASSERT_TRUE(becomesIdle());
  EXPECT_THAT(results(), ElementsAre("OK"));
  EXPECT_EQ(session->chosenRow(), 1);
  EXPECT_EQ(unit->main.runs('D'), 1);
}

TEST_F(Session, DeletesDatabasesByTheirNumbers) {
  open();
  unit->ferow.with([](auto& state) {
    state.databases[0] = {true, "000001", false, 1};
    state.databases[4] = {.present = true, .number = 0};
    state.databases[5] = {.present = true, .number = 200};
    state.databases[9] = {true, "000004", true, 2};
  });
  connect();
  EXPECT_THAT(databases(), ElementsAre(testing::MatchesRegex("1 .* 00.00.01 TEST"), "3 United States 01.02.03 REAL",
                                       "10 United States 00.00.04 REAL"));
  EXPECT_FALSE(session->canDeleteDatabases());
  session->toggleDatabase(0), session->toggleDatabase(2);
  session->deleteDatabases();
  ASSERT_TRUE(becomesIdle());
  EXPECT_THAT(databases(), ElementsAre("3 United States 01.02.03 REAL"));
  EXPECT_EQ(seen(unit->checker, 'C', 'Q'), 1);
  EXPECT_THAT(told, ElementsAre());

  unit->checker.fault(refusal('D'));
  session->toggleDatabase(1);
  session->deleteDatabases();
  ASSERT_TRUE(becomesIdle());
  EXPECT_THAT(told, ElementsAre("Error Code: United States 01.02.03 REAL was not deleted: IUS3"));
}

TEST_F(Session, EndsADeletionOnlyWithAVersionThatCameAfterIt) {
  start();
  session->toggleDatabase(1);
  engine.VersionRead(kSubUnit);
  session->deleteDatabases();
  ASSERT_TRUE(becomesIdle());
  EXPECT_THAT(databases(), ElementsAre());
}

TEST_F(Session, AsksACheckerThatRefusesOnceInASecond) {
  start();
  unit->checker.forgetRequests();
  unit->checker.fault(refusal('J', "NUS3123", Fault::kAlways));
  session->toggleDatabase(1);
  session->deleteDatabases();
  ASSERT_TRUE(becomesIdle()) << "a refusal ends the deletion, too";
  // The checker's return has led to a second read. The modules are read behind all that is queued.
  for (int reads = 2; reads <= 4; ++reads) {
    ASSERT_TRUE(until([&] { return !timers.empty(); }));
    session->toggleModule(1, 1), engine.ReadEEPROM();
    ASSERT_TRUE(until([&] { return !session->modules().isChecked(1); }));
    EXPECT_EQ(seen(unit->checker, 'O', 'J'), reads);
    EXPECT_EQ(timers.size(), 1u);
    pass(1s);
  }
}

TEST_F(Session, WritesModules) {
  start();
  session->toggleModule(1, 1), session->toggleModule(1, 2);
  session->writeModules();
  EXPECT_FALSE(session->isBusy()) << "nothing is chosen";

  session->toggleModule(kEepromCountry, 0);
  EXPECT_THAT(session->modules().countries, testing::IsSupersetOf({"Multi Country", "United States"}));
  session->editModule(kEepromCountry, 1, "Multi Country"), session->editModule(kEepromCountry, 2, "United States");
  unit->main.fault(refusal('U')), unit->main.fault(refusal('U', "N"));
  for (int write = 0; write < 3; ++write) {
    session->writeModules();
    ASSERT_TRUE(becomesIdle());
  }
  std::erase_if(told, [](const std::string& text) { return text.starts_with("ERROR: Marsk"); });
  EXPECT_THAT(told, ElementsAre("Error Code: 5US3123", "Error Code: N", "EEPROM Write: Success"));
  EXPECT_EQ(unit->main.runs('U'), 2);

  session->toggleModule(1, 0), session->toggleModule(1, 0);
  connect();
  EXPECT_EQ(session->modules().text(kEepromCountry, 1), "Multi Country");
  EXPECT_EQ(session->modules().text(kEepromCountry, 2), "United States");
}

TEST_F(Session, ShowsASorvelAgainAfterItsRestart) {
  start("Sorvel");
  EXPECT_EQ(session->modules().rowCount(), 16);
  EXPECT_EQ(split(session->files().versionText, "\r\n").size(), 4u);
  unit->checkerMachine->with([](auto& state) { state.databases[2].version = "090909"; });
  load({"Pavrin_MAIN_EPAP.bin"});
  session->download();
  EXPECT_TRUE(until([&] { return databases() == Texts{"3 United States 09.09.09 REAL"}; }));
  EXPECT_THAT(results(), ElementsAre("OK"));
  EXPECT_THAT(told, ElementsAre());
}

TEST_F(Session, OnlyListsWhatCantBeDeleted) {
  start("Obrix");
  session->toggleDatabase(0);
  EXPECT_FALSE(databases().empty() || session->canDeleteDatabases());

  known::writeKeys(root.path());
  Frame table = zeros(60'032, {});
  for (std::size_t place = 32; place < table.size(); place += 24) table[place] = 'U';
  open("Zendar");
  unit->mainMachine->with([&](auto& state) { state.noteTable = CTmCryptoHelper().EncryptData(table).value(); });
  connect();
  EXPECT_EQ(databases().size(), 2500u);
  EXPECT_EQ(databases().back(), "2500 U 0 0x00");
  EXPECT_EQ(cells(), "OX");
  EXPECT_FALSE(session->databases().hasBoxes() || session->canWriteModules());
}

TEST_F(Session, TriesAScriptsLine) {
  start();
  EXPECT_FALSE(session->argTestQuestion("-U:Marsk"));
  EXPECT_THAT(session->argTestQuestion("-U:Marsk -C:D -S:BC -V:a b").value_or(""),
              testing::EndsWith("button.\r\n\r\nUNIT : Marsk\r\nCOMMAND : D\r\nSUB COMMAND : BC\r\nVALUE : a b"));
  EXPECT_EQ(session->result(), 0);
  EXPECT_EQ(argTest("-U:Sorvel -C:V -S:BC"), 2);
  EXPECT_EQ(argTest("-U:Marsk -C:V -S:MAIN:EPAP:0:2"), 101);
  EXPECT_THAT(told, ElementsAre(StartsWith("UnitLoader: ARG_ERRORCODE_LOADING_FAIL (5)"),
                                StartsWith("UnitLoader: ARG_ERRORCODE_WRONG_UNIT (2)\r\n\r\nSorvel: "),
                                "UnitLoader: ARG_ERRORCODE_UNKNOWN (101)"));
  session->chooseUnit(1);
  EXPECT_TRUE(cellsBecome("OO"));
  EXPECT_EQ(session->result(), 101);
}

TEST_F(Session, EndsWithARefusedSecureChannel) {
  known::writeKeys(root.path());
  open("Marsk", &peer);
  unit->marsk.with([](auto& state) { state.capability = 1; });
  connect();
  load({kMain, kRbu});
  unit->main.fault({.kind = FaultKind::StayAway, .mi = 'D'});
  session->download();
  ASSERT_TRUE(cellsBecome("XO"));
  unit->main.fault(refusal(0xC1, "E@HOST1", Fault::kAlways));
  unit->main.comeBack();
  ASSERT_TRUE(becomesIdle());
  message_loop::handleWaiting();
  EXPECT_THAT(results(), ElementsAre("OK", "Fail"));
  EXPECT_THAT(told, ElementsAre(kNoAnswer + std::string(kRbu) + ": the unit refused the secure channel"));
  EXPECT_EQ(cells(), "XX");
  EXPECT_EQ(session->result(), kArgErrorResponse);
}

// The engine starts anew with each click on a unit, whose secure session is still open then.
TEST_F(Session, TellsNothingOfAnEncipheredVersionThatItReadsAgain) {
  known::writeKeys(root.path());
  for (int start = 0; start < 2; ++start) {
    open("Marsk", &peer);
    unit->marsk.with([](auto& state) { state.capability = 1; });
    connect();
    EXPECT_THAT(told, ElementsAre());
  }
  open("Marsk", &peer);  // it says now that it wants nothing enciphered, and answers so all the same
  session->chooseUnit(1);
  ASSERT_TRUE(until([&] { return !told.empty(); }));
  EXPECT_THAT(told[0], HasSubstr("PARSING ERROR: CTRL MI: 0x41, BULK MI:0x4C")) << "its log";
}

TEST_F(Session, ForgetsTheUnitBefore) {
  open();
  EXPECT_THAT(session->units(), ElementsAre("Marsk", "Pelvo"));
  const auto held = [] { return entriesOf("/proc/self/task") + entriesOf("/proc/self/fd"); };
  connect();
  load({kMain});
  const auto heldByOne = held();
  for (int change = 0; change < 50; ++change) {
    session->chooseUnit(1);
    ASSERT_TRUE(message_loop::runUntil([&] { return engine.IsConnected(kMainUnit); }, 20s));
    session->chooseUnit(2);
    message_loop::handleWaiting();
    ASSERT_FALSE(session->isConnected(kMainUnit));
  }
  EXPECT_THAT(results(), ElementsAre());
  connect();
  EXPECT_TRUE(until([&] { return held() <= heldByOne; })) << held() << " of " << heldByOne;
}

}  // namespace
