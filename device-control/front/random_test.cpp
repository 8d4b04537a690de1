// Programs that come, ask, cancel, vanish and take their money in any order. Notes always add up, and no answer comes
// before an event of its command.
#include <gtest/gtest.h>

#include <numeric>
#include <random>
#include <thread>

#include "device-control/front/testing/terminal.h"
#include "device-control/front/testing/world.h"

using Json = ServiceClient::Json;
using Movement = CMarskSimulator::Movement;

namespace {

#if defined(__SANITIZE_THREAD__) || defined(__SANITIZE_ADDRESS__)
constexpr int kRounds = 100;
#else
constexpr int kRounds = 1000;
#endif

int sum(const CMarskSimulator::Notes& notes) {
  return std::accumulate(notes.begin(), notes.end(), 0, [](int all, const auto& note) { return all + note.second; });
}
int sum(const CMarskSimulator::Places& places) {
  return sum(places.units) + sum(places.escrow) + sum(places.slot) + sum(places.customer);
}

TEST(Random, PayoutsAddUp) {
  HostedRecycler service({{keys::kCommon, "dwStatusPollingTime", 5}});
  auto& recycler = service.recycler();
  const int all = sum(recycler.places());
  std::mt19937 random(7);
  const auto oneIn = [&](int many) { return random() % static_cast<unsigned>(many) == 0; };
  int paid = 0;
  for (int round = 0; round < kRounds; ++round) {
    Terminal terminal;
    ASSERT_EQ(terminal.open(), 0);
    if (oneIn(10)) recycler.failNext(Movement::Present, {.result = -321, .moves = true});
    if (oneIn(10)) recycler.failNext(Movement::CloseShutter, {.result = -14});
    const Json money{{"cCurrencyID", "CNY"}, {"ulAmount", 5 * (1 + random() % 40)}};
    const auto payout =
        terminal.request({{"do", "execute"},
                          {"command", 302},
                          {"in", {{"usMixNumber", 1}, {"bPresent", !oneIn(4)}, {"lpDenomination", money}}}});
    if (oneIn(8)) {
      terminal.leave();
      continue;
    }
    if (oneIn(8)) terminal.request({{"do", "cancel"}, {"request", payout}});
    const Json answer = terminal.answer(payout);
    ASSERT_FALSE(answer.is_null());
    paid += answer["result"] == 0;
    ASSERT_EQ(sum(recycler.places()), all);
    if (!oneIn(4)) recycler.takeNotes();
    if (oneIn(3)) terminal.result(305, {{"usRetractArea", 1}});
    ASSERT_EQ(sum(recycler.places()), all);
    if (oneIn(2)) {
      ASSERT_EQ(terminal.close(), 0);
    }
    // Execute events name their request: none may follow its answer.
    for (Json line; terminal && !(line = terminal.next(std::chrono::milliseconds(0))).is_null();)
      ASSERT_NE(line.value("request", Json()), payout) << line;
  }
  EXPECT_GT(paid, kRounds / 10);
}

// A pay-in with all that can go wrong in it. As long as notes lie in the escrow the state says so: 2 active or 4
// unclear. What 1302 reports is what the escrow gains, what 1303 reports is what the units gain.
class PayIns {
 public:
  PayIns(World::Kind kind, int shutter)
      : world_(World::of(kind, {{keys::kCommon, "dwShutterControl4CIM", shutter},
                                {keys::kCommon, "dwP6Control", 3},
                                {keys::kShutter, "dwCloseShutter4ERRCount", 3},
                                {keys::kCommon, "dwStatusPollingTime", 5}})),
        ours_(shutter != 0) {
    terminal_.open();
  }

  void run(int rounds) {
    const std::jthread asker([](const std::stop_token& stop) {
      Terminal other;
      other.open();
      while (pause(stop, std::chrono::milliseconds(5))) EXPECT_EQ(other.info(1308)["result"], 0);
    });
    const int all = world_->places().all();
    for (int i = 0; i < rounds && !testing::Test::HasFailure(); ++i) {
      SCOPED_TRACE("round " + std::to_string(i));
      world_->heal();
      payIn();
      EXPECT_EQ(world_->places().all(), all);
    }
    EXPECT_GT(stored_, rounds / 20);
  }

