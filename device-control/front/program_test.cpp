// The whole way: a program of the terminal, QelVorn, the communication library, and the simulated Marsk on its bus.
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <optional>
#include <thread>

#include "device-control/config/qel_vorn_property.h"
#include "device-control/front/testing/terminal.h"
#include "device-control/recycler/testing/marsk_settings.h"
#include "device-control/recycler/testing/simulated_bus.h"
#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "installation/testing/installed_root.h"
#include "platform/testing/replacements.h"

using Json = ServiceClient::Json;

namespace {

struct Installation {
  Installation() { writeMarskSettings(128); }
  InstalledRoot root;
};

struct QelVorn : Installation, testing::Test {
  SimulatedBus bus;
  std::string there = bus.tell("heal");
  std::optional<Program> service;
  Terminal terminal;
  QelVorn() { start(); }

  // One that runs is killed first.
  void start() {
    if (service) service->end(SIGKILL);
    service.emplace(Program::folder() / "QelVorn", std::vector<std::string>{"SERVICE:Test"});
    terminal = Terminal::connected("Test");
    EXPECT_EQ(terminal.open(), 0);
  }
  static Json payout(int amount) {
    return {{"usMixNumber", 1}, {"bPresent", true}, {"lpDenomination", {{"cCurrencyID", "USD"}, {"ulAmount", amount}}}};
  }
  Json lastPayout() { return terminal.ask(309, {{"fwPosition", 0}}); }
  void awaitDevice(int state) {
    EXPECT_TRUE(soon([&] { return terminal.ask(301)["fwDevice"] == state; }));
  }
  // For the operation record. The service must have been started with SIGXFSZ ignored: its writes fail, and it lives.
  void fillDisk() {
    const rlimit smallFiles{100'000, 100'000};
    EXPECT_EQ(::prlimit(service->id(), RLIMIT_FSIZE, &smallFiles, nullptr), 0);
  }
  Json slot() { return terminal.ask(301)["lppPositions"][0]; }
  template <class Condition>
  static bool soon(const Condition& condition) {
    for (int i = 0; i < 1000; ++i, std::this_thread::sleep_for(std::chrono::milliseconds(10)))
      if (condition()) return true;
    return false;
  }
};

TEST_F(QelVorn, GivesTheMoney) {
  EXPECT_EQ(terminal.ask(302)["lpszExtra"]["Version"], "V 04.21.56");
  EXPECT_EQ(terminal.ask(301)["fwDevice"], 0);
  EXPECT_EQ(terminal.ask(301)["fwDispenser"], 0);
  EXPECT_EQ(slot()["fwPositionStatus"], 0);
  const Json units = terminal.ask(303)["lppList"];
  ASSERT_EQ(units.size(), 7u);
  EXPECT_EQ(units[0]["usType"], 12);
  EXPECT_EQ(units[0]["ulCount"], 1000);
  EXPECT_EQ(units[5]["usType"], 2);
  EXPECT_EQ(units[6]["usType"], 6);

  const Json money{{"cCurrencyID", "USD"}, {"ulAmount", 380}};
  const Json notes{3, 1, 1, 1, 0, 0, 0};
  EXPECT_EQ(terminal.result(301, {{"usMixNumber", 1}, {"lpDenomination", money}}), 0);
  EXPECT_EQ(terminal.out["lpulValues"], notes);
  terminal.heard();
  EXPECT_EQ(terminal.result(302, {{"usMixNumber", 1}, {"bPresent", true}, {"lpDenomination", money}}), 0);
  EXPECT_EQ(terminal.out["lpulValues"], notes);
  EXPECT_EQ(terminal.heard(),
            (Terminal::Words{"1304:1", "1304:2", "1304:3", "1304:4", "304:1", "304:2", "304:3", "304:4", "313"}));
  EXPECT_EQ(terminal.ask(309, {{"fwPosition", 0}})["wPresentState"], 1);
  EXPECT_EQ(slot()["fwShutter"], 1);
  EXPECT_EQ(slot()["fwPositionStatus"], 1);
  EXPECT_EQ(bus.tell("take-notes"), "6");
  EXPECT_TRUE(terminal.hears("309 0"));
  EXPECT_TRUE(soon([&] { return slot()["fwShutter"] == 0; }));
  EXPECT_EQ(terminal.ask(303)["lppList"][0]["ulCount"], 997);

  EXPECT_EQ(terminal.result(302, {{"usMixNumber", 1}, {"lpDenomination", money}}), 0);
  terminal.heard();
  EXPECT_EQ(terminal.result(303, {{"fwPosition", 0}}), 0);
  EXPECT_EQ(terminal.heard().back(), "313");
  bus.tell("drop-note");
  EXPECT_EQ(bus.tell("take-notes"), "6");
  EXPECT_TRUE(soon([&] { return slot()["fwShutter"] == 1 && slot()["fwPositionStatus"] == 1; }));
  EXPECT_FALSE(terminal.hears("309 0", std::chrono::milliseconds(200)));
  EXPECT_EQ(bus.tell("take-notes"), "1");
  EXPECT_TRUE(terminal.hears("309 0"));
  EXPECT_EQ(terminal.close(), 0);
  EXPECT_EQ(service->end(SIGTERM), 0);
  EXPECT_TRUE(std::filesystem::is_empty(root / "run"));
}

TEST_F(QelVorn, ShowsTheSerialNumbersOfTheRecyclerAndOfItsNotes) {
  Qel_SetRegIntValue(keys::kBcConfig, "dwSerialNumber", 0x07);
  start();
  const Json status = terminal.ask(301)["lpszExtra"];
  EXPECT_EQ(status["SerialNo"], "SIMMARSK01");
  EXPECT_EQ(status["RBUSerialNo"], "SIMRBU0001");
  bus.tell("serials XY1 -");
  ASSERT_EQ(terminal.result(302, payout(150)), 0);
  const Json notes = terminal.ask(1301)["lpszExtra"];
  EXPECT_EQ(notes["SerialNumberLists"], "001,XY1,00,00\r\n001,XY1,00,00\r\n002,,00,00\r\n002,,00,00\r\n");
  EXPECT_EQ(notes["NoteIDs"], "001,002");
}

TEST_F(QelVorn, AsksNothingMoreOfADeviceThatWasSilentAtItsStart) {
  Qel_SetRegIntValue(keys::kTimeout, "dwGetInitialInfoTimeout", 100);
  bus.tell("forget");
  bus.tell("silent times=always mi=R");
  start();
  EXPECT_EQ(terminal.ask(301)["fwDevice"], 4);
  EXPECT_EQ(bus.tell("runs U"), "0");
}

TEST_F(QelVorn, FollowsTheDevice) {
  bus.tell("leave 0");
  EXPECT_TRUE(soon([&] { return terminal.ask(301)["fwDevice"] == 1; }));
  const Json extra = terminal.ask(301)["lpszExtra"];
  EXPECT_EQ(extra["ErrorCode"], "9513300");
  EXPECT_EQ(extra["Description"], "Offline");
  bus.tell("return");
  EXPECT_TRUE(soon([&] { return terminal.ask(301)["fwDevice"] == 0; }));
  EXPECT_EQ(terminal.result(301, {{"usMixNumber", 1}, {"lpDenomination", {{"cCurrencyID", "USD"}, {"ulAmount", 380}}}}),
            0);
}

TEST_F(QelVorn, ARefusedStartLeavesTheSettingsAlone) {
  EXPECT_EQ(terminal.result(302, payout(3)), -306);  // its error code is stored
  const auto before = readFile(root / "settings.ini");
  EXPECT_EQ(Program(Program::folder() / "QelVorn", {"SERVICE:Test"}).exitCode(), 1);
  EXPECT_EQ(readFile(root / "settings.ini"), before);
}

TEST_F(QelVorn, ReplacesTheSettingsTwiceForAPayout) {
  for (const int amount : {385, 100}) {
    Replacements replacements(root.path());
    EXPECT_EQ(terminal.result(302, payout(amount)), 0);
    EXPECT_LE(replacements.take("settings.ini"), 2);
    terminal.heard();
    bus.tell("take-notes");
    EXPECT_TRUE(terminal.hears("309 0"));
  }
}

TEST_F(QelVorn, KilledWhileTheShutterOpensItDoesNotDenyThePayout) {
  bus.tell("leave-meanwhile 0 mi=E");  // the shutter opens, and no answer comes
  terminal.request({{"do", "execute"}, {"command", 302}, {"in", payout(380)}});
  ASSERT_TRUE(soon([&] { return bus.tell("take-notes") == "6"; }));
  service->end(SIGKILL);
  bus.tell("return");
  start();
  EXPECT_EQ(lastPayout()["wPresentState"], 3);
  EXPECT_EQ(lastPayout()["lpDenomination"]["ulAmount"], 380);
}

TEST_F(QelVorn, ASilentDeviceDoesNotDenyThePayout) {
  bus.tell("silent mi=E");
  terminal.request({{"do", "execute"}, {"command", 302}, {"in", payout(380)}});
  ASSERT_TRUE(soon([&] { return bus.tell("take-notes") == "6"; }));
  EXPECT_EQ(lastPayout()["wPresentState"], 3);
  service->end(SIGKILL);  // it would wait for the answer
}

TEST_F(QelVorn, KilledBeforeALaterBundleShowsItDoesNotCallThatPresented) {
  Qel_SetRegIntValue(keys::kCommon, "dwEnableSubDispense", 1);
  start();
  terminal.request({{"do", "execute"}, {"command", 302}, {"in", payout(25'000)}});
  ASSERT_TRUE(terminal.hears("311 20000"));
  bus.tell("lost-write 0 mi=E");  // the shutter never hears of it
  EXPECT_EQ(bus.tell("take-notes"), "200");
  ASSERT_TRUE(soon([&] { return !std::filesystem::exists(root / "usb/qel GVorn"); }));
  service->end(SIGKILL);
  bus.tell("return");
  start();
  EXPECT_EQ(lastPayout()["wPresentState"], 3);
  EXPECT_EQ(lastPayout()["lpDenomination"]["ulAmount"], 25'000);
}

TEST_F(QelVorn, PaysNothingWithAFullDisk) {
  std::signal(SIGXFSZ, SIG_IGN);
  Qel_SetRegIntValue(keys::kBcConfig, "dwEnableSerial4INIFile", 1);
  const auto serials = CQelVornProperty().GetIniFile4SNDir() / "SNRInfo.ini";
  for (const int amount : {380, 3}) {  // after a refused payout the record has nothing to clear
    start();
    EXPECT_EQ(terminal.result(302, payout(amount)) == 0, amount == 380);
    terminal.heard();
    if (bus.tell("take-notes") != "0") {
      EXPECT_TRUE(terminal.hears("309 0"));
    }
    const auto contents = bus.tell("contents");
    EXPECT_FALSE(replaceFile(serials, "[LEVEL4_001]\n"));  // of the payout before
    fillDisk();
    EXPECT_EQ(terminal.result(302, payout(100)), -15);
    EXPECT_EQ(bus.tell("contents"), contents);
    EXPECT_EQ(readFile(serials).value_or("").find("LEVEL4_001"), std::string::npos);
  }
}

TEST_F(QelVorn, AFullDiskEndsAPayoutInBundlesAndFailsASetting) {
  std::signal(SIGXFSZ, SIG_IGN);
  Qel_SetRegIntValue(keys::kCommon, "dwEnableSubDispense", 1);
  start();
  const auto id = terminal.request({{"do", "execute"}, {"command", 302}, {"in", payout(25'000)}});
  ASSERT_TRUE(terminal.hears("311 20000"));
  fillDisk();
  EXPECT_EQ(bus.tell("take-notes"), "200");
  const Json answer = terminal.answer(id);
  EXPECT_EQ(answer["result"], -15);
  EXPECT_EQ(answer["out"]["ulAmount"], 20'000);
  EXPECT_EQ(terminal.result(1315, {2, 3}), -15);
  start();
  EXPECT_EQ(lastPayout()["lpDenomination"], answer["out"]);
}

TEST_F(QelVorn, CallsNoCountGoodThatANewStartWouldForget) {
  std::signal(SIGXFSZ, SIG_IGN);
  start();
  EXPECT_EQ(terminal.result(1301, {{"bUseRecycleUnits", true}}), 0);
  EXPECT_EQ(terminal.result(1306), 0);
  bus.tell("insert-notes 100 2");
  EXPECT_EQ(terminal.result(1307), 0);
  bus.tell("slow 1000 mi=2");
  const auto id = terminal.request({{"do", "execute"}, {"command", 1302}});
  ASSERT_TRUE(soon([&] { return bus.tell("contents").find("escrow=2") != std::string::npos; }));
  fillDisk();
  const Json answer = terminal.answer(id);
  EXPECT_EQ(answer["result"], -15);
  EXPECT_EQ(answer["out"][0]["ulCount"], 2);
  EXPECT_EQ(terminal.result(1304), 0);
}

TEST_F(QelVorn, PresentsNothingThatANewStartWouldDeny) {
  std::signal(SIGXFSZ, SIG_IGN);
  start();
  Json withoutPresent = payout(380);
  withoutPresent["bPresent"] = false;
  EXPECT_EQ(terminal.result(302, withoutPresent), 0);
  fillDisk();
  EXPECT_EQ(terminal.result(303, {{"fwPosition", 0}}), -15);
  EXPECT_EQ(bus.tell("take-notes"), "0");
  EXPECT_EQ(lastPayout()["wPresentState"], 2);
  EXPECT_EQ(terminal.result(304), 0);
}

TEST_F(QelVorn, TellsNotesAsTakenOnlyIfTheDeviceHasNotSwallowedThem) {
  bus.tell("sweeps on");
  for (const bool taken : {true, false}) {
    EXPECT_EQ(terminal.result(302, payout(380)), 0);
    bus.tell("leave 0");
    awaitDevice(1);
    EXPECT_EQ(terminal.result(302, payout(380)), -306);
    if (taken) bus.tell("take-notes");
    bus.tell("lose-power");
    terminal.heard();
    bus.tell("return");
    awaitDevice(0);
    EXPECT_EQ(terminal.ask(303)["lppList"][5]["ulCount"], taken ? 0 : 6);
    EXPECT_EQ(terminal.hears("309 0", taken ? Terminal::kPatience : std::chrono::seconds(1)), taken);
  }
  EXPECT_TRUE(terminal.hears("304:6"));
}

}  // namespace
