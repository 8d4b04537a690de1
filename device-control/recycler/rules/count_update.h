// Books an operation reply: the contents that the device reports become the counts of the physical units.
#pragma once

#include "device-control/recycler/data/records.h"
#include "device-control/recycler/data/reply_view.h"

struct CountOptions {
  bool p6 = false;                  // dwP6Control: forgeries don't count for the retract unit
  bool countsOperations = true;     // dwNumberOfRetractOperations: ulCount of retract and forgery unit
  bool rejectCountOfUnits = false;  // dwulRejectCount4RJCU: the reject unit also shows the cassettes' rejects
};

// Cassettes take the device's figures as they are. The other units keep running counters, so for them the growth
// since the last booking counts. Missing units stay as they were.
void bookCounts(OPERATIONINFO& record, const OperationReply& reply, const CountOptions& options);
