#include "device-control/recycler/testing/marsk_faults.h"

#include <algorithm>

std::string MarskFaults::strike(Fault fault, std::size_t exchange) {
  const char mi = operation.exchanges[exchange];
  // Right before its exchange: an earlier one may have the same letter.
  const auto arm = [&] {
    if (fault == kAnswerLost) bench.loseAnswer(mi);
    if (fault == kDeviceError) bench.failNext(mi);
  };
  if (exchange == 0) arm();
  std::string kept;
  bench.afterCommand = [&, seen = std::size_t{0}](char, DEV_RESP&) mutable {
    if (++seen == exchange) arm();
    if (fault == kAnswerLost || fault == kDeviceError || seen != exchange + 1) return;
    if (fault == kKilled) kept = readFile(file()).value();
    bench.unplug(true);
  };
  const int result = operation.run(*this);
  bench.afterCommand = [](char, DEV_RESP&) {};

  const auto sent = bench.takeCommands();
  for (const char moves : {'7', '3'})
    EXPECT_LE(std::ranges::count(sent, moves), std::ranges::count(std::string_view(operation.exchanges), moves));
  EXPECT_TRUE(result != 0 || operation.isDone(*this));
  return kept;
}

TEST_P(MarskFaults, NoneRepeatsAPayoutOrHidesNotes) {
  for (const auto fault : {kAnswerLost, kLinkDown, kDeviceError, kKilled}) {
    for (std::size_t exchange = 0; operation.exchanges[exchange]; ++exchange) {
      SCOPED_TRACE(formatted("fault %d at %s", static_cast<int>(fault), operation.exchanges + exchange));
      operation.prepare(*this);
      bench.takeCommands();
      const auto kept = strike(fault, exchange);
      const auto path = file();
      recycler.reset();
      bench.unplug(false);
      bench.heal();
      if (fault == kKilled) replaceFile(path, kept);

      start();
      EXPECT_EQ(status().output.status, bench.notesInSlot() > 0);
      EXPECT_EQ(recycler->Initialize(true, false), 0);
      EXPECT_EQ(differences(), "");
      EXPECT_EQ(reset(), 0);
      EXPECT_EQ(bench.notesOnTheirWay(), 0);
      EXPECT_EQ(differences(), "");
    }
  }
}
