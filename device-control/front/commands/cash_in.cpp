// A pay-in: start, count into the escrow, then store or give back.
//
// The recycler is told the state of the transaction here, because only these handlers know whether notes moved. While
// notes lie in the escrow it is active or unknown, never ended: the next customer would pay in on top.
#include <algorithm>

#include "device-control/front/device.h"
#include "device-control/front/types/cash_units.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr auto kTag = "CQelVornDev::OnCimCashIn";
constexpr std::uint32_t kCloseForgotten = 0x10000000, kCloseAfterCashIn = 0x1000, kCloseAfterRollBack = 0x100;

int refuse(int result, const char* why) {
  TraceError(kTag, "%s (%d)", why, result);
  return result;
}

bool isSlotFree(const DEVICESTATUS& status) { return isEmpty(status.input) && isEmpty(status.output); }

std::optional<JsonOut> changedUnits(const DeviceView::Picture& before, const DeviceView::Picture& after) {
  auto units = changedCimUnits(*before.record, *after.record);
  if (!units) return {};
  return toJson(*units);
}

}  // namespace

// dwShutterControl4CIM 0x10000000: a shutter that the application has left open is closed for it.
int CQelVornDev::closeForgottenShutter(bool always) {
  if (!always && !(options_.GetShutterControl4CIM() & kCloseForgotten)) return 0;
  TraceNormal(kTag, "application didn`t close shutter. ");
  position_.takeOver();
  const int result = recycler_->CloseShutter(kPlainMove, view_.now().closesByMode(), false);
  view_.refresh();
  return result;
}

int CQelVornDev::refusalOfCashIn(const DeviceView::Picture& picture) const {
  if (const int result = refusal(kCim); result != 0) return result;
  if (picture.record->cashIn.status == kCashInActive) return 0;
  return refuse(xfs::kCimNoCashInActive, "No cash-in transaction active");
}

ServiceReply CQelVornDev::OnCimCashInStart(const WFSCIMCASHINSTART& request) {
  if (const int result = refusal(kCim); result != 0) return result;
  const auto picture = view_.refresh();
  const int last = picture.record->cashIn.status;
  if (last == kCashInActive) return refuse(xfs::kCimCashInActive, "CIM is already in the cash-in state");
  // They would be credited to this customer. With dwRetractToCSM 2 a retract leaves notes there on purpose.
  if (!isEmpty(picture.status.cashInStacker) && (last == kCashInUnknown || !options_.IsRetractToCSMMode2()))
    return refuse(xfs::kHardwareError, "Items of an unfinished cash-in lie in the escrow: retract them first");
  position_.closeWhenEmpty(false);
  if (const int result = closeForgottenShutter(); result != 0) return result;
  for (const auto position : {request.fwOutputPosition, request.fwInputPosition})
    if (const int result = refusal(kCim, position); result != 0) return result;
  if (!canWork(view_.now().status.acceptor)) return refuse(xfs::kHardwareError, "Accepting is impossible");
  const int result = recycler_->CashInStart(request.bUseRecycleUnits);
  if (result != 0) return result;
  if (!recycler_->SetCashInStatus(kCashInActive, xfs::kCimCashInStart))
    return refuse(xfs::kInternalError, "The record can't be written: no notes are taken");
  TraceNormal("CQelVornDev::OnCimCashInStart", "cash-in transaction active");
  return 0;
}

ServiceReply CQelVornDev::OnCimCashIn() {
  recycler_->ResetSerialInfoFile(0);
  const auto picture = view_.refresh();
  if (const int result = refusalOfCashIn(picture); result != 0) return result;
  position_.closeWhenEmpty(false);
  if (picture.status.cashInStacker == kStackerFull) return refuse(xfs::kCimTooManyItems, "cash-in stacker full");
  if (!picture.isOnline()) return refuse(xfs::kHardwareError, "device inoperable!");

  Insertion insertion({programs_, host_, *recycler_, events_, view_, position_, waits_});
  if (!CustomerPosition::isShutterOurs(options_)) {
    if (const auto answer = checkApplicationsShutter(insertion)) return *answer;
    return count(insertion);
  }
  if (!isEmpty(picture.status.output)) return refuse(xfs::kCimPositionNotEmpty, "output position not empty");
  position_.takeOver();
  if (const int result = recycler_->OpenShutter(kForInsertion, false); result != 0)
    return refuse(result, "Failed to OpenShutter");
  events_.attach(kCimInsertNotes);
  if (const auto answer = insertion.awaitNotes()) return *answer;
  return count(insertion);
}

