// The whole way: a program of the terminal, QelVorn, the communication library, and the simulated Marsk on its bus.
#include <gtest/gtest.h>

#include <thread>

#include "device-control/front/testing/terminal.h"
#include "device-control/recycler/testing/marsk_settings.h"
#include "device-control/recycler/testing/simulated_bus.h"
#include "platform/testing/test_root.h"

using Json = ServiceClient::Json;

namespace {

struct Installation {
  Installation() { writeMarskSettings(128); }
  TestRoot root;
};

struct QelVorn : Installation, testing::Test {
  SimulatedBus bus;
  std::string there = bus.tell("heal");
  Program service{Program::folder() / "QelVorn", {"SERVICE:Test"}};
  Terminal terminal = Terminal::connected("Test");
  QelVorn() { EXPECT_EQ(terminal.open(), 0); }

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
  EXPECT_EQ(service.end(SIGTERM), 0);
  EXPECT_TRUE(std::filesystem::is_empty(root / "run"));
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

}  // namespace
