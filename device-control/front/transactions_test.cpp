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

  void pay(int notes) { run(302, payoutOf(100 * notes, "USD")); }
  void takeBack(int answer = 0) {
    run(1305, {{"usRetractArea", 1}}, answer);
    for (const Json& unit : terminal.out) cameBack += hundredsIn(unit["lpNoteNumberList"]);
  }
  void debit() {
    const Json payout = terminal.ask(309, {{"fwPosition", 0}});
    EXPECT_NE(payout["wPresentState"], 3);
    if (payout["wPresentState"] == 1) booked -= payout["lpDenomination"]["ulAmount"].get<int>() / 100 - cameBack;
    cameBack = 0;
  }

  void begin() { run(1301, {{"bUseRecycleUnits", true}}); }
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
  // What a command has brought into the slot for him.
  void handOut() {
    if (!serviceMovesShutter()) run(1306);
    take();
    hear(1307);
    if (!serviceMovesShutter()) run(1307);
  }
  void credit() {
    const Json payIn = terminal.ask(1307);
    const int state = payIn["wStatus"];
    if (state == 0 || state == 3) booked += hundredsIn(payIn["lpNoteNumberList"]);
    EXPECT_TRUE(state != 4 || payIn["lpNoteNumberList"].empty());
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
  int cameBack = 0;            // of the payout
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
      {"he goes away", 2,
       [&] {
         begin();
         count("100 2");
         if (serviceMovesShutter()) run(1302, nullptr, -48, 20);
         takeBack();
         credit();
       }},
      {"he wants change", 2,
       [&] {
         begin(), count("100 3"), run(1303), credit();
         pay(1), take(), hear(309), debit();
       }},
      {"a new start over a payout", 0, [&] { pay(4), startAnew(), takeBack(), debit(); }},
      {"a new start over a pay-in", 2, [&] { begin(), count("100 2"), startAnew(), takeBack(), credit(); }},
      {"a new start behind one that was stored", 2,
       [&] { begin(), count("100 2"), run(1303), startAnew(), takeBack(-1316), credit(); }},
      {"a new start before he has put anything in", 0, [&] { begin(), startAnew(), takeBack(-1316), credit(); }},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.what);
    inHand = booked = cameBack = 0;
    each.steps();
    EXPECT_EQ(booked, each.booked);
    EXPECT_EQ(inHand, -booked);

    inHand = booked = cameBack = 0;
    begin(), count("100 2"), run(1303), credit();
    EXPECT_EQ(booked, 2) << "the next customer";
    pay(1), take(), hear(309), debit();
    EXPECT_EQ(inHand, -booked) << "the next customer";
  }
}

}  // namespace
