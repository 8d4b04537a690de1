#include "device-control/front/monitor/customer_position.h"

#include <thread>
#include <utility>

#include "device-control/front/types/cash_units.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

using Clock = std::chrono::steady_clock;

namespace {

constexpr auto kTag = "CQelVornDev::Run";
constexpr int kMostFailedCloses = 3;  // then the notes count as taken: nothing lies in the slot

bool isSlotKnown(const DeviceView::Picture& picture) { return picture.status.output.status != kSlotUnknown; }

}  // namespace

void CustomerPosition::begin(Watch watch) {
  watch_ = watch;
  isForgotten_ = false;
  seen_ = view_.now().record;
}

void CustomerPosition::watchInput(bool insertionDue) {
  begin(Watch::PayIn);
  insertionDue_ = insertionDue;
  failedCloses_ = 0;
}

void CustomerPosition::end() {
  watch_ = Watch::Nothing;
  failedCloses_ = 0;
  host_.options.SetCloseShutterPending(false);
}

void CustomerPosition::takeOver() {
  const bool isSeen = follow();
  if (isSeen || movedBy_ == 0) movedBy_ = command_;
  if (!isSeen) return;
  if (isWatching()) takenOver_ = watch_;
  end();
}

void CustomerPosition::tellTaken() {
  const auto watch = std::exchange(takenOver_, Watch::Nothing);
  if (watch == Watch::Payout) events_.attach(kNotesTaken, JsonOut{{"fwPosition", 0}});
  if (watch == Watch::PayIn && !insertionDue_) events_.attachAtSlot(kCimNotesTaken);
}

void CustomerPosition::tellInserted() {
  events_.attachAtSlot(kCimNotesInserted);
  insertionDue_ = false;
}

// At an open shutter the monitor tells it.
void CustomerPosition::tellIfTaken(const DEVICESTATUS::Position& before) {
  const auto slot = view_.now().status.output;
  if (holdsNotes(before) && isEmpty(slot) && slot.shutter != kShutterOpen) tellTaken();
}

// Until the first look here `notes_` and `takenOver_` tell what the slot showed, and for whom it was watched, as the
// command took over. Since then notes and shutter may have moved, and the pay-in that awaited notes be over (`isOver`).
// At a slot that stays open the monitor tells who takes notes. Those taken before it was shut are told here.
void CustomerPosition::commandEnded() {
  const bool wasEmpty = isEmpty(notes_.slot);  // but for a hand
  const bool awaitsNotes = takenOver_ == Watch::PayIn && insertionDue_;
  if (follow()) movedBy_ = 0;
  command_ = 0;
  watchForgottenNotes();
  const bool wereGivenBack = notes_.owner == NoteOwner::EarlierCustomer;
  if (awaitsNotes && watch_ == Watch::PayIn && !wereGivenBack) insertionDue_ = true;  // nobody has told of them yet
  const bool isOver =
      awaitsNotes && seen_->cashIn.status == kCashInActive && view_.now().record->cashIn.status != kCashInActive;
  const auto& slot = notes_.slot;
  if (!isWatching() && isEmpty(slot)) {
    if (slot.shutter == kShutterOpen)
      watch_ = isOver ? Watch::Nothing : takenOver_;  // he has taken all while the command tried to
    else if (wasEmpty)
      tellTaken();
  }
  takenOver_ = Watch::Nothing;
}

SlotNotes CustomerPosition::notes() const {
  const auto picture = view_.now();
  auto notes = after(notes_, lookAt(picture));
  // Before the device has shown its slot, a payout that nobody has seen counts as lying there.
  if (notes.slot.status == kSlotUnknown && picture.record->presentState == kNotPresented)
    notes.owner = NoteOwner::PayoutCustomer;
  return notes;
}

PutAway CustomerPosition::toPutAway(const DeviceView::Picture& picture) const {
  const auto found = notes();
  return {.inSlot = !isEmpty(picture.status.output),
          .inEscrow = !isEmpty(picture.status.cashInStacker),
          .owner = found.owner,
          .isPayInGone = found.isPayInGone};
}

SlotLook CustomerPosition::lookAt(const DeviceView::Picture& picture) const {
  return {.slot = picture.status.output,
          .isEscrowEmpty = isEmpty(picture.status.cashInStacker),
          .mayHoldPayIn = mayFindPayIn(picture.record->cashIn, {.inEscrow = true}),
          .payIn = picture.record->cashIn.status,
          .command = movedBy_,
          .payoutOnRecord = mayWait(*picture.record),
          .retractsIntoEscrow = host_.options.IsRetractToCSMMode2(),
          .customerTakes = watch_ == Watch::Payout};
}

// False while the device doesn't show its slot.
bool CustomerPosition::follow(bool leavesThem) {
  const auto picture = view_.now();
  auto look = lookAt(picture);
  look.leavesThem = leavesThem;
  notes_ = after(notes_, look);
  return isSlotKnown(picture);
}

void CustomerPosition::leftByReset() { follow(true); }

void CustomerPosition::reviewAfterConfiguration() {
  const auto picture = view_.now();
  if (watch_ == Watch::Nothing || !isEmpty(picture.status.output) || !hasTakenIn(*seen_, *picture.record)) return;
  TraceWarning(kTag, "The device has cleared the slot: nobody has taken the items");
  events_.setDispensing(false);
  end();
}

