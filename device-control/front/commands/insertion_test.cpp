// How 1302 waits at its own shutter: what the customer does there, and what becomes of his three notes.
#include <gtest/gtest.h>

#include "device-control/front/testing/bank.h"

using Words = Terminal::Words;
using Movement = CMarskSimulator::Movement;

namespace {

constexpr int kAlways = 1'000'000;

struct Wait {
  const char* name;
  std::vector<Setting> settings{};
  int failedCloses = 0, skewedLooks = 0;
  int timeout = 0;

  int answer = 0, counted = 0;
  Words events{};
};
void PrintTo(const Wait& wait, std::ostream* out) { *out << wait.name; }

const Setting kTolerant = common("dwIgnoreSkew4CashIn", 1), kImpatient = common("dwSkewDetectionTime", 20);
const Words kNotesIn{"1311"}, kSkewed{"1311", "1312 3", "1309 4"};

class WaitForNotes : public testing::TestWithParam<Wait> {};
INSTANTIATE_TEST_SUITE_P(
    , WaitForNotes,
    testing::Values(
        Wait{.name = "Straight", .counted = 3, .events = kNotesIn},
        Wait{.name = "ClosesAtTheSecondTry", .failedCloses = 1, .counted = 3, .events = kNotesIn},
        Wait{.name = "NeverCloses", .failedCloses = kAlways, .timeout = 1000, .answer = -48, .events = kSkewed},
        Wait{.name = "PutStraight", .skewedLooks = 5, .counted = 3, .events = kNotesIn},
        Wait{.name = "Skewed", .skewedLooks = kAlways, .timeout = 1000, .answer = -48, .events = kSkewed},
        Wait{.name = "SkewedForTooLong", .settings = {kImpatient}, .skewedLooks = kAlways, .events = kSkewed},
        Wait{.name = "MayLieSkewed", .settings = {kTolerant}, .skewedLooks = 20, .counted = 3, .events = kSkewed}),
    [](const auto& each) { return each.param.name; });

TEST_P(WaitForNotes, EndsAsTheCustomerMakesIt) {
  const Wait& wait = GetParam();
  auto settings = wait.settings;
  settings.push_back(common("dwShutterControl4CIM", 1));
  HostedRecycler service(settings);
  auto& recycler = service.recycler();
  Terminal terminal;
  terminal.open();
  terminal.result(1301, Terminal::Json::object());
  terminal.heard();
  recycler.failNext(Movement::CloseShutter, {.result = -14}, wait.failedCloses);
  recycler.showSkewedNote(wait.skewedLooks);

  const auto counting = terminal.request({{"do", "execute"}, {"command", 1302}, {"timeout", wait.timeout}});
  EXPECT_TRUE(eventually([&] { return recycler.places().shutterOpen; }));
  recycler.insertNotes({{1, 3}});
  const auto answer = terminal.answer(counting);
  EXPECT_EQ(answer["result"], wait.answer);
  EXPECT_EQ(terminal.heard(), wait.events);
  const auto places = recycler.places();
  EXPECT_EQ(places.escrow, wait.counted == 0 ? CMarskSimulator::Notes() : CMarskSimulator::Notes({{1, wait.counted}}));
  EXPECT_EQ(places.shutterOpen, !places.slot.empty()) << "notes that weren't counted are within reach, nothing else is";
}

}  // namespace
