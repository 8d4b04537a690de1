#include "QelTestModule/unit-loader/argument_command.h"

#include <gtest/gtest.h>

#include <array>
#include <fstream>

#include "QelTestModule/engine/testing/simulated_unit.h"
#include "platform/worker.h"
#include "secure-channel/testing/known_session.h"

using std::chrono::milliseconds;
using Clock = std::chrono::steady_clock;

namespace {

class Command : public testing::Test {
 protected:
  Command() {
    engine.waits = {.answer = milliseconds(300), .slowAnswer = milliseconds(600)};
    unit.main.restartTime = unit.checker.restartTime = milliseconds(20);
  }

  int run(const std::string& line) {
    unit.main.forgetRequests();
    unit.checker.forgetRequests();
    ArgumentCommand command(ParseArguments(line).value(), waits);
    command.start();
    message_loop::runUntil([&] { return command.ended(); }, std::chrono::seconds(20));
    reason = command.reason();
    return command.ended() ? command.result() : -1;
  }
  std::string file(const std::string& name) {
    std::filesystem::create_directories((root / name).parent_path());
    std::ofstream(root / name) << name;
    return root / name;
  }
  std::string downloaded(Byte code = 'D') { return std::string(textOf(unit.marsk.image(code))); }
  void refuse(UsbEndpoint& endpoint, int code, int times = 1) {
    endpoint.fault({.kind = FaultKind::Refuse, .times = times, .mi = code, .text = "NUS3123"});
  }

