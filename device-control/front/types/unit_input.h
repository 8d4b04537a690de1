// What an application tells about cash units, put into the table that the recycler takes.
//
// The recycler reads counts from the physical units only. So an application sends back what it has read, with its
// changes: a logical count alone changes nothing, unless an option shares it out.
#pragma once

#include <span>

#include "device-control/front/types/cdm_types.h"
#include "device-control/front/types/cim_types.h"
#include "device-control/front/types/side.h"

struct InputOptions {
  bool laterVersion = false;    // applications know all counters
  bool takesValue = false;      // the value of a unit's notes may be set
  bool sharesWhenZero = false;  // dwReflectPCUCountIfLCUCountZero
  bool sharesAlways = false;    // dwForceDivideLCUCount
};

// The units of the dispenser in the form of the cash-in service, which has all their members.
std::vector<WFSCIMCASHIN> asCashInUnits(const WFSCDMCUINFO& info);

// Changes a copy of the side's table. A unit that matches nothing of `told` stays as it is. False: a list of notes
// is longer than a unit's can be.
bool MakeInput(const Side& side, std::span<const WFSCIMCASHIN> told, const InputOptions& options, LogicalUnits& table);
