// After operations: the units' statuses, and the device's permission to use each cassette, follow what has been seen.
#pragma once

#include "device-control/recycler/commands/control_commands.h"

class UnitChecks {
 public:
  UnitChecks(const Context& context, ControlCommands& control)
      : host_(context.host), device_(context.facts), control_(control), units_(context.units) {}

  // What the device is to know of its units: notes, modes, and cassettes that it must not use.
  void configure(InitialInfo& info) const;
  // 0, or the XFS code of the configuration that had to be sent.
  int CheckCashUnitInop();
  // Cassettes differ from those that the settings name: a hardware error until they don't. Only with
  // dwHWErrorIfCSTChange.
  bool haveCassettesChanged() const;
  // A cassette that comes back stays manipulated until an exchange: the tables don't follow it yet.
  int followChangedUnits() const;

 private:
  void judgeRetractUnit(OPERATIONINFO& record) const;

  Host& host_;
  const DeviceFacts& device_;
  ControlCommands& control_;
  CashUnits& units_;
};
