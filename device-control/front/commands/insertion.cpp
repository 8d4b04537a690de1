#include "device-control/front/commands/insertion.h"

#include <thread>

#include "device-control/front/commands/removal.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

using std::chrono::milliseconds;
using Clock = std::chrono::steady_clock;

namespace {

constexpr int kStaysSkewed = -1399;  // inside the front only

}  // namespace

int Insertion::close() { return closeSlot(parts_, use_.closeWith, use_.guarded); }

// Else the shutter opens again, so that the customer can clear the slot.
bool Insertion::isFailedCloseFinal() const { return !use_.guarded || parts_.options.GetShutterControl4HWERR(); }

void Insertion::tellSkewed() {
  if (use_.isPayIn || parts_.events.isLaterVersion())
    parts_.events.attach(kCimNoteError, JsonOut{{"usReason", kNoteSkewed}});
  parts_.events.attach(kCimInputRefused, JsonOut{{"usReason", kRefusedDepositFailed}});
}

void Insertion::tellInserted() {
  if (!std::exchange(told_, true)) parts_.events.attachAtSlot(kCimNotesInserted);
}

int Insertion::ReopenAfterRefusal() {
  tellInserted();
  if (std::exchange(skewDue_, false)) tellSkewed();
  const int result = parts_.recycler.OpenShutter(kPlainMove, false);
  parts_.position.leaveToCustomer();
  if (result == 0) return 0;
  TraceError(use_.tag, "Failed to Open Shutter ResultShutter(%d).", result);
  return xfs::kHardwareError;
}

// 0: no skewed note. Else the time-out or cancel that came first, or that it lies there for too long.
int Insertion::CashInSkewTimeCheck() {
  constexpr auto kSkewTag = "CMarsk::CashInSkewTimeCheck";
  if (!parts_.recycler.CashInSkewNote(0)) return 0;
  TraceAlways(kSkewTag, "Start checking skew note");
  const auto limit = Clock::now() + milliseconds(parts_.options.GetSkewDetectionTime());
  do {
    if (const int ended = endingOf(parts_.programs); ended != 0) {
      TraceAlways(kSkewTag, "%s during checking skew note", ended == xfs::kTimeOut ? "timeout" : "cancel");
      return ended;
    }
    if (Clock::now() >= limit) {
      TraceAlways(kSkewTag, "Skew note have detected for %d msec", parts_.options.GetSkewDetectionTime());
      return kStaysSkewed;
    }
    nap(parts_.waits.skew);
  } while (parts_.recycler.CashInSkewNote(0));
  TraceAlways(kSkewTag, "end checking skew note");
  return 0;
}

// The customer has dwSleep4CashInIfAutoShutter to put his note straight.
int Insertion::lookOnceForSkew() {
  nap(milliseconds(parts_.options.GetSleep4CashInIfAutoShutter()));
  return parts_.recycler.CashInSkewNote(0) ? kStaysSkewed : 0;
}

void Insertion::nap(milliseconds time) const {
  for (const auto until = Clock::now() + time; Clock::now() < until && !parts_.programs.isCancelRequested();)
    std::this_thread::sleep_for(parts_.waits.position);
}

std::optional<int> Insertion::awaitNotes() {
  parts_.position.takeOver();
  if (const int result = parts_.recycler.OpenShutter(use_.openWith, false); result != 0)
    return TraceFailure(use_.tag, "Failed to OpenShutter with return %d", result);
  if (parts_.events.isLaterVersion()) TraceNormal(use_.tag, "#It is supported xfs 3.10");
  parts_.events.attach(kCimInsertNotes);
  while (true) {
    const auto picture = parts_.view.recent(2 * parts_.waits.position);
    const Step step = pass(picture);
    if (step.to == Step::To::Count) return {};
    if (step.to == Step::To::End) return step.answer;
    if (told_)
      std::this_thread::sleep_for(parts_.waits.position);
    else
      parts_.view.awaitChange(picture.status, std::min(parts_.waits.longNap(), parts_.programs.timeLeft()));
  }
}

Insertion::Step Insertion::pass(const DeviceView::Picture& picture) {
  if (!picture.isOnline()) return end(xfs::kHardwareError, "Stop waiting. device inoperable.");
  ending_ = endingOf(parts_.programs);
  if (ending_ != 0)
    TraceNormal(use_.tag, "Stop waiting. %s.",
                ending_ == xfs::kTimeOut ? "application timeout" : "cancelled by application");

  const auto& slot = picture.status.input;
  if (isFree(slot)) return handedBack_ ? closeAfterTaking() : waitAtEmptySlot();
  if (ending_ == xfs::kCancelled && use_.isPayIn && parts_.options.IsCashInCancel())
    return {Step::To::End, giveBackAfterCancel()};
  if (ending_ == 0 && (isEmpty(slot) || (slot.hand && !judgesSkewed()))) return {};  // a hand: notes may follow
  return takeNotes();
}

// A note that lies askew looks like a hand. Without either setting the command waits for both as long as it may, and
// with dwIgnoreSkew4CashIn once it has told of the note.
bool Insertion::judgesSkewed() const {
  if (!use_.isPayIn) return false;
  return parts_.options.GetIgnoreSkew4CashIn() ? !told_ || skewDue_ : parts_.options.GetSkewDetectionTime() != 0;
}

