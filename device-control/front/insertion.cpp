// The customer at the open slot: until his notes lie straight behind the closed shutter, and until he has taken those
// that come back. Only used while this service moves the shutter (dwShutterControl4CIM, bit 0).
#include <thread>

#include "device-control/front/device.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

using std::chrono::milliseconds;
using Clock = std::chrono::steady_clock;

namespace {

constexpr auto kTag = "CQelVornDev::OnCimCashIn";
constexpr int kStaysSkewed = -1399;  // inside the front only
constexpr std::uint16_t kPlain = 0, kHandBack = 512;

// Nothing lies there, and no hand reaches in.
bool isFree(const DEVICESTATUS::Position& slot) { return slot.status == 0 && !slot.hand; }

}  // namespace

// As the recycler closes it, but a failure is no hardware error yet: the customer may clear the slot.
int CQelVornDev::closeGuarded(std::uint16_t position) {
  const bool guarded = !options_.GetShutterControl4HWERR() && CustomerPosition::isShutterOurs(options_);
  if (guarded) options_.SetCloseShutter4HWErrorDone(false);
  const int result = recycler_->CloseShutter(position, view_.now().closesByMode(), false);
  if (guarded) options_.SetCloseShutter4HWErrorDone(true);
  return result;
}

// dwCloseShutter4ERRCount failed closes make a hardware error.
bool CQelVornDev::failsTooOften(int failedCloses) {
  const auto limit = options_.GetCloseShutter4ERRCount();
  if (limit == 0 || failedCloses < static_cast<int>(limit)) return false;
  if (recycler_->GetErrorCode() == kNoError) host_.errors.report(xfs::kCimStatus, "95D1319");
  TraceError(kTag, "Close Shutter error count [%d]!", failedCloses);
  recycler_->AddStatusFlags(1);
  return true;
}

void CQelVornDev::tellSkewed() {
  constexpr int kSkewed = 3, kDepositFailed = 4;
  events_.attach(1312, JsonOut{{"usReason", kSkewed}});
  events_.attach(1309, JsonOut{{"usReason", kDepositFailed}});
}

void CQelVornDev::tellInserted(Insertion& insertion) {
  if (!std::exchange(insertion.told, true)) events_.attachAtSlot(1311);
}

// The notes can't be taken in: the shutter opens over them, and the monitor watches.
int CQelVornDev::ReopenAfterRefusal(Insertion& insertion) {
  tellInserted(insertion);
  if (std::exchange(insertion.skewDue, false)) tellSkewed();
  const int result = recycler_->OpenShutter(kPlain, false);
  position_.leaveToCustomer();
  if (result == 0) return 0;
  TraceError(kTag, "Failed to Open Shutter ResultShutter(%d).", result);
  return xfs::kHardwareError;
}

// 0: no skewed note. Else the time-out or cancel that came first, or that it lies there for too long.
int CQelVornDev::CashInSkewTimeCheck() {
  constexpr auto kSkewTag = "CMarsk::CashInSkewTimeCheck";
  if (!recycler_->CashInSkewNote(0)) return 0;
  TraceAlways(kSkewTag, "Start checking skew note");
  const auto limit = Clock::now() + milliseconds(options_.GetSkewDetectionTime());
  do {
    if (const int ending = endingOfCommand(); ending != 0) return ending;
    if (Clock::now() >= limit) {
      TraceAlways(kSkewTag, "Skew note have detected for %d msec", options_.GetSkewDetectionTime());
      return kStaysSkewed;
    }
    for (const auto next = Clock::now() + waits_.skew; Clock::now() < next && !programs_.isCancelRequested();)
      std::this_thread::sleep_for(waits_.position);
  } while (recycler_->CashInSkewNote(0));
  TraceAlways(kSkewTag, "end checking skew note");
  return 0;
}

