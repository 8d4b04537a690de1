#include "device-control/recycler/movements/dispense.h"

#include "device-control/recycler/movements/retracted_deposit.h"
#include "device-control/recycler/rules/note_owner.h"
#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/recycler/units/rule_options.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr std::string_view kTag = "CMarsk::Dispense";

}  // namespace

Dispenser::Dispenser(const Context& context, CommandSet& commands, Recovery& recovery, Shutters& shutters,
                     UnitChecks& checks)
    : context_(context),
      options_(context.host.options),
      units_(context.units),
      rotation_(context.rotation),
      runner_(context.runner),
      control_(commands.control),
      system_(commands.system),
      commands_(commands.dispense),
      recovery_(recovery),
      shutters_(shutters),
      checks_(checks),
      serials_(commands.serials),
      signatures_(commands.collector.signatures()),
      state_(context.state) {}

std::optional<DispensePlan> Dispenser::plan(const NoteCounts& requested) const {
  const bool helpsByCurrency = !UnitMapping(options_.GetConvPCU2LCU()).joinEqual && options_.GetDispenseType() != 0;
  if (helpsByCurrency) TraceNormal(kTag, "LCU:PCU = 1 : 1 & Dispense Type=%d(Currency)", options_.GetDispenseType());
  const PlanOptions options{
      .ignoresCounts = options_.GetEnableDispense4CountZero() != 0,
      .countsLogical = options_.GetDispensebyLCU() != 0,
      .helpsByCurrency = helpsByCurrency,
      .priorities = rotation_.isForDispenses() ? std::optional(rotation_.priorities()) : std::nullopt};
  return planDispense(requested, *units_.record().access(), options);
}

int Dispenser::Dispense(const NoteCounts& requested, bool continuation, Delivered& delivered) {
  TraceULongArray(kTag, "## Denomi ReqCount:", requested);
  if (stillWaits()) return xfs::kHardwareError;
  state_.dispensing = true;
  state_.lastFailures = 0;
  state_.items.clear();
  signatures_.deleteRetracted();
  serials_.ResetSerialInfoFile(SerialReset::Always);
  laterBundle_.reset();
  state_.recovery &= ~OperationState::kPathCleared;
  const auto planned = plan(requested);
  if (!planned) {
    TraceError(kTag, "### Not dispensable : Check the CashUnit Status & CashCount #");
    return xfs::kNotDispensable;
  }
  TraceULongArray(kTag, "## PCU ReqCount:", planned->notes);
  if (planned->priorities) rotation_.UpdateCstPriority(*planned->priorities);

  const DispenseOrder order{.notes = planned->notes,
                            .byUnit = planned->byUnit,
                            .continuation = continuation,
                            .prepared = state_.dispensePrepared};
  int result = TraceFailure(kTag, "Fail to _Dispense with return=%d", deliver(order, delivered));
  if (laterBundle_ && delivered.amount == 0 && !state_.waiting.isUntold) laterBundle_.reset();  // it was cleared away
  if (result == xfs::kSoftwareError || result == xfs::kInternalError) return result;            // nothing was sent
  if (const int checked =
          TraceFailure(kTag, "Failed to CheckCashUnitInop with error=%d", checks_.CheckCashUnitInop(true)))
    result = checked;
  if (result != 0) state_.lastFailures |= OperationState::kDispenseFailed;
  return result;
}

// The options say whether the notes of a payout that has gone wrong are cleared away at once.
int Dispenser::deliver(const DispenseOrder& order, Delivered& delivered) {
  constexpr std::string_view kCommandTag = "CMarsk::_Dispense";
  const auto outcome = commands_.dispense(order);
  // The notes of a pay-in may have gone with the rejected ones.
  if (runner_.notePlaces().escrow != Notes::Some) RetractedDeposit::abandon(context_);
  delivered = outcome.delivered;
  state_.waiting = {.notes = outcome.fromCassettes,
                    .isUntold = !outcome.isTold || (order.continuation && state_.waiting.isUntold),
                    .toldBefore = units_.record().access()->presentState};
  if (order.continuation) laterBundle_ = {delivered, false};
  const auto recoveryOptions = RecoveryOptions::of(options_);
  if (outcome.leftByError && options_.IsAutoRejectIfDispenseErr() && recovery_.rejectAfterFailure(recoveryOptions) == 0)
    delivered = {};
  if (!outcome.isShort) return outcome.code;

  if (options_.GetAutoReject() != 0) {
    TraceWarning(kCommandTag, "# AutoReject!");
    if (const int result = recovery_.retractAfterFailure(kToRejectUnit, recoveryOptions)) return result;
    if (!order.continuation) commands_.beginPresenting();
    delivered = {};
  }
  TraceError(kCommandTag, "## CashUnit Error!");
  return outcome.code;
}

