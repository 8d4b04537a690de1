#include "device-control/recycler/operations/shutters.h"

#include <algorithm>

#include "device-control/recycler/booking/cash_in_rules.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr std::string_view kOpen = "CMarsk::OpenShutter", kClose = "CMarsk::CloseShutter";
constexpr std::uint16_t kInputSide = 0x00FF, kOuterSide = 0xFF00;  // of a position
constexpr std::string_view kTellsMoves = "011105";  // since then an answer says whether the inner shutter has moved

}  // namespace

Shutters::Shutters(const Context& context, CommandSet& commands, DeviceStatus& status)
    : host_(context.host),
      device_(context.facts),
      runner_(context.runner),
      state_(context.state),
      record_(context.units.record()),
      control_(commands.control),
      cash_(commands.cash),
      system_(commands.system),
      outer_(commands.outer),
      status_(status) {}

int Shutters::open(std::uint16_t position, bool adjustError) {
  if (position & kOuterSide && awaitsMoreNotes()) position = kInputSide;
  const bool cashInSide = position & kInputSide;
  if (cashInSide && readyForNotes(position) != 0) {
    state_.opensShutter = false;
    return kReadyFailed;
  }
  bool outer = position & kOuterSide;
  if (position == kPlainMove) {
    DEVICESTATUS status;
    status_.read(status);
    outer = !isEmpty(status.input);
  }
  state_.opensShutter = true;
  int result = TraceFailure(kOpen, "Fail to _OpenShutter with return=%d",
                            control_.openShutter(cashInSide, outer, cashInSide ? kFurtherCount : 0, !adjustError));
  result = judgeInnerOpen(result, position == kPlainMove);
  outerFailed_ = false;
  if (result == 0) {
    result = TraceFailure(kOpen, "Fail to _OpenOutterShutter with return=%d", outer_->open(!adjustError));
    outerFailed_ = result != 0;
  }
  if (adjustError && result != xfs::kPresentUnknown) result = AdjustShutterError(result);
  // Not when the outer one is open after all: the notes would count as presented behind a shut inner shutter.
  if (outerFailed_ && result != 0 && host_.options.IsShutterCloseIfOutShutterFail())
    control_.closeShutter(kPlainMove, 0, !adjustError);
  if (result != 0) state_.opensShutter = false;
  return result;
}

// Somebody at the cable can keep the answer back or put a device error in its place, and change the sensor polls. A
// payout that the customer has in his hands would then be told as never presented. So a device that answers is asked
// once more, over the secure channel, and the failure is judged by that.
int Shutters::judgeInnerOpen(int result, bool presents) {
  sealed_.reset();
  if (result == 0 || !system_.isSealed()) return result;
  if (control_.isOpenAnswered()) sealed_ = system_.sealedSensors();
  return !sealed_ && presents ? xfs::kPresentUnknown : result;
}

bool Shutters::isCashInActive() const { return record_.access()->cashIn.status == kCashInActive; }

// Between two counts a slot without a note opens for the next bundle, whatever it was to be opened for.
bool Shutters::awaitsMoreNotes() {
  SensorRecord sensors;
  return state_.cashIn.counted && isCashInActive() && control_.readSensors(sensors) == 0 && !seesNoteInSlot(sensors);
}

int Shutters::readyForNotes(std::uint16_t position) {
  const bool counted = state_.cashIn.counted;
  if (!counted && !(position & kForInsertion)) return 0;
  return TraceFailure(kOpen, "Fail to _ReadyCashIn with return=%d",
                      cash_.readyCashIn(counted ? kFurtherCount : kFirstCount));
}

ShutterState Shutters::shown() {
  DEVICESTATUS status;
  status_.read(status);
  return status.output.shutter;
}

ShutterState Shutters::state(Shutter which) {
  const auto inner = status_.innerShutter();
  const auto outer = isOnLink(outer_->kind()) ? outer_->state() : kShutterClosed;
  if (which == Shutter::Both) return std::max(inner, outer);  // unknown goes before open, and that before closed
  return which == Shutter::Inner ? inner : outer;
}

int Shutters::AdjustShutterError(int result) {
  constexpr std::string_view kTag = "CMarsk::AdjustShutterError";
  if (!outer_->isFitted() && device_.isAtLeast(kTellsMoves))
    TraceAlways(kTag, "### b22 [%d]", runner_.lastWords().shutterMoved());
  if (result == 0) return 0;

  const auto open = look();
  const auto outcome = outcomeOf(open);
  TraceAlways(kTag, "Shutter Status [%d]", static_cast<int>(open.decisive().state));
  switch (outcome) {
    case OpenOutcome::Unclear:
      TraceError(kTag, "Fail to OpenShutter. Offline!! Return WFS_ERR_CDM_PRERRORUNKNOWN");
      return xfs::kPresentUnknown;
    case OpenOutcome::NotesUntouched:
      TraceError(kTag, "Fail to OpenShutter. The shutter is never opened. Return WFS_ERR_CDM_PRERRORNOTIEMS.");
      runner_.addStatusFlags(kCommandFailed);
      return xfs::kPresentNoItems;
    case OpenOutcome::NotesWithinReach:
    case OpenOutcome::NotesLeft:
      TraceError(kTag, "Fail to OpenShutter. Some note can be stolen. Return WFS_ERR_CDM_PRERRORITEMS.");
      return xfs::kPresentItemsLeft;
    case OpenOutcome::IsOpen:
      TraceWarning(kTag, "Fail to OpenShutter. But shutter is open. Return SUCCESS. [%d]", result);
      break;
    case OpenOutcome::NotesTaken: TraceWarning(kTag, "Fail to OpenShutter. But Media is taken. Return SUCCESS."); break;
  }
  if (!outer_->isFitted() && open.slot == kSlotEmpty) host_.options.SetCloseShutterPending(true);
  return 0;
}

