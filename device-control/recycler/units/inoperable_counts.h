// A unit that reports itself inoperative is taken out of service only when it has done so often enough: dwInopCount
// reports since it last worked, or dwCumulativeInopCount in all. The second count lives in the settings.
#pragma once

#include <array>

#include "device-control/config/qel_vorn_property.h"
#include "device-control/recycler/data/areas.h"
#include "device-control/recycler/rules/unit_status.h"

// The caller holds the record lock.
class InoperableCounts {
 public:
  explicit InoperableCounts(CQelVornProperty& options) : options_(options) {}

  void setRetractArea(std::uint32_t area) { retractArea_ = area; }
  // Whether this report takes the unit out of service. `reportedBefore`: the last reply said so, too.
  bool accept(const OPERATIONINFO& record, std::size_t unit, CountKind kind, bool reportedBefore);
  // After a command: a unit whose count has changed works.
  void clearWorking(const PhysicalUnits& units, const std::array<std::int64_t, kUnits>& countsBefore,
                    const UnitStatusBytes& received);
  // Both counts of a unit that somebody has had in hand.
  void clearAfterExchange(std::size_t unit) { clear(unit, "Clear count!"); }
  void clearInReset(std::size_t unit);

 private:
  void clear(std::size_t unit, std::string_view text);
  int countsFor(const OPERATIONINFO& record, std::size_t unit, CountKind kind) const;

  CQelVornProperty& options_;
  std::array<std::uint32_t, kUnits> counts_{};
  std::uint32_t retractArea_ = 0;
};
