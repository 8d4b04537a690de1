// The dispenser side over the socket, against a simulated recycler.
#include <gtest/gtest.h>

#include <thread>

#include "device-control/front/testing/hosted_recycler.h"
#include "device-control/front/testing/terminal.h"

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

}  // namespace
