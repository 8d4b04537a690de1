// Notes in the slot that wait for a customer, or a customer who may put some in. Whoever leaves the slot to him says
// so here; from then on the monitor looks at it, tells the programs, and closes the shutter when it is empty.
//
// All calls need the command lock: only one mover at a time touches the shutter.
#pragma once

#include <chrono>
#include <functional>
#include <memory>

#include "device-control/front/monitor/device_view.h"
#include "device-control/recycler/rules/pay_in_state.h"

// How long things take that a test need not wait for.
struct FrontWaits {
  std::chrono::milliseconds position{50};  // between two looks at the slot
  std::chrono::milliseconds skew{500};     // between two looks at a skewed note

  // While nothing happens at the slot only a cancel ends a nap late. To wake costs more than to look.
  std::chrono::milliseconds longNap() const { return 4 * position; }
};

// What a close behind a customer has come to, by its result and what the slot shows then.
enum class Closed {
  Yes,
  NotYet,  // a note has fallen back, or the shutter has stayed open for a hand: it must open again
  Failed,  // the same, but the shutter is to blame
};
constexpr Closed closedOver(const DEVICESTATUS::Position& slot, int result) {
  if (isEmpty(slot) && slot.shutter == kShutterClosed) return Closed::Yes;
  return isEmpty(slot) && result != 0 ? Closed::Failed : Closed::NotYet;
}

class CustomerPosition {
 public:
  CustomerPosition(IBillRecycler& recycler, Host& host, DeviceView& view, EventQueue& events, const FrontWaits& waits)
      : recycler_(recycler), host_(host), view_(view), events_(events), waits_(waits) {}

  // Notes were paid out and lie in the slot.
  void presented() { begin(Watch::Payout); }
  // Notes of a pay-in lie there: the monitor tells when they are gone.
  void leaveToCustomer() { watchInput(false); }
  // The shutter has opened over notes of this owner, and no application knows that it is to close behind the customer.
  // He may have taken them already.
  void watch(NoteOwner owner);
  // The application has opened the slot for notes: the monitor tells when some are put in.
  void awaitInsertion() { watchInput(true); }

  // The slot may have stood open since the last one: it waits for notes of this one now, and doesn't close behind them.
  void payInBegins();

  // Here the application closes the shutter, except after a pay-in that left notes in the slot (dwShutterControl4CIM,
  // 0x1000 and 0x100), and over notes that no 1306 has left to him: see `watch`.
  void closeWhenEmpty(bool close) { closeWhenEmpty_ = close; }

  // A command is about to move notes or the shutter itself: the watch is over, unless the slot still stands open when
  // the command ends. Commands that never get that far leave it running, and so do all while the device doesn't answer:
  // they can't move anything.
  void takeOver();
  // The command has found that he had taken all before it could.
  void tellTaken();
  // The same after it has closed the shutter, if he had: `before` is the slot until then.
  void tellIfTaken(const DEVICESTATUS::Position& before);
  // Somebody has put notes in: event 1311, once for them.
  void tellInserted();

  // The device is back and has been configured. If it has cleared the slot into a cash unit, nobody has taken the
  // notes: the watch ends without a word, and the events of the units tell where they are.
  void reviewAfterConfiguration();

  bool isWatching() const { return watch_ != Watch::Nothing; }

  // Around each command; at its end with the status as it is then.
  void commandBegins(int command) {
    command_ = command;
    takenOver_ = Watch::Nothing;  // by an `open`
  }
  bool hasTakenOver() const { return command_ != 0 && movedBy_ == command_; }
  void commandEnded();

  SlotNotes notes() const;  // as the last view shows the slot
  NoteOwner owner() const { return notes().owner; }
  void leftByReset();                                           // a reset into the slot has ended
  PutAway toPutAway(const DeviceView::Picture& picture) const;  // all notes outside the units

  // One look by the monitor, or by a command that comes before it. True when a payout has been taken.
  bool look();
  // The same by a payout that has more bundles to give, and so keeps the monitor away. The payout doesn't end by it.
  bool lookAtBundle(const std::function<bool()>& ended);
  // Somebody may be at the slot, and only the monitor closes the shutter behind him.
  bool closesBehindCustomer() const;

  // A note lies askew in the slot: the shutter must not close. Looks for dwSleep4CashInIfAutoShutter, at the longest
  // until `ended`.
  bool hasSkewedNote(const std::function<bool()>& ended = [] { return false; }) const;

  // 1302 opens and closes the shutter; else the application does, with 1306 and 1307.
  static bool isShutterOurs(const CQelVornProperty& options) { return (options.GetShutterControl4CIM() & 1) != 0; }

 private:
  enum class Watch { Nothing, Payout, PayIn };

  // Notes at an open shutter must be watched, also when a command failed halfway or an earlier run has left them.
  void watchForgottenNotes();
  SlotLook lookAt(const DeviceView::Picture& picture) const;
  bool follow(bool leavesThem = false);

  void begin(Watch watch);
  void end();
  void watchInput(bool insertionDue);
  bool lookAtPayout(bool isLast, const std::function<bool()>& ended);
  void lookAtPayIn();
  void endPayIn(bool tell);
  Closed closeBehindCustomer(std::uint16_t reopenWith);

  IBillRecycler& recycler_;
  Host& host_;
  DeviceView& view_;
  EventQueue& events_;
  const FrontWaits& waits_;

  SlotNotes notes_;  // at the last look
  int command_ = 0;  // that runs
  int movedBy_ = 0;  // the one that has moved notes or shutter since the slot was last seen

  Watch watch_ = Watch::Nothing;
  Watch takenOver_ = Watch::Nothing;           // by the command that runs
  std::shared_ptr<const OPERATIONINFO> seen_;  // the record when the watched slot was last seen
  bool insertionDue_ = true;                   // the slot was empty: notes in it are new
  bool closeWhenEmpty_ = false;
  bool isForgotten_ = false;  // by `watch`
  int failedCloses_ = 0;      // in a row
};