 private:
  bool oneIn(int many) { return random_() % static_cast<unsigned>(many) == 0; }
  CMarskSimulator::Notes someNotes() {
    CMarskSimulator::Notes notes;
    for (int id = 1; id <= 5; ++id)
      if (oneIn(2)) notes[id] = 1 + static_cast<int>(random_() % 3);
    return notes;
  }
  static int sumOf(const Json& list) {
    int all = 0;
    if (list.is_array())
      for (const auto& entry : list) all += entry["ulCount"].get<int>();
    return all;
  }

  void breakSomething() {
    if (oneIn(4)) world_->refuse({{1, 1}, {2, 1}});
    if (oneIn(6)) world_->skew(1 + static_cast<int>(random_() % 4));
    if (oneIn(6)) world_->stickShutter(1 + static_cast<int>(random_() % 4));
    for (const auto movement : {Movement::CashIn, Movement::CashInEnd, Movement::RollBack, Movement::Retract})
      if (oneIn(10)) world_->fail(movement, oneIn(2));
  }

  void checkState() {
    const bool held = world_->places().escrow != 0;
    const int state = terminal_.ask(1307)["wStatus"];
    EXPECT_TRUE(!held || state == 2 || state == 4) << state;
  }

  // Until the answer comes the customer puts his notes in as soon as he can, and takes those that come back.
  Json attend(std::int64_t id) {
    const auto notes = someNotes();
    for (bool given = !ours_;;) {
      const Json line = terminal_.next(std::chrono::milliseconds(1));
      if (line.is_null())
        given = given || world_->putIn(notes);
      else if (line.value("id", Json()) == id)
        return line;
      else if (Terminal::wordOf(line) == "1310")
        world_->take();
    }
  }

  void count() {
    const int before = world_->places().escrow;
    if (!ours_) {
      terminal_.result(1306);
      world_->putIn(someNotes());
      terminal_.result(1307);
    }
    const auto id =
        terminal_.request({{"do", "execute"}, {"command", 1302}, {"timeout", oneIn(4) ? 1 + random_() % 20 : 200}});
    if (oneIn(8)) terminal_.request({{"do", "cancel"}, {"request", id}});
    terminal_.out = attend(id).value("out", Json());
    EXPECT_EQ(world_->places().escrow - before, sumOf(terminal_.out));
    checkState();
  }

  void clearSlot() {
    terminal_.result(1306);
    world_->take();
    terminal_.result(1307);
  }

  void payIn() {
    if (!oneIn(4)) clearSlot();
    terminal_.result(1301, Json::object());
    breakSomething();
    for (int i = 0; i < 2 && (i == 0 || oneIn(3)); ++i) count();
    if (!oneIn(3)) clearSlot();
    const int before = world_->places().units;
    const int command = oneIn(2) ? 1303 : oneIn(2) ? 1304 : 1305;
    const int result = terminal_.result(command, command == 1305 ? Json{{"usRetractArea", 8}} : Json());
    if (command == 1303) {
      EXPECT_EQ(world_->places().units - before, sumOf(terminal_.out));
      stored_ += result == 0;
    }
    checkState();
    terminal_.heard();
  }

  const std::unique_ptr<World> world_;
  const bool ours_;
  Terminal terminal_;
  std::mt19937 random_{11};
  int stored_ = 0;
};

TEST(Random, PayInsAddUpWhenTheApplicationMovesTheShutter) { PayIns(World::kWithoutDevice, 0).run(kRounds); }
TEST(Random, PayInsAddUpWhenTheServiceDoes) { PayIns(World::kWithoutDevice, 1).run(kRounds); }
TEST(Random, PayInsWithAMarskAddUpWhenTheApplicationMovesTheShutter) {
  PayIns(World::kMarskInProcess, 0).run(kRounds / 4);
}
TEST(Random, PayInsWithAMarskAddUpWhenTheServiceDoes) { PayIns(World::kMarskInProcess, 1).run(kRounds / 4); }

}  // namespace
