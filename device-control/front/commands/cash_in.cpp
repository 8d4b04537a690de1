// A pay-in: start, count into the escrow, then store or give back.
//
// The recycler is told the state of the transaction here, because only these handlers know whether notes moved. While
// notes lie in the escrow it is active or unknown, never ended: the next customer would pay in on top.
#include <algorithm>

#include "device-control/front/commands/insertion.h"
#include "device-control/front/commands/removal.h"
#include "device-control/front/device.h"
#include "device-control/front/types/cash_units.h"
#include "device-control/recycler/data/outer_kind.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr auto kTag = "CQelVornDev::OnCimCashIn";
constexpr std::uint32_t kCloseForgotten = 0x10000000, kCloseAfterCashIn = 0x1000, kCloseAfterRollBack = 0x100;

int refuse(int result, std::string_view why) { return ::refuse(kTag, result, why); }

std::optional<JsonOut> changedUnits(const DeviceView::Picture& before, const DeviceView::Picture& after) {
  auto units = changedCimUnits(*before.record, *after.record);
  if (!units) return {};
  return toJson(*units);
}

// dwShutterControl4CIM 0x10000000: a shutter that the application has left open is closed for it.
int closeForgottenShutter(const FrontParts& parts, bool always = false) {
  if (!always && !(parts.options.GetShutterControl4CIM() & kCloseForgotten)) return 0;
  TraceNormal(kTag, "application didn`t close shutter. ");
  const auto before = parts.view.now();
  parts.position.takeOver();
  const int result = parts.recycler.CloseShutter(kPlainMove, before.closesByMode(), false);
  parts.view.refresh();
  parts.position.tellIfTaken(before.status.output);
  return result;
}

// It waits for its 303. Nobody could reach it, so none of the pay-in's notes lie among its.
bool doesPayoutWait(const FrontParts& parts) {
  return parts.position.owner() == NoteOwner::PayoutCustomer && areUnreached(parts);
}

// Of the active pay-in: it neither counts them nor gives them back.
bool holdsOthersNotes(const FrontParts& parts) {
  const auto owner = parts.position.owner();
  return !isEmpty(parts.view.now().status.output) && owner != NoteOwner::Nobody && owner != NoteOwner::PayInCustomer;
}

// Of two shutters one may be open: the inner one over a note that lies askew, the outer one when somebody has broken it
// open.
bool isWithinReach(const FrontParts& parts, const DEVICESTATUS::Position& slot) {
  if (slot.shutter == kShutterClosed || parts.recycler.GetShutterStatus(Shutter::Inner) == kShutterClosed) return false;
  const auto outer = static_cast<OuterKind>(parts.options.GetSysConfigValue("OutterShutter", 1));
  return !isOnLink(outer) || parts.recycler.GetShutterStatus(Shutter::Outer) != kShutterClosed;
}

// Notes that the pay-in would credit to another customer than theirs, or lose. Where this service moves the shutter it
// counts only what is put in later, and the list of those paid in before would be gone. Those of a payout that waits
// may stay there as long as nobody counts.
int refusalOfOthersNotes(const FrontParts& parts) {
  const auto slot = parts.view.now().status.output;
  if (!holdsNotes(slot) || doesPayoutWait(parts)) return 0;
  const auto notes = parts.position.notes();
  const bool ours = CustomerPosition::isShutterOurs(parts.options);
  if (!ours && notes.countable == Countable::Now) return 0;
  if ((!ours || isFromCassettes(notes.owner)) && isWithinReach(parts, slot)) return 0;
  return refuse(xfs::kCimPositionNotEmpty, "Others' items lie in the slot: give them out, or retract them first");
}

int refusalOfCashIn(const FrontParts& parts, const DeviceView::Picture& picture) {
  if (const int result = refusal(parts, kCim); result != 0) return result;
  if (picture.record->cashIn.status == kCashInActive) return 0;
  return refuse(xfs::kCimNoCashInActive, "No cash-in transaction active");
}

