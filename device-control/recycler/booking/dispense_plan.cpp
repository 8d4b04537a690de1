#include "device-control/recycler/booking/dispense_plan.h"

#include "device-control/recycler/rules/unit_lookup.h"

namespace {

std::optional<std::size_t> payerOf(const LCUINFO& unit, std::int64_t wanted, const PhysicalUnits& units,
                                   const PlanOptions& options, std::optional<Priorities>& priorities) {
  const bool inLogical = counted(unit.ulCount) >= wanted;
  const bool rotates = priorities && unit.physicalUnits.size() > 1;
  // Where cassettes take turns the two options have changed places.
  const bool anyCount = rotates ? options.countsLogical || (options.ignoresCounts && inLogical)
                                : options.ignoresCounts || (options.countsLogical && inLogical);
  const auto canPay = [&](const PCUINFO& cassette) {
    return cassette.usPStatus < kUnitEmpty && (anyCount || counted(cassette.ulCount) >= wanted);
  };
  if (rotates) return AssignDispenseByPriority(unit, units, canPay, *priorities);
  for (const auto place : cassettesOf(unit, units))
    if (canPay(units[place])) return place;
  return {};
}

}  // namespace

std::optional<DispensePlan> planDispense(const NoteCounts& requested, const OPERATIONINFO& record,
                                         const PlanOptions& options) {
  DispensePlan plan{.byUnit = !options.helpsByCurrency, .priorities = options.priorities};
  const auto& units = record.cdmUnits.units;
  for (std::size_t i = 0; i < requested.size(); ++i) {
    if (i < units.size() && units[i].physicalUnits.size() > 1) plan.byUnit = false;
    if (requested[i] == 0) continue;
    // The reject unit may be a cassette; its notes are no money to pay with.
    if (i >= units.size() || units[i].fwType == kCdmReject) return {};
    const auto payer = payerOf(units[i], requested[i], record.physicalUnits, options, plan.priorities);
    if (!payer) return {};
    plan.notes[*payer] += requested[i];
  }
  return plan;
}
