// Commands that wait for somebody: every wait can be ended, and whatever ends it, the money is told where it is.
#include <gmock/gmock.h>

#include <numeric>
#include <random>

#include "device-control/front/testing/bank.h"

using Json = ServiceClient::Json;
using Movement = World::Movement;
using std::chrono::milliseconds;
using Clock = std::chrono::steady_clock;

namespace {

#if defined(__SANITIZE_THREAD__) || defined(__SANITIZE_ADDRESS__)
constexpr int kRounds = 100;
#else
constexpr int kRounds = 1000;
#endif

struct Wait {
  const char* name;
  int command;
  Json in;
  bool putsNoteIn;
  const char* takenEvent;  // none: nothing lies in the slot
};
void PrintTo(const Wait& wait, std::ostream* out) { *out << wait.name; }

class Waiting : public testing::TestWithParam<Wait> {
 protected:
  std::int64_t enter() {
    const auto id = bank.begin(GetParam().command, GetParam().in);
    if (GetParam().putsNoteIn) {
      EXPECT_TRUE(eventually([&] { return bank.world->putIn({{1, 1}}); }) && bank.hears("1310"));
    }
    const bool withNotes = GetParam().takenEvent != nullptr;
    EXPECT_TRUE(eventually([&] {
      const Json slot = bank.ask(301)["lppPositions"][0];
      return slot["fwShutter"] == 1 && slot["fwPositionStatus"] == int{withNotes};
    }));
    return id;
  }

