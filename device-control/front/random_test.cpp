// Programs that come, ask, cancel, vanish and take their money in any order. Notes always add up, and no answer comes
// before an event of its command.
#include <gtest/gtest.h>

#include <numeric>
#include <random>

#include "device-control/front/testing/hosted_recycler.h"
#include "device-control/front/testing/terminal.h"

using Json = ServiceClient::Json;
using Movement = CMarskSimulator::Movement;

namespace {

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
  for (int round = 0; round < 1000; ++round) {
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
    if (oneIn(2)) recycler.takeNotes();
    if (oneIn(3)) terminal.result(305, {{"usRetractArea", 1}});
    ASSERT_EQ(sum(recycler.places()), all);
    if (oneIn(2)) {
      ASSERT_EQ(terminal.close(), 0);
    }
    // Execute events name their request: none may follow its answer.
    for (Json line; terminal && !(line = terminal.next(std::chrono::milliseconds(0))).is_null();)
      ASSERT_NE(line.value("request", Json()), payout) << line;
  }
  EXPECT_GT(paid, 100);
}

}  // namespace