// Nothing: the notes lie ready to be counted. Else the answer of the command.
std::optional<int> CQelVornDev::awaitNotes(Insertion& insertion) {
  while (true) {
    const Step step = passAtSlot(insertion);
    if (step.to == Step::To::Count) return {};
    if (step.to == Step::To::End) return step.answer;
    std::this_thread::sleep_for(waits_.position);
  }
}

int CQelVornDev::endingOfCommand() const {
  return programs_.isCancelRequested() ? xfs::kCancelled : programs_.isTimedOut() ? xfs::kTimeOut : 0;
}

CQelVornDev::Step CQelVornDev::passAtSlot(Insertion& insertion) {
  const auto picture = view_.recent(2 * waits_.position);
  if (!picture.isOnline()) return Step::end(xfs::kHardwareError, "Stop waiting. device inoperable.");
  insertion.ending = endingOfCommand();

  const auto& slot = picture.status.input;
  if (isFree(slot)) return insertion.handedBack ? closeAfterTaking(insertion) : waitAtEmptySlot(insertion);
  if (insertion.ending == xfs::kCancelled && options_.IsCashInCancel()) return giveBackAfterCancel(insertion);
  if (slot.status == 0 && insertion.ending == 0) return {};  // a hand: notes may follow
  return takeNotes(insertion);
}

// Open, and nothing lies there: nobody has come yet, or he has taken his notes away again.
CQelVornDev::Step CQelVornDev::waitAtEmptySlot(Insertion& insertion) {
  if (insertion.ending == 0) return {};
  const int result = closeGuarded(kHandBack);
  if (!view_.refresh().isOnline()) return Step::end(xfs::kHardwareError, "Stop waiting. device inoperable.");
  if (result == 0) {
    if (insertion.told) events_.attachAtSlot(1307);
    return Step::end(insertion.ending, "Stop waiting. Nothing lies in the slot.");
  }
  if (options_.GetShutterControl4HWERR()) return Step::end(result, "Failed to Close Shutter.");
  return Step::end(ReopenAfterRefusal(insertion) != 0 ? xfs::kHardwareError : insertion.ending, "Skew event!");
}

// The customer has taken what the shutter couldn't close over.
CQelVornDev::Step CQelVornDev::closeAfterTaking(Insertion& insertion) {
  if (const int result = closeGuarded(kHandBack); result != 0) {
    if (options_.GetShutterControl4HWERR()) return Step::end(result, "Failed to Close Shutter.");
    if (failsTooOften(insertion.failedCloses)) return Step::end(xfs::kHardwareError, "Failed to Close Shutter.");
    ++insertion.failedCloses;
    return openAgain(kPlain);
  }
  const auto status = view_.refresh().status;
  if (status.output.shutter != kShutterClosed) return isFree(status.output) ? Step::count() : openAgain(kPlain);
  if (status.output.status != 0) return Step::count();  // notes came in as it closed
  events_.attachAtSlot(1307);
  return Step::end(insertion.ending, "Items have been removed after taken note");
}

CQelVornDev::Step CQelVornDev::openAgain(std::uint16_t position) {
  if (const int result = recycler_->OpenShutter(position, false); result != 0)
    return Step::end(result, "Failed to Open Shutter.");
  return {};
}

// dwCashInCancel: a cancel gives the notes back in place of counting them.
CQelVornDev::Step CQelVornDev::giveBackAfterCancel(Insertion& insertion) {
  TraceNormal(kTag, "Cancel! Not Empty.");
  tellInserted(insertion);
  if (const int result = closeGuarded(kHandBack); result != 0) return Step::end(result, "Failed to Close Shutter.");
  return Step::end(WaitRemovalAfterCancel(), "Stop waiting. cancelled by application.");
}

