// The steps of docs/transactions.md, taken by an application that knows no more than that page. Each customer ends with
// what he is due: what it books is what he holds in his hand.
#include <gmock/gmock.h>

#include "device-control/front/testing/bank.h"

using Json = ServiceClient::Json;

namespace {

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
  void hear(int event) {
    const auto is = [&](const Json& line) { return line.value("event", Json()) == event; };
    while (std::ranges::none_of(terminal.events, is)) {
      Json line = terminal.next();
      ASSERT_FALSE(line.is_null()) << "event " << event;
      terminal.events.push_back(std::move(line));
    }
  }

  void takeBack(int answer = 0) { run(1305, {{"usRetractArea", 1}}, answer); }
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
  }
  void count(const std::string& notes) {
    if (serviceMovesShutter()) {
      const auto counting = terminal.request({{"do", "execute"}, {"command", 1302}, {"timeout", 20'000}});
      insert(notes);
      EXPECT_EQ(terminal.answer(counting)["result"], 0);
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
  // What a command has brought into the slot for him.
  void handOut() {
    if (!serviceMovesShutter()) run(1306);
    take();
    hear(1307);
    if (!serviceMovesShutter()) run(1307);
  }
  void credit() {
    const Json payIn = terminal.ask(1307);
    const int state = payIn["wStatus"], listed = hundredsIn(payIn["lpNoteNumberList"]);
    booked += cameBack() + (state == 0 ? listed : 0);
    EXPECT_TRUE(state != 4 || listed <= cameBack()) << "a person looks";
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
};
INSTANTIATE_TEST_SUITE_P(, Transactions, testing::Combine(testing::Bool(), testing::Values(0x302, 0x310)));

TEST_P(Transactions, LeaveEachCustomerWithWhatHeIsDue) {
  const struct {
    const char* what;
    int booked;  // to his account
    std::function<void()> steps;
  } cases[] = {
      {"a payout", -4, [&] { pay(4), take(), hear(309), debit(); }},
      {"he leaves it", 0, [&] { pay(4), takeBack(), debit(); }},
      {"he takes a part", -1, [&] { pay(4), take("take-notes 1"), takeBack(), debit(); }},
      {"he is quicker than the retract", -4, [&] { pay(4), take(), takeBack(-1316), debit(); }},
      {"his hand is in the slot as it is retracted", 0,
       [&] {
         pay(4);
         world->tell("hand in");
         takeBack(-1319);
         world->tell("hand out");
         takeBack();
         run(321);
         debit();
       }},
      {"nothing is paid over a hand, behind a payout", -1,
       [&] {
         pay(1), take(), hear(309), debit();
         world->tell("hand in");
         pay(4, -336), debit();
         world->tell("hand out");
       }},
      {"a pay-in of two bundles", 3, [&] { begin(), count("100 2"), count("100 1"), run(1303), credit(); }},
      {"a note is refused", 2,
       [&] {
         begin();
         if (serviceMovesShutter()) {
           const auto counting = terminal.request({{"do", "execute"}, {"command", 1302}, {"timeout", 20'000}});
           insert("100 2 and 0 1");
           hear(1310);
           take();
           EXPECT_EQ(terminal.answer(counting)["result"], 0);
         } else {
           count("100 2 and 0 1");
           hear(1309);
           handOut();
         }
         run(1303);
         credit();
       }},
      {"his hand is still in the slot as the application closes it", 3,
       [&] {
         begin(), count("100 2");
         if (serviceMovesShutter()) {  // and waits for him
           count("100 1");
         } else {
           run(1306), insert("100 1");
           world->tell("hand in");
           run(1307, nullptr, -1319);
           world->tell("hand out");
           run(321, {{"usNumber", 0}});
           begin(), run(1302);
         }
         run(1303), credit();
       }},
      {"he cancels", 0, [&] { begin(), count("100 2"), run(1304), handOut(), credit(); }},
      {"he cancels with nothing put in", 0, [&] { begin(), run(1304, nullptr, -1316), credit(); }},
      {"he cancels, takes a part and goes away", 2,
       [&] {
         begin(), count("100 3"), run(1304);
         if (!serviceMovesShutter()) run(1306);
         take("take-notes 1");
         takeBack();
         booked += cameBack();
       }},
      {"he goes away", 2, [&] { leave("100 2"), takeBack(), credit(); }},
      {"he wants change", 2,
       [&] {
         begin(), count("100 3"), run(1303), credit();
         pay(1), take(), hear(309), debit();
       }},
      {"a new start over a payout", 0, [&] { pay(4), startAnew(), takeBack(), debit(); }},
      {"a second start behind one that has taken a part of a payout back", -1,
       [&] { pay(4), take("take-notes 1"), startAnew(), takeBack(), startAnew(), takeBack(-1316), debit(); }},
      {"a new start over a pay-in", 2, [&] { begin(), count("100 2"), startAnew(), takeBack(), credit(); }},
      {"a second start behind one that has taken a pay-in back", 2,
       [&] { leave("100 2"), startAnew(), takeBack(), startAnew(), takeBack(-1316), credit(); }},
      {"a new start behind one that was stored", 2,
       [&] { begin(), count("100 2"), run(1303), startAnew(), takeBack(-1316), credit(); }},
      {"a new start before he has put anything in", 0, [&] { begin(), startAnew(), takeBack(-1316), credit(); }},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.what);
    inHand = booked = 0;
    each.steps();
    EXPECT_EQ(booked, each.booked);
    EXPECT_EQ(inHand, -booked);

    inHand = booked = 0;
    begin(), count("100 2"), run(1303), credit();
    EXPECT_EQ(booked, 2) << "the next customer";
    pay(1), take(), hear(309), debit();
    EXPECT_EQ(inHand, -booked) << "the next customer";
  }
}

}  // namespace
