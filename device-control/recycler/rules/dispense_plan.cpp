#include "device-control/recycler/rules/dispense_plan.h"

#include "device-control/recycler/rules/unit_lookup.h"

std::optional<DispensePlan> planDispense(const NoteCounts& requested, const OPERATIONINFO& record,
                                         const PlanOptions& options) {
  DispensePlan plan;
  plan.byUnit = !options.helpsByCurrency;
  const auto& units = record.cdmUnits.units;
  for (std::size_t i = 0; i < requested.size(); ++i) {
    const std::int64_t wanted = requested[i];
    const auto enough = [&](const U32& count) { return options.ignoresCounts || counted(count) >= wanted; };
    bool found = wanted == 0;
    for (const auto& physical : i < units.size() ? units[i].physicalUnits : PhysicalUnits()) {
      const auto place = unitAtPosition(record.physicalUnits, physical.szPositionName);
      if (found || !place || *place >= kCassettes) continue;
      const auto& unit = record.physicalUnits[*place];
      if (unit.usPStatus >= kUnitEmpty) continue;
      found = enough(unit.ulCount) || (options.countsLogical && enough(units[i].ulCount));
      if (found) plan.notes[*place] += requested[i];
    }
    if (!found) return {};
    if (i < units.size() && units[i].physicalUnits.size() > 1) plan.byUnit = false;
  }
  return plan;
}
