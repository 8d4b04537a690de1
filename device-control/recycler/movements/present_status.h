// What the record tells of the last payout: its cash, and whether the customer could reach it.
#pragma once

#include "device-control/recycler/link/context.h"

class PresentStatus {
 public:
  explicit PresentStatus(const Context& context) : record_(context.units.record()) {}

  bool set(PresentState state, bool clear);  // `clear`: all of the cash goes but its currency
  void setCurrency(const Currency& currency);

 private:
  OperationRecord& record_;
};
