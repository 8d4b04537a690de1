// Which cassettes give the notes of a request.
#pragma once

#include <optional>

#include "device-control/recycler/booking/cassette_priority.h"
#include "device-control/recycler/data/bill_recycler.h"

struct PlanOptions {
  bool ignoresCounts = false;              // dwEnableDispense4CountZero: also from cassettes that hold too few by count
  bool countsLogical = false;              // dwDispensebyLCU: enough notes in the logical unit are enough
  bool helpsByCurrency = false;            // dwDispenseType, without joined units: the device may take another cassette
  std::optional<Priorities> priorities{};  // dwCstRotation: equal cassettes take turns
};

struct DispensePlan {
  NoteCounts notes{};                    // for each physical unit
  bool byUnit = true;                    // each cassette gives what it is asked for; else the device helps out
  std::optional<Priorities> priorities;  // from now on
};

// Nothing when some unit can't give its part.
std::optional<DispensePlan> planDispense(const NoteCounts& requested, const OPERATIONINFO& record,
                                         const PlanOptions& options);