void Dispenser::bookLaterBundle(bool presented) {
  if (laterBundle_ && std::exchange(laterBundle_->isBooked, presented) != presented)
    commands_.bookBundle(laterBundle_->notes, presented);
}

int Dispenser::Present() {
  constexpr std::string_view kPresentTag = "CMarsk::Present";
  if (!expectGiven()) return xfs::kInternalError;
  if (!state_.dispensing) laterBundle_.reset();
  bookLaterBundle(true);  // before the shutter opens: a kill must not deny it
  const bool locked = options_.GetShutterLockCheckInPresent() == 1;
  const int result =
      TraceFailure(kPresentTag, "Fail to OpenShutter with return=%d", shutters_.open(kPlainMove, locked));
  if (result != 0 && options_.GetAutoRetract() == 1) {
    TraceWarning(kPresentTag, "# AutoRetract!");
    retractUnpresented();
    return result;
  }
  bookOpening(!locked                          ? shutters_.shown()
              : result == xfs::kPresentNoItems ? kShutterClosed
                                               : kShutterOpen,
              result != 0);
  return result;
}

int Dispenser::OpenShutter(std::uint16_t position, bool adjustError) {
  const auto found = lookForWaiting();
  if (found == Found::Denied) return xfs::kHardwareError;
  if (found == Found::Nothing) {
    forgetPutAway();
    return shutters_.open(position, adjustError);
  }
  if (!expectGiven()) return xfs::kInternalError;
  bookLaterBundle(true);
  const int result = shutters_.open(position, adjustError);
  bookOpening(shutters_.shown(), result != 0);
  return result;
}

// The present state stays unclear unless all of them have come back. That can't be known of an untold payout, so it is
// doubted, too.
void Dispenser::retractUnpresented() {
  auto& waiting = state_.waiting;
  const bool waited = waiting.isDoubted = waiting.mayHaveNotes();
  // The retract may fail, too. A later bundle is on record together with those before it, and stays unclear then.
  waiting.isGiven |= waited && !laterBundle_ && mayBeGiven(shutters_.judgeFailure());
  shutters_.closeOuter();
  const int result = recovery_.retractAfterFailure(kToRetractUnit, RecoveryOptions::of(options_));
  if (!waited) return;  // they had been presented before
  const bool areBack = result == 0 && !recovery_.isNoteMissing();
  if (areBack && laterBundle_) {
    bookLaterBundle(false);
  } else if (areBack) {
    const auto record = units_.record().access();
    record->presentState = kNotPresented;
    record.commit();
  }
  laterBundle_.reset();
}

// A shutter that has failed may be shut over fewer notes than before. Then nobody denies the payout until they are
// counted: it is marked as doubted. No count could clear an untold payout, so that one needs no mark. Its state is told
// as unclear at once, unless a failed shutter tells that it hasn't moved.
void Dispenser::bookOpening(ShutterState shutter, bool failed) {
  auto& waiting = state_.waiting;
  const bool isJudged = failed && shutter == kShutterClosed && waiting.mayHaveNotes();
  const auto outcome = isJudged ? shutters_.judgeFailure() : OpenOutcome::NotesUntouched;
  const bool isUntouched = isJudged && outcome == OpenOutcome::NotesUntouched;
  waiting.isGiven |= mayBeGiven(outcome) || (waiting.isUntold && !isUntouched);
  if (shutter == kShutterOpen && waiting.hasNotes()) commands_.notePresented(std::exchange(waiting.notes, {}));
  // A device that has left meanwhile may have shown it.
  if (shutter != kShutterClosed || outcome == OpenOutcome::NotesTaken) laterBundle_.reset();
  bookLaterBundle(false);
  if ((laterBundle_ || waiting.isUntold) && waiting.isGiven) tellUnclear();
  waiting.isDoubted = waiting.hasNotes();
}