  Bank bank{World::kMarskOnBus, {common("dwEnableSubDispense", 1)}, {.cashInNotes = 450}};
};
INSTANTIATE_TEST_SUITE_P(, Waiting,
                         testing::Values(Wait{"ForABundle", 302, payoutOf(45'000, "USD"), false, "309 0"},
                                         Wait{"ForANote", 1316, nullptr, false, nullptr},
                                         Wait{"ForItsRemoval", 1316, nullptr, true, "1307"},
                                         Wait{"ForTheOperator", 1321, allNotesOf(5), false, "1307"}),
                         testing::PrintToStringParamName());

TEST_P(Waiting, EndsByACancel) {
  const auto id = enter();
  const auto begun = Clock::now();
  bank.request({{"do", "cancel"}, {"request", id}});
  EXPECT_EQ(bank.end(id), -4);
  EXPECT_LT(Clock::now() - begun, milliseconds(600));
  if (!GetParam().takenEvent) return;
  bank.take();
  EXPECT_TRUE(bank.hears(GetParam().takenEvent)) << "the notes stay watched";
}

TEST_P(Waiting, EndsWithTheService) {
  enter();
  const auto begun = Clock::now();
  bank.world->endService();
  EXPECT_LT(Clock::now() - begun, std::chrono::seconds(2));
}

TEST(Cable, ADeviceThatHasBeenAwayDoesNotWaitOutABundle) {
  Bank bank(World::kMarskOnBus, {common("dwEnableSubDispense", 1), common("dwSubDispenseItemTakenTime", 600'000)});
  auto& marsk = dynamic_cast<MarskWorld&>(*bank.world);
  const auto id = bank.begin(302, bank.payout(45'000));
  EXPECT_TRUE(bank.hears("311 20000"));
  marsk.tell("leave 0");
  EXPECT_TRUE(eventually([&] { return bank.ask(301)["fwDevice"] == 1; }));
  bank.take();
  marsk.tell("return");
  EXPECT_EQ(bank.end(id), -14);
  EXPECT_EQ(bank.out["ulAmount"], 20'000);
  EXPECT_TRUE(bank.hears("309 0"));
}

TEST(UnitTest, EndsThoughItNeverFinishes) {
  HostedRecycler service;
  Terminal terminal;
  terminal.open();
  service.recycler().failNext(Movement::Test, {}, 100'000);
  EXPECT_EQ(terminal.result(322, nullptr, 300), -48);
  EXPECT_EQ(terminal.result(322), -48) << "without a time-out, after a pass that has settled nothing";
  for (const bool cancels : {true, false}) {
    const auto id = terminal.request({{"do", "execute"}, {"command", 322}, {"timeout", 600'000}});
    EXPECT_EQ(terminal.info(301)["result"], 0);
    if (cancels)
      terminal.request({{"do", "cancel"}, {"request", id}});
    else
      service.programs().stop();
    EXPECT_EQ(terminal.answer(id)["result"], -4);
  }
}

TEST(UnitTest, LeavesAnInoperativeUnitToTheDispatcher) {
  HostedRecycler service({}, {.cassettes = {{100, 1000}, {50, 0}}});
  Terminal terminal;
  terminal.open();
  service.recycler().failCassette(0, 0);
  EXPECT_EQ(terminal.result(302, payoutOf(100)), -302);
  terminal.heard();
  EXPECT_EQ(terminal.result(322), -302);
  EXPECT_EQ(terminal.heard(), (Terminal::Words{"308:2/1", "308:1/2"}));
}

// Bundles of 4 notes, from cassettes that an operator fills again and again.
class Bundles : public testing::Test {
 protected:
  static int sum(const CMarskSimulator::Notes& notes) {
    return std::accumulate(notes.begin(), notes.end(), 0, [](int all, const auto& note) { return all + note.second; });
  }
  int allNotes() {
    const auto places = recycler.places();
    return sum(places.units) + sum(places.escrow) + sum(places.slot) + sum(places.customer) + sum(places.operators);
  }
  // Of what has been within reach. Note IDs 1 and 2 are worth 100 and 50.
  int givenOut() {
    recycler.takeNotes();
    auto notes = recycler.places().customer;
    return 100 * notes[1] + 50 * notes[2];
  }
  bool oneIn(unsigned many) { return random() % many == 0; }

  void refill() {
    Json units = terminal.ask(1303);
    for (const int place : {0, 1}) units[place]["lppPhysical"][0]["ulCount"] = 1000;
    units[2]["lppPhysical"][0]["ulCount"] = 500;
    for (std::size_t place = 3; place < units.size(); ++place) units[place]["lppPhysical"][0]["ulCount"] = 0;
    ASSERT_EQ(terminal.result(1309, units), 0);
    Json ofDispenser = terminal.ask(303);
    for (auto& unit : ofDispenser["lppList"])
      if (unit["usType"] == 2) unit["lppPhysical"][0]["ulCount"] = 0;
    ASSERT_EQ(terminal.result(310, ofDispenser), 0);
  }

  void breakSomething() {
    if (oneIn(6)) recycler.failCassette(0, static_cast<int>(random() % 4));
    if (oneIn(12)) recycler.failNext(Movement::Dispense, {.result = -302, .moves = oneIn(2)});
    if (oneIn(8)) recycler.failNext(Movement::Present, {.result = oneIn(2) ? -14 : -321, .moves = false});
    if (oneIn(8)) recycler.failNext(Movement::TakeUp, {.result = oneIn(2) ? 0 : -14});
  }

  // Somebody takes each bundle, until he leaves or the application cancels.
  Json run(int command, const Json& in) {
    const auto id = terminal.request({{"do", "execute"}, {"command", command}, {"in", in}, {"timeout", 20}});
    for (bool stays = true;;) {
      const Json line = terminal.next(milliseconds(1));
      if (line.is_object() && line.value("id", Json()) == id) return line;
      const auto places = recycler.places();
      if (!stays || !places.shutterOpen || sum(places.slot) == 0) continue;
      if (oneIn(15)) terminal.request({{"do", "cancel"}, {"request", id}});
      stays = !oneIn(30);
      breakSomething();
      if (stays) recycler.takeNotes();
    }
  }

  HostedRecycler service{
      {common("dwEnableSubDispense", 1), common("dwMaxDispenseCount", 4), common("dwMisfeedRetry", 1),
       common("dwSubDispenseItemTakenTime", 20), common("dwStatusPollingTime", 2)},
      {.cassettes = {{100, 1000}, {50, 1000}, {5, 500, true}}}};
  CMarskSimulator& recycler = service.recycler();
  Terminal terminal;
  std::mt19937 random{5};
};

TEST_F(Bundles, AddUpAndAreToldWhereTheyAre) {
  ASSERT_EQ(terminal.open(), 0);
  const int all = allNotes();
  int whole = 0, broken = 0;
  for (int round = 0; round < kRounds && !HasFailure(); ++round) {
    SCOPED_TRACE("round " + std::to_string(round));
    recycler.heal();
    terminal.result(321);
    if (round % 25 == 0) refill();
    terminal.heard();
    if (oneIn(4)) {
      const int before = sum(recycler.places().units);
      const Json target{{"ulNumberOfItemsToMove", 1 + random() % 12}};
      const Json answer = run(1321, {{"usNumberSource", 3}, {"lppReplenishTargets", Json::array({target})}});
      EXPECT_EQ(answer["out"]["ulNumberOfItemsRemoved"], before - sum(recycler.places().units));
    } else {
      const int before = givenOut(), amount = 50 * static_cast<int>(9 + random() % 16);
      const Json answer = run(302, payoutOf(amount));
      const int given = givenOut() - before;
      const Json status = terminal.ask(309, {{"fwPosition", 0}});
      ++(answer["result"] == 0 ? whole : broken);
      EXPECT_TRUE(answer["result"] != 0 || given == amount) << answer;
      if (given == 0) continue;
      EXPECT_EQ(status["wPresentState"], 1);
      EXPECT_EQ(status["lpDenomination"]["ulAmount"], given) << answer;
      EXPECT_GE(answer["out"]["ulAmount"], given);
    }
    EXPECT_EQ(allNotes(), all);
  }
  EXPECT_GT(std::min(whole, broken), kRounds / 20);
}

TEST_F(Bundles, MixesAreAskedForWhileOneIsSet) {
  ASSERT_EQ(terminal.open(), 0);
  const std::jthread asker([](const std::stop_token& stop) {
    Terminal other;
    other.open();
    while (!stop.stop_requested()) {
      EXPECT_LE(other.ask(307).size(), 4u);
      const Json table = other.ask(308, {{"usMixNumber", 7}});
      EXPECT_TRUE(table.is_null() || table["lpszName"] == "n" + table["lppMixRows"][0]["lpusMixture"][0].dump());
    }
  });
  for (int notes = 1; notes <= 30; ++notes)
    EXPECT_EQ(
        terminal.result(320, {{"usMixNumber", 7},
                              {"lpszName", "n" + std::to_string(notes)},
                              {"lpulMixHeader", {50}},
                              {"lppMixRows", Json::array({{{"ulAmount", 50 * notes}, {"lpusMixture", {notes}}}})}}),
        0);
}

}  // namespace