// Open, and nothing lies there: nobody has come yet, or he has taken his notes away again.
Insertion::Step Insertion::waitAtEmptySlot() {
  if (ending_ == 0) return {};
  const std::string cause = ending_ == xfs::kTimeOut ? "Timeout. " : "Cancel. ";
  const int result = close();
  TraceNormal(use_.tag, "Timeout or cancel shutter close Result(%d)", result);
  const auto picture = parts_.view.refresh();
  if (!picture.isOnline()) return end(xfs::kHardwareError, cause + "device inoperable.");
  if (result == 0 && !isEmpty(picture.status.input)) {  // in the last moment
    tellInserted();
    return Step::count();
  }
  if (result == 0) {
    if (told_) parts_.events.attachAtSlot(kCimNotesTaken);
    return end(ending_, "Stop waiting. Nothing lies in the slot.");
  }
  if (isFailedCloseFinal()) return end(result, "Failed to Close Shutter.");
  return endAtOpenShutter(cause + "Skew event!");
}

// The customer has taken what the shutter couldn't close over.
Insertion::Step Insertion::closeAfterTaking() {
  if (const int result = close(); result != 0) {
    if (isFailedCloseFinal()) return end(result, "Failed to Close Shutter.");
    if (failsTooOften(parts_, failedCloses_)) return end(xfs::kHardwareError, "Failed to Close Shutter.");
    if (ending_ != 0) return endAtOpenShutter("The shutter doesn't close.");
    ++failedCloses_;
    TraceNormal(use_.tag, "failed to close shutter. open shutter");
    return openAgain(kPlainMove);
  }
  const auto status = parts_.view.refresh().status;
  const bool closed = status.output.shutter == kShutterClosed;
  if (!closed && isFree(status.output)) {
    TraceNormal(use_.tag, "success close shutter but shutter open status!");
    return Step::count();
  }
  if (!closed || !isEmpty(status.output)) {  // notes came in as it closed
    TraceNormal(use_.tag, "Items have been inserted after taken note%s", closed ? "" : "!");
    return closed ? Step::count() : openAgain(kPlainMove);
  }
  parts_.events.attachAtSlot(kCimNotesTaken);
  return end(ending_, "Items have been removed after taken note");
}

Insertion::Step Insertion::openAgain(std::uint16_t position) {
  if (const int result = parts_.recycler.OpenShutter(position, false); result != 0)
    return end(result, "Failed to Open Shutter.");
  return {};
}

int Insertion::giveBackAfterCancel() {
  TraceNormal(use_.tag, "Cancel! Not Empty.");
  tellInserted();
  // Not guarded: behind an outer shutter that would fail over a skewed note, which is to go back anyway.
  int result = parts_.recycler.CloseShutter(kHandBack, parts_.view.now().closesByMode(), false);
  if (result == 0) result = parts_.recycler.OpenShutter(kPlainMove, false);
  if (result == 0) result = waitForRemoval(parts_, {.tag = use_.tag, .reopenWith = kHandBack, .endsOnCancel = false});
  return result == 0 ? xfs::kCancelled : result;
}

// Notes lie in the slot. They are counted even when the time is up: an answer must not hide notes that went in.
Insertion::Step Insertion::takeNotes() {
  if (!handedBack_ && !told_) {
    tellInserted();
    skewDue_ = true;
    TraceNormal(use_.tag, "Stop waiting Cash In without Outter Shutter.");
  }
  const int skewed = use_.isPayIn ? CashInSkewTimeCheck() : lookOnceForSkew();
  if (skewed != 0) return leaveSkewed(skewed);
  if (use_.isPayIn && parts_.position.hasSkewedNote([this] { return parts_.programs.isCancelRequested(); })) {
    handedBack_ = true;
    if (ending_ == 0) return {};
    parts_.position.leaveToCustomer();
    return end(ending_, "Stop waiting. A skewed note.");
  }
  if (close() != 0) return retryClose();
  if (parts_.recycler.CashInSkewNote(0)) {
    handedBack_ = true;
    return openAgain(kHandBack);
  }
  closeRequired_ = parts_.recycler.IsShutterCloseRequired();
  parts_.view.refresh();
  return Step::count();
}

Insertion::Step Insertion::leaveSkewed(int skewed) {
  if (skewed == kStaysSkewed && parts_.options.GetIgnoreSkew4CashIn() && ending_ == 0) {
    if (std::exchange(skewDue_, false)) tellSkewed();
    handedBack_ = true;
    return {};
  }
  if (skewed != kStaysSkewed && ending_ == 0) return {};  // the next pass sees the time-out or cancel
  if (std::exchange(skewDue_, false)) tellSkewed();
  parts_.position.leaveToCustomer();
  return end(ending_, "Stop waiting. A skewed note.");
}

Insertion::Step Insertion::retryClose() {
  if (isFailedCloseFinal() || failsTooOften(parts_, failedCloses_)) return Step::count();
  if (ending_ != 0) {
    TraceNormal(use_.tag, "WFS_ERR_CANCELED or  WFS_ERR_TIMEOUT occured! [%d]", ending_);
    return endAtOpenShutter("The shutter doesn't close.");
  }
  ++failedCloses_;
  handedBack_ = true;
  return parts_.recycler.OpenShutter(kPlainMove, false) == 0 ? Step() : Step::count();
}

// The time is up, or the command was cancelled.
Insertion::Step Insertion::endAtOpenShutter(std::string_view why) {
  return end(ReopenAfterRefusal() != 0 ? xfs::kHardwareError : ending_, why);
}

Insertion::Step Insertion::end(int answer, std::string_view why) const {
  TraceNormal(use_.tag, "%s (%d)", why, answer);
  return {Step::To::End, answer};
}
