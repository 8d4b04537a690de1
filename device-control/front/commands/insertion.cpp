#include "device-control/front/commands/insertion.h"

#include <thread>

#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

using std::chrono::milliseconds;
using Clock = std::chrono::steady_clock;

namespace {

constexpr auto kTag = "CQelVornDev::OnCimCashIn";
constexpr int kStaysSkewed = -1399;  // inside the front only

// Nothing lies there, and no hand reaches in.
bool isFree(const DEVICESTATUS::Position& slot) { return isEmpty(slot) && !slot.hand; }

}  // namespace

// As the recycler closes it, but a failure is no hardware error yet: the customer may clear the slot.
int Insertion::closeGuarded(std::uint16_t position) {
  const bool guarded = !host_.options.GetShutterControl4HWERR() && CustomerPosition::isShutterOurs(host_.options);
  if (guarded) host_.options.SetCloseShutter4HWErrorDone(false);
  const int result = recycler_.CloseShutter(position, view_.now().closesByMode(), false);
  if (guarded) host_.options.SetCloseShutter4HWErrorDone(true);
  return result;
}

// dwCloseShutter4ERRCount failed closes make a hardware error.
bool Insertion::failsTooOften(int failedCloses) {
  const auto limit = host_.options.GetCloseShutter4ERRCount();
  if (limit == 0 || failedCloses < static_cast<int>(limit)) return false;
  if (recycler_.GetErrorCode() == kNoError) host_.errors.report(xfs::kCimStatus, "95D1319");
  TraceError(kTag, "Close Shutter error count [%d]!", failedCloses);
  recycler_.AddStatusFlags(kCommandFailed);
  return true;
}

void Insertion::tellSkewed() {
  events_.attach(kCimNoteError, JsonOut{{"usReason", kNoteSkewed}});
  events_.attach(kCimInputRefused, JsonOut{{"usReason", kRefusedDepositFailed}});
}

void Insertion::tellInserted() {
  if (!std::exchange(told_, true)) events_.attachAtSlot(kCimNotesInserted);
}

int Insertion::ReopenAfterRefusal() {
  tellInserted();
  if (std::exchange(skewDue_, false)) tellSkewed();
  const int result = recycler_.OpenShutter(kPlainMove, false);
  position_.leaveToCustomer();
  if (result == 0) return 0;
  TraceError(kTag, "Failed to Open Shutter ResultShutter(%d).", result);
  return xfs::kHardwareError;
}

// 0: no skewed note. Else the time-out or cancel that came first, or that it lies there for too long.
int Insertion::CashInSkewTimeCheck() {
  constexpr auto kSkewTag = "CMarsk::CashInSkewTimeCheck";
  if (!recycler_.CashInSkewNote(0)) return 0;
  TraceAlways(kSkewTag, "Start checking skew note");
  const auto limit = Clock::now() + milliseconds(host_.options.GetSkewDetectionTime());
  do {
    if (const int ended = ending(); ended != 0) return ended;
    if (Clock::now() >= limit) {
      TraceAlways(kSkewTag, "Skew note have detected for %d msec", host_.options.GetSkewDetectionTime());
      return kStaysSkewed;
    }
    for (const auto next = Clock::now() + waits_.skew; Clock::now() < next && !programs_.isCancelRequested();)
      std::this_thread::sleep_for(waits_.position);
  } while (recycler_.CashInSkewNote(0));
  TraceAlways(kSkewTag, "end checking skew note");
  return 0;
}

std::optional<int> Insertion::awaitNotes() {
  while (true) {
    const auto picture = view_.recent(2 * waits_.position);
    const Step step = pass(picture);
    if (step.to == Step::To::Count) return {};
    if (step.to == Step::To::End) return step.answer;
    if (told_)
      std::this_thread::sleep_for(waits_.position);
    else
      view_.awaitChange(picture.status, std::min(longNap(), programs_.timeLeft()));
  }
}

int Insertion::ending() const {
  return programs_.isCancelRequested() ? xfs::kCancelled : programs_.isTimedOut() ? xfs::kTimeOut : 0;
}

Insertion::Step Insertion::pass(const DeviceView::Picture& picture) {
  if (!picture.isOnline()) return Step::end(xfs::kHardwareError, "Stop waiting. device inoperable.");
  ending_ = ending();

  const auto& slot = picture.status.input;
  if (isFree(slot)) return handedBack_ ? closeAfterTaking() : waitAtEmptySlot();
  if (ending_ == xfs::kCancelled && host_.options.IsCashInCancel())
    return Step::end(giveBackAfterCancel(), "Stop waiting. cancelled by application.");
  if (isEmpty(slot) && ending_ == 0) return {};  // a hand: notes may follow
  return takeNotes();
}

// Open, and nothing lies there: nobody has come yet, or he has taken his notes away again.
Insertion::Step Insertion::waitAtEmptySlot() {
  if (ending_ == 0) return {};
  const int result = closeGuarded(kHandBack);
  const auto picture = view_.refresh();
  if (!picture.isOnline()) return Step::end(xfs::kHardwareError, "Stop waiting. device inoperable.");
  if (result == 0 && !isEmpty(picture.status.input)) {  // in the last moment
    tellInserted();
    return Step::count();
  }
  if (result == 0) {
    if (told_) events_.attachAtSlot(kCimNotesTaken);
    return Step::end(ending_, "Stop waiting. Nothing lies in the slot.");
  }
  if (host_.options.GetShutterControl4HWERR()) return Step::end(result, "Failed to Close Shutter.");
  return Step::end(ReopenAfterRefusal() != 0 ? xfs::kHardwareError : ending_, "Skew event!");
}

