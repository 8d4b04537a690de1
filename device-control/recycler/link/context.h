// What the commands and operations of the recycler all work with. CMarsk owns the parts and lends them in this one
// struct; whatever else a class needs stands in its constructor.
#pragma once

#include "device-control/recycler/data/operation_state.h"
#include "device-control/recycler/link/command_runner.h"
#include "device-control/recycler/units/rotation.h"

struct Context {
  Host& host;
  DeviceFacts& facts;
  CashUnits& units;
  CommandRunner& runner;
  OperationState& state;
  Rotation& rotation;
};