void CustomerPosition::watchForgottenNotes() {
  const auto picture = view_.now();
  const auto& slot = picture.status.output;
  if (watch_ != Watch::Nothing || !holdsNotes(slot) || slot.shutter == kShutterClosed || picture.isAbnormal()) return;
  TraceWarning(kTag, "Items lie at the open shutter, and nobody watches them");
  watch(owner());
}

void CustomerPosition::watch(NoteOwner owner) {
  if (mayBePayout(owner)) return presented();
  leaveToCustomer();
  isForgotten_ = view_.now().record->cashIn.status != kCashInActive;
}

void CustomerPosition::payInBegins() {
  const auto slot = view_.refresh().status.output;
  if (isShutterOurs(host_.options) || slot.shutter != kShutterOpen) return;
  const bool isUnwatched = isEmpty(slot) && !isWatching();
  const bool areUntold = watch_ == Watch::PayIn && isForgotten_ && owner() == NoteOwner::PayInCustomer;
  if (isUnwatched || areUntold) awaitInsertion();
}

bool CustomerPosition::look() {
  if (follow()) movedBy_ = 0;
  watchForgottenNotes();
  if (const auto picture = view_.now(); isSlotKnown(picture)) seen_ = picture.record;
  if (watch_ == Watch::PayIn) lookAtPayIn();
  return watch_ == Watch::Payout && lookAtPayout(true, [] { return false; });
}

bool CustomerPosition::closesBehindCustomer() const {
  const bool closesPayIn = isShutterOurs(host_.options) || closeWhenEmpty_ || isForgotten_;
  return watch_ == Watch::Payout || (watch_ == Watch::PayIn && closesPayIn);
}

bool CustomerPosition::lookAtBundle(const std::function<bool()>& ended) {
  if (const auto picture = view_.now(); isSlotKnown(picture)) seen_ = picture.record;
  return lookAtPayout(false, ended);
}

bool CustomerPosition::hasSkewedNote(const std::function<bool()>& ended) const {
  const auto end = Clock::now() + std::chrono::milliseconds(host_.options.GetSleep4CashInIfAutoShutter());
  while (!recycler_.CashInSkewNote(1)) {
    if (Clock::now() >= end || ended()) return false;
    std::this_thread::sleep_for(waits_.position);
  }
  return true;
}

// The slot seems free. `Failed`: once too often.
Closed CustomerPosition::closeBehindCustomer(std::uint16_t reopenWith) {
  const bool outer = host_.options.GetSysConfigValue("OutterShutter", 1) != 0;
  TraceNormal(kTag, "Items have been removed");
  const int result =
      TraceFailure(kTag, "Failed to CloseShutter with return %d",
                   recycler_.CloseShutter(outer ? kCashInSide : kPlainMove, view_.now().closesByMode(), false));
  const auto slot = view_.refresh().status.output;
  const auto closed = closedOver(slot, result);
  failedCloses_ = closed == Closed::Failed ? failedCloses_ + 1 : 0;
  if (closed == Closed::Yes || failedCloses_ >= kMostFailedCloses) return closed;
  TraceNormal(kTag, "Customer dropped items");
  if (slot.shutter == kShutterOpen) TraceNormal(kTag, "Shutter already opened!");
  recycler_.OpenShutter(reopenWith, false);
  return Closed::NotYet;
}

bool CustomerPosition::lookAtPayout(bool isLast, const std::function<bool()>& ended) {
  if (!isFree(view_.now().status.output)) {
    failedCloses_ = 0;
    return false;
  }
  // A shutter that a failed open left open closes in any case.
  if (hasSkewedNote(ended) && !host_.options.GetCloseShutterPending()) return false;
  host_.options.SetCloseShutterPending(false);
  const auto closed = closeBehindCustomer(kPlainMove);
  if (closed == Closed::NotYet) return false;
  events_.attach(kNotesTaken, JsonOut{{"fwPosition", 0}});
  if (host_.options.GetSystemEvent() & 1) events_.attachState(view_.now().status.device);
  events_.setDispensing(false);
  end();
  if (closed == Closed::Yes && isLast) recycler_.Ready();
  view_.refresh();
  return true;
}

void CustomerPosition::lookAtPayIn() {
  const auto slot = view_.now().status.input;
  const bool ours = isShutterOurs(host_.options);
  if (holdsNotes(slot) && insertionDue_) {
    const bool awaitsHand = host_.options.IsCheckHandSensorWhenInsert() && !ours;
    if (awaitsHand && slot.hand) return;
    TraceNormal(kTag, awaitsHand ? "Items have been inserted!!" : "Items have been inserted");
    tellInserted();
  }
  if (!isFree(slot)) return;
  if (!closesBehindCustomer()) {  // the application does
    if (!insertionDue_) {
      TraceNormal(kTag, "Items have been removed");
      events_.attachAtSlot(kCimNotesTaken);
    }
    insertionDue_ = true;
    return;
  }
  if (const auto closed = closeBehindCustomer(kHandBack); closed != Closed::NotYet) endPayIn(closed == Closed::Yes);
}

void CustomerPosition::endPayIn(bool tell) {
  if (tell) events_.attachAtSlot(kCimNotesTaken);
  end();
  insertionDue_ = true;
  closeWhenEmpty_ = false;
}