// The application has closed the shutter over the notes, or should have. Nothing: they can be counted.
std::optional<int> checkApplicationsShutter(const FrontParts& parts, Insertion& insertion) {
  if (parts.recycler.CashInSkewNote(0)) {
    insertion.tellSkewed();
    if (parts.options.GetShutterControl4CIM() & kCloseAfterCashIn) parts.position.closeWhenEmpty(true);
    return 0;
  }
  closeForgottenShutter(parts, parts.options.GetCashInCloseShutterIfOpened() != 0);
  const auto slot = parts.view.now().status.input;
  if (slot.shutter != kShutterClosed) return refuse(xfs::kCimShutterNotClosed, "application didn't close shutter");
  if (!isEmpty(slot)) return {};
  TraceNormal(kTag, "No items to cash-in");
  return parts.options.GetOkIfCashInNoItem() ? 0 : xfs::kCimNoItems;
}

int giveRefusedBack(const FrontParts& parts, bool full) {
  parts.events.attach(kCimInputRefused, JsonOut{{"usReason", full ? kRefusedStackerFull : kRefusedInvalidNote}});
  if (!CustomerPosition::isShutterOurs(parts.options)) {
    if (parts.options.GetShutterControl4CIM() & kCloseAfterCashIn) parts.position.closeWhenEmpty(true);
    return 0;
  }
  int result = handBack(parts, kTag);
  if (result != 0) return result;
  if (parts.options.IsWaitForCashTaken())
    parts.position.leaveToCustomer();
  else
    result = waitForRemoval(parts, {.tag = kTag, .checksDevice = parts.options.IsHWErrorIfCloseFail()});
  return result == 0 && full && parts.options.IsCashInTooManyItems() ? xfs::kCimTooManyItems : result;
}

void tellP6(const FrontParts& parts, const NOTENUMBERLIST& notes) {
  int suspect = 0;
  for (const auto& note : notes)
    if (note.usLevel == kCounterfeit || note.usLevel == kSuspect) suspect += static_cast<int>(note.ulCount);
  if (suspect == 0 && !parts.recycler.GetP6EventState()) return;
  TraceNormal(kTag, "#NumOfForgery: %d", suspect);
  parts.events.attach(kCimSuspectNotes, p6Info(parts).out);
}

// From the slot into the escrow.
ServiceReply count(const FrontParts& parts, Insertion& insertion) {
  const bool ours = CustomerPosition::isShutterOurs(parts.options);
  const auto before = parts.view.refresh();
  if (!before.isOnline()) return refuse(xfs::kHardwareError, "device inoperable!!!");
  if ((!ours || !parts.recycler.IsSupportCheckShutter4Count()) &&
      parts.recycler.GetShutterStatus(Shutter::Inner) == kShutterOpen) {
    const bool broken = ours && insertion.ReopenAfterRefusal() != 0;
    return refuse(broken ? xfs::kHardwareError : xfs::kCimShutterNotClosed, "application didn`t close shutter.");
  }
  if (isEmpty(before.status.input)) {
    parts.events.attachAtSlot(kCimNotesTaken);
    const int ending = ours ? endingOf(parts.programs) : 0;
    return refuse(ending != 0 ? ending : xfs::kCimNoItems, "No items to cash-in.");
  }
  if (ours && parts.options.IsCashInCancel() && parts.programs.isCancelRequested())
    return insertion.giveBackAfterCancel();
  parts.position.takeOver();
  NOTENUMBERLIST notes;
  int result = parts.recycler.CashIn(notes, insertion.isCloseRequired());
  auto after = parts.view.refresh();
  const bool recovers = result == xfs::kHardwareError && parts.options.GetAutoRecoveryCashInbySP() == 1 &&
                        parts.recycler.GetStatusFlags() == 0 && parts.recycler.GetRecoveryState();
  if (recovers) {
    result = parts.recycler.ExecuteAutoRecovery4CashIn();
    after = parts.view.refresh();
  }
  tellP6(parts, notes);
  if (!recovers) tellItemInfo(parts);
  std::optional<JsonOut> out;
  if (auto list = noteNumbersOf(notes); !list.empty()) out = toJson(list);
  if (result != 0) return {result, std::move(out)};

  if (!isEmpty(after.status.output))
    result = giveRefusedBack(parts, after.status.cashInStacker == kStackerFull);
  else if (after.record->cashIn.refused > before.record->cashIn.refused)
    result = refuse(xfs::kHardwareError, formatted("CSM is empty but there are refuse notes (%d->%d)",
                                                   before.record->cashIn.refused, after.record->cashIn.refused));
  // The list is the customer's only proof, and the disk may have filled up during the count. Only the commit is wanted:
  // the state stays as the recycler has it.
  const auto state = static_cast<CashInState>(int{parts.view.refresh().record->cashIn.status});
  if (!parts.recycler.SetCashInStatus(state, xfs::kCimCashIn) && result == 0)
    result = refuse(xfs::kInternalError, "The record can't be written: a new start would not know these notes");
  return {result, std::move(out)};
}