  const SampleRoot root;
  SimulatedUnit unit{root / "usb"};
  CQelTestModule_BL& engine = *CQelTestModule_BL::GetInstance();
  ArgumentWaits waits{.appearing = milliseconds(1000),
                      .returning = milliseconds(300),
                      .settling = milliseconds(5),
                      .beforeWriting = milliseconds(5),
                      .loss = milliseconds(50)};
  std::string reason;
  Clock::time_point lost;
};

TEST_F(Command, IsRefusedBeforeAnythingIsSent) {
  for (const char* name : {"Marsk_Gaddow_RBU.bin", "Marsk_MAIN.bin"}) file(name);
  const struct {
    const char* line;
    int code;
  } cases[] = {
      {"-U:Marsk -C:Q -S:BC", kArgWrongCommand},
      {"-U:Marsk -C:D -S:MAIN:FOLDER -V:THIS/none", kArgWrongSubCommand},
      {"-U:Marsk -C:D -S:ALL:EPAP -V:x", kArgWrongSubCommand},
      {"-U:Marsk -C:X -S:USD", kArgWrongSubCommand},
      {"-U:Marsk -C:X -S:EUR:ALL", kArgWrongSubCommand},
      {"-U:Marsk -C:X -S:ALL:REAL", kArgWrongSubCommand},
      {"-U:Marsk -C:E -S:SERIAL:RC9 -V:1", kArgWrongSubCommand},
      {"-U:Marsk -C:E -S:NAME:RC1 -V:1", kArgWrongSubCommand},
      {"-U:Marsk -C:E -S:COUNTRY:RC1 -V:EUR", kArgWrongSubCommand},
      {"-U:Marsk -C:V -S:MAIN:EPAP", kArgWrongSubCommand},
      {"-U:Marsk -C:V -S:MAIN:EPAP:0:3", kArgWrongSubCommand},
      {"-U:Marsk -C:V -S:CSM", kArgWrongSubCommand},
  };
  for (const auto& [line, code] : cases) {
    EXPECT_EQ(run(line), code) << line;
    EXPECT_NE(reason, "");
    EXPECT_TRUE(unit.main.requests().empty() && unit.checker.requests().empty()) << line;
  }
  for (const char* value :
       {"THIS/missing_gaddow_main.bin", "THIS/Marsk_Gaddow_RBU.bin", "THIS/Marsk_MAIN.bin", "THIS/Config"})
    EXPECT_EQ(run(std::string("-U:Marsk -C:D -S:MAIN:EPAP -V:") + value), kArgWrongSubCommand) << value;
  EXPECT_EQ(unit.main.runs('D'), 0);
}

TEST_F(Command, DownloadsAFileOfTheInstallation) {
  file("fw/Gaddow main 1.bin");
  EXPECT_EQ(run("-U:Marsk -C:d -S:main:epap:r -V:THIS\\fw\\Gaddow main 1.bin"), kArgSuccess) << reason;
  EXPECT_EQ(downloaded(), "fw/Gaddow main 1.bin");
  const auto thistle = file("thistle_gaddow_main.bin");
  EXPECT_EQ(run("-U:Marsk -C:D -S:MAIN:EPAP -V:" + thistle), kArgSuccess);
  EXPECT_EQ(run("-U:Marsk -C:D -S:MAIN:EPAP -V:thistle_gaddow_main.bin"), kArgWrongSubCommand) << "not below THIS";
}

// The engine would read the half that is there in a moment in which the copy rests.
TEST_F(Command, SendsNoFileThatIsStillBeingCopied) {
  const auto path = file("gaddow_main");
  unit.main.fault({.kind = FaultKind::Slow, .argument = 100, .mi = 'V'});
  const std::jthread copying([&](const std::stop_token& stop) {
    while (unit.main.runs('V') == 0 && pause(stop, milliseconds(1))) continue;
    std::ofstream(path, std::ios::app) << "the next part";
  });
  EXPECT_EQ(run("-U:Marsk -C:D -S:MAIN:EPAP -V:" + path), kArgWrongSubCommand);
  EXPECT_NE(reason.find("still being written"), reason.npos) << reason;
  EXPECT_EQ(unit.main.runs('D'), 0);
}

TEST_F(Command, DownloadsAFolderInTheOrderOfNames) {
  for (const char* name : {"5_Gaddow_MAIN_EPAP", "1_Gaddow_MAIN_EPFP", "3_Gaddow_RBU_EPAP", "2_BC_EPAP",
                           "4_BC_EPDB.dat", "0_readme.txt", "3_Gaddow"})
    file(std::string("fw/") + name);
  for (const char* leftover : {"._5_Gaddow_MAIN_EPAP", "4_BC_EPDB.dat.md5", "4_BC_EPDB.dat.sha256",
                               "5_Gaddow_MAIN_EPAP~", "6_Gaddow_MAIN_EPAP.PART", "7_Gaddow_MAIN_EPAP.crdownload",
                               "8_BC_EPAP.filepart", "9_BC_EPAP.tmp", "9_BC_EPAP.sig"})
    file(std::string("fw/") + leftover);
  const auto order = [&] {
    std::string all;
    for (auto* endpoint : {&unit.main, &unit.checker})
      for (const auto& request : endpoint->requests())
        if (const auto text = textOf(request.bytes); text.find("fw/") != text.npos) all += text[text.find("fw/") + 3];
    return all;
  };
  EXPECT_EQ(run("-U:Marsk -C:D -S:MAIN:FOLDER -V:THIS\\fw"), kArgSuccess) << reason;
  EXPECT_EQ(order(), "13524");

  // The third file is refused.
  for (const char* flag : {"", ":F"}) {
    refuse(unit.main, 'd');
    EXPECT_EQ(run(std::string("-U:Marsk -C:D -S:MAIN:FOLDER") + flag + " -V:THIS/fw/"), kArgErrorResponse);
    EXPECT_EQ(order(), *flag ? "13524" : "132");
    EXPECT_NE(reason.find("5US3123"), reason.npos) << reason;
  }

  EXPECT_EQ(run("-U:Marsk -C:D -S:BC:FOLDER -V:THIS/fw"), kArgSuccess) << "the checker takes all of them";
  EXPECT_EQ(order(), "12345");
  EXPECT_EQ(hexText(unit.checker.requests().back().bytes), "c051000000004000") << "and restarts once, at the end";
}

TEST_F(Command, TellsWhatTheUnitDidNotAnswer) {
  const std::string line = "-U:Marsk -C:D -S:MAIN:EPAP:R -V:" + file("gaddow_main");
  unit.main.fault({.kind = FaultKind::Silent, .mi = 'D'});
  EXPECT_EQ(run(line), kArgNoResponse);
  refuse(unit.main, 'D');
  EXPECT_EQ(run(line), kArgErrorResponse);
  unit.main.fault({.kind = FaultKind::Leave, .mi = 'D'});
  EXPECT_EQ(run(line), kArgNoResponse);
  unit.main.comeBack();
  EXPECT_EQ(run(line), kArgSuccess) << "the next run works: " << reason;
  unit.main.fault({.kind = FaultKind::StayAway});
  EXPECT_EQ(run(line), kArgNoResponse);
  EXPECT_NE(reason.find("not back"), reason.npos) << reason;
  EXPECT_EQ(run("-U:Marsk -C:V -S:MAIN:BD"), kArgNoResponse) << "still away";
  unit.main.comeBack();
  {
    waits.settling = milliseconds(200);
    std::jthread restarts([&](const std::stop_token& stop) {
      while (unit.main.runs('D') == 0) pause(stop, milliseconds(1));
      while (pause(stop, milliseconds(50))) unit.main.leave(milliseconds(20));
    });
    EXPECT_EQ(run(line), kArgNoResponse) << "it takes the firmware, and falls over again and again";
    waits.settling = milliseconds(5);
  }

  refuse(unit.checker, 'J', 3);
  EXPECT_EQ(run("-U:Marsk -C:X -S:ALL"), kArgErrorResponse);
  EXPECT_EQ(unit.checker.runs('D'), 0);
  unit.checker.fault({.kind = FaultKind::Silent, .mi = 'D'});
  EXPECT_EQ(run("-U:Marsk -C:X -S:ALL"), kArgNoResponse);
  EXPECT_EQ(run("-U:Marsk -C:X -S:ALL"), kArgSuccess) << "the next run works";
  refuse(unit.main, 'U');
  EXPECT_EQ(run("-U:Marsk -C:E -S:VERSION:RC1 -V:07"), kArgErrorResponse);
}

// A technician has this one line and no debugger.
TEST_F(Command, SaysTheOneReasonThatHolds) {
  for (const char* name : {"Marsk_Gaddow_RBU.bin", "Marsk_MAIN.bin", "fw/BC_EPAP"}) file(name);
  std::filesystem::resize_file(file("Gaddow_MAIN_large"), 16 << 20);
  const auto says = [&](const std::string& line, int code, const std::string& words) {
    EXPECT_EQ(run("-U:Marsk " + line), code) << line;
    EXPECT_NE(reason.find(words), reason.npos) << line << ": " << reason;
  };
  const std::string download = "-C:D -S:MAIN:EPAP -V:THIS/";
  says(download + "none", kArgWrongSubCommand, "none is missing");
  says(download + "Config", kArgWrongSubCommand, "Config can't be read");
  std::filesystem::resize_file(file("Gaddow_MAIN_empty"), 0);
  says(download + "Gaddow_MAIN_empty", kArgWrongSubCommand, "is empty");
  says(download + "Gaddow_MAIN_large", kArgWrongSubCommand, "is too large");
  says(download + "Marsk_MAIN.bin", kArgWrongSubCommand, "is misnamed: its name lacks GADDOW");
  says(download + "Marsk_Gaddow_RBU.bin", kArgWrongSubCommand, "is for another board");
  says("-C:D -S:MAIN:FOLDER", kArgWrongSubCommand, "the value is missing");
  says("-C:D -S:MAIN:FOLDER -V:THIS/none", kArgWrongSubCommand, "none: No such file or directory");
  says("-C:X -S:EUR:ALL", kArgWrongSubCommand, "the currency EUR is unknown");
  refuse(unit.main, 'U');
  says("-C:E -S:VERSION:RC1 -V:07", kArgErrorResponse, "refused with 5US3123");
  refuse(unit.main, 'V', 3);
  says("-C:V -S:MAIN:BD", kArgErrorResponse, "refused with 5US3123");

  unit.checker.leave();
  says("-C:D -S:MAIN:FOLDER -V:THIS/fw", kDownloadNotConnected, "the bill checker is not connected (no simulated");
  unit.marsk.with([](auto& state) { state.capability = 1; });
  says("-C:E -S:VERSION:RC1 -V:07", kArgErrorResponse, "keys/secure-channel.ini");

  const auto table = CTmDataModel::GetInstance()->directory.GetTmFilePath(kNoteFile, "Marsk");
  std::filesystem::remove(table);
  says("-C:X -S:USD:ALL", kArgWrongSubCommand, "the note table " + table.string());
  says("-C:E -S:COUNTRY:RC1 -V:USD", kArgWrongSubCommand, "the note table " + table.string());
  ::unsetenv("QEL_USB_BUS");
  says("-C:V -S:MAIN:BD", kArgNoResponse, "QelUsbConfig.ini has no VID and PID in its first section [Marsk]");
}

TEST_F(Command, DeletesDatabases) {
  const auto left = [&] {
    return unit.ferow.with(
        [](auto& state) { return std::ranges::count(state.databases, true, &SimulatedFerow::Database::present); });
  };
  unit.ferow.with([](auto& state) {
    state.databases[0] = {true, "010101", false, 2};
    state.databases[9] = {true, "010101", true, 1};
  });
  const auto restarts = [&] {
    return std::ranges::count_if(unit.checker.requests(), [](auto& request) { return request.bytes[1] == 'Q'; });
  };
  EXPECT_EQ(run("-U:Marsk -C:X -S:USD:REAL:R"), kArgSuccess) << reason;
  EXPECT_EQ(left(), 2);
  EXPECT_EQ(restarts(), 1);
  EXPECT_EQ(run("-U:Marsk -C:X -S:USD:REAL:R"), kArgSuccess);
  EXPECT_EQ(restarts(), 0) << "there was nothing to delete";
  EXPECT_EQ(run("-U:Marsk -C:X -S:ALL"), kArgSuccess);
  EXPECT_EQ(left() + restarts(), 0);
}

// A Gorvix doesn't tell which command it answers.
TEST_F(Command, DeletesDatabasesBehindADownloadOfAKilledProgram) {
  SimulatedUnit sorvel(root / "usb", "Sorvel");
  engine.waits.answer = engine.waits.slowAnswer = std::chrono::seconds(5);
  sorvel.checker.fault({.kind = FaultKind::Slow, .argument = 100, .mi = 'D'});
  sorvel.checker.fault({.kind = FaultKind::Slow, .argument = 500, .mi = 'J'});
  sorvel.checker.control(std::array<Byte, 8>{0xC0, 'A', 0, 16, 0, 0, 64});
  const std::jthread answering(sorvel.checker.write(bytesFromHex("440c0000010000000000000000000000").value())->then);
  EXPECT_EQ(run("-U:Sorvel -C:X -S:ALL"), kArgSuccess) << reason;
  EXPECT_GT(sorvel.checker.runs('D'), 1);
}

// A Gorvix restarts with its Sorvel, and takes longer. Its file then waits a second for an answer to an earlier
// program.
TEST_F(Command, AFileForTheCheckerWaitsForItsRestart) {
  SimulatedUnit sorvel(root / "usb", "Sorvel");
  waits.returning = std::chrono::seconds(10);
  engine.waits.answer = engine.waits.slowAnswer = milliseconds(1500);
  sorvel.checker.fault({.kind = FaultKind::Slow, .argument = 900, .mi = 'D'});
  for (const char* name : {"1_MAIN_EPAP", "2_BC_EPAP"}) file(std::string("fw/") + name);
  const std::jthread hand([&](const std::stop_token& stop) {
    while (sorvel.checker.present() && pause(stop, milliseconds(1))) continue;
    sorvel.checker.leave(milliseconds(1000));
  });
  EXPECT_EQ(run("-U:Sorvel -C:D -S:MAIN:FOLDER -V:THIS/fw"), kArgSuccess) << reason;
  EXPECT_EQ(sorvel.main.runs('D'), 1);
  EXPECT_EQ(sorvel.checker.runs('D'), 1);

  sorvel.checkerPlug.reset();
  const auto begun = std::chrono::steady_clock::now();
  EXPECT_EQ(run("-U:Sorvel -C:D -S:MAIN:FOLDER -V:THIS/fw"), kDownloadNotConnected);
  EXPECT_LT(std::chrono::steady_clock::now() - begun, waits.returning) << "for one that was never there";
}

// The unit wants the secure channel, and then says nothing to it.
TEST_F(Command, NothingLeavesInTheClearWhenTheSecureChannelFails) {
  known::writeKeys(root.path());
  unit.marsk.with([](auto& state) { state.capability = 1; });
  unit.main.fault({.kind = FaultKind::Silent, .times = Fault::kAlways, .mi = 0xC1});
  for (int i = 0; i < 5; ++i) {
    EXPECT_EQ(run("-U:Marsk -C:D -S:MAIN:EPAP -V:" + file("gaddow_main")), kArgErrorResponse);
    EXPECT_EQ(unit.main.runs('D'), 0);
  }
}

TEST_F(Command, WritesSeveralModules) {
  EXPECT_EQ(run("-U:Marsk -C:E -S:serial:rc1,RJC -V:ABCD"), kArgSuccess) << reason;
  const auto sent = unit.main.requests().back().bytes;
  EXPECT_EQ(hexText(std::span(sent).subspan(20, 4)), "57020202");
  EXPECT_EQ(hexText(std::span(sent).subspan(28, 10)), "41424344000000000000");
  EXPECT_EQ(hexText(std::span(sent).subspan(260, 4)), "41424344");
  EXPECT_EQ(run("-U:Marsk -C:E -S:COUNTRY:BMD -V:MULTI"), kArgSuccess);
  EXPECT_EQ(unit.main.requests().back().bytes[314], 0xFB);
}

TEST_F(Command, GivesVersionsAsNumbers) {
  unit.marsk.with([](auto& state) { state.versions.main = "V011112"; });
  unit.ferow.with([](auto& state) { state.board = "01020304"; });
  EXPECT_EQ(run("-U:Marsk -C:V -S:MAIN:EPAP:0:2"), 101) << reason;
  EXPECT_EQ(run("-U:Marsk -C:V -S:MAIN:EPAP:0:0"), 100 + 11112);
  EXPECT_EQ(run("-U:Marsk -C:V -S:MAIN:EPAP:9:1"), 100);
  EXPECT_EQ(run("-U:Marsk -C:V -S:BC"), 102);
}

// A unit may be pulled out at any moment, also while the command's thread is between two calls of the engine.
TEST_F(Command, AHundredLossesEndAtOnce) {
  waits.appearing = milliseconds(500);
  for (int i = 0; i < 100; ++i) {
    unit.ferow.with([](auto& state) { state.databases.fill({.present = true}); });
    unit.checker.forgetRequests();  // or the hand takes the 'J' of the round before for this one's
    std::jthread hand([&, i](const std::stop_token& stop) {
      while (unit.checker.runs('J') == 0 && pause(stop, milliseconds(1))) continue;
      std::this_thread::sleep_for(std::chrono::microseconds(100 * i));
      lost = Clock::now();
      unit.checker.leave();
    });
    const int result = run("-U:Marsk -C:X -S:ALL");
    hand.join();
    EXPECT_TRUE(result == kArgNoResponse || result == kArgSuccess) << i << ": " << result << ' ' << reason;
    EXPECT_LT(Clock::now() - lost, milliseconds(1000)) << i;
    unit.checker.comeBack();
  }
}

}  // namespace