// The customer has taken what the shutter couldn't close over.
Insertion::Step Insertion::closeAfterTaking() {
  if (const int result = closeGuarded(kHandBack); result != 0) {
    if (host_.options.GetShutterControl4HWERR()) return Step::end(result, "Failed to Close Shutter.");
    if (failsTooOften(failedCloses_)) return Step::end(xfs::kHardwareError, "Failed to Close Shutter.");
    ++failedCloses_;
    return openAgain(kPlainMove);
  }
  const auto status = view_.refresh().status;
  if (status.output.shutter != kShutterClosed) return isFree(status.output) ? Step::count() : openAgain(kPlainMove);
  if (!isEmpty(status.output)) return Step::count();  // notes came in as it closed
  events_.attachAtSlot(kCimNotesTaken);
  return Step::end(ending_, "Items have been removed after taken note");
}

Insertion::Step Insertion::openAgain(std::uint16_t position) {
  if (const int result = recycler_.OpenShutter(position, false); result != 0)
    return Step::end(result, "Failed to Open Shutter.");
  return {};
}

int Insertion::giveBackAfterCancel() {
  TraceNormal(kTag, "Cancel! Not Empty.");
  tellInserted();
  // Not guarded: behind an outer shutter that would fail over a skewed note, which is to go back anyway.
  int result = recycler_.CloseShutter(kHandBack, view_.now().closesByMode(), false);
  if (result == 0) result = recycler_.OpenShutter(kPlainMove, false);
  if (result == 0) result = waitForRemoval({.reopenWith = kHandBack, .endsOnCancel = false, .checksDevice = true});
  return result == 0 ? xfs::kCancelled : result;
}

// Notes lie in the slot. They are counted even when the time is up: an answer must not hide notes that went in.
Insertion::Step Insertion::takeNotes() {
  if (!handedBack_ && !told_) {
    tellInserted();
    skewDue_ = true;
  }
  const int skewed = CashInSkewTimeCheck();
  if (skewed != 0) return leaveSkewed(skewed);
  if (position_.hasSkewedNote([this] { return programs_.isCancelRequested(); })) {
    handedBack_ = true;
    if (ending_ == 0) return {};
    position_.leaveToCustomer();
    return Step::end(ending_, "Stop waiting. A skewed note.");
  }
  if (closeGuarded(kHandBack) != 0) return retryClose();
  if (recycler_.CashInSkewNote(0)) {
    handedBack_ = true;
    return openAgain(kHandBack);
  }
  closeRequired_ = recycler_.IsShutterCloseRequired();
  view_.refresh();
  return Step::count();
}

Insertion::Step Insertion::leaveSkewed(int skewed) {
  if (skewed == kStaysSkewed && host_.options.GetIgnoreSkew4CashIn() && ending_ == 0) {
    if (std::exchange(skewDue_, false)) tellSkewed();
    handedBack_ = true;
    return {};
  }
  const bool first = skewed != kStaysSkewed && ending_ == 0;
  if (first) return {};  // the next pass sees the time-out or cancel
  if (std::exchange(skewDue_, false)) tellSkewed();
  position_.leaveToCustomer();
  return Step::end(ending_, "Stop waiting. A skewed note.");
}

Insertion::Step Insertion::retryClose() {
  if (host_.options.GetShutterControl4HWERR() || failsTooOften(failedCloses_)) return Step::count();
  if (ending_ != 0)
    return Step::end(ReopenAfterRefusal() != 0 ? xfs::kHardwareError : ending_, "The shutter doesn't close.");
  ++failedCloses_;
  handedBack_ = true;
  return recycler_.OpenShutter(kPlainMove, false) == 0 ? Step() : Step::count();
}

Insertion::Step Insertion::Step::end(int answer, const char* why) {
  TraceNormal(kTag, "%s (%d)", why, answer);
  return {To::End, answer};
}

// Notes lie at the open shutter and must be taken. 0 when they are gone and the shutter is closed. The time of the
// command counts anew, so that a slow payer has time for what comes back.
int Insertion::waitForRemoval(const Removal& removal) {
  const auto begun = Clock::now();
  const auto limit = programs_.commandTimeout();
  int failedCloses = 0;
  for (auto picture = view_.refresh();; view_.awaitChange(picture.status, longNap()), picture = view_.refresh()) {
    if (!picture.isOnline()) {
      position_.leaveToCustomer();
      return xfs::kHardwareError;
    }
    if (isFree(picture.status.output)) {
      const int closed = closeGuarded(kPlainMove);
      picture = view_.refresh();
      if (picture.status.output.shutter == kShutterClosed && isEmpty(picture.status.output)) {
        events_.attachAtSlot(kCimNotesTaken);
        return picture.isOnline() || !removal.checksDevice ? 0 : xfs::kHardwareError;
      }
      if (closed != 0 && !host_.options.GetShutterControl4HWERR() && failsTooOften(failedCloses++))
        return xfs::kHardwareError;
      if (!picture.isOnline()) return xfs::kHardwareError;
      recycler_.OpenShutter(removal.reopenWith, false);
    }
    const bool timeIsUp = limit != milliseconds(0) && Clock::now() - begun >= limit;
    if (!timeIsUp && !programs_.isAbandoned() && !(removal.endsOnCancel && programs_.isCancelRequested())) continue;
    position_.leaveToCustomer();
    TraceNormal(kTag, timeIsUp ? "Stop waiting. time is up." : "Stop waiting. cancelled by application.");
    return timeIsUp ? xfs::kTimeOut : xfs::kCancelled;
  }
}

int Insertion::awaitRemovalOfRefused() {
  return waitForRemoval(
      {.reopenWith = kPlainMove, .endsOnCancel = true, .checksDevice = host_.options.IsHWErrorIfCloseFail()});
}