// The application has closed the shutter over the notes, or should have. Nothing: they can be counted.
std::optional<int> CQelVornDev::checkApplicationsShutter(Insertion& insertion) {
  if (recycler_->CashInSkewNote(0)) {
    insertion.tellSkewed();
    if (options_.GetShutterControl4CIM() & kCloseAfterCashIn) position_.closeWhenEmpty(true);
    return 0;
  }
  closeForgottenShutter(options_.GetCashInCloseShutterIfOpened() != 0);
  const auto slot = view_.now().status.input;
  if (slot.shutter != kShutterClosed) return refuse(xfs::kCimShutterNotClosed, "application didn't close shutter");
  if (!isEmpty(slot)) return {};
  TraceNormal(kTag, "No items to cash-in");
  return options_.GetOkIfCashInNoItem() ? 0 : xfs::kCimNoItems;
}

// From the slot into the escrow.
ServiceReply CQelVornDev::count(Insertion& insertion) {
  const bool ours = CustomerPosition::isShutterOurs(options_);
  const auto before = view_.refresh();
  if (!before.isOnline()) return refuse(xfs::kHardwareError, "device inoperable!!!");
  if ((!ours || !recycler_->IsSupportCheckShutter4Count()) &&
      recycler_->GetShutterStatus(Shutter::Inner) == kShutterOpen) {
    const bool broken = ours && insertion.ReopenAfterRefusal() != 0;
    return refuse(broken ? xfs::kHardwareError : xfs::kCimShutterNotClosed, "application didn`t close shutter.");
  }
  if (isEmpty(before.status.input)) {
    events_.attachAtSlot(kCimNotesTaken);
    const int ending = ours ? insertion.ending() : 0;
    return refuse(ending != 0 ? ending : xfs::kCimNoItems, "No items to cash-in.");
  }
  if (ours && options_.IsCashInCancel() && programs_.isCancelRequested()) return insertion.giveBackAfterCancel();
  position_.takeOver();
  NOTENUMBERLIST notes;
  int result = recycler_->CashIn(notes, insertion.isCloseRequired());
  auto after = view_.refresh();
  if (result == xfs::kHardwareError && options_.GetAutoRecoveryCashInbySP() == 1 && recycler_->GetStatusFlags() == 0 &&
      recycler_->GetRecoveryState()) {
    result = recycler_->ExecuteAutoRecovery4CashIn();
    after = view_.refresh();
  } else {
    tellItemInfo();
  }
  tellP6(notes);
  std::optional<JsonOut> out;
  if (auto list = noteNumbersOf(notes); !list.empty()) out = toJson(list);
  if (result != 0) return {result, std::move(out)};

  if (!isEmpty(after.status.output))
    result = giveRefusedBack(insertion, after.status.cashInStacker == kStackerFull);
  else if (after.record->cashIn.refused > before.record->cashIn.refused)
    result = refuse(xfs::kHardwareError, "CSM is empty but there are refuse notes");
  return {result, std::move(out)};
}

// Opens the slot over notes that come back.
int CQelVornDev::handBack() {
  if (const int result = recycler_->OpenShutter(kHandBack, false); result != 0)
    return refuse(result, "Failed to OpenShutter");
  events_.attachAtSlot(kCimNotesPresented);
  return 0;
}

int CQelVornDev::giveRefusedBack(Insertion& insertion, bool full) {
  events_.attach(kCimInputRefused, JsonOut{{"usReason", full ? kRefusedStackerFull : kRefusedInvalidNote}});
  if (!CustomerPosition::isShutterOurs(options_)) {
    if (options_.GetShutterControl4CIM() & kCloseAfterCashIn) position_.closeWhenEmpty(true);
    return 0;
  }
  int result = handBack();
  if (result != 0) return result;
  if (options_.IsWaitForCashTaken())
    position_.leaveToCustomer();
  else
    result = insertion.awaitRemovalOfRefused();
  return result == 0 && full && options_.IsCashInTooManyItems() ? xfs::kCimTooManyItems : result;
}