OpenOutcome Shutters::judgeFailure() { return outcomeOf(look()); }

FailedOpen Shutters::look() {
  using enum FailedOpen::Moved;
  FailedOpen open{.outerFailed = outerFailed_};
  if (outer_->isFitted()) {
    // One that wasn't asked hasn't opened. Of a shutter with a library of its own nobody knows.
    const bool neverOpened = outerFailed_ ? outer_->hasNeverOpened() : isOnLink(outer_->kind());
    open.outer = {outer_->state(), neverOpened ? No : Untold};
  } else {
    open.outer.state = kShutterOpen;
    const bool isTold = device_.isAtLeast(kTellsMoves) && control_.isOpenAnswered();
    open.inner.moved = !isTold ? Untold : control_.mayHaveOpened() ? Yes : No;
  }
  SensorRecord sensors;
  if (sealed_)
    sensors = *sealed_;
  else if (control_.readSensors(sensors) != 0)
    return open;
  open.inner.state = sensors.innerShutterOpen() ? kShutterOpen : kShutterClosed;
  open.slot = sensors.notesInSlot() ? kSlotNotEmpty : kSlotEmpty;
  return open;
}

int Shutters::close(std::uint16_t position, bool byMode, bool checkOuter) {
  constexpr std::string_view kOuterFailed = "Fail to _CloseOutterShutter with return=%d";
  const auto& options = host_.options;
  if (options.GetCurrentCommand() >= xfs::kCimCashInStart && isCashInActive()) {
    TraceAlways(kClose, ">>> Check Folding Note ... <<<");
    position |= kHandBack;  // with a high byte the device looks for one
  }
  if (closesInnerFirst(checkOuter)) {
    const int inner = closeInner(position);
    const int outer = TraceFailure(kClose, kOuterFailed, outer_->close());
    return inner != 0 ? inner : outer;
  }
  if (const int result = TraceFailure(kClose, kOuterFailed, outer_->close())) {
    if (options.GetCloseShutter4Error()) closeInner(position);
    return result;
  }
  // The inner one stays open over a skewed note: the customer may still pull it.
  if ((position & kInputSide || !byMode) && hasSkewedNote(0)) return 0;
  if (isOnLink(outer_->kind()) && !options.GetCloseShutter4HWErrorDone() && hasSkewedNote(0))
    return xfs::kHardwareError;
  return closeInner(position);
}

bool Shutters::closesInnerFirst(bool checkOuter) {
  constexpr std::uint32_t kByNotes = 0, kInnerFirst = 1;
  const auto kind = outer_->kind();
  const auto sequence = host_.options.GetShutterCloseSequence();
  if (kind == OuterKind::None) return false;
  if (sequence != kByNotes) return sequence == kInnerFirst;
  if (!checkOuter || kind == OuterKind::Usb || !hasSkewedNote(0)) return false;
  return kind == OuterKind::Tessly || outer_->sensors().value_or(OuterSensors())[0] & 0x01;  // it stands open
}

int Shutters::closeInner(std::uint16_t position) {
  return TraceFailure(kClose, "Fail to _CloseShutter with return=%d", control_.closeShutter(position, 0, true));
}

// In place of an initialise. A shutter that can't be read isn't taken for closed.
int Shutters::closeForReset() {
  constexpr std::string_view kTag = "CMarsk::Reset";
  if (outer_->state() != kShutterClosed)
    if (const int result = TraceFailure(kTag, "Failed to _CloseOutterShutter with error=[%d]", outer_->close()))
      return result;
  if (const int result = TraceFailure(kTag, "Shutter failed to open-close check=%d", outer_->check())) return result;
  return status_.innerShutter() == kShutterClosed ? 0 : closeInner(kPlainMove);
}

int Shutters::closeIfResetSet() {
  if (outer_->resetSetting() != 1) return 0;
  if (outer_->state() == kShutterOpen)
    if (const int result = outer_->close()) return result;
  return status_.innerShutter() == kShutterOpen ? closeInner(kPlainMove) : 0;
}

int Shutters::checkBeforeDispense() {
  const auto check = host_.options.GetVornShutterOpenCheck();
  if (check == 0 || !device_.isAtLeast("011014")) return 0;
  return TraceFailure("CMarsk::OpenShutterCheck", "Fail to _CloseShutter with return=%d",
                      control_.closeShutter(0, static_cast<Byte>(check), true));
}

bool Shutters::isCloseRequired() const { return device_.get().extendedClose && runner_.lastWords().closeRequired(); }

bool Shutters::hasSkewedNote(int type) {
  SensorRecord sensors;
  if (control_.readSensors(sensors) != 0) return false;
  if (!sensors.innerShutterOpen()) type = 0;
  const bool skewed = sensors.skewedNotes() || (type != 0 && sensors.any(3, 0x20));
  const std::lock_guard lock(mutex_);
  const bool changed = (sensors[2] ^ lastSkew_[2]) & 0x07 || (sensors[3] ^ lastSkew_[3]) & 0x20;
  if (skewed && changed) TraceAlways("CMarsk::CashInSkewNote", "<-- Type %d Skew Note!!", type);
  lastSkew_ = sensors;
  return skewed;
}
