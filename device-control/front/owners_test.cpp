// No customer is credited with another one's notes, handed them or charged for them.
#include <gmock/gmock.h>

#include "device-control/front/testing/bank.h"
#include "device-control/recycler/marsk.h"
#include "device-control/recycler/testing/marsk_bench.h"
#include "platform/ini_file.h"

using Json = ServiceClient::Json;
using testing::Contains;
using testing::HasSubstr;
using testing::Not;

namespace {

const Json kRetractUnit{{"usRetractArea", 1}}, kEscrow{{"usRetractArea", 4}}, kAnywhere{{"fwPosition", 0}},
    kIntoSlot{{"usNumber", 0}};

// The recycler alone with the one kind of note lists, and behind an outer shutter with the other.
class Owners : public testing::TestWithParam<World::Kind> {
 protected:
  void start(const std::vector<Setting>& settings = {}) {
    world.reset();
    world = MarskWorld::of(GetParam(), settings, GetParam() == World::kMarskInProcess ? 40 : 128);
    connect();
  }
  void restart() {
    world->restartService();
    connect();
  }
  void connect() {
    terminal = Terminal::connected("Test");
    EXPECT_EQ(terminal.open(), 0);
  }

  int run(int command, const Json& in = nullptr) { return terminal.result(command, in); }
  int begin() { return run(1301, Json::object()); }
  int pay(int amount, bool present = true) { return run(302, payoutOf(amount, "USD", 1, present)); }
  void putIn(const std::string& notes) {
    EXPECT_EQ(run(1306), 0);
    EXPECT_NE(world->tell("insert-notes " + notes), "0");
    EXPECT_TRUE(terminal.hears("1311"));
    EXPECT_EQ(run(1307), 0);
  }
  void payIn(const std::string& notes) {
    EXPECT_EQ(begin(), 0);
    payInOn(notes);
  }
  void payInOn(const std::string& notes) {
    putIn(notes);
    EXPECT_EQ(run(1302), 0);
  }
  Json presented() { return terminal.ask(309, kAnywhere); }
  int state() { return presented()["wPresentState"]; }
  int payInState() { return terminal.ask(1307)["wStatus"]; }
  // A pay-in, whose notes a reset has put away.
  void interrupt() {
    payIn("50 1");
    restart();
    EXPECT_EQ(run(321), 0);
    EXPECT_EQ(payInState(), 4);
  }
  // A payout that couldn't be put away.
  void leaveInEscrow() {
    EXPECT_EQ(pay(200, false), 0);
    world->tell("fail-next B 123456");
    EXPECT_EQ(run(304), -14);
  }
  // Behind an outer shutter, which stays shut then, nobody reaches them.
  static int failedOpen() { return GetParam() == World::kMarskBehindShutter ? -320 : -321; }

