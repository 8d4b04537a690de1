// After operations: the units' statuses, and the device's permission to use each cassette, follow what has been seen.
//
// That permission is the inhibit mask, and this class is its one owner. It follows from the units' marks, the
// application's locks and the wish of a pay-in, and is sent when it differs from the one that the device took last.
#pragma once

#include <optional>

#include "device-control/recycler/commands/control_commands.h"
#include "device-control/recycler/commands/unit_commands.h"

class UnitChecks {
 public:
  UnitChecks(const Context& context, ControlCommands& control);

  // What the device is to know of its units: notes, modes, and cassettes that it must not use.
  void configure(InitialInfo& info) const;
  void setTestMode(bool on) { testMode_ = on; }  // counts from the next configuration on
  int inhibitMask() const;

  // These give 0, or the XFS code of a command that had to be sent.
  int sendInhibitMask();
  // Keeps deposits out of the cassettes that dispense, or out of one of them, or lets them in again. It always sends.
  int SetCashInInhibit(bool inhibit, std::optional<std::size_t> cassette = {});
  // `mayMove`: with dwCuMove2RJIfCuEmpty the count of a retract unit that somebody has emptied goes to the reject unit.
  int CheckCashUnitInop(bool mayMove = false);
  int ReapplyCashUnitInfo();  // the device gets all counts of the table again

  // Units that were out go on, unless they wait for an exchange.
  void CheckChangedCashUnit();
  // Cassettes differ from those that the settings name: a hardware error until they don't. Only with
  // dwHWErrorIfCSTChange.
  bool haveCassettesChanged() const;

  // These two read the sensors; without an answer they find nothing.
  bool IsCassetteSensorClear(std::size_t place);
  std::optional<std::size_t> usableCashInCassette();  // the last one for all notes that has room

 private:
  int inhibitMask(const OPERATIONINFO& record) const;
  void configureMode(const UnitRoles& roles, InitialInfo& info) const;
  void configureTestMode(InitialInfo& info) const;
  bool judgeRetractUnit(OPERATIONINFO& record, bool mayMove) const;

  Host& host_;
  ControlCommands& control_;
  UnitCommands commands_;
  CashUnits& units_;
  const bool vendorModeAgrees_;   // its library can do without a retract unit
  std::optional<bool> testMode_;  // nothing: it has never been on
  int cashInInhibit_ = 0;         // deposit bits
  bool isSendRequested_ = false;
};

// In the trace: the cassettes that a service has seen last, beside those that are there.
void traceKnownCassettes(Service service, const OPERATIONINFO& record, bool exchanged);