bool Dispenser::tellUnclear() {
  const auto record = units_.record().access();
  record->presentState = unclearPresent(options_);
  return record.commit();
}

// As a rule the front has written down already that the customer may have them now. But it goes by the looks at the
// sensors, and somebody at the cable can change those. False: the record can't be written.
bool Dispenser::expectGiven() {
  const bool isDenied = units_.record().access()->presentState == kNotPresented;
  const bool waits = state_.waiting.mayHaveNotes();
  state_.waiting.isUnseen = false;
  return !isDenied || !waits || tellUnclear();
}

Dispenser::Found Dispenser::lookForWaiting() {
  if (!state_.waiting.mayHaveNotes()) return Found::Nothing;
  SensorRecord sensors;
  if (control_.readSensors(sensors) != 0 || sensors.notesInSlot()) return Found::Payout;
  if (stillWaits()) return Found::Denied;
  state_.waiting = {};
  return Found::Nothing;
}

// The polls come in the clear. Somebody at the cable could have them show an empty slot, and the next customer would
// get this payout on top of his own. So the device is asked once more, over the secure channel. No answer is no
// "empty".
bool Dispenser::stillWaits() {
  if (!state_.waiting.hasNotes() || !system_.isSealed()) return false;
  const auto sealed = system_.sealedSensors();
  if (sealed && !sealed->notesInSlot()) return false;
  TraceError(kTag, "A payout still waits behind the shutter: a reset has to put it away");
  return true;
}

// Somebody may put notes in now: after a kill they must not pass for a payout that was put away before.
void Dispenser::forgetPutAway() {
  if (const auto record = units_.record().access(); !mayWait(*record)) return;
  commands_.beginPresenting();
}

NoteCounts Dispenser::waitingOnRecord() const {
  const auto record = units_.record().access();
  NoteCounts notes{};
  if (!mayWait(*record)) return notes;
  const auto& counts = record->presented.counts;
  for (std::size_t i = 0; i < std::min(counts.size(), record->cdmUnits.units.size()); ++i) {
    // Which of several cassettes has given them isn't on record: the first one stands for all.
    const auto cassettes = cassettesOf(record->cdmUnits.units[i], record->physicalUnits);
    if (!cassettes.empty()) notes[cassettes.front()] += static_cast<std::uint32_t>(counts[i]);
  }
  return notes;
}

void Dispenser::recall() {
  if (std::exchange(hasRecalled_, true)) return;
  state_.waiting.notes = waitingOnRecord();
  // No record tells whether a shutter has failed over them.
  state_.waiting.isDoubted = state_.waiting.isUnseen = state_.waiting.hasNotes();
}

// Calibrates by a dispense of its own: step 1 makes ready for it, step 2 ends it.
int Dispenser::Calibrate(int step) {
  constexpr std::string_view kCalibrateTag = "CMarsk::Calibrate";
  if (options_.GetSeperateDispenseReady() == 0 || (step != 1 && step != 2)) return xfs::kUnsupportedCommand;
  int result = 0;
  if (step == 1) {
    result = TraceFailure(kCalibrateTag, "Fail to _ReadyDispense with return=%d", commands_.readyDispense());
    state_.dispensePrepared = result == 0;
    return result;
  }
  if (!runner_.notePlaces().any())
    result = TraceFailure(kCalibrateTag, "Fail to _Ready with return=%d", control_.ready(0));
  if (result == 0) state_.dispensePrepared = false;
  return result;
}

int Dispenser::PrepareDispense() {
  return TraceFailure("CMarsk::PrepareDispense", "Fail to _ReadyDispense with return=%d", commands_.readyDispense());
}

int Dispenser::Ready() {
  constexpr Byte kAfterPayout = 129;
  state_.waiting = {};
  state_.dispensing = false;
  return TraceFailure("CMarsk::Ready", "Fail to _Ready with return=%d", control_.ready(kAfterPayout));
}

void Dispenser::BeginCommand(int command) {
  if (command / 100 == 3) state_.dispensing = false;
}
