// The steps of docs/transactions.md, taken by an application that knows no more than that page. Each customer ends with
// what he is due: what it books is what he holds in his hand.
#include <gmock/gmock.h>

#include "device-control/front/testing/bank.h"

using Json = ServiceClient::Json;

namespace {

constexpr int kNothingThere = -1316, kHandInSlot = -1319;

// Who moves the shutter in a pay-in (dwShutterControl4CIM), and the service version.
class Transactions : public testing::TestWithParam<std::tuple<bool, int>> {
 protected:
  void SetUp() override { connect(); }
  void connect() {
    terminal = Terminal::connected("Test");
    EXPECT_EQ(terminal.open(), 0);
  }
  bool serviceMovesShutter() const { return std::get<0>(GetParam()); }

  // The customer: all his notes are of 100, but for one that nobody knows.
  void insert(const std::string& notes) {
    int given = 0;
    EXPECT_TRUE(eventually([&] { return (given = leadingNumber(world->tell("insert-notes " + notes))) != 0; }));
    inHand -= given;
  }
  void take(const std::string& words = "take-notes") {
    int taken = 0;
    EXPECT_TRUE(eventually([&] { return (taken = leadingNumber(world->tell(words))) != 0; }));
    inHand += taken;
  }

  void run(int command, const Json& in = nullptr, int answer = 0, int timeout = 0) {
    terminal.events.clear();
    EXPECT_EQ(terminal.result(command, in, timeout), answer) << "command " << command;
  }
  // Since the last command has begun.
  bool heard(int event) const {
    return std::ranges::any_of(terminal.events, [&](const Json& line) { return line.value("event", Json()) == event; });
  }
  void hear(int event) {
    while (!heard(event)) {
      Json line = terminal.next();
      ASSERT_FALSE(line.is_null()) << "event " << event;
      terminal.events.push_back(std::move(line));
    }
  }

  // Ends every payout and every pay-in: nothing lies there then, and the slot is shut.
  void takeBack(int answer = kNothingThere) {
    run(1305, {{"usRetractArea", 1}}, answer);
    const auto places = world->places();
    EXPECT_EQ(!places.shutterOpen && places.slot == 0 && places.escrow == 0, answer != kHandInSlot);
  }
  int cameBack() {
    int notes = 0;
    for (const auto& [units, sign] : {std::pair{before, -1}, std::pair{terminal.ask(1303), 1}})
      for (const Json& unit : units)
        if (unit["fwType"] == 4) notes += sign * hundredsIn(unit["lpNoteNumberList"]);
    return notes;
  }

  void pay(int notes, int answer = 0) {
    before = terminal.ask(1303);
    run(302, payoutOf(100 * notes, "USD"), answer);
  }
  void debit() {
    const auto count = [](const Json& unit) { return unit["ulCount"].get<int>(); };
    if (std::ranges::equal(before, terminal.ask(1303), {}, count, count)) return;
    const Json payout = terminal.ask(309, {{"fwPosition", 0}});
    EXPECT_NE(payout["wPresentState"], 3);
    if (payout["wPresentState"] == 1) booked -= payout["lpDenomination"]["ulAmount"].get<int>() / 100 - cameBack();
  }