  std::unique_ptr<MarskWorld> world;
  Terminal terminal;
};
INSTANTIATE_TEST_SUITE_P(, Owners, testing::Values(World::kMarskInProcess, World::kMarskBehindShutter),
                         testing::PrintToStringParamName());

// The application has gone before anybody could take them.
TEST_P(Owners, NotesThatWereGivenBackArentPaidInByTheNextCustomer) {
  start({{keys::kRetract, "dwRetractToCSM", 1}, common("dwIgnoreTransaction4Reset", 1)});
  const std::pair<const char*, std::function<void()>> kWays[] = {
      {"a pay-in given back",
       [&] {
         payIn("100 2");
         EXPECT_EQ(run(1304), 0);
       }},
      {"a pay-in retracted into the slot",
       [&] {
         payIn("100 2");
         EXPECT_EQ(run(1305, kEscrow), 0);
       }},
      {"a payout shut in again", [&] { EXPECT_EQ(pay(200) + run(308), 0); }},
      {"a payout, and a reset", [&] { EXPECT_EQ(pay(200) + run(321, kIntoSlot), 0); }},
      {"a pay-in given back, and a reset",
       [&] {
         payIn("100 2");
         EXPECT_EQ(run(1304) + run(321, kIntoSlot), 0);
       }},
      {"the same, and first a retract of it has failed",
       [&] {
         payIn("100 2");
         EXPECT_EQ(run(1304), 0);
         world->tell("fail-next A 123456");
         EXPECT_EQ(run(1305, kRetractUnit), -14);
         EXPECT_EQ(run(321, kIntoSlot), 0);
       }},
      {"a pay-in retracted into the slot and given out, and a reset",
       [&] {
         payIn("100 2");
         EXPECT_EQ(run(1305, kEscrow) + run(1306) + run(1307) + run(321, kIntoSlot), 0);
       }},
      {"a pay-in left to be counted again, but then retracted",
       [&] {
         payIn("100 2");
         EXPECT_EQ(run(321, kIntoSlot) + run(1305, kEscrow), 0);
       }},
      {"a pay-in given back over which the next one was interrupted",
       [&] {
         payIn("100 2");
         EXPECT_EQ(run(1304) + run(1306) + begin() + run(1307) + run(321, kIntoSlot), 0);
       }},
      {"a payout that a reset has found in the escrow",
       [&] {
         leaveInEscrow();
         EXPECT_EQ(run(321, kIntoSlot), 0);
       }},
      {"refused notes, and a new start",
       [&] {
         payIn("0 2");
         restart();
       }},
      {"a payout after an interrupted pay-in, a new start and a reset",
       [&] {
         interrupt();
         EXPECT_EQ(pay(200) + run(308), 0);
         restart();
         EXPECT_EQ(run(321, kIntoSlot), 0);
       }},
      {"a payout that was left, and that a failed retract has brought into the escrow, a new start and a reset",
       [&] {
         start();
         EXPECT_EQ(begin(), 0);
         restart();
         EXPECT_EQ(payInState(), 4);
         EXPECT_EQ(pay(200), 0);
         world->tell("fail-next B 123456");
         EXPECT_EQ(run(305, kRetractUnit), -14);
         restart();
         EXPECT_EQ(run(321, kIntoSlot), 0);
       }},
      {"a note that was read after an interrupted pay-in, and a reset",
       [&] {
         interrupt();
         const auto reading = terminal.request({{"do", "execute"}, {"command", 1316}, {"timeout", 500}});
         EXPECT_TRUE(eventually([&] { return world->tell("insert-notes 50 1") == "1"; }));
         EXPECT_EQ(terminal.answer(reading)["result"], -48);
         EXPECT_EQ(run(1307) + run(321, kIntoSlot), 0);
       }},
  };
  for (const auto& [way, leave] : kWays) {
    SCOPED_TRACE(way);
    leave();
    EXPECT_EQ(begin(), -1328);
    EXPECT_EQ(run(1306), 0);
    EXPECT_TRUE(world->take());
    EXPECT_TRUE(eventually([&] { return terminal.ask(1301)["lppPositions"][0]["fwPositionStatus"] == 0; }));
    EXPECT_EQ(run(1307), 0);
    payIn("20 1");
    EXPECT_EQ(terminal.ask(1307)["lpNoteNumberList"], (Json{{{"usNoteID", 3}, {"ulCount", 1}}}));
    EXPECT_EQ(run(1303), 0);

    leave();
    EXPECT_EQ(begin(), -1328);
    EXPECT_EQ(run(1305, kRetractUnit), 0);
    EXPECT_EQ(begin(), 0);
    EXPECT_EQ(run(1303), -1316);
  }
}

TEST_P(Owners, APayInTakesWhatIsMeantForIt) {
  start();
  putIn("100 2");
  EXPECT_EQ(begin() + run(1302) + run(1303), 0);
  EXPECT_EQ(terminal.out[0]["ulCount"], 2);

  for (const int slot : {0, 99}) {  // as after an error: they can be counted again
    payIn("50 1");
    EXPECT_EQ(run(slot == 0 ? 321 : 1313, {{"usNumber", slot}}), slot == 0 ? 0 : -1325);
    if (slot == 99) {
      EXPECT_EQ(run(321, {{"usNumber", 0}}), 0);
      EXPECT_EQ(run(1313, {{"usNumber", slot}}), 0);
    }
    EXPECT_EQ(begin() + run(1302), 0) << slot;
    EXPECT_EQ(terminal.ask(1307)["lpNoteNumberList"], (Json{{{"usNoteID", 2}, {"ulCount", 1}}}));
    EXPECT_EQ(run(1303), 0);
  }

  EXPECT_EQ(pay(200, false), 0);
  EXPECT_EQ(begin(), 0);
  EXPECT_EQ(run(1302), -1328);
  EXPECT_EQ(run(303, kAnywhere), 0);

  start({{keys::kRetract, "dwRetractToCSM", 2}});  // but no retract has left anything in the escrow
  payIn("50 1");
  EXPECT_EQ(run(1306), 0);
  world->tell("hand in");
  EXPECT_EQ(run(1305, kRetractUnit), -1319);
  world->tell("hand out");
  putIn("20 1");
  EXPECT_EQ(run(321, kIntoSlot) + begin() + run(1302), 0);
  EXPECT_EQ(terminal.ask(1307)["lpNoteNumberList"].size(), 2u);

  start({common("dwServiceVersion", 0x310)});  // the state is 5 after the first reset
  EXPECT_EQ(begin() + run(1306), 0);
  EXPECT_EQ(world->tell("insert-notes 50 1"), "1");
  EXPECT_EQ(run(1307) + run(1302) + run(321, kIntoSlot), 0);
  EXPECT_EQ(run(1306) + run(1307) + run(321, kIntoSlot) + begin() + run(1302), 0);
}

TEST_P(Owners, TwoPayoutsArentGivenTogether) {
  start({{keys::kRetract, "dwRetractToCSM", 2}});
  EXPECT_EQ(pay(400, false) + run(1305, kEscrow) + pay(200, false), 0);
  EXPECT_EQ(run(321, kIntoSlot), -14);
  EXPECT_EQ(run(303, kAnywhere), 0);
  EXPECT_EQ(world->places().slot, 2);
}

TEST_P(Owners, NotesThatARetractHasLeftInTheEscrowAreNoPayIns) {
  start({{keys::kRetract, "dwRetractToCSM", 2}});
  for (const bool wasInterrupted : {false, true}) {
    if (wasInterrupted) {
      payIn("50 5");
      restart();
      EXPECT_EQ(run(321), 0);
    }
    const Json told = terminal.ask(1307);
    EXPECT_EQ(pay(200, false), 0);
    world->tell("fail-next B 123456");
    EXPECT_EQ(run(304), -14);
    EXPECT_EQ(run(1305, kEscrow), 0);
    EXPECT_EQ(terminal.ask(1307), told) << "nobody has paid these in";
    EXPECT_EQ(run(321), 0);
  }

  payIn("50 5");
  EXPECT_EQ(run(1305, kEscrow), 0);
  EXPECT_EQ(begin(), -14);
  EXPECT_EQ(pay(1), -306);
  EXPECT_EQ(run(1304), -1326);
  EXPECT_EQ(run(304), -316) << "they are meant to lie there";
  EXPECT_EQ(run(305, kRetractUnit), -316);
  restart();
  EXPECT_EQ(run(305, kRetractUnit), -14) << "nobody knows that any more";
  EXPECT_EQ(run(1305, kRetractUnit), 0);
  payIn("20 1");
  EXPECT_EQ(terminal.ask(1307)["lpNoteNumberList"], (Json{{{"usNoteID", 3}, {"ulCount", 1}}}));
}

// Together in the slot, nobody could tell them apart.
TEST_P(Owners, NoCommandBringsAPayInToAPayout) {
  const std::pair<int, Json> kCommands[] = {{321, {{"usNumber", 0}}}, {305, kEscrow}, {1305, kEscrow}};
  for (const bool restarts : {false, true}) {
    start({{keys::kRetract, "dwRetractToCSM", 1}});
    payIn("100 2");
    EXPECT_EQ(pay(50, false), 0);
    if (restarts) restart();
    for (const auto& [command, in] : kCommands) EXPECT_EQ(run(command, in), -14) << command;
    EXPECT_EQ(run(303, kAnywhere), 0);
    EXPECT_EQ(world->places().slot, 1);
  }
  start({{keys::kRetract, "dwRetractToCSM", 1}});
  leaveInEscrow();
  putIn("50 1");
  for (const auto& [command, in] : kCommands)
    if (command != 305) {
      EXPECT_EQ(run(command, in), -14) << command;
    }
}

// The service has ended meanwhile, and an earlier pay-in is unclear.
TEST_P(Owners, APayoutThatAResetHasFoundInTheEscrowIsNeitherPaidInNorDenied) {
  start();
  payIn("50 1");
  restart();
  EXPECT_EQ(run(321), 0);
  leaveInEscrow();
  restart();
  EXPECT_EQ(run(321, kIntoSlot), 0);
  EXPECT_EQ(begin(), -1328);
  EXPECT_EQ(state(), 2);
  EXPECT_EQ(run(1306), 0);
  EXPECT_EQ(state(), 3);
}

TEST_P(Owners, APayoutThatIsTakenBackAtOnceWasNotPresented) {
  for (const int held : {0, 1}) {
    start({common("dwAutoRetract", 1), {keys::kShutter, "dwShutterLockCheckInPresent", 1}});
    world->tell("shutter falls-shut");
    world->tell(formatted("hold-notes %d", held));
    terminal.heard();
    EXPECT_EQ(pay(380), failedOpen());
    EXPECT_EQ(state(), held == 0 ? 2 : 3);
    EXPECT_THAT(world->tell("contents"), HasSubstr(formatted("retract=%d", 6 - held)));
    EXPECT_FALSE(terminal.hears("309 0", std::chrono::milliseconds(200)));
    EXPECT_THAT(terminal.heard(), Not(Contains("313")));
  }
}

TEST_P(Owners, APayInThatIsTakenBackAtOnceIsntGivenBackAnyMore) {
  start({common("dwAutoRetract", 1), {keys::kShutter, "dwShutterLockCheckInPresent", 1}});
  payIn("100 2");
  EXPECT_EQ(run(1304), 0);
  world->tell("shutter falls-shut");
  EXPECT_EQ(run(303, kAnywhere), failedOpen());
  EXPECT_THAT(world->tell("contents"), HasSubstr("retract=2"));
  EXPECT_EQ(payInState(), 4);

  // Nobody has counted these.
  world->tell("mend");
  EXPECT_EQ(run(321) + begin() + run(1306), 0);
  EXPECT_EQ(world->tell("insert-notes 50 1"), "1");
  EXPECT_EQ(run(1307), 0);
  world->tell("shutter falls-shut");
  EXPECT_EQ(run(303, kAnywhere), failedOpen());
  EXPECT_EQ(payInState(), 4);
}

TEST_P(Owners, APayInStaysGivenBackWhenAPresentGivesItOut) {
  start({common("dwAutoRetract", 1)});
  payIn("100 2");
  EXPECT_EQ(run(1304) + run(303, kAnywhere), 0);
  EXPECT_TRUE(world->take());
  EXPECT_EQ(payInState(), 1);
}

TEST_P(Owners, ABundleThatIsTakenBackAtOnceLeavesTheOnesBefore) {
  start({common("dwAutoRetract", 1),
         {keys::kShutter, "dwShutterLockCheckInPresent", 1},
         common("dwEnableSubDispense", 1),
         common("dwMaxDispenseCount", 20)});
  EXPECT_EQ(begin(), 0);
  const auto paying = terminal.request({{"do", "execute"}, {"command", 302}, {"in", payoutOf(4000, "USD")}});
  EXPECT_TRUE(terminal.hears("311 2000"));
  world->tell("shutter falls-shut");
  EXPECT_TRUE(world->take());
  EXPECT_EQ(terminal.answer(paying)["result"], failedOpen());
  EXPECT_EQ(state(), 1);
  EXPECT_EQ(presented()["lpDenomination"]["ulAmount"], 2000);
  EXPECT_EQ(payInState(), 2) << "none of its notes lay there";
}

// An earlier run has left it, and the pay-in that was interrupted, too, may have been something else.
TEST_P(Owners, APayoutThatNoAnswerHasToldIsntPaidIn) {
  start();
  EXPECT_EQ(begin(), 0);
  world->tell("flip-bit 9 times=always mi=7");
  EXPECT_EQ(pay(380, false), -14);
  world->tell("heal");
  restart();
  EXPECT_EQ(run(321, kIntoSlot), 0);
  EXPECT_EQ(begin(), -1328);
  EXPECT_EQ(state(), 2);
}

// 1302 counts only what is put in while it waits. The list of the interrupted one would be lost.
TEST_P(Owners, APayInDoesntBeginOverNotesThatItCantCount) {
  start({common("dwShutterControl4CIM", 1)});
  for (const int way : {321, 1304}) {  // they lie behind the shut shutter, or at the open one
    EXPECT_EQ(begin(), 0);
    const auto counting = terminal.request({{"do", "execute"}, {"command", 1302}});
    EXPECT_TRUE(eventually([&] { return world->tell("insert-notes 50 2") == "2"; }));
    EXPECT_EQ(terminal.answer(counting)["result"], 0);
    EXPECT_EQ(run(way, kIntoSlot), 0);
    EXPECT_EQ(begin(), -1328);
    EXPECT_EQ(run(1305, kRetractUnit), 0);
    EXPECT_EQ(terminal.ask(1307)["lpNoteNumberList"], (Json{{{"usNoteID", 2}, {"ulCount", 2}}}));
  }
}

TEST_P(Owners, APayoutThatNoAnswerHasToldIsUnclearOnceItIsGiven) {
  for (const bool restarts : {false, true})
    for (const int command : {303, 307, 1306}) {
      SCOPED_TRACE(formatted("%d, after a new start and a reset: %d", command, int{restarts}));
      start();
      world->tell("flip-bit 9 times=always mi=7");
      EXPECT_EQ(pay(380, false), -14);
      world->tell("heal");
      EXPECT_EQ(state(), 2);
      if (restarts) {
        restart();
        EXPECT_EQ(run(321, kIntoSlot), 0);
      }
      EXPECT_EQ(run(command, kAnywhere), 0);
      EXPECT_TRUE(world->take());
      EXPECT_EQ(state(), 3);
    }
}

TEST_P(Owners, AResetThatOpensTheShutterItselfDoesntDenyAPayout) {
  start({common("dwShutterControl4CIM", 1)});
  EXPECT_EQ(pay(200, false) + run(1313, kIntoSlot), 0);
  EXPECT_TRUE(world->take());
  EXPECT_EQ(state(), 3);
}

// With 1 the service moves the shutter, and would open it over them.
TEST_P(Owners, AnEmptyPayInGivesNoWaitingPayoutBack) {
  for (const int movesShutter : {0, 1}) {
    start({common("dwShutterControl4CIM", movesShutter)});
    EXPECT_EQ(pay(200, false) + begin(), 0);
    EXPECT_EQ(run(1302), -1328);
    EXPECT_EQ(run(1304), -1316);
    EXPECT_EQ(terminal.ask(1307)["wStatus"], 1);
    EXPECT_EQ(world->places().slot, 2);
    EXPECT_FALSE(world->places().shutterOpen);
  }
  start();
  payIn("50 1");
  EXPECT_EQ(pay(200, false), 0);
  EXPECT_EQ(run(1304), -1328) << "these would come on top";
}

// Its application has gone, and the next one takes a payout back.
TEST_P(Owners, AForgottenPayInDoesntListThePayoutOfTheNextCustomer) {
  for (const auto& [command, in] : {std::pair(305, kRetractUnit), {1305, kRetractUnit}, {321, Json()}}) {
    start();
    payIn("50 3");
    EXPECT_EQ(pay(200) + run(308), 0);
    EXPECT_EQ(run(command, in), 0);
    EXPECT_EQ(terminal.ask(1307)["lpNoteNumberList"], (Json{{{"usNoteID", 2}, {"ulCount", 3}}})) << command;
  }
}

// With "no items" he would seem to have them.
TEST_P(Owners, APayoutThatIsStuckInTheEscrowIsNotGivenEither) {
  for (const int mode : {0, 2}) {
    start({{keys::kRetract, "dwRetractToCSM", mode}});
    EXPECT_EQ(begin() + pay(200, false), 0);
    world->tell("fail-next B 123456");
    for (int i = 0; i < 2; ++i) EXPECT_EQ(run(304), -14) << mode;
  }
}

TEST_P(Owners, NotesPutOnTopOfOthersAtTheOpenShutterMakeThePayInUnclear) {
  const std::pair<const char*, std::function<void()>> kWays[] = {
      {"a payout", [&] { EXPECT_EQ(pay(200), 0); }},
      {"a payout of an earlier run",
       [&] {
         EXPECT_EQ(pay(200) + run(308), 0);
         restart();
         EXPECT_EQ(run(307, kAnywhere), 0);
       }},
      {"a pay-in that was given back",
       [&] {
         payIn("100 2");
         EXPECT_EQ(run(1304) + run(1306), 0);
       }},
  };
  for (const auto& [way, leave] : kWays)
    for (const int command : {305, 1305}) {
      start();
      leave();
      EXPECT_EQ(begin(), 0);
      EXPECT_NE(world->tell("insert-notes 50 1"), "0");
      EXPECT_EQ(run(1302), -1328);
      EXPECT_EQ(run(command, kRetractUnit), 0);
      EXPECT_EQ(payInState(), 4) << way << command;
    }
}

// A retract that finds nothing would end it as if he had given none.
TEST_P(Owners, NotesPutOnTopOfAWaitingPayoutMakeThePayInUnclearOnceAllArePutAway) {
  for (const int command : {304, 321})
    for (const bool fails : {false, true}) {
      start();
      EXPECT_EQ(pay(200, false) + begin() + run(1306), 0);
      EXPECT_EQ(world->tell("insert-notes 20 3"), "3");
      EXPECT_EQ(run(1307), 0);
      EXPECT_EQ(run(1302), -1328);
      if (fails) world->tell("fail-next B 123456");
      EXPECT_EQ(run(command), fails ? -14 : 0);
      EXPECT_EQ(payInState(), 4) << command << fails;
    }
}

// It would be credited twice.
TEST_P(Owners, AStoredPayInIsNotRetractedLater) {
  start();
  payIn("50 3");
  EXPECT_EQ(run(1303), 0);
  const Json stored = terminal.ask(1307);
  const std::pair<const char*, std::function<void()>> kWays[] = {
      {"a payout", [&] { EXPECT_EQ(pay(200), 0); }},
      {"one that is stuck in the escrow",
       [&] {
         EXPECT_EQ(pay(200, false), 0);
         world->tell("fail-next B 123456");
         EXPECT_EQ(run(304), -14);
       }},
      {"notes that the next one has put in", [&] { putIn("20 1"); }},
  };
  for (const auto& [way, leave] : kWays) {
    leave();
    EXPECT_EQ(run(1305, kRetractUnit), 0) << way;
    EXPECT_EQ(terminal.ask(1307), stored) << way;
  }
}

// A note that comes before the shutter has shut may be his own.
TEST_P(Owners, APayInThatWasTakenBackStaysSoWhenTheNextCustomersNotesArePutAway) {
  start();
  for (const int command : {304, 305, 1305, 321})
    for (const bool isShut : {true, false}) {
      payIn("100 2");
      EXPECT_EQ(run(1304) + run(1306), 0);
      EXPECT_TRUE(world->take());
      if (isShut) {
        EXPECT_EQ(run(1307) + run(1306), 0);
      }
      EXPECT_EQ(world->tell("insert-notes 50 1"), "1");
      EXPECT_EQ(run(1307), 0);
      EXPECT_EQ(run(command, command == 321 ? Json() : kRetractUnit), 0);
      EXPECT_EQ(terminal.ask(1307)["wStatus"], isShut ? 1 : 4) << command;
    }
}

TEST_P(Owners, APayInThatIsOverHasNoPartInAPayoutRetractedIntoTheSlot) {
  start({{keys::kRetract, "dwRetractToCSM", 1}});
  payIn("50 3");
  EXPECT_EQ(run(1303), 0);
  const Json stored = terminal.ask(1307);
  EXPECT_EQ(pay(200) + run(305, kEscrow), 0);
  EXPECT_EQ(terminal.ask(1307), stored);
  restart();
  EXPECT_EQ(run(305, kEscrow), 0);
  EXPECT_EQ(terminal.ask(1307), stored);
}

TEST_P(Owners, APayInThatIsOverStaysSoWhenAPayoutComesOutOfTheEscrowIntoTheSlot) {
  start({{keys::kRetract, "dwRetractToCSM", 1}});
  for (const auto& [bring, in] : {std::pair(1305, kEscrow), {321, kIntoSlot}})
    for (const int command : {304, 305, 1305, 321})
      for (const int state : {1, 3}) {
        SCOPED_TRACE(formatted("%d, then %d over a pay-in in state %d", bring, command, state));
        payIn("100 1");
        if (state == 3) {
          EXPECT_EQ(run(1305, kRetractUnit), 0);
        } else {
          EXPECT_EQ(run(1304) + run(1306), 0);
          EXPECT_TRUE(world->take());
          EXPECT_EQ(run(1307), 0);
        }
        leaveInEscrow();
        EXPECT_EQ(run(bring, in), 0);
        EXPECT_EQ(run(command, command == 321 ? Json() : kRetractUnit), 0);
        EXPECT_EQ(payInState(), state);
        EXPECT_EQ(run(321), 0);
      }
}

// He hasn't got them, and the list alone tells how much he has given.
TEST_P(Owners, APayInWhoseNotesAreRetractedUntoldIsUnclear) {
  const auto giveBack = [&](const std::string& taken, const std::string& added) {
    payIn("100 2");
    EXPECT_EQ(run(1304) + run(1306), 0);
    EXPECT_EQ(world->tell("take-notes " + taken), taken);
    EXPECT_EQ(world->tell("insert-notes 50 " + added), added);
    EXPECT_EQ(run(1307), 0);
  };
  const std::tuple<const char*, std::function<void()>, int> kWays[] = {
      {"counted before a new start",
       [&] {
         payIn("100 2");
         restart();
       },
       3},
      {"counted beside one that nobody knows",
       [&] {
         payIn("100 2 and 0 1");
         restart();
       },
       3},
      {"given back, and not taken", [&] { giveBack("0", "0"); }, 3},
      {"given back just after the payout of another one, and not taken",
       [&] {
         payIn("100 2");
         EXPECT_EQ(pay(20), 0);
         EXPECT_TRUE(world->take());
         EXPECT_EQ(run(1304) + run(1306) + run(1307), 0);
       },
       3},
      {"given back, and one of them taken", [&] { giveBack("1", "0"); }, 4},
      {"given back, and a note added", [&] { giveBack("0", "1"); }, 4},
      {"given back, and one changed for another", [&] { giveBack("1", "1"); }, 4},
      {"counted, and nobody has heard of it",
       [&] {
         EXPECT_EQ(begin(), 0);
         putIn("100 2");
         world->tell("cut-answer 30 times=always mi=2");
         EXPECT_EQ(run(1302), -14);
         restart();
       },
       4},
      {"given back before a new start",
       [&] {
         payIn("100 2");
         EXPECT_EQ(run(1304), 0);
         restart();
       },
       4},
      {"given back, and rejected",
       [&] {
         payIn("100 2");
         EXPECT_EQ(run(1304) + run(304), 0);
       },
       4},
      {"given back, and put away by a test of the cassettes",
       [&] {
         payIn("100 2");
         EXPECT_EQ(run(1304) + run(322), 0);
       },
       4},
  };
  for (const auto& [way, leave, state] : kWays) {
    start();
    leave();
    run(1305, kRetractUnit);
    EXPECT_EQ(terminal.ask(1307)["wStatus"], state) << way;
    EXPECT_THAT(world->tell("contents"), HasSubstr("escrow=0 path=0 slot=0"));
  }
}

TEST_P(Owners, APayInThatWasRetractedIntoTheSlotIsUnclearOnceItIsGivenOut) {
  for (const int mode : {1, 2}) {  // 2: what comes out of the escrow may be anybody's
    start({{keys::kRetract, "dwRetractToCSM", mode}});
    for (const int command : {303, 307, 1306})
      for (const auto& [taken, state] : {std::pair("0", 3), {"1", 4}, {"2", 4}}) {
        SCOPED_TRACE(formatted("%d with mode %d, and %s are taken", command, mode, taken));
        payIn("100 2");
        EXPECT_EQ(run(1305, kEscrow), 0);
        if (mode == 2) {
          EXPECT_EQ(run(321, kIntoSlot), 0);
        }
        EXPECT_EQ(payInState(), 3);
        EXPECT_EQ(run(command, kAnywhere), 0);
        EXPECT_EQ(payInState(), 4);
        EXPECT_EQ(world->tell(formatted("take-notes %s", taken)), taken);
        run(1307);
        EXPECT_EQ(run(1305, kRetractUnit), taken == std::string("2") ? -1316 : 0);
        EXPECT_EQ(payInState(), mode == 2 ? 4 : state);
      }
  }
}

TEST_P(Owners, APayInThatWasRetractedIntoTheSlotIsUnclearOnceASignatureGivesItOut) {
  start({{keys::kRetract, "dwRetractToCSM", 1}});
  payIn("100 1");
  EXPECT_EQ(run(1305, kEscrow), 0);
  const auto reading = terminal.request({{"do", "execute"}, {"command", 1316}});
  EXPECT_TRUE(terminal.hears("1310"));
  EXPECT_TRUE(world->take());
  EXPECT_EQ(terminal.answer(reading)["result"], 0);
  EXPECT_EQ(payInState(), 4);
}

// What somebody puts in there would be in no list.
TEST_P(Owners, ADeviceInErrorOpensForNoSignature) {
  start();
  world->tell("fail-next I 123456");
  EXPECT_EQ(run(321), -14);
  EXPECT_EQ(run(1316), -14);
  EXPECT_FALSE(world->places().shutterOpen);
}

TEST_P(Owners, APayInThatWasGivenBackStaysSoWhenASignatureGivesItOut) {
  start();
  payIn("100 2");
  EXPECT_EQ(run(1304), 0);
  const auto reading = terminal.request({{"do", "execute"}, {"command", 1316}});
  EXPECT_TRUE(terminal.hears("1310"));
  EXPECT_TRUE(world->take());
  EXPECT_EQ(terminal.answer(reading)["result"], -1307);
  EXPECT_EQ(payInState(), 1);
}

TEST_P(Owners, APayInThatWasGivenBackStaysSoWhenTheDeviceRefusesToPutItAway) {
  const bool hasOuterShutter = GetParam() == World::kMarskBehindShutter;
  for (const int version : {2, 0x310}) {
    start({common("dwServiceVersion", version)});
    for (const auto& [command, trouble] : {std::pair(304, "fail-next A 123456"),
                                           {305, "fail-next A 123456"},
                                           {321, hasOuterShutter ? "hand in" : "fail-next I 123456"},
                                           {322, "fail-next A 123456"},
                                           {1305, "fail-next A 123456"},
                                           {1313, hasOuterShutter ? "hand in" : "fail-next I 123456"}}) {
      SCOPED_TRACE(formatted("%d %s", command, trouble));
      EXPECT_EQ(begin() + run(1306), 0);
      EXPECT_EQ(world->tell("insert-notes 100 2"), "2");
      EXPECT_EQ(run(1307) + run(1302) + run(1304), 0);
      if (command != 322) {
        EXPECT_EQ(run(1306), 0);
      }
      world->tell(trouble);
      EXPECT_NE(run(command, command == 305 || command == 1305 ? kRetractUnit : Json()), 0);
      world->tell("hand out");
      EXPECT_EQ(payInState(), 1);
      EXPECT_EQ(run(321), 0);
    }
  }
}

// Its command has never reached the device.
TEST_P(Owners, APayoutThatHasntComeOutIsntTakenForThePayInThatIsGivenBack) {
  start();
  payIn("50 1");
  world->tell("partial-write 10 times=always mi=7");
  EXPECT_EQ(pay(200, false), -14);
  world->tell("heal");
  EXPECT_EQ(run(1304) + run(1306), 0);
  EXPECT_EQ(state(), 2);
}

// The list alone tells how much he has given.
TEST_P(Owners, APayInKeepsItsListWhenARetractIntoSlotOrEscrowDoesntBringAllOfItBack) {
  const auto loseStore = [&] {
    world->tell("flip-bit 9 times=always mi=3");
    EXPECT_EQ(run(1303), -14);
    world->tell("heal");
  };
  const std::tuple<const char*, std::function<void()>, int> kWays[] = {
      {"all of it is seen", [] {}, 3},
      {"the device refuses it", [&] { world->tell("fail-next A 123456"); }, 4},
      {"somebody has emptied the escrow", [&] { EXPECT_EQ(world->tell("clear-escrow"), "2"); }, 4},
      {"it was stored, and no answer has told that", loseStore, 3},
      {"the same, and then a payout is left in the escrow",
       [&] {
         loseStore();
         EXPECT_EQ(run(321) + pay(100, false), 0);
         world->tell("fail-next B 123456");
         EXPECT_EQ(run(304), -14);
       },
       4},
      {"it was given back, and one note of it taken",
       [&] {
         EXPECT_EQ(run(1304) + run(1306), 0);
         EXPECT_EQ(world->tell("take-notes 1"), "1");
         EXPECT_EQ(run(1307), 0);
       },
       4},
  };
  for (const int mode : {1, 2}) {
    start({{keys::kRetract, "dwRetractToCSM", mode}});
    for (const auto& [way, leave, state] : kWays) {
      SCOPED_TRACE(formatted("%d, %s", mode, way));
      payIn("100 2");
      leave();
      run(1305, kEscrow);
      const Json told = terminal.ask(1307);
      EXPECT_EQ(told["wStatus"], state);
      EXPECT_EQ(told["lpNoteNumberList"], (Json{{{"usNoteID", 1}, {"ulCount", 2}}}));
      EXPECT_EQ(run(321), 0);
    }
  }
}

// A refused note still lies in the slot.
TEST_P(Owners, APayInKeepsItsListWhenSomebodyHasTakenNotesOutOfTheEscrow) {
  for (const int mode : {0, 1, 2}) {
    start({{keys::kRetract, "dwRetractToCSM", mode}});
    for (const int command : {305, 1305, 321})
      for (const char* taken : {"1", "2"}) {
        SCOPED_TRACE(formatted("%d with mode %d, and %s are taken", command, mode, taken));
        payIn("100 2 and 0 1");
        EXPECT_EQ(world->tell(formatted("clear-escrow %s", taken)), taken);
        EXPECT_EQ(run(command, command == 321 ? Json() : command == 305 || mode == 0 ? kRetractUnit : kEscrow), 0);
        EXPECT_EQ(payInState(), 4);
        EXPECT_EQ(terminal.ask(1307)["lpNoteNumberList"], (Json{{{"usNoteID", 1}, {"ulCount", 2}}}));
        EXPECT_EQ(run(321), 0);
      }
  }
}

// The payout on record was rejected long ago, and no list names the notes in the slot.
TEST_P(Owners, NotesOfAnInterruptedPayInArentTakenForAnEarlierPayout) {
  for (const bool hasBegun : {true, false}) {
    start();
    EXPECT_EQ(begin(), 0);
    EXPECT_EQ(run(1303), -1316);
    EXPECT_EQ(pay(200, false) + run(304), 0);
    if (hasBegun) begin();
    putIn("50 1");
    restart();
    EXPECT_EQ(begin(), -1328) << hasBegun;
    EXPECT_EQ(run(307, kAnywhere), 0);
    EXPECT_EQ(state(), 3) << hasBegun;
  }
}

// Nobody sees the notes before the device is back.
TEST_P(Owners, ADeviceThatLeavesAsACommandEndsDoesntChangeWhoseItsNotesAre) {
  start();
  EXPECT_EQ(pay(200, false) + run(304), 0);
  payIn("50 1");
  world->tell("leave-after 0 mi=4");
  run(1304);
  EXPECT_EQ(run(1306), -14);
  world->tell("return");
  EXPECT_TRUE(eventually([&] { return terminal.ask(1301)["lppPositions"][0]["fwPositionStatus"] == 1; }));
  EXPECT_EQ(run(1306), 0);
  EXPECT_EQ(state(), 2) << "the payout was rejected";
}

// Its list is empty, and a retract that finds nothing would end it as if he had given none.
TEST_P(Owners, NotesThatArePutAwayUncountedMakeThePayInUnclear) {
  start();
  for (const int command : {304, 322}) {
    EXPECT_EQ(begin(), 0);
    putIn("50 1");
    EXPECT_EQ(run(command), 0);
    EXPECT_EQ(run(305, kRetractUnit), -316);
    EXPECT_EQ(terminal.ask(1307)["wStatus"], 4) << command;
  }

  EXPECT_EQ(begin() + pay(200, false) + run(304), 0);  // nobody could reach these
  payInOn("50 1");
}

TEST_P(Owners, AReturnOfFewerNotesIsUnclear) {
  for (const auto& [held, restarts] : {std::pair(0, false), {1, false}, {0, true}, {1, true}}) {
    start();
    world->tell("shutter falls-shut");
    world->tell(formatted("hold-notes %d", held));
    EXPECT_EQ(pay(380), -14);
    EXPECT_EQ(state(), 2);
    if (restarts) restart();
    EXPECT_EQ(run(304), 0);
    EXPECT_EQ(state(), held == 0 ? 2 : 3) << restarts;
  }

  start();
  world->tell("shutter falls-shut");
  EXPECT_EQ(pay(380), -14);
  world->tell("fail-next B 123456");
  EXPECT_EQ(run(304), -14);
  EXPECT_EQ(state(), 3) << "they haven't been counted yet";
}

// The next one counts them.
TEST_P(Owners, ARejectThatHasMovedNothingChangesNothingForGood) {
  start();
  for (const int command : {304, 321})
    for (const int held : {0, 1}) {
      world->tell("shutter falls-shut");
      world->tell(formatted("hold-notes %d", held));
      EXPECT_EQ(pay(380), -14);
      EXPECT_EQ(state(), 2);
      world->tell("fail-next A 123456");
      EXPECT_EQ(run(304), -14);
      EXPECT_EQ(state(), 3) << "they haven't been counted yet";
      world->tell("shutter works");
      EXPECT_EQ(run(command), 0);
      EXPECT_EQ(state(), held == 0 ? 2 : 3) << command;
      EXPECT_EQ(run(321), 0);
    }
}

// Anybody's notes may lie there.
TEST_P(Owners, ChangeThatARetractHasLeftInTheEscrowIsNeitherPaidInNorDenied) {
  start({{keys::kRetract, "dwRetractToCSM", 2}});
  for (const bool wasInterrupted : {false, true})
    for (const bool wasPresented : {false, true}) {
      SCOPED_TRACE(formatted("%d %d", wasInterrupted, wasPresented));
      if (wasInterrupted) interrupt();
      EXPECT_EQ(pay(200, wasPresented), 0);
      EXPECT_EQ(wasInterrupted ? run(1305, kEscrow) : run(1313, {{"usNumber", 6}, {"lpRetractArea", kEscrow}}), 0);
      EXPECT_EQ(run(321, kIntoSlot), 0);
      EXPECT_EQ(begin(), -1328);
      EXPECT_EQ(run(1306), 0);
      EXPECT_TRUE(world->take());
      EXPECT_EQ(state(), wasPresented ? 1 : 3);
      EXPECT_EQ(presented()["lpDenomination"]["ulAmount"], 200);
      EXPECT_EQ(run(1307), 0);
    }
}

// He may have grabbed some, or all of them.
TEST(OneShutter, ThatFallsShutOverAPayoutDoesntDenyIt) {
  constexpr int kNotes = 6;
  for (const int codes : {40, 128}) {  // the older device doesn't tell that the shutter has moved
    const auto world = MarskWorld::of(World::kMarskInProcess, {}, codes);
    auto terminal = Terminal::connected("Test");
    EXPECT_EQ(terminal.open(), 0);
    const auto state = [&] { return terminal.ask(309, kAnywhere)["wPresentState"].get<int>(); };
    for (const int command : {302, 303, 307, 1306})
      for (const int grabbed : {0, 1, kNotes}) {
        SCOPED_TRACE(formatted("%d codes, %d, %d grabbed", codes, command, grabbed));
        const bool isPayout = command == 302;
        EXPECT_EQ(isPayout ? 0 : terminal.result(302, payoutOf(380, "USD", 1, false)), 0);
        world->tell("shutter falls-shut");
        world->tell(formatted("grab-notes %d", grabbed));
        EXPECT_NE(terminal.result(command, isPayout ? payoutOf(380, "USD") : kAnywhere), 0);
        EXPECT_EQ(state(), codes == 128 || grabbed == kNotes ? 3 : 2);
        EXPECT_EQ(terminal.ask(309, kAnywhere)["lpDenomination"]["ulAmount"], 380);
        world->tell("shutter works");
        EXPECT_EQ(terminal.result(304), grabbed == kNotes ? -316 : 0);
        EXPECT_EQ(state(), grabbed == 0 ? 2 : 3) << "they are counted";
        EXPECT_EQ(world->tell("take-notes"), std::to_string(grabbed));
        EXPECT_EQ(terminal.result(321), 0);
      }
  }
}

// No count can tell how many he has, so it stays unclear until the next payout, also when all come back.
TEST(OneShutter, ThatFallsShutDoesntDenyAPayoutThatNoAnswerHasTold) {
  for (const auto& [codes, restarts] : {std::pair(40, false), {128, false}, {128, true}}) {
    const auto world = MarskWorld::of(World::kMarskInProcess, {}, codes);
    auto terminal = Terminal::connected("Test");
    EXPECT_EQ(terminal.open(), 0);
    const auto state = [&] { return terminal.ask(309, kAnywhere)["wPresentState"].get<int>(); };
    for (const int command : {303, 307, 1306})
      for (const int grabbed : {0, 1, 6}) {
        SCOPED_TRACE(formatted("%d codes, %d, %d grabbed", codes, command, grabbed));
        world->tell("cut-answer 30 times=always mi=7");
        EXPECT_EQ(terminal.result(302, payoutOf(380, "USD", 1, false)), -14);
        world->tell("heal");
        if (restarts) {
          world->restartService();
          terminal = Terminal::connected("Test");
          EXPECT_EQ(terminal.open(), 0);
        }
        EXPECT_EQ(state(), 2);
        world->tell("shutter falls-shut");
        world->tell(formatted("grab-notes %d", grabbed));
        EXPECT_NE(terminal.result(command, kAnywhere), 0);
        EXPECT_EQ(state(), 3);
        world->tell("shutter works");
        EXPECT_EQ(terminal.result(304), grabbed == 6 ? -316 : 0);
        EXPECT_EQ(state(), 3);
        EXPECT_EQ(terminal.result(321), 0);
      }
  }
}

TEST(OneShutter, ThatFallsShutLeavesAPayoutUnclearThatCantBeRetractedEither) {
  for (const int checksShutter : {0, 1})
    for (const int grabbed : {0, 3}) {
      SCOPED_TRACE(formatted("%d %d", checksShutter, grabbed));
      const auto world = MarskWorld::of(
          World::kMarskInProcess,
          {common("dwAutoRetract", 1), {keys::kShutter, "dwShutterLockCheckInPresent", checksShutter}}, 128);
      auto terminal = Terminal::connected("Test");
      EXPECT_EQ(terminal.open(), 0);
      const auto state = [&] { return terminal.ask(309, kAnywhere)["wPresentState"].get<int>(); };
      world->tell("shutter falls-shut");
      world->tell(formatted("grab-notes %d", grabbed));
      world->tell("fail-next A 123456");
      EXPECT_EQ(terminal.result(302, payoutOf(380, "USD")), checksShutter ? -321 : -14);
      EXPECT_EQ(state(), 3);
      EXPECT_EQ(terminal.result(304), 0);
      EXPECT_EQ(state(), grabbed == 0 ? 2 : 3) << "they are counted";
    }
}

TEST(OneShutter, ThatFallsShutOverALaterBundleDoesntChargeItWhenItIsRetractedLater) {
  const auto world = MarskWorld::of(
      World::kMarskInProcess,
      {common("dwAutoRetract", 1), common("dwEnableSubDispense", 1), common("dwMaxDispenseCount", 20)}, 128);
  auto terminal = Terminal::connected("Test");
  EXPECT_EQ(terminal.open(), 0);
  const auto paying = terminal.request({{"do", "execute"}, {"command", 302}, {"in", payoutOf(4000, "USD")}});
  EXPECT_TRUE(terminal.hears("311 2000"));
  world->tell("shutter falls-shut");
  world->tell("fail-next A 123456");
  EXPECT_TRUE(world->take());
  EXPECT_EQ(terminal.answer(paying)["result"], -14);
  world->tell("mend");
  EXPECT_EQ(terminal.result(304), 0);
  EXPECT_EQ(terminal.ask(309, kAnywhere)["wPresentState"], 3) << "the record has both bundles";
}

// The bundles before it were given.
TEST(OneShutter, ThatFallsShutOverALaterBundleDoesntDenyIt) {
  constexpr int kNotes = 20;
  const auto world = MarskWorld::of(World::kMarskInProcess,
                                    {common("dwEnableSubDispense", 1), common("dwMaxDispenseCount", kNotes)}, 128);
  auto terminal = Terminal::connected("Test");
  EXPECT_EQ(terminal.open(), 0);
  const auto told = [&] {
    const Json payout = terminal.ask(309, kAnywhere);
    return std::pair<int, int>(payout["wPresentState"], payout["lpDenomination"]["ulAmount"]);
  };
  for (const int grabbed : {0, kNotes}) {
    const auto paying = terminal.request({{"do", "execute"}, {"command", 302}, {"in", payoutOf(4000, "USD")}});
    EXPECT_TRUE(terminal.hears("311 2000"));
    terminal.heard();
    world->tell("shutter falls-shut");
    world->tell(formatted("grab-notes %d", grabbed));
    EXPECT_TRUE(world->take());
    EXPECT_NE(terminal.answer(paying)["result"], 0);
    EXPECT_EQ(told(), std::pair(3, grabbed == 0 ? 2000 : 4000));
    world->tell("shutter works");
    EXPECT_EQ(terminal.result(304), grabbed == 0 ? 0 : -316);
    EXPECT_EQ(told(), grabbed == 0 ? std::pair(1, 2000) : std::pair(3, 4000)) << "they are counted";
    EXPECT_EQ(terminal.result(321), 0);
  }
}

TEST(OneShutter, DoesntDenyALaterBundleThatNoAnswerHasTold) {
  constexpr int kNotes = 20;
  const auto world = MarskWorld::of(World::kMarskInProcess,
                                    {common("dwEnableSubDispense", 1), common("dwMaxDispenseCount", kNotes)}, 128);
  auto terminal = Terminal::connected("Test");
  EXPECT_EQ(terminal.open(), 0);
  const auto state = [&] { return terminal.ask(309, kAnywhere)["wPresentState"].get<int>(); };
  for (const auto& [command, trouble] :
       {std::pair(307, "falls-shut"), {1306, "falls-shut"}, {307, "works"}, {1306, "works"}}) {
    SCOPED_TRACE(formatted("%d, the shutter %s", command, trouble));
    const auto paying = terminal.request({{"do", "execute"}, {"command", 302}, {"in", payoutOf(4000, "USD")}});
    EXPECT_TRUE(terminal.hears("311 2000"));
    terminal.heard();
    world->tell("cut-answer 30 times=always mi=7");
    EXPECT_TRUE(world->take());
    EXPECT_EQ(terminal.answer(paying)["result"], -14);
    world->tell("heal");
    EXPECT_EQ(state(), 1) << "he has the first one";
    world->tell(formatted("shutter %s", trouble));
    world->tell(formatted("grab-notes %d", kNotes));
    terminal.result(command, kAnywhere);
    EXPECT_EQ(state(), 3);
    world->tell("shutter works");
    EXPECT_EQ(terminal.result(321), 0);
  }
}

TEST(KilledService, DoesntCallNotesGivenBackThatItHasJustTakenIn) {
  const auto world = MarskWorld::of(
      World::kMarskOnBus, {common("dwAutoRetract", 1), {keys::kShutter, "dwShutterLockCheckInPresent", 1}}, 128);
  auto terminal = Terminal::connected("Test");
  EXPECT_EQ(terminal.open() + terminal.result(1301, Json::object()) + terminal.result(1306), 0);
  EXPECT_EQ(world->tell("insert-notes 100 2"), "2");
  EXPECT_EQ(terminal.result(1307) + terminal.result(1302) + terminal.result(1304), 0);
  world->tell("shutter falls-shut");
  world->tell("silent times=always mi=A");
  terminal.request({{"do", "execute"}, {"command", 303}, {"in", kAnywhere}});
  EXPECT_TRUE(eventually([&] { return world->places().slot == 0; }));
  world->killService();
  world->tell("heal");
  world->startService();
  terminal = Terminal::connected("Test");
  EXPECT_EQ(terminal.open(), 0);
  EXPECT_EQ(terminal.ask(1307)["wStatus"], 4);
}

// Its record knows only the first bundle then.
TEST(KilledService, DoesntDenyALaterBundle) {
  constexpr int kNotes = 20;
  const auto world =
      MarskWorld::of(World::kMarskOnBus, {common("dwEnableSubDispense", 1), common("dwMaxDispenseCount", kNotes)}, 128);
  auto terminal = Terminal::connected("Test");
  const auto kill = [&] {
    world->killService();
    world->tell("heal");
    world->startService();
    terminal = Terminal::connected("Test");
    EXPECT_EQ(terminal.open(), 0);
  };
  const auto state = [&] { return terminal.ask(309, kAnywhere)["wPresentState"].get<int>(); };
  EXPECT_EQ(terminal.open(), 0);
  for (const int command : {303, 307, 1306})
    for (const bool isKilledTwice : {false, true}) {
      SCOPED_TRACE(formatted("%d, killed %s", command, isKilledTwice ? "before it, too" : "as the shutter opens"));
      const auto paying = terminal.request({{"do", "execute"}, {"command", 302}, {"in", payoutOf(4000, "USD")}});
      EXPECT_TRUE(terminal.hears("311 2000"));
      world->tell(isKilledTwice ? "silent times=always mi=7" : "flip-bit 9 times=always mi=7");
      EXPECT_TRUE(world->take());
      if (isKilledTwice) {
        EXPECT_TRUE(eventually([&] { return world->places().slot == kNotes; }));
        kill();
      } else {
        EXPECT_EQ(terminal.answer(paying)["result"], -14);
        world->tell("heal");
      }
      EXPECT_EQ(state(), 1);
      world->tell("silent times=always mi=E");
      terminal.request({{"do", "execute"}, {"command", command}, {"in", kAnywhere}});
      EXPECT_TRUE(eventually([&] { return world->places().shutterOpen; }));
      kill();
      EXPECT_EQ(state(), 3);
      EXPECT_EQ(terminal.result(321), 0);
    }
}

// Those that a retract has left in the escrow come back along with them.
TEST(OneShutter, ThatFallsShutDoesntDenyAPayoutWhileAnEarlierOneLiesInTheEscrow) {
  const auto world = MarskWorld::of(World::kMarskInProcess, {{keys::kRetract, "dwRetractToCSM", 2}}, 128);
  auto terminal = Terminal::connected("Test");
  EXPECT_EQ(terminal.open(), 0);
  EXPECT_EQ(terminal.result(1301, Json::object()) + terminal.result(1306), 0);
  EXPECT_EQ(world->tell("insert-notes 50 1"), "1");
  EXPECT_EQ(terminal.result(1307) + terminal.result(1302) + terminal.result(1303), 0);
  for (const int held : {0, 1}) {
    EXPECT_EQ(terminal.result(302, payoutOf(400, "USD", 1, false)) + terminal.result(1305, kEscrow), 0);
    world->tell("shutter falls-shut");
    world->tell(formatted("hold-notes %d", held));
    EXPECT_EQ(terminal.result(302, payoutOf(380, "USD")), -14);
    EXPECT_EQ(terminal.result(304), 0);
    EXPECT_EQ(terminal.ask(309, kAnywhere)["wPresentState"], held == 0 ? 2 : 3);
    world->tell("shutter works");
    EXPECT_EQ(terminal.result(321), 0);
  }
}

// The next try brings back what the reject has left behind, and tells what its lost answer didn't.
TEST(OneShutter, ThatFallsShutLeavesAPayoutUnclearOnlyWhenANoteIsMissingAfterAllTries) {
  const auto world = MarskWorld::of(World::kMarskInProcess, {}, 128);
  auto terminal = Terminal::connected("Test");
  EXPECT_EQ(terminal.open(), 0);
  for (const auto& [lost, held, opensAgain] :
       {std::tuple('A', 0, false), {'A', 1, false}, {'B', 0, false}, {'B', 1, false}, {'B', 1, true}}) {
    EXPECT_EQ(terminal.result(1301, Json::object()) + terminal.result(1306), 0);
    EXPECT_EQ(world->tell("insert-notes 50 2"), "2");
    EXPECT_EQ(terminal.result(1307) + terminal.result(1302), 0);
    world->tell("shutter falls-shut");
    world->tell(formatted("hold-notes %d", held));
    EXPECT_EQ(terminal.result(302, payoutOf(380, "USD")), -14);
    world->tell(formatted("cut-answer 30 times=always mi=%c", lost));
    EXPECT_EQ(terminal.result(304), -14);
    world->tell("heal");
    if (opensAgain) {
      EXPECT_NE(terminal.result(303, kAnywhere), 0);
    }
    world->tell("shutter works");
    EXPECT_EQ(terminal.result(opensAgain ? 304 : 321), 0);
    EXPECT_EQ(terminal.ask(309, kAnywhere)["wPresentState"], held == 0 ? 2 : 3) << lost << opensAgain;
    EXPECT_EQ(terminal.result(321), 0);
  }

  world->tell("shutter falls-shut");
  world->tell("hold-notes 1");
  EXPECT_EQ(terminal.result(302, payoutOf(380, "USD")), -14);
  world->tell("fail-next A 123456");
  EXPECT_EQ(terminal.result(304), -14);
  world->tell("fill 5 40");
  EXPECT_EQ(terminal.result(321), 0);
  EXPECT_EQ(terminal.ask(309, kAnywhere)["wPresentState"], 3) << "others' notes don't make up for the missing one";
}

// The application closes it only after a 1306 that has worked.
TEST(OneShutter, ClosesBehindACustomerWhoseNotesNobodyHasLeftToHim) {
  const auto world = MarskWorld::of(World::kMarskInProcess, {}, 128);
  auto terminal = Terminal::connected("Test");
  EXPECT_EQ(terminal.open(), 0);
  const auto run = [&](int command, const Json& in = nullptr) { return terminal.result(command, in); };
  const auto runWith = [&](const std::string& trouble, int command, const Json& in) {
    world->tell("shutter " + trouble);
    const int result = run(command, in);
    world->tell("shutter works");
    return result;
  };
  const auto open = [&] { EXPECT_EQ(run(307, kAnywhere), 0); };
  const auto openInVain = [&] { EXPECT_EQ(runWith("stays-open", 1306, nullptr), -14); };
  const std::tuple<const char*, int, std::function<void()>> kWays[] = {
      {"307", 0, open},
      {"307, and he grabs them before anybody looks", 1, open},
      {"a 1306 that fails", 0, openInVain},
      {"a 1306 that fails, and he grabs them", 1, openInVain},
      {"a 305 that can't close", 0, [&] { EXPECT_EQ(run(1306) + runWith("wont-close", 305, kRetractUnit), -319); }},
  };
  for (const auto& [way, grabbed, leave] : kWays) {
    EXPECT_EQ(run(1301, Json::object()) + run(1306), 0) << way;
    EXPECT_EQ(world->tell("insert-notes 100 1"), "1");
    EXPECT_EQ(run(1307) + run(1302) + run(1304), 0);
    world->tell(formatted("grab-notes %d", grabbed));
    leave();
    EXPECT_TRUE(world->take()) << way;
    EXPECT_TRUE(eventually([&] { return !world->places().shutterOpen; })) << way;
    EXPECT_EQ(run(321), 0);
  }
  // He has shown them after his pay-in was over.
  EXPECT_EQ(run(1301, Json::object()) + run(1306), 0);
  EXPECT_EQ(world->tell("insert-notes 50 1"), "1");
  EXPECT_EQ(run(1307) + run(1302) + run(1306) + run(1303), 0);
  EXPECT_EQ(world->tell("insert-notes 100 1"), "1");
  EXPECT_TRUE(eventually([&] { return terminal.ask(1301)["lppPositions"][0]["fwPositionStatus"] == 1; }));
  EXPECT_TRUE(world->take());
  EXPECT_TRUE(eventually([&] { return !world->places().shutterOpen; }));

  for (const int command : {302, 303, 307}) {
    const bool isPayout = command == 302;
    EXPECT_EQ(isPayout ? 0 : run(302, payoutOf(380, "USD", 1, false)), 0);
    world->tell("grab-notes 6");
    EXPECT_EQ(runWith("stays-open", command, isPayout ? payoutOf(380, "USD") : kAnywhere), -14);
    EXPECT_TRUE(eventually([&] { return !world->places().shutterOpen; })) << command;
    EXPECT_EQ(run(321), 0);
  }
}

// The inner one stays open over the note, and that looks like an open slot.
TEST(TwoShutters, ANoteThatLiesAskewBehindTheOuterOneIsntPaidInByTheNextCustomer) {
  const auto world = MarskWorld::of(World::kMarskBehindShutter, {}, 128);
  auto terminal = Terminal::connected("Test");
  EXPECT_EQ(terminal.open(), 0);
  const auto run = [&](int command, const Json& in = nullptr) { return terminal.result(command, in); };
  EXPECT_EQ(run(1301, Json::object()) + run(1306), 0);
  EXPECT_EQ(world->tell("insert-notes 100 1"), "1");
  EXPECT_EQ(run(1307) + run(1302) + run(1304) + run(1306), 0);
  world->tell("skew on");
  EXPECT_EQ(run(1307), 0);
  EXPECT_EQ(run(1301, Json::object()), -1328);
}

// They lie in the reject unit.
TEST(OneShutter, NobodyIsToldToHaveTakenNotesThatTheDeviceHasSweptAwayAsAProgramCame) {
  const auto world = MarskWorld::of(World::kMarskInProcess, {}, 128);
  auto terminal = Terminal::connected("Test");
  EXPECT_EQ(terminal.open(), 0);
  EXPECT_EQ(terminal.result(1301, Json::object()) + terminal.result(1306), 0);
  EXPECT_EQ(world->tell("insert-notes 50 1"), "1");
  EXPECT_EQ(terminal.result(1307) + terminal.result(1302) + terminal.result(1304) + terminal.result(1306), 0);
  EXPECT_EQ(terminal.close(), 0);
  world->tell("sweeps on");
  EXPECT_EQ(terminal.open(), 0);
  EXPECT_EQ(world->places().slot, 0);
  terminal.heard();
  terminal.result(308, kAnywhere);
  EXPECT_THAT(terminal.heard(), Not(Contains("1307")));
}

TEST(OneShutter, NobodyIsToldToHaveTakenNotesThatAResetHasPutIntoTheEscrow) {
  const auto world = MarskWorld::of(World::kMarskInProcess, {{keys::kRetract, "dwRetractToCSM", 2}}, 128);
  auto terminal = Terminal::connected("Test");
  EXPECT_EQ(terminal.open(), 0);
  EXPECT_EQ(terminal.result(302, payoutOf(200, "USD")), 0);
  terminal.heard();
  EXPECT_EQ(terminal.result(1313, {{"usNumber", 1}, {"lpRetractArea", kEscrow}}), 0);
  EXPECT_THAT(world->tell("contents"), HasSubstr("escrow=2"));
  EXPECT_THAT(terminal.heard(), Not(Contains("309 0")));
}

// An operator has laid more notes into the cassette than it counts.
TEST(OneShutter, ARetractIntoAUnitWhoseCountIsBelowZeroHasFoundNotes) {
  const auto world = MarskWorld::of(World::kMarskInProcess, {{keys::kSysConfig, "dwNegativeCountUse", 1}}, 128);
  auto terminal = Terminal::connected("Test");
  EXPECT_EQ(terminal.open(), 0);
  world->tell("retracts-apart on");
  world->tell("fill A 3");
  EXPECT_EQ(terminal.result(321), 0);
  world->tell("load A 10");
  world->tell("reject-next 1");
  EXPECT_EQ(terminal.result(302, payoutOf(300, "USD")), 0);
  EXPECT_EQ(terminal.result(1305, {{"usRetractArea", 8}}), 0);
}

TEST(OneShutter, NobodyIsToldToHaveTakenNotesThatAResetHasPutIntoACassette) {
  const auto world = MarskWorld::of(World::kMarskInProcess, {}, 128);
  auto terminal = Terminal::connected("Test");
  EXPECT_EQ(terminal.open(), 0);
  world->tell("retracts-apart on");
  for (const auto& [command, unit] : {std::pair(321, 3), {1313, 3}, {1313, 98}}) {
    EXPECT_EQ(terminal.result(302, payoutOf(200, "USD")), 0);
    terminal.heard();
    EXPECT_EQ(terminal.result(command, {{"usNumber", unit}}), 0);
    EXPECT_THAT(terminal.heard(), Not(Contains("309 0"))) << command << unit;
  }
}

// It was to bring them back into the slot.
TEST(OneShutter, NobodyIsToldToHaveTakenNotesThatAFailedResetHasLeftInTheEscrow) {
  constexpr std::size_t kInitialiseReply = 268;
  MarskBench bench(128);
  bench.afterCommand = [&](char mi, DEV_RESP& response) {
    if (mi != 'I') return;
    bench.machine.with([](marsk::State& state) {
      if (!state.slot.empty()) std::swap(state.escrow, state.slot);
    });
    response.data.at(kInitialiseReply + 2) |= ReplyWords::kInEscrow;
  };
  const HostedService service(
      [&](Host& host) { return std::make_unique<CMarsk>(host.options, host.extraValues, bench.entries()); });
  auto terminal = Terminal::connected("Test");
  EXPECT_EQ(terminal.open(), 0);
  EXPECT_EQ(terminal.result(302, payoutOf(200, "USD")), 0);
  terminal.heard();
  EXPECT_EQ(terminal.result(321, kIntoSlot), -14);
  bench.machine.with([](marsk::State& state) { EXPECT_EQ(state.escrow.size(), 2u); });
  EXPECT_THAT(terminal.heard(), Not(Contains("309 0")));
}

// The monitor hasn't looked yet.
TEST_P(Owners, ACommandRightBehindAHandLosesNoEvent) {
  start({common("dwStatusPollingTime", 60'000)});
  for (const auto& [command, in] : {std::pair(303, kAnywhere),
                                    {305, kRetractUnit},
                                    {308, kAnywhere},
                                    {321, Json()},
                                    {1303, Json()},
                                    {1304, Json()},
                                    {1305, kRetractUnit},
                                    {1306, Json()},
                                    {1307, Json()}}) {
    SCOPED_TRACE(command);
    if (command == 1303 || command == 1304) {
      EXPECT_EQ(begin(), 0);
    }
    EXPECT_EQ(pay(200), 0);
    EXPECT_TRUE(world->take());
    terminal.heard();
    run(command, in);
    EXPECT_TRUE(terminal.hears("309 0"));
    EXPECT_EQ(world->places().shutterOpen, command == 1306);
    run(1307);
  }

  EXPECT_EQ(begin() + run(1306), 0);
  EXPECT_EQ(world->tell("insert-notes 50 1"), "1");
  EXPECT_EQ(run(1307), 0);
  EXPECT_TRUE(terminal.hears("1311"));
  EXPECT_EQ(run(1302) + run(1304) + run(1306), 0);
  EXPECT_TRUE(world->take());
  EXPECT_EQ(run(1307), 0);
  EXPECT_TRUE(terminal.hears("1307"));
}

// 1304 brings them into a slot that stands open, and he is quick.
void takeAsTheyComeBack(MarskWorld& world, Terminal& terminal) {
  world.tell("slow 100 mi=4");
  const auto returning = terminal.request({{"do", "execute"}, {"command", 1304}});
  EXPECT_TRUE(eventually([&] { return world.take(); }));
  EXPECT_EQ(terminal.answer(returning)["result"], 0);
  EXPECT_TRUE(terminal.hears("1307"));
}

// His hand keeps the shutter open, and nothing lies there any more when the command gives up.
TEST(OneShutter, IsWatchedOnWhenACustomerTakesAllJustAsACommandBegins) {
  const auto world = MarskWorld::of(World::kMarskInProcess, {}, 128);
  auto terminal = Terminal::connected("Test");
  EXPECT_EQ(terminal.open(), 0);
  const auto takeMeanwhile = [&](int command, const Json& in, char step) {
    world->tell("hand in");
    world->tell(formatted("slow 100 mi=%c", step));
    if (command == 321) world->tell("fail-next I 123456");
    const auto runs = world->tell(formatted("runs %c", step));
    const auto id = terminal.request({{"do", "execute"}, {"command", command}, {"in", in}});
    EXPECT_TRUE(eventually([&] { return world->tell(formatted("runs %c", step)) != runs; }));
    EXPECT_TRUE(world->take());
    world->tell("hand out");
    EXPECT_NE(terminal.answer(id)["result"], 0);
  };
  for (const auto& [command, in, step] : {std::tuple(303, kAnywhere, 'F'),
                                          {304, Json(), 'F'},
                                          {305, kRetractUnit, 'F'},
                                          {308, kAnywhere, 'F'},
                                          {321, Json(), 'I'},
                                          {1305, kRetractUnit, 'F'},
                                          {1307, Json(), 'F'}}) {
    SCOPED_TRACE(command);
    EXPECT_EQ(terminal.result(302, payoutOf(200, "USD")), 0);
    terminal.heard();
    takeMeanwhile(command, in, step);
    EXPECT_TRUE(terminal.hears("309 0"));
    EXPECT_TRUE(eventually([&] { return !world->places().shutterOpen; }));
    EXPECT_EQ(terminal.result(321), 0);
    EXPECT_EQ(std::ranges::count(terminal.events, std::string("309 0"), &Terminal::wordOf), 1);
  }

  EXPECT_EQ(terminal.result(1301, Json::object()) + terminal.result(1306), 0);
  EXPECT_EQ(world->tell("insert-notes 50 1"), "1");
  EXPECT_EQ(terminal.result(1307) + terminal.result(1302) + terminal.result(1304) + terminal.result(1306), 0);
  takeMeanwhile(1307, Json(), 'F');
  EXPECT_TRUE(terminal.hears("1307"));
  EXPECT_EQ(terminal.result(321), 0);

  // A reset finds nothing any more.
  EXPECT_EQ(terminal.result(302, payoutOf(200, "USD")), 0);
  world->tell("slow 100 mi=V");
  const auto runs = world->tell("runs V");
  const auto reset = terminal.request({{"do", "execute"}, {"command", 321}});
  EXPECT_TRUE(eventually([&] { return world->tell("runs V") != runs; }));
  EXPECT_TRUE(world->take());
  EXPECT_EQ(terminal.answer(reset)["result"], 0);
  EXPECT_TRUE(terminal.hears("309 0"));

  // The slot is open for more notes, and these come back.
  EXPECT_EQ(terminal.result(1301, Json::object()) + terminal.result(1306), 0);
  EXPECT_EQ(world->tell("insert-notes 50 1"), "1");
  EXPECT_EQ(terminal.result(1307) + terminal.result(1302) + terminal.result(1306), 0);
  terminal.heard();
  takeAsTheyComeBack(*world, terminal);
}

TEST(OneShutter, ThatHasStoodOpenSinceTheLastPayInIsWatchedForTheNext) {
  const auto world = MarskWorld::of(World::kMarskInProcess, {}, 128);
  auto terminal = Terminal::connected("Test");
  EXPECT_EQ(terminal.open() + terminal.result(1301, Json::object()) + terminal.result(1306), 0);
  EXPECT_EQ(world->tell("insert-notes 50 2"), "2");
  EXPECT_EQ(terminal.result(1307) + terminal.result(1302) + terminal.result(1306) + terminal.result(1303), 0);
  terminal.heard();
  EXPECT_EQ(terminal.result(1301, Json::object()), 0);
  EXPECT_EQ(world->tell("insert-notes 50 2"), "2");
  EXPECT_TRUE(terminal.hears("1311"));

  // He is quicker than the next 1301.
  EXPECT_EQ(terminal.result(1307) + terminal.result(1302) + terminal.result(1306) + terminal.result(1303), 0);
  EXPECT_EQ(world->tell("insert-notes 50 2"), "2");
  EXPECT_TRUE(eventually([&] { return terminal.ask(1301)["lppPositions"][0]["fwPositionStatus"] == 1; }));
  terminal.heard();
  EXPECT_EQ(terminal.result(1301, Json::object()), 0);
  EXPECT_TRUE(terminal.hears("1311"));

  // These come back by themselves.
  EXPECT_EQ(terminal.result(1307) + terminal.result(1302) + terminal.result(1306), 0);
  terminal.heard();
  world->tell("jam-after 1");
  EXPECT_NE(terminal.result(1304), 0);
  EXPECT_FALSE(terminal.hears("1311", std::chrono::milliseconds(200)));
}

// The application waits for that event, and closes once more.
TEST(OneShutter, TellsOfNotesThatAHandHasPutInWhileACommandWasRefusedOverIt) {
  const auto world = MarskWorld::of(World::kMarskInProcess, {common("dwCheckHandSensorWhenInsert", 1)}, 128);
  auto terminal = Terminal::connected("Test");
  EXPECT_EQ(terminal.open(), 0);
  for (const int command : {308, 321, 1307}) {
    EXPECT_EQ(terminal.result(1301, Json::object()) + terminal.result(1306), 0);
    world->tell("hand in");
    EXPECT_EQ(world->tell("insert-notes 50 1"), "1");
    if (command == 321) world->tell("fail-next I 123456");
    EXPECT_NE(terminal.result(command), 0);
    world->tell("hand out");
    EXPECT_TRUE(terminal.hears("1311")) << command;
    EXPECT_EQ(terminal.result(321), 0);
    terminal.heard();
  }
}

TEST(OneShutter, ClosesBehindACustomerWhoHasTakenAllBeforeTheCommandEnds) {
  const auto world = MarskWorld::of(World::kMarskInProcess, {common("dwShutterControl4CIM", 1)}, 128);
  auto terminal = Terminal::connected("Test");
  EXPECT_EQ(terminal.open(), 0);
  EXPECT_EQ(terminal.result(302, payoutOf(200, "USD", 1, false)), 0);
  world->tell("grab-notes 2");
  EXPECT_EQ(terminal.result(1306), 0);
  EXPECT_TRUE(terminal.hears("309 0"));
  EXPECT_TRUE(eventually([&] { return !world->places().shutterOpen; }));
  EXPECT_TRUE(world->take()) << "what he has grabbed";

  // These come back into a slot that stands open.
  EXPECT_EQ(terminal.result(1301, Json::object()), 0);
  const auto counting = terminal.request({{"do", "execute"}, {"command", 1302}});
  EXPECT_TRUE(eventually([&] { return world->tell("insert-notes 50 1") == "1"; }));
  EXPECT_EQ(terminal.answer(counting)["result"], 0);
  EXPECT_EQ(terminal.result(307), 0);
  terminal.heard();
  takeAsTheyComeBack(*world, terminal);
  EXPECT_TRUE(eventually([&] { return !world->places().shutterOpen; }));
}

// The command still sees his notes, and he has them before the shutter moves.
TEST(OneShutter, TellsOnceThatACustomerHasTakenAllJustAsACommandClosesIt) {
  MarskBench bench(128);
  for (const auto& setting : {common("dwStatusPollingTime", 60'000), common("dwCloseShutterIfOpened", 1),
                              common("dwShutterControl4CIM", 0x10000000)})
    HostedRecycler::set(setting);
  std::atomic<int> looksToGo = 0;
  bench.afterCommand = [&](char mi, DEV_RESP&) {
    if (mi == 's' && looksToGo-- == 1) bench.machine.takeNotes();
  };
  const HostedService service(
      [&](Host& host) { return std::make_unique<CMarsk>(host.options, host.extraValues, bench.entries()); });
  auto terminal = Terminal::connected("Test");
  EXPECT_EQ(terminal.open(), 0);
  const auto timesTold = [&](int command, const std::string& event) {
    terminal.events.clear();
    looksToGo = 2;
    terminal.result(command);
    EXPECT_FALSE(bench.isShutterOpen());
    return std::ranges::count(terminal.events, event, &Terminal::wordOf);
  };
  for (const int command : {304, 308, 322, 1307}) {
    EXPECT_EQ(terminal.result(302, payoutOf(200, "USD")), 0);
    EXPECT_EQ(timesTold(command, "309 0"), 1) << command;
  }
  for (const int command : {304, 322, 1302, 1303, 1304}) {
    EXPECT_EQ(terminal.result(1301, Json::object()) + terminal.result(1306), 0);
    EXPECT_EQ(bench.machine.insertNotes(100, 1), 1);
    EXPECT_EQ(timesTold(command, "1307"), 1) << command;
    EXPECT_NE(terminal.ask(1307)["wStatus"], 4) << command << ": nobody has put them away";
    terminal.result(1303);
  }

  // This one finds the slot empty, and opens it for a pay-in.
  EXPECT_EQ(terminal.result(302, payoutOf(200, "USD")), 0);
  terminal.events.clear();
  looksToGo = 1;
  EXPECT_EQ(terminal.result(1306), 0);
  EXPECT_TRUE(terminal.hears("309 0"));
}

// His time is up, and he has put it in before the shutter has shut.
TEST(OneShutter, ANoteThatComesJustAsARetractClosesItIsTakenBackToo) {
  MarskBench bench(128);
  HostedRecycler::set(common("dwStatusPollingTime", 60'000));
  std::atomic<int> looksToGo = 0;
  bench.afterCommand = [&](char mi, DEV_RESP&) {
    if (mi == 's' && looksToGo-- == 1) bench.machine.insertNotes(100, 1);
  };
  const HostedService service(
      [&](Host& host) { return std::make_unique<CMarsk>(host.options, host.extraValues, bench.entries()); });
  auto terminal = Terminal::connected("Test");
  EXPECT_EQ(terminal.open(), 0);
  for (const bool isActive : {true, false}) {
    EXPECT_EQ((isActive ? terminal.result(1301, Json::object()) : 0) + terminal.result(1306), 0);
    looksToGo = 1;
    EXPECT_EQ(terminal.result(1305, kRetractUnit), 0);
    const Json payIn = terminal.ask(1307);
    EXPECT_EQ(payIn["wStatus"], 3) << "that pay-in, and not a later customer's note";
    EXPECT_EQ(payIn["lpNoteNumberList"], (Json{{{"usNoteID", 1}, {"ulCount", 1}}}));
  }
}

// Somebody at the cable changes the looks at the sensors: they come in the clear.
struct ForgedSensors : testing::Test {
  ForgedSensors() {
    bench.machine.with([](marsk::State& state) { state.versions.main = "V011112", state.capability = 0x11; });
    bench.afterCommand = [this](char mi, DEV_RESP& response) { forge(mi, response); };
    start();
  }
  void start() {
    service.reset();
    service.emplace(
        [&](Host& host) { return std::make_unique<CMarsk>(host.options, host.extraValues, bench.entries()); });
    terminal = Terminal::connected("Test");
    EXPECT_EQ(terminal.open(), 0);
  }
  ~ForgedSensors() override { service.reset(); }
  void forge(char mi, DEV_RESP& response) {
    if (mi == 'F') isEmpty = false;
    if (mi == 'E' && isRefused) response.result = kResultDeviceError;
    if (mi != 's') return;
    if (isEmpty || isDenied) response.data.at(5) = response.data.at(7) = 0;
    if (isEmpty || isRefused) response.data.at(26) = isEmpty ? 0x40 : 0;
  }
  int state() { return terminal.ask(309, kAnywhere)["wPresentState"]; }

  std::atomic<bool> isEmpty = false;    // they say so, and that the shutter is open, until it closes next
  std::atomic<bool> isDenied = false;   // they only say that nothing lies there
  std::atomic<bool> isRefused = false;  // each open, they say
  MarskBench bench{128};
  std::optional<HostedService> service;
  Terminal terminal{"nobody"};
};

TEST_F(ForgedSensors, DontDenyAPayoutThatIsGiven) {
  for (const bool isTold : {true, false}) {
    SCOPED_TRACE(isTold);
    if (!isTold) bench.loseAnswer('7');
    EXPECT_EQ(terminal.result(302, payoutOf(380, "USD", 1, false)), isTold ? 0 : -14);
    isEmpty = true;
    EXPECT_TRUE(eventually([&] { return terminal.ask(301)["lppPositions"][0]["fwPositionStatus"] == 0; }));
    EXPECT_EQ(terminal.result(303, kAnywhere), 0);
    EXPECT_EQ(bench.machine.takeNotes(), 6);
    EXPECT_EQ(state(), 3);
    isEmpty = false;
    bench.heal();
    EXPECT_EQ(terminal.result(321), 0);
  }
}

TEST_F(ForgedSensors, GiveNoPayoutToTheNextCustomer) {
  for (const int command : {302, 307, 1306}) {
    SCOPED_TRACE(command);
    const int before = bench.notesIn(0);
    EXPECT_EQ(terminal.result(302, payoutOf(380, "USD", 1, false)), 0);
    isEmpty = true;
    EXPECT_TRUE(eventually([&] { return terminal.ask(301)["lppPositions"][0]["fwPositionStatus"] == 0; }));
    EXPECT_NE(terminal.result(command, command == 302 ? payoutOf(100, "USD") : kAnywhere), 0);
    EXPECT_EQ(bench.machine.takeNotes(), 0);
    isEmpty = false;
    EXPECT_EQ(terminal.result(321), 0);
    EXPECT_EQ(bench.notesIn(0), before - 3);
  }
}

TEST_F(ForgedSensors, GiveNoPayoutAwayAfterANewStart) {
  for (const int command : {302, 307, 1306}) {
    SCOPED_TRACE(command);
    EXPECT_EQ(terminal.result(302, payoutOf(380, "USD", 1, false)), 0);
    isDenied = true;
    start();
    EXPECT_NE(terminal.result(command, command == 302 ? payoutOf(20, "USD") : kAnywhere), 0);
    EXPECT_EQ(bench.machine.takeNotes(), 0);
    isDenied = false;
    EXPECT_EQ(terminal.result(321), 0);
  }

  // An operator has taken them out. That denies nothing, and keeps nobody from his payout.
  EXPECT_EQ(terminal.result(302, payoutOf(380, "USD", 1, false)), 0);
  service.reset();
  bench.machine.with([](marsk::State& state) { state.shutterOpen = true; });
  EXPECT_EQ(bench.machine.takeNotes(), 6);
  bench.machine.with([](marsk::State& state) { state.shutterOpen = false; });
  start();
  EXPECT_EQ(terminal.result(304), -316);
  EXPECT_EQ(state(), 2);
  EXPECT_EQ(terminal.result(302, payoutOf(20, "USD")), 0);
}

// The code is that of a device in the clear.
TEST_F(ForgedSensors, DontDenyAPayoutAtAShutterThatStandsOpenAfterAnError) {
  for (const int command : {302, 303, 307, 1306}) {
    const bool isPayout = command == 302;
    EXPECT_EQ(isPayout ? 0 : terminal.result(302, payoutOf(380, "USD", 1, false)), 0);
    isRefused = true;
    EXPECT_NE(terminal.result(command, isPayout ? payoutOf(380, "USD") : kAnywhere), 0) << command;
    EXPECT_EQ(bench.machine.takeNotes(), 6);
    EXPECT_EQ(state(), 3) << command;
    isRefused = false;
    EXPECT_EQ(terminal.result(321), 0);
  }
}

// "UserCount" has each note once that a customer could reach, whatever has opened the shutter.
TEST_P(Owners, EachNoteThatACustomerGetsIsBookedOnce) {
  start();
  const auto booked = [&] {
    world->restartService();  // the totals are written behind
    const auto file = IniFile::load(CQelVornProperty().GetDispInfoDir() / "Dispinfo_Marsk.ini");
    connect();
    return leadingNumber(file.get("DISPENSED_NOTES", "UserCount1", "0"));
  };
  const std::pair<const char*, std::function<void()>> kWays[] = {
      {"303", [&] { EXPECT_EQ(run(303, kAnywhere), 0); }},
      {"307", [&] { EXPECT_EQ(run(307, kAnywhere), 0); }},
      {"1306", [&] { EXPECT_EQ(run(1306), 0); }},
      {"303 after a failed one",
       [&] {
         world->tell("shutter stays-shut");
         EXPECT_NE(run(303, kAnywhere), 0);
         world->tell("shutter works");
         EXPECT_EQ(run(303, kAnywhere), 0);
       }},
      {"303 after a new start",
       [&] {
         restart();
         EXPECT_EQ(run(303, kAnywhere), 0);
       }},
  };
  int notes = 0;
  for (const auto& [way, give] : kWays) {
    EXPECT_EQ(pay(200, false), 0);
    give();
    EXPECT_TRUE(world->take()) << way;
    EXPECT_TRUE(terminal.hears(std::string(way) == "1306" ? "1307" : "309 0")) << way;
    if (std::string(way) == "1306") run(1307);
    EXPECT_EQ(booked(), notes += 2) << way;
  }
}

}  // namespace
