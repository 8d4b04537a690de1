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
  if (isFree(slot)) return ending_ != 0 || handedBack_ ? closeEmptySlot() : Step();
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

// Nobody has put notes in, or he has taken out what the shutter couldn't close over.
Insertion::Step Insertion::closeEmptySlot() {
  const int result = close();
  const auto picture = parts_.view.refresh();
  if (!picture.isOnline()) return end(xfs::kHardwareError, cause() + "device inoperable.");
  if (result != 0) return retryClose(result, false);
  const auto& slot = picture.status.output;
  if (handedBack_ && slot.shutter != kShutterClosed) {
    TraceNormal(use_.tag, isFree(slot) ? "success close shutter but shutter open status!"
                                       : "Items have been inserted after taken note!");
    return isFree(slot) ? Step::count() : openAgain(kPlainMove);
  }
  if (!isEmpty(slot)) {  // in the last moment
    TraceNormal(use_.tag, "Items have been inserted after taken note");
    tellInserted();
    return Step::count();
  }
  if (told_) parts_.events.attachAtSlot(kCimNotesTaken);
  return end(ending_,
             handedBack_ ? "Items have been removed after taken note" : "Stop waiting. Nothing lies in the slot.");
}

int Insertion::close() {
  const int result = closeSlot(parts_, use_.closeWith, use_.guarded);
  if (ending_ != 0) TraceNormal(use_.tag, "Timeout or cancel shutter close Result(%d)", result);
  return result;
}

std::string Insertion::cause() const {
  return ending_ == xfs::kTimeOut ? "Timeout. " : ending_ == xfs::kCancelled ? "Cancel. " : "Stop waiting. ";
}

// The shutter opens again, so that the customer can clear the slot. Where that is no use, notes are counted anyway.
Insertion::Step Insertion::retryClose(int result, bool overNotes) {
  const bool isFinal = !use_.guarded || parts_.options.GetShutterControl4HWERR();
  if (isFinal || failsTooOften(parts_, failedCloses_++))
    return overNotes ? Step::count() : end(isFinal ? result : xfs::kHardwareError, "Failed to Close Shutter.");
  if (ending_ != 0)
    return end(ReopenAfterRefusal() != 0 ? xfs::kHardwareError : ending_,
               overNotes ? "WFS_ERR_CANCELED or  WFS_ERR_TIMEOUT occured!" : cause() + "Skew event!");
  TraceNormal(use_.tag, "failed to close shutter. open shutter");
  const Step opened = openAgain(kPlainMove);
  return overNotes && opened.to == Step::To::End ? Step::count() : opened;
}

Insertion::Step Insertion::openAgain(std::uint16_t position) {
  handedBack_ = true;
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
  if (skewed != 0 && skewed != kStaysSkewed && ending_ == 0) return {};  // the next pass sees the time-out or cancel
  if (skewed != 0 && std::exchange(skewDue_, false)) tellSkewed();
  const auto cancelled = [this] { return parts_.programs.isCancelRequested(); };
  if (skewed != 0 || (use_.isPayIn && parts_.position.hasSkewedNote(cancelled))) {
    handedBack_ = true;
    if (ending_ == 0 && (skewed == 0 || parts_.options.GetIgnoreSkew4CashIn())) return {};
    parts_.position.leaveToCustomer();
    return end(ending_, "Stop waiting. A skewed note.");
  }
  if (const int result = close(); result != 0) return retryClose(result, true);
  if (parts_.recycler.CashInSkewNote(0)) return openAgain(kHandBack);
  closeRequired_ = parts_.recycler.IsShutterCloseRequired();
  parts_.view.refresh();
  return Step::count();
}

Insertion::Step Insertion::end(int answer, std::string_view why) const {
  TraceNormal(use_.tag, "%s (%d)", why, answer);
  return {Step::To::End, answer};
}