  void begin() {
    run(1301, {{"bUseRecycleUnits", true}});
    before = terminal.ask(1303);
    isGivenBack = false;
  }
  // Where the service moves the shutter.
  void await() { counting = terminal.request({{"do", "execute"}, {"command", 1302}, {"timeout", 20'000}}); }
  void count(const std::string& notes) {
    if (serviceMovesShutter()) {
      await();
      insert(notes);
      EXPECT_EQ(terminal.answer(std::exchange(counting, 0))["result"], 0);
    } else {
      run(1306);
      insert(notes);
      hear(1311);
      run(1307);
      run(1302);
    }
  }
  // He puts notes in, and says nothing more. Where the application moves the shutter, nobody has counted them.
  void leave(const std::string& notes) {
    begin();
    if (serviceMovesShutter()) {
      count(notes);
      run(1302, nullptr, -48, 20);
    } else {
      run(1306), insert(notes);
    }
  }
  // All that he has paid in comes back then.
  void closeOverHand() {
    world->tell("hand in");
    run(1307, nullptr, kHandInSlot);
    world->tell("hand out");
    run(321, {{"usNumber", 0}});
    isGivenBack = true;
    run(1306), take(), hear(1307);
  }
  // He cancels: whatever he has put in lies at the open shutter then. True when anything does.
  bool cancel() {
    if (counting != 0) {
      terminal.request({{"do", "cancel"}, {"request", counting}});
      terminal.answer(std::exchange(counting, 0));
    }
    if (!serviceMovesShutter()) run(1307);
    terminal.events.clear();
    const int answer = terminal.result(1304);
    EXPECT_TRUE(answer == 0 || answer == kNothingThere) << answer;
    isGivenBack = answer == 0;
    if (!serviceMovesShutter()) run(1306);
    return heard(1310);
  }
  void credit() {
    booked += cameBack();
    if (isGivenBack) return;
    const Json payIn = terminal.ask(1307);
    const int state = payIn["wStatus"], listed = hundredsIn(payIn["lpNoteNumberList"]);
    if (state == 0) booked += listed;
    EXPECT_TRUE(state < 3 || listed <= cameBack()) << "a person looks";
  }

  // Whatever has happened before: nobody is credited with another's notes.
  void expectNextCustomerToGetHisDue() {
    inHand = booked = 0;
    begin(), count("100 2"), run(1303), takeBack(), credit();
    EXPECT_EQ(booked, 2) << "the next customer";
    pay(1), take(), hear(309), takeBack(), debit();
    EXPECT_EQ(inHand, -booked) << "the next customer";
  }

  void startAnew() {
    world->restartService();
    connect();
  }

  static int hundredsIn(const Json& notes) {
    int sum = 0;
    for (const Json& kind : notes)
      if (kind["usNoteID"] == 1) sum += kind["ulCount"].get<int>();
    return sum;
  }

  const std::unique_ptr<MarskWorld> world = MarskWorld::of(
      World::kMarskInProcess,
      {common("dwShutterControl4CIM", serviceMovesShutter()), common("dwServiceVersion", std::get<1>(GetParam()))});
  Terminal terminal;
  int inHand = 0, booked = 0;  // notes of 100, since the customer came
  Json before;                 // the units, as the payout or pay-in began
  std::int64_t counting = 0;   // the request that waits for his notes
  bool isGivenBack = false;    // the pay-in, as the books say
};
INSTANTIATE_TEST_SUITE_P(, Transactions, testing::Combine(testing::Bool(), testing::Values(0x302, 0x310)));

TEST_P(Transactions, LeaveEachCustomerWithWhatHeIsDue) {
  const struct {
    const char* what;
    int booked;  // to his account
    std::function<void()> steps;
  } cases[] = {
      {"a payout", -4, [&] { pay(4), take(), hear(309), takeBack(), debit(); }},
      {"he leaves it", 0, [&] { pay(4), takeBack(0), debit(); }},
      {"he takes a part", -1, [&] { pay(4), take("take-notes 1"), takeBack(0), debit(); }},
      {"he is quicker than the retract", -4, [&] { pay(4), take(), takeBack(), debit(); }},
      {"his hand is in the slot as it is retracted", 0,
       [&] {
         pay(4);
         world->tell("hand in");
         takeBack(kHandInSlot);
         world->tell("hand out");
         takeBack(0);
         run(321);
         debit();
       }},
      {"he leaves a note askew, which looks like a hand", -3,
       [&] {
         pay(4), take("take-notes 3");
         world->tell("hand in");
         takeBack(kHandInSlot);
         world->tell("skew on");
         world->tell("hand out");
         takeBack(0);
         world->tell("skew off");
         run(321);
         debit();
       }},
      {"a note that he puts in lies askew", 2,
       [&] {
         begin();
         if (!serviceMovesShutter()) {
           run(1306), insert("100 2"), world->tell("skew on");
           run(1307), run(1302), hear(1309);
           run(1306), take(), hear(1307), run(1307);
         }
         count("100 2"), run(1303), takeBack(), credit();
       }},
      {"nothing is paid over a hand, behind a payout", -1,
       [&] {
         pay(1), take(), hear(309), takeBack(), debit();
         world->tell("hand in");
         pay(4, -336), debit();
         world->tell("hand out");
         takeBack();
       }},
      {"a pay-in of two bundles", 3, [&] { begin(), count("100 2"), count("100 1"), run(1303), takeBack(), credit(); }},
      {"a note is refused", 2,
       [&] {
         begin();
         if (serviceMovesShutter()) {
           await();
           insert("100 2 and 0 1");
           hear(1310);
           take();
           EXPECT_EQ(terminal.answer(std::exchange(counting, 0))["result"], 0);
         } else {
           count("100 2 and 0 1");
           hear(1309);
           run(1306), take(), hear(1307), run(1307);
         }
         run(1303), takeBack(), credit();
       }},
      {"his hand is still in the slot as the application closes it, and he begins anew", 3,
       [&] {
         if (!serviceMovesShutter()) {
           begin(), count("100 2"), run(1306), insert("100 1");
           closeOverHand(), takeBack(), credit();
         }
         begin(), count("100 3"), run(1303), takeBack(), credit();
       }},
      {"he cancels, takes a part and goes away", 2,
       [&] {
         begin(), count("100 3");
         EXPECT_TRUE(cancel());
         take("take-notes 1");
         takeBack(0), credit();
       }},
      {"he goes away", 2, [&] { leave("100 2"), takeBack(0), credit(); }},
      {"he wants change", 2,
       [&] {
         begin(), count("100 3"), run(1303), takeBack(), credit();
         pay(1), take(), hear(309), takeBack(), debit();
       }},
      {"a new start over a payout", 0, [&] { pay(4), startAnew(), takeBack(0), debit(); }},
      {"a second start behind one that has taken a part of a payout back", -1,
       [&] { pay(4), take("take-notes 1"), startAnew(), takeBack(0), startAnew(), takeBack(), debit(); }},
      {"a new start over a pay-in", 2, [&] { begin(), count("100 2"), startAnew(), takeBack(0), credit(); }},
      {"a second start behind one that has taken a pay-in back", 2,
       [&] { leave("100 2"), startAnew(), takeBack(0), startAnew(), takeBack(), credit(); }},
      {"a new start behind one that was stored", 2,
       [&] { begin(), count("100 2"), run(1303), startAnew(), takeBack(), credit(); }},
      {"a new start before he has put anything in", 0, [&] { begin(), startAnew(), takeBack(), credit(); }},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.what);
    inHand = booked = 0;
    each.steps();
    EXPECT_EQ(booked, each.booked);
    EXPECT_EQ(inHand, -booked);
    expectNextCustomerToGetHisDue();
  }
}

TEST_P(Transactions, GiveAllBackAtAnyMomentAtWhichHeCancels) {
  struct Moment {
    const char* what;
    bool hasPaidIn;
    std::function<void()> steps;
  };
  const std::vector<Moment> applicationMovesShutter = {
      {"the slot is open", false, [&] { run(1306); }},
      {"notes put in", true, [&] { run(1306), insert("100 2"); }},
      {"shut in", true, [&] { run(1306), insert("100 2"), run(1307); }},
      {"open for more", true, [&] { count("100 2"), run(1306); }},
      {"more put in", true, [&] { count("100 2"), run(1306), insert("100 1"); }},
  };
  const std::vector<Moment> serviceMovesIt = {
      {"waiting", false, [&] { await(); }},
      {"notes put in", true, [&] { await(), insert("100 2"); }},
      {"refused notes at the slot", true, [&] { await(), insert("100 2 and 0 1"), hear(1310); }},
      {"waiting for more", true, [&] { count("100 2"), await(); }},
  };
  std::vector<Moment> moments = {{"begun", false, [] {}}, {"counted", true, [&] { count("100 2"); }}};
  std::ranges::copy(serviceMovesShutter() ? serviceMovesIt : applicationMovesShutter, std::back_inserter(moments));
  for (const auto& each : moments) {
    SCOPED_TRACE(each.what);
    inHand = booked = 0;
    begin(), each.steps();
    EXPECT_EQ(cancel(), each.hasPaidIn);
    if (each.hasPaidIn) take(), hear(1307);
    takeBack(), credit();
    EXPECT_EQ(inHand, 0);
    EXPECT_EQ(booked, 0);
    expectNextCustomerToGetHisDue();
  }
}

}  // namespace
