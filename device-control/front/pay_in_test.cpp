// What only a pay-in with a device shows, as the terminal's application sees it.
#include <gmock/gmock.h>

#include <thread>

#include "device-control/front/testing/terminal.h"
#include "device-control/front/testing/world.h"

using Json = ServiceClient::Json;
using testing::Contains;
using testing::HasSubstr;

namespace {

const Json kRetractUnit{{"usRetractArea", 1}};
Json hundreds(int notes) { return Json::array({{{"usNoteID", 1}, {"ulCount", notes}}}); }

class PayInWithMarsk : public testing::TestWithParam<int> {
 protected:
  void start(World::Kind kind, const std::vector<Setting>& settings = {}, const Fittings& fittings = {}) {
    world = MarskWorld::of(kind, settings, GetParam(), fittings);
    connect();
  }
  void connect() {
    terminal = Terminal::connected("Test");
    EXPECT_EQ(terminal.open(), 0);
  }
  void killAndStart() {
    world->killService();
    world->startService();
    connect();
  }
  int begin() { return terminal.result(1301, Json::object()); }
  int count(const std::string& bundles) {
    EXPECT_EQ(terminal.result(1306), 0);
    EXPECT_NE(world->tell("insert-notes " + bundles), "0");
    EXPECT_EQ(terminal.result(1307), 0);
    return terminal.result(1302);
  }
  Json status() { return terminal.ask(1307); }
  static std::filesystem::path record() { return CQelVornProperty().GetConfigDir() / "VornOPERATIONINFO.dat"; }
  // Nothing can be written in its place.
  static bool spoilRecord() { return std::filesystem::remove(record()) && std::filesystem::create_directory(record()); }

