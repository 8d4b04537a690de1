// A pay-in: start, one count for each bundle, then store or roll back.
//
// The list of the cash-in status is the customer's money, and exists nowhere but in the record. While the state is
// active it names what the counts have put into the escrow. The state itself is the front's to set.
#pragma once

#include "device-control/recycler/movements/recovery.h"
#include "device-control/recycler/operations/unit_checks.h"

class Depositor {
 public:
  Depositor(const Context& context, CommandSet& commands, Recovery& recovery, UnitChecks& checks);

  int CashInStart(bool useRecycleUnits);
  // `newNotes`: what the escrow has gained, also when the count fails. With `closeRequired` nothing is counted.
  int CashIn(NOTENUMBERLIST& newNotes, bool closeRequired);
  int CashInEnd();
  int CashInRollBack();
  int ExecuteAutoRecovery4CashIn();  // all notes go into the slot, and the device's error code stays published

  bool SetCashInStatus(CashInState status, int command);
  void SetOperationState(std::uint16_t refusedNotes);
  bool SetCashInLimit(int type, const Currency& currency, std::uint32_t value);

 private:
  int refuseOthersNotes(std::string_view tag) const;
  int inhibitDeposits(bool useRecycleUnits);
  int releaseDeposits(int result);

  const Context& context_;
  Host& host_;
  CashUnits& units_;
  OperationState& state_;
  CQelDevCommWrapper& link_;
  ControlCommands& control_;
  CashCommands& commands_;
  Recovery& recovery_;
  UnitChecks& checks_;
  SerialNumbers& serials_;
  Signatures& signatures_;
};
