// Programs that come, ask, cancel, vanish and take their money in any order. Notes always add up, and no answer comes
// before an event of its command.
#include <gtest/gtest.h>

#include <numeric>
#include <random>
#include <thread>

#include "device-control/front/testing/hosted_recycler.h"
#include "device-control/front/testing/terminal.h"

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
  explicit PayIns(int shutter)
      : service_({{keys::kCommon, "dwShutterControl4CIM", shutter},
                  {keys::kShutter, "dwCloseShutter4ERRCount", 3},
                  {keys::kCommon, "dwStatusPollingTime", 5}},
                 {.customer = std::chrono::milliseconds(1)}),
        ours_(shutter != 0) {
    terminal_.open();
  }

  void run(int rounds) {
    const int all = sum(recycler_.places());
    for (int i = 0; i < rounds && !testing::Test::HasFailure(); ++i) {
      SCOPED_TRACE("round " + std::to_string(i));
      recycler_.heal();
      payIn();
      EXPECT_EQ(sum(recycler_.places()), all);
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
    if (oneIn(4)) recycler_.refuseNext({{1, 1}, {2, 1}});
    if (oneIn(6)) recycler_.showSkewedNote(1 + static_cast<int>(random_() % 4));
    if (oneIn(6)) recycler_.failNext(Movement::CloseShutter, {.result = -14}, 1 + static_cast<int>(random_() % 4));
    for (const auto movement : {Movement::CashIn, Movement::CashInEnd, Movement::RollBack, Movement::Retract})
      if (oneIn(10)) recycler_.failNext(movement, {.result = -14, .moves = oneIn(2)});
  }

  void checkState() {
    const bool held = sum(recycler_.places().escrow) != 0;
    const int state = terminal_.ask(1307)["wStatus"];
    EXPECT_TRUE(!held || state == 2 || state == 4) << state;
  }

  // The simulated customer comes and goes by himself whenever the shutter opens.
  void count() {
    const int before = sum(recycler_.places().escrow);
    if (!ours_) {
      terminal_.result(1306);
      recycler_.insertNotes(someNotes());
      terminal_.result(1307);
    }
    const auto id =
        terminal_.request({{"do", "execute"}, {"command", 1302}, {"timeout", oneIn(4) ? 1 + random_() % 20 : 200}});
    if (oneIn(8)) terminal_.request({{"do", "cancel"}, {"request", id}});
    terminal_.out = terminal_.answer(id).value("out", Json());
    EXPECT_EQ(sum(recycler_.places().escrow) - before, sumOf(terminal_.out));
    checkState();
  }

  void clearSlot() {
    terminal_.result(1306);
    recycler_.takeNotes();
    terminal_.result(1307);
  }

  void payIn() {
    if (!oneIn(4)) clearSlot();
    terminal_.result(1301, Json::object());
    breakSomething();
    for (int i = 0; i < 2 && (i == 0 || oneIn(3)); ++i) count();
    if (!oneIn(3)) clearSlot();
    const int before = sum(recycler_.places().units);
    const int command = oneIn(2) ? 1303 : oneIn(2) ? 1304 : 1305;
    const int result = terminal_.result(command, command == 1305 ? Json{{"usRetractArea", 8}} : Json());
    if (command == 1303) {
      EXPECT_EQ(sum(recycler_.places().units) - before, sumOf(terminal_.out));
      stored_ += result == 0;
    }
    checkState();
    terminal_.heard();
  }

  HostedRecycler service_;
  const bool ours_;
  CMarskSimulator& recycler_ = service_.recycler();
  Terminal terminal_;
  std::mt19937 random_{11};
  int stored_ = 0;
};

TEST(Random, PayInsAddUpWhenTheApplicationMovesTheShutter) { PayIns(0).run(kRounds); }
TEST(Random, PayInsAddUpWhenTheServiceDoes) { PayIns(1).run(kRounds); }

}  // namespace
