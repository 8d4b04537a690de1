// Notes that lie in the slot for the customer. Whoever leaves them there says so; from then on the monitor looks at
// the slot, closes the shutter when they are gone and tells the programs.
//
// All calls need the command lock: only one mover at a time touches the shutter.
#pragma once

#include "device-control/front/device_view.h"

// How long things take that a test need not wait for.
struct FrontWaits {
  std::chrono::milliseconds position{50};  // between two looks at the slot
  std::chrono::milliseconds skew{500};     // between two looks at a skewed note
};

class CustomerPosition {
 public:
  CustomerPosition(IBillRecycler& recycler, Host& host, DeviceView& view, EventQueue& events, const FrontWaits& waits)
      : recycler_(recycler), host_(host), view_(view), events_(events), waits_(waits) {}

  // Notes were paid out and lie in the slot.
  void presented() { output_ = true; }

  // A command is about to move notes or the shutter itself: the watch is over. Commands that never get that far
  // leave it running.
  void takeOver();

  // One look by the monitor. True when a payout has been taken.
  bool look();

  // A note lies askew in the slot: the shutter must not close. Looks for dwSleep4CashInIfAutoShutter.
  bool hasSkewedNote() const;
  bool close(const DeviceView::Picture& picture);

 private:
  bool lookAtOutput();

  IBillRecycler& recycler_;
  Host& host_;
  DeviceView& view_;
  EventQueue& events_;
  const FrontWaits& waits_;

  bool output_ = false;
  int failedCloses_ = 0;
};
