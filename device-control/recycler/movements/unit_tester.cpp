#include "device-control/recycler/movements/unit_tester.h"

#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr std::string_view kTag = "CMarsk::TestCashUnit";

}  // namespace

UnitTester::UnitTester(const Context& context, DispenseCommands& commands, Recovery& recovery)
    : options_(context.host.options),
      device_(context.facts),
      units_(context.units),
      state_(context.state),
      commands_(commands),
      recovery_(recovery) {}

int UnitTester::TestCashUnit(const RetractRequest& request, std::span<bool> tested, bool& completed) {
  state_.recovery &= OperationState::kOutOfPosition;
  const auto selected = select(tested);
  if (selected.empty()) {
    TraceError(kTag, "### Not dispensable : Check the CashUnit Status");
    return xfs::kNotDispensable;
  }
  DispenseOrder order{.isTest = true, .prepared = state_.dispensePrepared, .toEscrow = IsTestCashToTE(request.area)};
  for (const auto& each : selected) order.notes[each.place] = 1;
  recovery_.beginTries();
  const auto outcome = commands_.dispense(order);

  // They are the bank's own notes, and the bill checker has just read them.
  const auto options = RecoveryOptions::of(options_);
  auto unread = options;
  unread.readsNotes = 0;
  if (outcome.leftByError && options_.IsAutoRejectIfDispenseErr())
    recovery_.rejectAfterFailure(order.toEscrow ? unread : options);
  if (judge(selected, tested)) {
    TraceAlways(kTag, "<- Completed-Test Cash Unit!!");
    completed = true;
  }
  if (outcome.code != 0) {
    state_.lastFailures |= OperationState::kDispenseFailed;
    return TraceFailure(kTag, "Fail to _Dispense with return=%d", outcome.code);
  }
  auto back = request;
  back.ofPayIn = false;
  return request.area == 0 ? 0 : recovery_.Retract(back, unread);
}

// A cassette that can't give a note has had its test. The device gives none from a locked one.
std::vector<UnitTester::Candidate> UnitTester::select(std::span<bool> tested) const {
  const auto record = units_.record().access();
  std::vector<Candidate> selected;
  std::size_t flag = 0;
  for (const auto& logical : record->cdmUnits.units) {
    for (const auto& copy : logical.physicalUnits) {
      if (flag == tested.size()) return selected;
      const auto place = unitAtPosition(record->physicalUnits, copy.szPositionName);
      if (place && copy.fwType & kDispenses) {
        const auto& unit = record->physicalUnits[*place];
        if (!tested[flag] && !logical.bAppLock && unit.usPStatus < kUnitEmpty && counted(unit.ulCount) >= 1)
          selected.push_back({flag, *place, unit.ulCount});
        else
          tested[flag] = true;
      }
      ++flag;
    }
  }
  return selected;
}

// Whether each has given a note, or broken down over it.
bool UnitTester::judge(const std::vector<Candidate>& selected, std::span<bool> tested) const {
  const auto units = units_.table();
  bool all = true;
  for (const auto& [flag, place, countBefore] : selected) {
    if (units[place].ulCount != countBefore) continue;
    tested[flag] = OutOfService::isInoperative(units[place]) || units[place].usPStatus == kUnitInoperative;
    all = all && tested[flag];
  }
  return all;
}

// Then the notes never reach the slot.
bool UnitTester::IsTestCashToTE(std::uint16_t area) const {
  return options_.IsInnerTestCash() && device_.get().testsToEscrow && area == kToRejectUnit;
}
