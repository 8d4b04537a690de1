// Commands that no operation sends, on the parts of a recycler without the class around them.
#include "device-control/recycler/testing/operator_rig.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"
#include "platform/testing/traces.h"

namespace {

struct Parts {
  explicit Parts(OperatorRig& rig)
      : host{*rig.options, rig.extraValues}, link(host.options, host.errors, host.extraValues, rig.bench.entries()) {
    units.load();
    EXPECT_EQ(link.ConnectDevice(), 0);
    EXPECT_EQ(system.negotiate(), 0);
    EXPECT_EQ(system.read(), 0);
  }

  Host host;
  CQelDevCommWrapper link;
  OperationRecord record{host.options.GetConfigDir()};
  DeviceFacts device;
  InfoFiles files{host.options};
  CashUnits units{host.options, record, device, files};
  CommandRunner runner{host, link, device, units};
  OperationState state{host.options};
  Rotation rotation{host.options, device};
  const Context context{host, device, units, runner, state, rotation};
  ControlCommands control{context, link};
  SystemInfo system{context, link};
};

class ServiceCommands : public testing::TestWithParam<int>, public OperatorRig {
 protected:
  ServiceCommands() : OperatorRig(GetParam()) {}
  std::unique_ptr<Parts> takeApart() {
    startReady();
    recycler.reset();
    return std::make_unique<Parts>(*this);
  }
};
INSTANTIATE_TEST_SUITE_P(Codes, ServiceCommands, testing::Values(40, 128));

TEST_P(ServiceCommands, CountsAreOnlyTraced) {
  const auto parts = takeApart();
  changeUnit(kRejectUnit, [](marsk::UnitState& unit) { unit.books[{}] = 17; });
  const auto level = GetTraceViewer().level.exchange(2);
  EXPECT_EQ(UnitCommands(parts->context).traceCounts(), 0);
  GetTraceViewer().level = level;
  EXPECT_EQ(timesTraced(bench.root, "RejectCassette: L3[0] L2[0] In[17]"), 1);
  EXPECT_EQ(parts->units.table()[kRejectUnit].ulCount, 0);
  bench.failNext('N');
  EXPECT_EQ(UnitCommands(parts->context).traceCounts(), xfs::kHardwareError);
  EXPECT_EQ(parts->runner.statusFlags(), 0);
}

TEST_P(ServiceCommands, TheCountryGoesToTheCassettesThatAreThere) {
  bench.machine.removeCassette(2);
  const auto parts = takeApart();
  Eeprom eeprom(parts->context);
  EXPECT_EQ(eeprom.useCountryOfCassettes(false, 7), 0);
  EXPECT_EQ(formatted("%c %d %#x: %d %d %d", static_cast<char>(bench.sent('U', 4)), bench.sent('U', 5),
                      bench.sent('U', 6, 2), bench.sent('U', 8), bench.sent('U', 66), bench.sent('U', 124)),
            "W 1 0x36: 7 0 7");
  bench.failNext('U');
  EXPECT_EQ(eeprom.useCountryOfCassettes(true, 0), xfs::kHardwareError);
  EXPECT_EQ(bench.sent('U', 4), 'R');
  EXPECT_EQ(parts->runner.statusFlags(), 0);
}

TEST_P(ServiceCommands, TheLastUsableCassetteForAllNotesIsFound) {
  for (const int place : {2, 4}) fitCassetteForAllNotes(place);
  const auto parts = takeApart();
  UnitChecks checks(parts->context, parts->control);
  EXPECT_EQ(checks.usableCashInCassette(), 4u);
  bench.machine.removeCassette(4);
  EXPECT_EQ(checks.usableCashInCassette(), 2u);
  bench.unplug(true);
  EXPECT_EQ(checks.usableCashInCassette(), std::nullopt);
}

TEST_P(ServiceCommands, StopAndUnitTestReachTheDevice) {
  const auto parts = takeApart();
  EXPECT_EQ(parts->control.stopReady(), 0);
  EXPECT_EQ(parts->control.unitTest(std::array<Byte, 4>{1, 2, 3, 4}), 0);
  EXPECT_EQ(bench.sent('Z', 6, 4), 0x04030201u);
}

}  // namespace