// Notes lie in the slot. They are counted even when the time is up: an answer must not hide notes that went in.
CQelVornDev::Step CQelVornDev::takeNotes(Insertion& insertion) {
  if (!insertion.handedBack && !insertion.told) {
    tellInserted(insertion);
    insertion.skewDue = true;
  }
  const int skewed = CashInSkewTimeCheck();
  if (skewed != 0) return leaveSkewed(insertion, skewed);
  if (position_.hasSkewedNote([this] { return programs_.isCancelRequested(); })) {
    insertion.handedBack = true;
    if (insertion.ending == 0) return {};
    position_.leaveToCustomer();
    return Step::end(insertion.ending, "Stop waiting. A skewed note.");
  }
  if (closeGuarded(kHandBack) != 0) return retryClose(insertion);
  if (recycler_->CashInSkewNote(0)) {
    insertion.handedBack = true;
    return openAgain(kHandBack);
  }
  insertion.closeRequired = recycler_->IsShutterCloseRequired();
  view_.refresh();
  return Step::count();
}

CQelVornDev::Step CQelVornDev::leaveSkewed(Insertion& insertion, int skewed) {
  if (skewed == kStaysSkewed && options_.GetIgnoreSkew4CashIn() && insertion.ending == 0) {
    if (std::exchange(insertion.skewDue, false)) tellSkewed();
    insertion.handedBack = true;
    return {};
  }
  const bool first = skewed != kStaysSkewed && insertion.ending == 0;
  if (first) return {};  // the next pass sees the time-out or cancel
  if (std::exchange(insertion.skewDue, false)) tellSkewed();
  position_.leaveToCustomer();
  return Step::end(insertion.ending, "Stop waiting. A skewed note.");
}

CQelVornDev::Step CQelVornDev::retryClose(Insertion& insertion) {
  if (options_.GetShutterControl4HWERR() || failsTooOften(insertion.failedCloses)) return Step::count();
  if (insertion.ending != 0)
    return Step::end(ReopenAfterRefusal(insertion) != 0 ? xfs::kHardwareError : insertion.ending,
                     "The shutter doesn't close.");
  ++insertion.failedCloses;
  insertion.handedBack = true;
  return recycler_->OpenShutter(kPlain, false) == 0 ? Step() : Step::count();
}

CQelVornDev::Step CQelVornDev::Step::end(int answer, const char* why) {
  TraceNormal(kTag, "%s (%d)", why, answer);
  return {To::End, answer};
}

// Notes lie at the open shutter and must be taken. 0 when they are gone and the shutter is closed. The time of the
// command counts anew, so that a slow payer has time for what comes back.
int CQelVornDev::waitForRemoval(const Removal& removal) {
  const auto begun = Clock::now();
  const auto limit = programs_.commandTimeout();
  for (int failedCloses = 0;; std::this_thread::sleep_for(waits_.position)) {
    auto picture = view_.refresh();
    if (!picture.isOnline()) return xfs::kHardwareError;
    if (isFree(picture.status.output)) {
      const int closed = closeGuarded(kPlain);
      picture = view_.refresh();
      if (picture.status.output.shutter == kShutterClosed && picture.status.output.status == 0) {
        events_.attachAtSlot(1307);
        return picture.isOnline() || !removal.checksDevice ? 0 : xfs::kHardwareError;
      }
      if (closed != 0 && !options_.GetShutterControl4HWERR() && failsTooOften(failedCloses++))
        return xfs::kHardwareError;
      if (!picture.isOnline()) return xfs::kHardwareError;
      recycler_->OpenShutter(removal.reopenWith, false);
    }
    const bool timeIsUp = limit != milliseconds(0) && Clock::now() - begun >= limit;
    if (!timeIsUp && !programs_.isAbandoned() && !(removal.endsOnCancel && programs_.isCancelRequested())) continue;
    position_.leaveToCustomer();
    TraceNormal(kTag, timeIsUp ? "Stop waiting. time is up." : "Stop waiting. cancelled by application.");
    return timeIsUp ? xfs::kTimeOut : xfs::kCancelled;
  }
}

int CQelVornDev::WaitRemovalAfterCancel() {
  if (const int result = recycler_->OpenShutter(kPlain, false); result != 0) return result;
  const int result = waitForRemoval({.reopenWith = kHandBack, .endsOnCancel = false, .checksDevice = true});
  return result == 0 ? xfs::kCancelled : result;
}