  std::unique_ptr<MarskWorld> world;
  Terminal terminal;
};
INSTANTIATE_TEST_SUITE_P(Codes, PayInWithMarsk, testing::Values(40, 128));

TEST_P(PayInWithMarsk, OutlivesAKill) {
  start(World::kMarskOnBus);
  EXPECT_EQ(begin(), 0);
  EXPECT_EQ(count("100 3"), 0);
  killAndStart();
  EXPECT_EQ(status()["wStatus"], 4);
  EXPECT_EQ(status()["lpNoteNumberList"], hundreds(3));
  EXPECT_EQ(begin(), -14);
  EXPECT_EQ(terminal.result(1305, kRetractUnit), 0);
  EXPECT_THAT(world->tell("contents"), HasSubstr("retract=3"));
  EXPECT_EQ(begin(), 0);
  EXPECT_EQ(terminal.result(1303), -1316);

  // A retract of the dispenser is cut off between slot and unit: the state says nothing of those notes.
  const Json money{{"cCurrencyID", "USD"}, {"ulAmount", 200}};
  EXPECT_EQ(terminal.result(302, {{"usMixNumber", 1}, {"bPresent", true}, {"lpDenomination", money}}), 0);
  world->tell("leave-after 0 mi=A");
  terminal.request({{"do", "execute"}, {"command", 305}, {"in", kRetractUnit}});
  while (world->places().escrow == 0) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  world->killService();
  world->tell("heal");
  world->tell("return");
  world->startService();
  connect();
  EXPECT_EQ(status()["wStatus"], 0);
  EXPECT_EQ(begin(), -14);
  EXPECT_EQ(terminal.result(305, kRetractUnit), -14) << "with no items the customer would seem to have them";
  EXPECT_EQ(terminal.result(304), -14);
  EXPECT_EQ(terminal.result(1305, kRetractUnit), 0);
  EXPECT_EQ(begin(), 0);
}

TEST_P(PayInWithMarsk, GivesBackTheNotesOfALostAnswer) {
  start(World::kMarskInProcess);
  EXPECT_EQ(begin(), 0);
  world->tell("cut-answer 30 times=always mi=2");
  EXPECT_EQ(count("100 3"), -14);
  EXPECT_EQ(terminal.result(1304), 0);
  EXPECT_EQ(world->places().slot, 3);
}

TEST_P(PayInWithMarsk, DoesNotCallNotesTakenThatAreBackInTheirCassette) {
  start(World::kMarskInProcess);
  world->tell("cut-answer 30 times=always mi=7");
  const Json money{{"cCurrencyID", "USD"}, {"ulAmount", 200}};
  EXPECT_EQ(terminal.result(302, {{"usMixNumber", 1}, {"lpDenomination", money}}), -14);
  EXPECT_EQ(terminal.result(1305, {{"usRetractArea", 8}}), 0);
  EXPECT_THAT(world->tell("contents"), HasSubstr("A=1000"));
}

TEST_P(PayInWithMarsk, DoesNotDenyNotesThatAForcedRetractHasFound) {
  start(World::kMarskInProcess, {{keys::kRetract, "dwRetractToCSM", 1}, {keys::kCommon, "dwForceRetract", 1}});
  EXPECT_EQ(begin(), 0);
  EXPECT_EQ(count("100 3"), 0);
  EXPECT_EQ(terminal.result(305, {{"usRetractArea", 4}}), 0);
  EXPECT_EQ(world->places().slot, 3);
}

TEST_P(PayInWithMarsk, TakesNothingWithoutItsRecord) {
  start(World::kMarskInProcess);
  ASSERT_TRUE(spoilRecord());
  EXPECT_EQ(begin(), -15);
  EXPECT_EQ(terminal.result(1302), -1326);

  std::filesystem::remove(record());
  EXPECT_EQ(begin(), 0);
  ASSERT_TRUE(spoilRecord());
  EXPECT_EQ(count("100 3"), -15);
  EXPECT_EQ(world->places().slot, 3);
}

TEST_P(PayInWithMarsk, StaysRetractedWhenNothingCanBeWrittenBeforeItIsGivenOut) {
  start(World::kMarskInProcess, {{keys::kRetract, "dwRetractToCSM", 1}});
  EXPECT_EQ(begin() + count("100 3") + terminal.result(1305, {{"usRetractArea", 4}}), 0);
  ASSERT_TRUE(spoilRecord());
  EXPECT_EQ(terminal.result(1306), -15);
  EXPECT_FALSE(world->places().shutterOpen);
  EXPECT_EQ(status()["wStatus"], 3);
}

// Else 1303 would store nothing with 0, and the customer be credited with the list.
TEST_P(PayInWithMarsk, DoesNotGoOnWhenTheDispenserHasEmptiedTheEscrow) {
  start(World::kMarskInProcess);
  for (const auto& [command, input] : {std::pair(321, Json()), {322, Json()}, {321, Json{{"usNumber", 0}}}}) {
    EXPECT_EQ(begin(), 0);
    EXPECT_EQ(count("100 3"), 0);
    EXPECT_EQ(terminal.result(command, input), 0);
    EXPECT_EQ(world->places().escrow, 0);
    EXPECT_EQ(status()["wStatus"], 4) << command << input;
    EXPECT_EQ(status()["lpNoteNumberList"], hundreds(3)) << command << input;
  }
}

TEST_P(PayInWithMarsk, AResetAfterALostLinkTellsHowThingsAreThen) {
  start(World::kMarskInProcess, {{keys::kCommon, "dwStatusPollingTime", 3'600'000}});
  world->tell("jam-after 2 123456");
  EXPECT_EQ(begin(), 0);
  EXPECT_EQ(count("100 3"), -14);
  EXPECT_EQ(terminal.result(1305, kRetractUnit), 0);
  world->tell("leave 0");
  EXPECT_EQ(terminal.result(1306), -14);
  world->tell("return");
  EXPECT_EQ(terminal.result(1306), 0);
  world->tell("insert-notes 100 1");
  EXPECT_EQ(terminal.result(1307), 0);
  EXPECT_EQ(terminal.result(1313, {{"usNumber", 1}}), 0);
  EXPECT_EQ(terminal.ask(1301)["fwDevice"], 0);
  EXPECT_EQ(terminal.result(1305, kRetractUnit), -1316);
}

TEST_P(PayInWithMarsk, TellsOfACountThatDoesNotAddUp) {
  start(World::kMarskInProcess);
  EXPECT_EQ(begin(), 0);
  world->tell("miscount 1");
  EXPECT_EQ(count("100 3"), -14);
  EXPECT_EQ(Settings::ofInstallation().text(keys::kErrorCode, "Vorn"), "9590800");
  EXPECT_EQ(terminal.ask(1301)["fwIntermediateStacker"], 1);
}

TEST_P(PayInWithMarsk, HandsAllBackAfterItsOwnRecovery) {
  start(World::kMarskInProcess, {{keys::kSysConfig, "dwAutoRecoveryCashInbySP", 1}});
  EXPECT_EQ(begin(), 0);
  world->tell("jam-after 2 123456");
  EXPECT_EQ(count("100 3"), 0);
  EXPECT_EQ(terminal.out, nullptr);
  EXPECT_THAT(terminal.heard(), Contains("1309 2"));
  EXPECT_EQ(world->places().slot, 3);
  EXPECT_EQ(terminal.ask(1301)["fwDevice"], 0);
  EXPECT_EQ(terminal.ask(1301)["lpszExtra"]["ErrorCode"], "5123456");
}

TEST_P(PayInWithMarsk, CountsNothingOverAFoldedNote) {
  start(World::kMarskInProcess, {{keys::kCommon, "dwShutterControl4CIM", 1}});
  world->tell("extended-close on");
  killAndStart();
  EXPECT_EQ(begin(), 0);
  world->tell("fold on");
  const auto counting = terminal.request({{"do", "execute"}, {"command", 1302}});
  while (!world->putIn({{1, 2}})) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  EXPECT_TRUE(terminal.hears("1310"));
  EXPECT_TRUE(world->take());
  EXPECT_EQ(terminal.answer(counting)["result"], 0);
  EXPECT_EQ(world->tell("runs 2"), "0");
}

// Somebody reaches into the slot before he lets go of his notes, and one of them is forged.
TEST_P(PayInWithMarsk, WaitsForNotesBehindAHand) {
  for (const auto kind : {World::kMarskOnBus, World::kMarskBehindShutter}) {
    start(kind,
          {{keys::kCommon, "dwShutterControl4CIM", 1},
           {keys::kCommon, "dwServiceVersion", 0x310},
           {keys::kCommon, "dwP6Control", 1},
           {keys::kCommon, "dwNoteSerialImage", 0x36},
           {keys::kBcConfig, "dwSerialNumber", 0x07}},
          {.billChecker = true});
    EXPECT_EQ(begin(), 0);
    terminal.heard();
    const auto counting = terminal.request({{"do", "execute"}, {"command", 1302}});
    EXPECT_TRUE(terminal.hears("1317"));
    world->tell("hand in");
    while (terminal.ask(301)["lpszExtra"]["Hand"] != "On") std::this_thread::sleep_for(std::chrono::milliseconds(1));
    EXPECT_NE(world->tell("insert-notes 100 2 and 100 1 2"), "0");
    world->tell("hand out");
    Json answer = terminal.answer(counting);
    EXPECT_EQ(answer["result"], 0);
    EXPECT_EQ(answer["out"], hundreds(3));
    EXPECT_EQ(terminal.heard(), (Terminal::Words{"1317", "1311 516", "1315", "1316"}));
    world.reset();
  }
}

TEST_P(PayInWithMarsk, TellsOfCounterfeitAndSuspectNotes) {
  start(World::kMarskInProcess, {{keys::kCommon, "dwP6Control", 3}});
  EXPECT_EQ(begin(), 0);
  EXPECT_EQ(count("100 2 and 100 1 2 and 100 1 3"), 0);
  EXPECT_THAT(terminal.heard(), Contains("1315"));
  const Json levels = terminal.ask(1308);
  ASSERT_EQ(levels.size(), 2u);
  for (const int level : {2, 3}) {
    EXPECT_EQ(levels[level - 2]["usLevel"], level);
    EXPECT_EQ(levels[level - 2]["lpNoteNumberList"], hundreds(1));
  }
  EXPECT_EQ(status()["lpNoteNumberList"], hundreds(2));
  EXPECT_EQ(terminal.ask(1310, {{"usLevel", 5}, {"usIndex", 0}, {"dwItemInfoType", 1}})["usNoteID"], 0);
}

}  // namespace
