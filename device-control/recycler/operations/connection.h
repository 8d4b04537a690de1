// The beginning and the end of the recycler's work: its record is loaded and its devices are connected, and let go.
#pragma once

#include "device-control/recycler/commands/command_set.h"
#include "device-control/recycler/operations/ticker.h"

class Connection {
 public:
  Connection(const Context& context, CommandSet& commands, Ticker& ticker);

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