int getReady(const FrontParts& parts) {
  const int result = parts.recycler.ReadyDirect(0);
  if (result != 0) TraceError(kTag, "Fail to _Ready with return=%d", result);
  return result;
}

}  // namespace

ServiceReply CQelVornDev::OnCimCashInStart(const WFSCIMCASHINSTART& request) {
  if (const int result = refusal(parts_, kCim); result != 0) return result;
  const auto picture = view_.refresh();
  const int last = picture.record->cashIn.status;
  if (last == kCashInActive) return refuse(xfs::kCimCashInActive, "CIM is already in the cash-in state");
  // They would be credited to this customer, also when a retract has left them there on purpose (dwRetractToCSM 2).
  if (!isEmpty(picture.status.cashInStacker))
    return refuse(xfs::kHardwareError, "Others' items lie in the escrow: retract them first");
  position_.closeWhenEmpty(false);
  if (const int result = closeForgottenShutter(parts_); result != 0) return result;
  if (const int result = refusalOfOthersNotes(parts_); result != 0) return result;
  if (const int result = refusal(parts_, kCim, request.fwOutputPosition); result != 0)
    return refuse(result, "Not supported Output position");
  if (const int result = refusal(parts_, kCim, request.fwInputPosition); result != 0)
    return refuse(result, "Not supported Input position");
  if (!canWork(view_.now().status.acceptor)) return refuse(xfs::kHardwareError, "Accepting is impossible");
  const int result = recycler_->CashInStart(request.bUseRecycleUnits);
  if (result != 0) return result;
  if (!recycler_->SetCashInStatus(kCashInActive, xfs::kCimCashInStart))
    return refuse(xfs::kInternalError, "The record can't be written: no notes are taken");
  TraceNormal("CQelVornDev::OnCimCashInStart", "cash-in transaction active");
  position_.payInBegins();
  return 0;
}

ServiceReply CQelVornDev::OnCimCashIn() {
  recycler_->ResetSerialInfoFile(0);
  const auto picture = view_.refresh();
  if (const int result = refusalOfCashIn(parts_, picture); result != 0) return result;
  position_.closeWhenEmpty(false);
  if (picture.status.cashInStacker == kStackerFull) return refuse(xfs::kCimTooManyItems, "cash-in stacker full");
  if (!picture.isOnline()) return refuse(xfs::kHardwareError, "device inoperable!");

  // They lay there when it began, and would be credited to whoever pays in.
  if (holdsOthersNotes(parts_)) return refuse(xfs::kCimPositionNotEmpty, "Others' items lie in the slot");

  Insertion insertion(parts_, Insertion::kForCashIn);
  if (!CustomerPosition::isShutterOurs(options_)) {
    if (const auto answer = checkApplicationsShutter(parts_, insertion)) return *answer;
    return count(parts_, insertion);
  }
  if (!isEmpty(picture.status.output)) return refuse(xfs::kCimPositionNotEmpty, "output position not empty");
  if (const auto answer = insertion.awaitNotes()) return *answer;
  return count(parts_, insertion);
}