void CQelVornDev::tellP6(const NOTENUMBERLIST& notes) {
  int suspect = 0;
  for (const auto& note : notes)
    if (note.usLevel == kCounterfeit || note.usLevel == kSuspect) suspect += static_cast<int>(note.ulCount);
  if (suspect == 0 && !recycler_->GetP6EventState()) return;
  TraceNormal(kTag, "#NumOfForgery: %d", suspect);
  events_.attach(kCimSuspectNotes, OnCimGetP6Info().out);
}

void CQelVornDev::tellItemInfo() {
  std::vector<LevelNotes> levels;
  if (!events_.isLaterVersion() || recycler_->GetItemInfoLevels(levels) != 0 || levels.empty()) return;
  std::vector<WFSCIMITEMINFOSUMMARY> summary;
  for (const std::uint16_t level : {kCounterfeit, kSuspect, kGenuine}) {
    const auto found = std::ranges::find(levels, level, &LevelNotes::level);
    summary.push_back({level, static_cast<std::uint16_t>(found == levels.end() ? 0 : found->notes.total())});
  }
  events_.attach(kCimItemInfoAvailable, toJson(summary));
}

int CQelVornDev::getReady() {
  const int result = recycler_->ReadyDirect(0);
  if (result != 0) TraceError(kTag, "Fail to _Ready with return=%d", result);
  return result;
}

ServiceReply CQelVornDev::OnCimCashInEnd() {
  recycler_->ResetSerialInfoFile(2);
  auto before = view_.refresh();
  if (const int result = refusalOfCashIn(before); result != 0) return result;
  if (const int result = closeForgottenShutter(); result != 0) return result;
  before = view_.now();
  if (!isSlotFree(before.status)) return refuse(xfs::kCimPositionNotEmpty, "position not empty");

  const bool readyLater = (options_.GetThread4Ready() & 1) != 0;
  std::optional<JsonOut> out;
  int result = xfs::kCimNoItems;
  if (!isEmpty(before.status.cashInStacker)) {
    position_.takeOver();
    result = recycler_->CashInEnd();
    out = changedUnits(before, view_.refresh());
    tellItemInfo();
  } else {
    TraceNormal(kTag, "No items to store");
    if (before.status.output.shutter == kShutterOpen) {
      position_.takeOver();
      if (const int closed = recycler_->CloseShutter(kPlainMove, before.closesByMode(), false); closed != 0)
        return closed;
    }
    if (const int ready = readyLater ? 0 : getReady(); ready != 0) return ready;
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
  if (const int result = refusalOfCashIn(before); result != 0) return result;
  if (const int result = closeForgottenShutter(); result != 0) return result;
  before = view_.now();
  if (!isSlotFree(before.status) && !options_.GetForceRollBackIfPosNotEmpty())
    return refuse(xfs::kCimPositionNotEmpty, "position not empty");

  const bool ours = CustomerPosition::isShutterOurs(options_);
  std::optional<JsonOut> out;
  int result = xfs::kCimNoItems;
  if (!isEmpty(before.status.cashInStacker) || (ours && !isEmpty(before.status.input))) {
    position_.takeOver();
    result = recycler_->CashInRollBack();
    const auto after = view_.refresh();
    out = changedUnits(before, after);
    tellItemInfo();
    if (result == 0 && ours && !isSlotFree(after.status)) {
      result = handBack();
      if (result == 0) position_.leaveToCustomer();
    }
  } else {
    TraceNormal(kTag, "No items to rollback");
  }
  if (result == xfs::kCimNoItems && isEmpty(before.status.input))
    if (const int ready = getReady(); ready != 0) return ready;
  const bool done = result == 0 || result == xfs::kCimNoItems;
  TraceNormal(kTag, done ? "cash-in transaction rolled back" : "cash-in transaction failed to roll back");
  recycler_->SetCashInStatus(done ? kCashInRolledBack : kCashInUnknown, xfs::kCimRollBack);
  if (result == 0 && (options_.GetShutterControl4CIM() & kCloseAfterRollBack)) position_.closeWhenEmpty(true);
  return {result, std::move(out)};
}
