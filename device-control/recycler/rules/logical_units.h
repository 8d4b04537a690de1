// From the eight physical units to the logical cash units that dispenser and cash-in service see.
//
// A logical table that was empty takes all units; afterwards its units only follow their physical ones, so the
// services never see a unit change its number. To map anew, empty the table first.
#pragma once

#include "device-control/recycler/data/bill_recycler.h"
#include "device-control/recycler/data/records.h"
#include "device-control/recycler/rules/unit_roles.h"

struct MappingOptions {
  UnitMapping mapping{};               // dwConvPCU2LCU
  bool p6 = false;                     // dwP6Control: the forgery unit is a unit of the cash-in service
  int serviceVersion = 2;              // low byte of dwServiceVersion: from 16 on the cash-in service sees rejects
  bool joinAnyCassetteType = false;    // IsExtendedInputSupported(true)
  bool followNewCassettes = false;     // during a reset: serial number and type of an exchanged cassette are taken over
  bool recycling = true;               // dwRecycleMode
  bool emptyByCount = false;           // dwEmptyByCountIfSetMinimum
  bool lowIfDispensableLow = false;    // dwCuLowIfDispensableLow
  bool fullAndHighAreOk = true;        // dwReportFullHighToOK, for units with a minimum
  bool physicalFollowsLogical = true;  // dwMakePCUStatusFromLCU
  bool cdmFullAndHighAreOk = false;    // dwFullHigh2OkIfBinFullHigh
  bool cimLowIsOk = false;             // dwLow2OkIfBinLow
  bool currencyOfValuedNotes = false;  // dwSetDPCCurrency: unknown notes don't count for a reject unit's currency
  RejectsToCashIn rejectsToCashIn = RejectsToCashIn::Never;
};

void mapUnits(Service service, const PhysicalUnits& physical, const NoteTypes& types, const MappingOptions& options,
              LogicalUnits& logical);

// The tables remember which cassette was last counted in a place, and for notes of which value: their copy of it stays
// until another one is counted there. Null: none, or the device counts something else in that place now.
const PCUINFO* lastCounted(const OPERATIONINFO& record, std::size_t cassette);
// Takes that over into tables that were mapped anew, but for cassettes that were counted in another place since.
void keepLastCounted(const OPERATIONINFO& before, OPERATIONINFO& record);

// The status of a logical unit whose physical units have these two, in this order.
int combinedStatus(int current, int next);