ServiceReply CQelVornDev::OnCimCashInEnd() {
  recycler_->ResetSerialInfoFile(2);
  auto before = view_.refresh();
  if (const int result = refusalOfCashIn(parts_, before); result != 0) return result;
  if (const int result = closeForgottenShutter(parts_); result != 0) return result;
  before = view_.now();
  if (!isEmpty(before.status.output)) return refuse(xfs::kCimPositionNotEmpty, "position not empty");

  const bool readyLater = (options_.GetThread4Ready() & 1) != 0;
  std::optional<JsonOut> out;
  int result = xfs::kCimNoItems;
  if (!isEmpty(before.status.cashInStacker)) {
    position_.takeOver();
    result = recycler_->CashInEnd();
    out = changedUnits(before, view_.refresh());
    tellItemInfo(parts_);
  } else {
    TraceNormal(kTag, "No items to store");
    if (before.status.output.shutter == kShutterOpen) {
      position_.takeOver();
      if (const int closed = recycler_->CloseShutter(kPlainMove, before.closesByMode(), false); closed != 0)
        return TraceFailure(kTag, "Fail to CloseShutter with return=%d", closed);
    }
    if (const int ready = readyLater ? 0 : getReady(parts_); ready != 0) return ready;
  }
  const bool done = result == 0 || result == xfs::kCimNoItems;
  TraceNormal(kTag, done ? "cash-in transaction complete" : "cash-in transaction failed to end");
  recycler_->SetCashInStatus(done ? kCashInOk : kCashInUnknown, xfs::kCimCashInEnd);
  position_.closeWhenEmpty(false);
  if (done && readyLater) {
    TraceWarning(kTag, "Cash In End Ready Start");
    recycler_->RequestReady();
  }
  return {result, std::move(out)};
}

ServiceReply CQelVornDev::OnCimCashInRollback() {
  auto before = view_.refresh();
  if (const int result = refusalOfCashIn(parts_, before); result != 0) return result;
  if (const int result = closeForgottenShutter(parts_); result != 0) return result;
  before = view_.now();
  // A payout that waits stays behind the shutter. It is in the way only of notes to give back.
  const bool inEscrow = !isEmpty(before.status.cashInStacker), others = holdsOthersNotes(parts_);
  if (!isEmpty(before.status.output) &&
      (!options_.GetForceRollBackIfPosNotEmpty() || (others && (inEscrow || !doesPayoutWait(parts_)))))
    return refuse(xfs::kCimPositionNotEmpty, "position not empty");

  const bool ours = CustomerPosition::isShutterOurs(options_);
  std::optional<JsonOut> out;
  int result = xfs::kCimNoItems;
  if (inEscrow || (ours && !isEmpty(before.status.input) && !others)) {
    position_.takeOver();
    result = recycler_->CashInRollBack();
    const auto after = view_.refresh();
    out = changedUnits(before, after);
    tellItemInfo(parts_);
    if (result == 0 && ours && !isEmpty(after.status.output)) {
      result = handBack(parts_, kTag);
      if (result == 0) position_.leaveToCustomer();
    }
  } else {
    TraceNormal(kTag, "No items to rollback");
  }
  if (result == xfs::kCimNoItems && isEmpty(before.status.input))
    if (const int ready = getReady(parts_); ready != 0) return ready;
  const bool done = result == 0 || result == xfs::kCimNoItems;
  TraceNormal(kTag, done ? "cash-in transaction rolled back" : "cash-in transaction failed to roll back");
  recycler_->SetCashInStatus(done ? kCashInRolledBack : kCashInUnknown, xfs::kCimRollBack);
  // They have come back into a slot that stood open: he may have taken them already.
  if (result == 0 && !position_.isWatching() && view_.refresh().status.output.shutter == kShutterOpen)
    position_.watch(NoteOwner::EarlierCustomer);
  if (result == 0 && (options_.GetShutterControl4CIM() & kCloseAfterRollBack)) position_.closeWhenEmpty(true);
  return {result, std::move(out)};
}
