// The beginning and the end of the recycler's work: its record is loaded and its devices are connected, and let go.
#pragma once

#include "device-control/recycler/commands/outer_shutter.h"
#include "device-control/recycler/commands/system_info.h"
#include "device-control/recycler/operations/ticker.h"
#include "device-control/recycler/serials/serial_numbers.h"

class Connection {
 public:
  Connection(const Context& context, CQelDevCommWrapper& link, SystemInfo& system, FittedShutter& outer, Ticker& ticker,
             SerialNumbers& serials, Collector& collector);

  int connect();     // fails only without its record
  int disconnect();  // the ticker ends first

 private:
  bool hasResettingShutter() const;

  Host& host_;
  CashUnits& units_;
  CQelDevCommWrapper& link_;
  SystemInfo& system_;
  FittedShutter& outer_;
  Ticker& ticker_;
  SerialNumbers& serials_;
  Collector& collector_;
  bool resetDisabled_ = false;
};
