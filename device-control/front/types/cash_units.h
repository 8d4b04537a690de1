// Cash units of the operation record as the services tell them, and the questions that commands ask about them.
#pragma once

#include <optional>

#include "device-control/front/types/cdm_types.h"
#include "device-control/front/types/cim_types.h"
#include "device-control/front/types/side.h"

// Without `physicalCounts` the physical units show only their names (`unit_mapping::kHidesPhysicalCounts`).
WFSCDMCASHUNIT cdmUnitOf(const LCUINFO& unit, bool physicalCounts = true);
WFSCIMCASHIN cimUnitOf(const LCUINFO& unit);
JsonOut unitJson(const Side& side, const LCUINFO& unit);
JsonOut unitErrorJson(const Side& side, const LCUINFO& unit, UnitFailure failure);  // data of the side's event

WFSCIMP6SIGNATURE signatureOf(const P6Signature& signature);

// The notes of each type, in the order in which the types came up first.
NoteNumberList noteNumbersOf(const NOTENUMBERLIST& notes);

// Whether the count of any unit differs.
bool isCountChanged(const Side& side, const OPERATIONINFO& before, const OPERATIONINFO& now);
// By any count: some devices count what comes back only as retracted. And the notes of a payout whose answer was lost
// were never taken off, so back in their cassettes they are only cashed in.
bool hasTakenIn(const OPERATIONINFO& before, const OPERATIONINFO& now);

// What has come into the units of the cash-in service: those whose count changed, with differences as counts; a
// count that fell is 0. Nothing when none changed.
std::optional<std::vector<WFSCIMCASHIN>> changedCimUnits(const OPERATIONINFO& before, const OPERATIONINFO& now);

// The first such unit; null when there is none.
const LCUINFO* unitOfType(const Side& side, int type, const OPERATIONINFO& record);
const LCUINFO* unitOfNumber(const Side& side, int number, const OPERATIONINFO& record);

// Areas are those of the side. With some mappings (dwConvPCU2LCU) an area is refused while its unit is missing.
bool isAreaOffered(const Side& side, int area, const DEVICECAPS& capabilities);
bool isRetractAreaMissing(const Side& side, int area, const OPERATIONINFO& record, std::uint32_t mapping);
