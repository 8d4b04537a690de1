// The dispenser side over the socket, against a simulated recycler.
#include <gtest/gtest.h>

#include <thread>

#include "device-control/front/testing/bank.h"

using Json = ServiceClient::Json;
using Words = Terminal::Words;
using Movement = CMarskSimulator::Movement;

namespace {

Json wanted(int amount, const Json& counts = Json::array(), const char* currency = "CNY") {
  return {{"cCurrencyID", currency}, {"ulAmount", amount}, {"lpulValues", counts}};
}
Json denominate(int mix, const Json& denomination) { return {{"usMixNumber", mix}, {"lpDenomination", denomination}}; }
Json dispense(int amount, bool present = true) {
  return {{"usMixNumber", 1}, {"bPresent", present}, {"lpDenomination", wanted(amount)}};
}
const Json kAnywhere{{"fwPosition", 0}};
const Words kFourUnits{"1304:1", "1304:2", "1304:3", "1304:4", "304:1", "304:2", "304:3", "304:4"};

Words after(Words words, const Words& more) {
  words.insert(words.end(), more.begin(), more.end());
  return words;
}

struct Payout : testing::Test {
  HostedRecycler service;
  Terminal terminal;
  Payout() { EXPECT_EQ(terminal.open(), 0); }

  Json slot() { return terminal.ask(301)["lppPositions"][0]; }
  Json unit(int number) { return terminal.ask(303)["lppList"][static_cast<std::size_t>(number - 1)]; }
  std::string stored(const char* name, std::string_view key = keys::kVorn) {
    return Settings::ofInstallation().text(key, name).value_or("");
  }
  // The monitor follows the device at its own pace.
  template <class Condition>
  static bool soon(const Condition& condition) {
    for (int i = 0; i < 2000; ++i, std::this_thread::sleep_for(std::chrono::milliseconds(2)))
      if (condition()) return true;
    return false;
  }
};

TEST_F(Payout, TellsWhatItIs) {
  const Json caps = terminal.ask(302);
  EXPECT_EQ(caps["lpszExtra"]["Version"], "V 04.21.56");
  EXPECT_EQ(caps["wClass"], 3);
  EXPECT_EQ(caps["wMaxDispenseItems"], 200);
  EXPECT_EQ(caps["fwPositions"], 0x204);
  EXPECT_EQ(caps["fwRetractAreas"], 9);

  const Json status = terminal.ask(301);
  for (const auto& [name, value] : {std::pair("fwDevice", 0), std::pair("fwSafeDoor", 1), std::pair("fwDispenser", 0),
                                    std::pair("fwIntermediateStacker", 0)})
    EXPECT_EQ(status[name], value) << name;
  EXPECT_EQ(
      slot(),
      (Json{
          {"fwPosition", 4}, {"fwShutter", 0}, {"fwPositionStatus", 0}, {"fwTransport", 0}, {"fwTransportStatus", 0}}));

  const Json units = terminal.ask(303)["lppList"];
  ASSERT_EQ(units.size(), 7u);
  for (std::size_t i = 0; i < 5; ++i) {
    EXPECT_EQ(units[i]["usType"], 12);
    EXPECT_EQ(units[i]["ulCount"], 1000);
    EXPECT_EQ(units[i]["usStatus"], 0);
    ASSERT_EQ(units[i]["lppPhysical"].size(), 1u);
  }
  EXPECT_EQ(units[0]["lppPhysical"][0]["lpPhysicalPositionName"], "CassetteA");
  EXPECT_EQ(units[0]["cCurrencyID"], "CNY");
  EXPECT_EQ(units[5]["usType"], 2);
  EXPECT_EQ(units[6]["usType"], 6);
  EXPECT_EQ(terminal.ask(306), (Json{{{"cCurrencyID", "CNY"}, {"sExponent", 0}}}));
  EXPECT_EQ(terminal.ask(307).size(), 3u);
  EXPECT_EQ(terminal.info(308)["result"], -304);
}

TEST_F(Payout, GivesTheMoney) {
  EXPECT_EQ(terminal.result(301, denominate(1, wanted(380))), 0);
  EXPECT_EQ(terminal.out["lpulValues"], (Json{3, 1, 1, 1, 0, 0, 0}));
  EXPECT_EQ(terminal.heard(), Words());

  EXPECT_EQ(terminal.result(302, dispense(380)), 0);
  EXPECT_EQ(terminal.out,
            (Json{{"cCurrencyID", "CNY"}, {"ulAmount", 380}, {"lpulValues", {3, 1, 1, 1, 0, 0, 0}}, {"ulCashBox", 0}}));
  EXPECT_EQ(terminal.heard(), after(kFourUnits, {"313"}));
  const Json presented = terminal.ask(309, kAnywhere);
  EXPECT_EQ(presented["wPresentState"], 1);
  EXPECT_EQ(presented["lpDenomination"], terminal.out);
  EXPECT_EQ(slot()["fwShutter"], 1);
  EXPECT_EQ(slot()["fwPositionStatus"], 1);

  // Nothing of this moves a note, so the notes stay watched.
  EXPECT_EQ(terminal.result(301, denominate(1, wanted(50))), 0);
  EXPECT_EQ(terminal.result(302, {{"usMixNumber", 1}}), -52);
  EXPECT_EQ(terminal.result(302, dispense(100)), -336);
  EXPECT_EQ(terminal.result(399), -50);
  EXPECT_EQ(terminal.ask(309, kAnywhere), presented);
  EXPECT_EQ(stored("LastDispNotes"), "3,1,1,1,0");
  terminal.heard();
  service.recycler().takeNotes();
  EXPECT_TRUE(terminal.hears("309 0"));
  EXPECT_TRUE(soon([&] { return slot()["fwShutter"] == 0; }));
  EXPECT_EQ(slot()["fwPositionStatus"], 0);
  EXPECT_EQ(unit(1)["ulCount"], 997);
}

TEST_F(Payout, InTwoStepsWithANoteLeftOver) {
  EXPECT_EQ(terminal.result(302, dispense(380, false)), 0);
  EXPECT_EQ(terminal.heard(), kFourUnits);
  EXPECT_EQ(terminal.result(303, kAnywhere), 0);
  EXPECT_EQ(terminal.heard().back(), "313");
  service.recycler().dropNoteWhenClosing();
  service.recycler().takeNotes();
  EXPECT_TRUE(soon([&] { return slot()["fwShutter"] == 1 && slot()["fwPositionStatus"] == 1; }));
  EXPECT_FALSE(terminal.hears("309 0", std::chrono::milliseconds(100)));
  service.recycler().takeNotes();
  EXPECT_TRUE(terminal.hears("309 0"));
}

TEST_F(Payout, ClosesTheShutterBehindTheCustomerWhenNoProgramIsLeft) {
  EXPECT_EQ(terminal.result(302, dispense(80)), 0);
  EXPECT_EQ(terminal.close(), 0);
  EXPECT_EQ(terminal.open(), 0);
  EXPECT_EQ(slot()["fwShutter"], 1) << "he is still there";
  EXPECT_EQ(terminal.close(), 0);
  service.recycler().takeNotes();
  EXPECT_TRUE(soon([&] { return !service.recycler().places().shutterOpen; }));
  EXPECT_EQ(terminal.open(), 0);
  EXPECT_EQ(terminal.ask(309, kAnywhere)["wPresentState"], 1);
}

// The device comes back from a failure with notes within reach, or takes them back itself when the service opens anew.
TEST_F(Payout, WatchesWhatAFailureLeavesInTheSlot) {
  service.recycler().failNext(Movement::Present, {.result = -14, .moves = true});
  EXPECT_EQ(terminal.result(302, dispense(80)), -14);
  EXPECT_EQ(terminal.ask(309, kAnywhere)["wPresentState"], 3);
  service.recycler().failNext(Movement::Present, {.result = -14});
  EXPECT_EQ(terminal.result(303, kAnywhere), -312);
  EXPECT_EQ(terminal.ask(309, kAnywhere)["wPresentState"], 3) << "he may have taken some before";
  EXPECT_EQ(terminal.result(303, kAnywhere), 0);
  service.recycler().takeNotes();
  EXPECT_TRUE(terminal.hears("309 0"));
  EXPECT_TRUE(soon([&] { return slot()["fwShutter"] == 0; }));

  EXPECT_EQ(terminal.result(302, dispense(80, false)), 0);
  EXPECT_EQ(terminal.close(), 0);
  terminal.heard();
  EXPECT_EQ(terminal.open(), 0);
  EXPECT_EQ(unit(6)["ulCount"], 3);
  EXPECT_FALSE(terminal.hears("309 0", std::chrono::milliseconds(200))) << "nobody has taken them";
}

TEST_F(Payout, FollowsTheDevice) {
  HostedRecycler::setSimulator("DEVICE_STATUS", "dwOffline", 1);
  EXPECT_TRUE(soon([&] { return terminal.ask(301)["fwDevice"] == 1; }));
  EXPECT_TRUE(terminal.hears("state"));
  const Json extra = terminal.ask(301)["lpszExtra"];
  EXPECT_EQ(extra["ErrorCode"], "9513300");
  EXPECT_EQ(extra["Description"], "Offline");
  EXPECT_EQ(service.recycler().configurations(), 0);
  HostedRecycler::setSimulator("DEVICE_STATUS", "dwOffline", 0);
  EXPECT_TRUE(soon([&] { return terminal.ask(301)["fwDevice"] == 0; }));
  EXPECT_EQ(service.recycler().configurations(), 1);

  terminal.heard();
  HostedRecycler::setSimulator("CassetteB", "dwMissing", 1);
  EXPECT_TRUE(terminal.hears("304:2"));
  EXPECT_FALSE(terminal.hears("304:1", std::chrono::milliseconds(200)));  // and nothing more comes
  std::erase_if(terminal.events, [](const Json& event) { return event["event"] == "state"; });
  EXPECT_EQ(terminal.events.size(), 2u);
  EXPECT_EQ(terminal.heard(), (Words{"1304:2", "304:2"}));
}

TEST_F(Payout, TellsWhatFailed) {
  // The device can't go on after 2 of 3 hundreds: these notes lie in the stacker until somebody rejects them.
  service.recycler().failCassette(0, 2);
  EXPECT_EQ(terminal.result(302, dispense(380)), -302);
  EXPECT_EQ(terminal.out["ulAmount"], 280);
  EXPECT_EQ(terminal.out["lpulValues"], (Json{2, 1, 1, 1, 0, 0, 0}));
  EXPECT_EQ(terminal.heard(), after(kFourUnits, {"315 280", "308:1/2"}));
  EXPECT_EQ(terminal.ask(309, kAnywhere)["wPresentState"], 2);
  EXPECT_EQ(terminal.ask(301)["fwIntermediateStacker"], 1);
  EXPECT_EQ(stored("Vorn", keys::kErrorCode), "9530302");
  EXPECT_EQ(stored("LastDispNotes"), "0,0,0,0,0");
  EXPECT_EQ(terminal.result(304), 0);
  EXPECT_EQ(terminal.ask(301)["fwIntermediateStacker"], 0);
  EXPECT_EQ(terminal.result(304), -316);
  terminal.heard();

  struct Case {
    Movement movement;
    CMarskSimulator::Fault fault;
    int result, presentState;
    Words heard;
  };
  const Words units{"1304:2", "1304:3", "1304:4", "304:2", "304:3", "304:4"};
  for (const Case& test : std::vector<Case>{
           {Movement::Present, {.result = -320}, -320, 2, {"315 80"}},
           {Movement::Present, {.result = -321, .moves = true}, -321, 1, {"313", "315 80"}},
           {Movement::Dispense, {.result = -14, .moves = true, .deviceError = true}, -14, 2, {"315 80", "system 1"}},
       }) {
    service.recycler().failNext(test.movement, test.fault);
    EXPECT_EQ(terminal.result(302, dispense(80)), test.result);
    EXPECT_EQ(terminal.heard(), after(units, test.heard));
    EXPECT_EQ(terminal.ask(309, kAnywhere)["wPresentState"], test.presentState);
    EXPECT_EQ(stored("LastDispNotes"), test.result == -321 ? "0,1,1,1,0" : "0,0,0,0,0");
    if (test.result == -321) {
      service.recycler().takeNotes();
      EXPECT_TRUE(terminal.hears("309 0"));
    } else {
      EXPECT_EQ(terminal.result(304), 0);
    }
    terminal.heard();
  }
  EXPECT_EQ(terminal.ask(301)["fwDevice"], 4);
}

TEST_F(Payout, TakesBackWhatTheCustomerLeaves) {
  EXPECT_EQ(terminal.result(302, dispense(380)), 0);
  const Json retract{{"usRetractArea", 1}};
  EXPECT_EQ(terminal.result(305, retract), 0);
  EXPECT_EQ(unit(7)["ulCount"], 1);  // it counts retracts
  EXPECT_EQ(terminal.result(305, retract), -316);
  EXPECT_EQ(terminal.result(305, {{"usRetractArea", 4}}), -330);
  EXPECT_EQ(slot()["fwShutter"], 0);
}

TEST(Service, ARetractToTheStackerIsJudgedByWhereTheNotesAreThen) {
  const struct {
    int mode, command;
    bool taken;
    int result;
  } kCases[] = {{1, 305, false, 0}, {1, 305, true, -323}, {2, 1305, false, 0}, {2, 1305, true, -1323}};
  for (const auto& [mode, command, taken, result] : kCases) {
    HostedRecycler service({{keys::kRetract, "dwRetractToCSM", mode}});
    Terminal terminal;
    terminal.open();
    EXPECT_EQ(terminal.result(302, dispense(380)), 0);
    if (taken) service.recycler().takeNotesWhenClosing();
    EXPECT_EQ(terminal.result(command, {{"usRetractArea", 4}}), result) << command << " taken: " << taken;
  }
}

TEST(Service, ARetractBegunWhileTheDeviceIsAwayTellsOfNoTakenNotes) {
  const auto world = MarskWorld::of(World::kMarskInProcess, {{keys::kCommon, "dwStatusPollingTime", 600'000}});
  Terminal terminal;
  terminal.open();
  for (const auto& [command, result] : {std::pair(305, -316), std::pair(1305, -1316)}) {
    terminal.ask(301);
    world->tell("refuse-control times=1 mi=P");  // the first look at the device
    EXPECT_EQ(terminal.result(command, {{"usRetractArea", 1}}), result);
  }
}

// The device may come back in the midst of the command: then its shutter would close over the notes.
TEST_F(Payout, ACommandWhileTheDeviceIsAwayLeavesTheNotesToTheCustomer) {
  const auto plug = [&](bool in) {
    HostedRecycler::setSimulator("DEVICE_STATUS", "dwOffline", !in);
    EXPECT_TRUE(soon([&] { return terminal.ask(301)["fwDevice"] == (in ? 0 : 1); }));
  };
  EXPECT_EQ(terminal.result(302, dispense(380, false)), 0);
  for (const int state : {2, 1}) {
    plug(false);
    EXPECT_EQ(terminal.result(302, dispense(100)), -306);
    EXPECT_EQ(terminal.ask(309, kAnywhere)["wPresentState"], state);
    EXPECT_EQ(service.recycler().places().shutterOpen, state == 1);
    if (state == 1) service.recycler().takeNotes();
    plug(true);
    if (state == 2) {
      EXPECT_EQ(terminal.result(303, kAnywhere), 0);
    }
    EXPECT_EQ(terminal.ask(309, kAnywhere)["lpDenomination"]["ulAmount"], 380);
  }
  EXPECT_TRUE(terminal.hears("309 0"));
  EXPECT_FALSE(service.recycler().places().shutterOpen);
}

TEST(Service, APayoutIsOverOnceItIsTakenAlsoAtAJammedShutter) {
  Bank bank(World::kMarskInProcess, {{keys::kShutter, "dwUseShutterJammed", 1}});
  EXPECT_EQ(bank.result(302, bank.payout(380)), 0);
  bank.world->stickShutter(1'000'000);
  bank.take();
  EXPECT_TRUE(bank.hears("309 0"));
}

TEST(Service, AFullRetractUnitCallsSomebody) {
  Bank bank(World::kMarskInProcess,
            {{keys::kCassette, "dwMaxRetractCassette", 2}, {keys::kCassette, "dwMaxForgeryCassette", 2}});
  for (const bool fills : {false, true}) {
    bank.heard();
    EXPECT_EQ(bank.result(302, bank.payout(200)) + bank.result(305, {{"usRetractArea", 1}}), 0);
    const auto heard = bank.heard();
    for (const char* event : {"303:7", "1303:6"}) EXPECT_EQ(std::ranges::count(heard, event), fills) << event;
  }
}

TEST(Service, APayoutRightBehindAnotherEndsThatFirst) {
  HostedRecycler service({{keys::kCommon, "dwStatusPollingTime", 600'000}});
  Terminal terminal;
  terminal.open();
  EXPECT_EQ(terminal.result(302, dispense(380)), 0);
  service.recycler().dropNoteWhenClosing();
  service.recycler().takeNotes();
  EXPECT_EQ(terminal.result(302, dispense(100)), -336);
  EXPECT_EQ(terminal.ask(309, kAnywhere)["lpDenomination"]["ulAmount"], 380);
  service.recycler().takeNotes();
  terminal.heard();
  EXPECT_EQ(terminal.result(302, dispense(100)), 0);
  EXPECT_EQ(terminal.heard().front(), "309 0");
  EXPECT_EQ(service.recycler().places().slot, (CMarskSimulator::Notes{{1, 1}}));
}

TEST_F(Payout, RefusedOverNotesOfAPayInItDoesNotTellThePayoutBefore) {
  EXPECT_EQ(terminal.result(302, dispense(380)), 0);
  service.recycler().takeNotes();
  EXPECT_TRUE(terminal.hears("309 0"));
  EXPECT_EQ(terminal.result(1301, Json::object()) + terminal.result(1306), 0);
  service.recycler().insertNotes({{1, 2}});
  EXPECT_EQ(terminal.result(302, dispense(380)), -336);
  EXPECT_EQ(terminal.ask(309, kAnywhere)["wPresentState"], 2);
}

TEST_F(Payout, IsNotPaidInBeforeItIsPresented) {
  EXPECT_EQ(terminal.result(302, dispense(380, false)), 0);
  EXPECT_EQ(terminal.result(1301, Json::object()), 0);
  EXPECT_EQ(terminal.result(1302), -1328);
  EXPECT_EQ(terminal.result(303, kAnywhere), 0);
  service.recycler().takeNotes();
  EXPECT_TRUE(terminal.hears("309 0"));
  EXPECT_EQ(terminal.result(1306), 0);
  service.recycler().insertNotes({{1, 2}});
  EXPECT_EQ(terminal.result(1307) + terminal.result(1302), 0);
}

TEST_F(Payout, IsPresentedByWhoeverOpensTheShutter) {
  for (const auto& [open, state] : {std::pair(307, 1), std::pair(1306, 3)}) {
    EXPECT_EQ(terminal.result(302, dispense(380, false)), 0);
    service.recycler().failNext(Movement::OpenShutter, {.result = -14});
    EXPECT_NE(terminal.result(open), 0);
    EXPECT_EQ(terminal.ask(309, kAnywhere)["wPresentState"], 2) << open;
    EXPECT_EQ(terminal.result(open), 0);
    EXPECT_EQ(terminal.ask(309, kAnywhere)["wPresentState"], state) << open;
    service.recycler().takeNotes();
  }
}

TEST_F(Payout, AClientWritesNoLineOfItsOwnIntoTheTrace) {
  EXPECT_EQ(terminal.result(323, {{"lpPhysicalPositionName", "X\nforged"}}), -52);
  const auto trace = readFile(std::filesystem::directory_iterator(installationRoot() / "Oscavel/Trace")->path());
  EXPECT_NE(trace->find("forged"), trace->npos);
  EXPECT_EQ(trace->find("\nforged"), trace->npos);
}

TEST_F(Payout, Refuses) {
  const auto own = [](const Json& counts, const char* currency = "CNY") {
    return denominate(0, wanted(0, counts, currency));
  };
  const std::vector<std::tuple<int, Json, int>> cases{
      {301, nullptr, -52},
      {301, {{"usMixNumber", 1}}, -52},
      {301, {{"usMixNumber", "1"}}, -52},
      {301, denominate(70000, wanted(100)), -52},
      {301, denominate(1, wanted(-1)), -52},
      {301, denominate(1, {{"ulAmount", 1.5}}), -52},
      {301, denominate(1, {{"ulAmout", 100}}), -52},
      {301, denominate(0, wanted(100)), -52},
      {301, denominate(1, wanted(100, std::vector<int>(60'000))), -303},
      {301, denominate(9, wanted(100)), -304},
      {301, denominate(1, wanted(3)), -306},
      {301, denominate(1, wanted(100, Json::array(), "ZZZ")), -300},
      {301, denominate(1, wanted(100, Json::array(), "   ")), -300},
      {301, denominate(1, wanted(20'100)), -306},
      {301, denominate(1, wanted(0, {0, 0})), 0},  // only asks for the mix
      {301, own({1, 1}, "   "), 0},
      {301, own({0, 0, 0, 0, 0, 1}), -303},  // the reject unit
      {301, own({1001}), -306},
      {301, own({150, 51}), -307},
      {301, denominate(0, wanted(300, {2, 1})), -303},
      {303, kAnywhere, -316},
      {305, {{"usRetractArea", 4}}, -330},
      {323, {{"lpPhysicalPositionName", "CassetteX"}}, -52},
      {323, {{"lpPhysicalPositionName", "CassetteA"}}, -50},
      {324, nullptr, -50},
  };
  for (const auto& [command, in, result] : cases)
    EXPECT_EQ(terminal.result(command, in), result) << command << " " << in.dump().substr(0, 100);
  for (const auto& [category, in, result] : std::vector<std::tuple<int, Json, int>>{
           {399, nullptr, -19}, {304, nullptr, -52}, {304, {{"usTellerID", 1}}, -49}, {309, nullptr, -52}})
    EXPECT_EQ(terminal.info(category, in)["result"], result) << category;
}

TEST(Service, PaysAnotherMixWhenACassetteFails) {
  HostedRecycler service({{keys::kCommon, "dwMisfeedRetry", 1}});
  Terminal terminal;
  terminal.open();
  service.recycler().failCassette(0, 2);
  EXPECT_EQ(terminal.result(302, dispense(380)), 0);
  EXPECT_EQ(terminal.out["lpulValues"], (Json{0, 7, 1, 1, 0, 0, 0}));
  EXPECT_EQ(terminal.heard().back(), "313");

  // Cassettes that fail one after another: the setting is the number of tries.
  service.recycler().takeNotes();
  EXPECT_TRUE(terminal.hears("309 0"));
  for (const int cassette : {1, 2}) service.recycler().failCassette(cassette, 1);
  EXPECT_EQ(terminal.result(302, dispense(100)), -302);
  EXPECT_EQ(terminal.out["ulAmount"], 0);  // what came out is in the reject unit
  EXPECT_EQ(service.recycler().places().slot, CMarskSimulator::Notes());
}

TEST(Service, LooksBusyWhileACommandRuns) {
  HostedRecycler service({{keys::kCommon, "dwUseDeviceStatusBusy", 1}});
  Terminal terminal;
  terminal.open();
  EXPECT_EQ(terminal.result(301, denominate(1, wanted(380))), 0);
  std::vector<int> states;
  for (const Json& event : terminal.events) states.push_back(event.value("state", -1));
  EXPECT_EQ(states, (std::vector<int>{6, 0}));

  service.recycler().failNext(Movement::Dispense, {.throws = true});
  EXPECT_EQ(terminal.result(302, dispense(380)), -15);
  EXPECT_EQ(terminal.events.back()["state"], 0);
  EXPECT_EQ(terminal.ask(301)["fwDevice"], 0);
}

TEST(Service, ADeviceInTheHandsOfATechnicianMovesNoCash) {
  HostedRecycler service;
  Terminal terminal;
  terminal.open();
  service.recycler().setAbnormalMode(true);
  Settings::ofInstallation().setText(keys::kVorn, "LastDispNotes", "1,0,0,0,0");
  while (terminal.ask(301)["lpszExtra"].value("ErrorCode", "") != "9590500") {
  }
  for (const int command : {302,  303,  304,  305,  310,  311,  312,  320,  321,  322,  1301,
                            1302, 1303, 1304, 1305, 1309, 1310, 1311, 1313, 1314, 1315, 1316}) {
    EXPECT_EQ(terminal.result(command), -14) << command;
    EXPECT_EQ(terminal.heard(), (Words{"system 1"})) << command;
  }
  EXPECT_EQ(terminal.result(301, denominate(1, wanted(380))), -306);  // this one is answered
  EXPECT_EQ(Settings::ofInstallation().text(keys::kVorn, "LastDispNotes"), "1,0,0,0,0");
}

TEST(Service, InformationWaitsForNoMovement) {
  HostedRecycler service({{keys::kCommon, "dwEnableChangeCashUnitInfo", 1}},
                         {.movement = std::chrono::milliseconds(500)});
  Terminal terminal, other;
  EXPECT_EQ(terminal.open() + other.open(), 0);
  const int before = service.recycler().configurations();
  HostedRecycler::setSimulator("CassetteE", "dwMissing", 1);
  EXPECT_TRUE(other.hears("304:5"));
  const auto payout = terminal.request({{"do", "execute"}, {"command", 302}, {"in", dispense(380)}});
  HostedRecycler::setSimulator("CassetteE", "dwMissing", 0);
  std::vector<std::chrono::nanoseconds> delays;
  for (int i = 0; i < 30; ++i) {
    const auto begun = std::chrono::steady_clock::now();
    EXPECT_EQ(other.info(301)["result"], 0);
    delays.push_back(std::chrono::steady_clock::now() - begun);
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
  }
  EXPECT_EQ(service.recycler().configurations(), before);
  std::ranges::sort(delays);
  EXPECT_LT(delays[delays.size() / 2], std::chrono::milliseconds(50));
  EXPECT_EQ(terminal.answer(payout)["result"], 0);
  for (int i = 0; i < 1000 && service.recycler().configurations() == before; ++i)
    std::this_thread::sleep_for(std::chrono::milliseconds(5));
  EXPECT_EQ(service.recycler().configurations(), before + 1);
}

// Unplugged at the start and plugged in later: the units are configured once, then everything works.
TEST(Service, ADeviceMayComeLater) {
  HostedRecycler service;
  HostedRecycler::setSimulator("DEVICE_STATUS", "dwOffline", 1);
  Terminal terminal;
  EXPECT_EQ(terminal.open(), 0);
  EXPECT_EQ(terminal.ask(301)["fwDevice"], 1);
  EXPECT_EQ(terminal.result(302, dispense(380)), -306);
  HostedRecycler::setSimulator("DEVICE_STATUS", "dwOffline", 0);
  while (terminal.ask(301)["fwDevice"] != 0) std::this_thread::sleep_for(std::chrono::milliseconds(5));
  EXPECT_EQ(terminal.result(302, dispense(380)), 0);
  EXPECT_EQ(service.recycler().configurations(), 1);
}

TEST(Service, ADeviceThatLeavesWhileItIsConfiguredIsConfiguredAgain) {
  HostedRecycler service({}, {.movement = std::chrono::milliseconds(100)});
  Terminal terminal;
  terminal.open();
  const auto plug = [&](bool in) { HostedRecycler::setSimulator("DEVICE_STATUS", "dwOffline", !in); };
  const auto wait = [] { std::this_thread::sleep_for(std::chrono::milliseconds(5)); };
  plug(false);
  while (terminal.ask(301)["fwDevice"] != 1) wait();
  plug(true);
  while (service.recycler().configurations() != 1) wait();
  plug(false);
  std::this_thread::sleep_for(std::chrono::milliseconds(300));
  plug(true);
  while (terminal.ask(301)["fwDevice"] != 0) wait();
  EXPECT_EQ(service.recycler().configurations(), 2);
}

}  // namespace
