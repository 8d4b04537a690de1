// What the record tells of the last payout: its cash, and whether the customer could reach it.
#pragma once

#include "device-control/recycler/link/context.h"

class PresentStatus {
 public:
  explicit PresentStatus(const Context& context)
      : host_(context.host), state_(context.state), record_(context.units.record()) {}

  // `clear`: all of the cash goes but its currency, and so does what was told of notes that have come back. "Presented"
  // is unclear when the record doesn't hold all of it, and "not presented" when a shutter has failed over it and the
  // customer may have caught some.
  bool set(PresentState state, bool clear);
  void setCurrency(const Currency& currency);

 private:
  Host& host_;
  const OperationState& state_;
  OperationRecord& record_;
};
