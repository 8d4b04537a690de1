#include "device-control/recycler/movements/recovery.h"

#include <numeric>

#include "device-control/recycler/booking/cash_in_rules.h"
#include "device-control/recycler/movements/retracted_deposit.h"
#include "device-control/recycler/units/rule_options.h"
#include "device-control/recycler/units/unit_table.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr std::string_view kReject = "CMarsk::Reject", kRetract = "CMarsk::Retract";
constexpr std::uint32_t kNoReadyAfterReject = 0x2, kNoReadyAfterRetract = 0x4;  // bits of dwThread4Ready
using Kind = ControlCommands::InitialiseKind;
using Way = RetractPlan::Way;

class WithoutSerialRecords {
 public:
  explicit WithoutSerialRecords(OperationState& state) : state_(state) { state_.recordsSerials = false; }
  ~WithoutSerialRecords() { state_.recordsSerials = true; }

 private:
  OperationState& state_;
};

}  // namespace

RecoveryOptions RecoveryOptions::of(const CQelVornProperty& options) {
  const auto command = options.GetCurrentCommand();
  const bool ownNotes = command == xfs::kCdmDispense || command == xfs::kCdmTestCashUnits;
  if (ownNotes && options.GetBetterNoteInfoThanErrRateRaw() == kExceptOwnNotes) return {};
  return {.readsNotes = options.GetBetterNoteInfoThanErrRate(),
          .stopsAtUnknown = options.GetDeviceStopIfUnknownDetected4RT() == 1};
}

Recovery::Recovery(const Context& context, CommandSet& commands, UnitChecks& checks)
    : context_(context),
      options_(context.host.options),
      runner_(context.runner),
      units_(context.units),
      state_(context.state),
      control_(commands.control),
      system_(commands.system),
      commands_(commands.retract),
      checks_(checks),
      serials_(commands.serials),
      signatures_(commands.collector.signatures()) {}

int Recovery::Reject(const RecoveryOptions& options) {
  state_.recovery &= ~OperationState::kPathCleared;
  if (state_.recordsSerials) state_.dispensing = false;
  state_.levels.beginOperation();
  RetractedDeposit::abandon(context_);
  const auto before = units_.table();
  expectWaiting();
  const int result = rejectNotes(options);
  if (result == 0) {
    const auto back = units_.takenIn() - state_.waiting.tries->takenIn;
    judgeWaiting(back);
    forgetWaiting(back);
  }
  serials_.ReportRejectedNoteValues(before);
  return result;
}

int Recovery::rejectNotes(const RecoveryOptions& options) {
  const auto plan = planReject(retractOptions());
  if (runner_.statusFlags() != 0)
    if (const int result = TraceFailure(kReject, "Failed to _Initialize with return=[%d]",
                                        control_.initialise(options.readsNotes ? Kind::Full : Kind::Normal, true)))
      return result;
  if (const int result = look(kReject)) return result;
  int result = mayBeThere(runner_.notePlaces().escrow) ? retractFromEscrow(plan) : 0;
  if (result == 0) result = clearSlot(kReject, plan, options);
  if (result != 0) return TraceFailure(kReject, "Fail to _Retract with return=%d", result);
  if (options_.GetThread4Ready() & kNoReadyAfterReject) return 0;
  return TraceFailure(kReject, "Failed to _Ready with return=%d", control_.ready(0));
}

int Recovery::Retract(const RetractRequest& request, const RecoveryOptions& options, bool wasCleared) {
  if (state_.recordsSerials) state_.dispensing = state_.cashInOpen = false;
  if (state_.recordsSerials) state_.items.clear();
  serials_.ResetSerialInfoFile(SerialReset::BeforeRetract);
  state_.cashIn.counted = false;
  const auto before = units_.table();
  expectWaiting();
  RetractPlan plan;
  int result = options_.IsUseRecycleUnitWhenCashIn() ? checks_.SetCashInInhibit(false)
               : request.area == kToCassette         ? checks_.sendInhibitMask()
                                                     : 0;
  if (result == 0) result = planFor(request.area, plan);
  if (result == 0) {
    RetractedDeposit deposit(context_, plan.way == Way::ToArea, request.ofPayIn);
    state_.levels.beginOperation();
    state_.levels.beginTransaction();
    signatures_.beginCounting();
    seenInEscrow_.reset();
    result = takeBack(request.area, plan, options, wasCleared);
    deposit.end(result, seenInEscrow_);
  }
  if (result == 0) {
    const auto outside = plan.way != Way::ToArea && seenInEscrow_ ? seenInEscrow_->total() : 0;
    const auto back = units_.takenIn() - state_.waiting.tries->takenIn + outside;
    judgeWaiting(back);
    if (plan.way != Way::BackToSlot) forgetWaiting(back);
    if (plan.way == Way::StayInEscrow && seenInEscrow_) state_.cashIn.retracted = outside;
  }
  serials_.ReportRejectedNoteValues(before);
  // Notes may have stopped anywhere: the next retract or reset begins with an initialise.
  if (result != 0) state_.recovery &= ~OperationState::kPathCleared;
  return result;
}

std::optional<std::int64_t> Recovery::countedInEscrow() const {
  const auto& escrow = state_.cashIn;
  if (runner_.notePlaces().escrow != Notes::Some) return 0;
  if (escrow.hasUntold || escrow.accepted.empty()) return {};
  return escrow.retracted.value_or(escrow.accepted.total());
}

void Recovery::beginTries() {
  if (!state_.waiting.tries) state_.waiting.tries = {.takenIn = units_.takenIn(), .inEscrow = countedInEscrow()};
}

// A shutter has failed over them. Until they are counted, the record must not deny that the customer has some: the
// service may be killed.
void Recovery::expectWaiting() {
  beginTries();
  auto& waiting = state_.waiting;
  waiting.isUnseen = false;
  const auto record = units_.record().access();
  if (!waiting.isDoubted || record->presentState != kNotPresented) return;
  waiting.isGiven = true;
  record->presentState = unclearPresent(options_);
  record.commit();
}

// Fewer have come back than waited when he has got hold of some. Nobody knows what he has then, nor when others have
// come back with them.
void Recovery::judgeWaiting(std::int64_t back) {
  auto& waiting = state_.waiting;
  const auto inEscrow = std::exchange(waiting.tries, {})->inEscrow;
  isNoteMissing_ = waiting.isDoubted && (waiting.isUntold || !inEscrow || back != waiting.total() + *inEscrow);
  if (isNoteMissing_) TraceWarning(kRetract, "Other notes have come back than were paid out");
  const bool wasGiven = waiting.isDoubted && std::exchange(waiting.isGiven, false);
  if (!isNoteMissing_ && !wasGiven) return;
  const auto record = units_.record().access();
  record->presentState = isNoteMissing_ ? unclearPresent(options_) : waiting.toldBefore;
  record.commit();
}

// The looks at the slot come in the clear: where they have shown nothing, notes may have stayed.
void Recovery::forgetWaiting(std::int64_t back) {
  const bool areBack = back >= state_.waiting.total();
  state_.waiting = {.notes = areBack || !system_.isSealed() ? NoteCounts() : state_.waiting.notes};
}

int Recovery::rejectAfterFailure(const RecoveryOptions& options) {
  const WithoutSerialRecords automatic(state_);
  return Reject(options);
}

int Recovery::retractAfterFailure(std::uint16_t code, const RecoveryOptions& options) {
  const WithoutSerialRecords automatic(state_);
  return Retract({.area = code, .ofPayIn = false}, options);
}

int Recovery::takeBack(std::uint16_t code, const RetractPlan& plan, const RecoveryOptions& options, bool wasCleared) {
  if (plan.way == Way::StayInEscrow) state_.recovery &= ~OperationState::kPathCleared;

  bool initialised = false;
  if (const int result = clearPath(plan, options, initialised)) {
    state_.lastFailures |= OperationState::kRetractFailed;
    return result;
  }
  if (const int result = look(kRetract)) return result;
  if (const int result = TraceFailure(kRetract, "Fail to _Retract with return=%d", clearEscrow(code, plan, options)))
    return result;
  if (const int result = clearSlot(kRetract, plan, options)) return result;

  if (options_.GetThread4Ready() & kNoReadyAfterRetract || code == kToEscrow) return 0;
  if (isReadySkipped() && initialised && wasCleared && runner_.statusFlags() == 0) return 0;
  const int result = TraceFailure(kRetract, "Failed to _Ready with return=%d", control_.ready(0));
  if (result != 0) state_.lastFailures |= OperationState::kRetractFailed;
  return result;
}

RetractOptions Recovery::retractOptions() const {
  return {.command = options_.GetCurrentCommand(),
          .mode = units_.roles().mode(),
          .p6 = options_.GetP6Control() != 0,
          .readsSerialNumbers = options_.GetSerialNumber() != 0,
          .backToSlot = options_.IsRetractToCSM(),
          .staysInEscrow = options_.IsRetractToCSMMode2(),
          .resetSparesCassettes = options_.GetStackOptionOnReset() == 1,
          .fillsEqually = options_.GetEqualStack4RT() != 0,
          .rejectsIfFull = options_.GetRtToRjcIfBinFull() != 0};
}

// Sensors that can't be read end only a forced retract; any other one takes the box for empty.
int Recovery::planFor(std::uint16_t code, RetractPlan& plan) {
  SensorRecord sensors;
  const int read = control_.readSensors(sensors);
  if (read != 0 && options_.GetForceRetract()) return TraceFailure(kRetract, "Fail to _Sensor with return=%d", read);
  const auto units = units_.table();
  plan = planRetract(code, {units, maximaOf(options_), read == 0 ? std::optional(sensors) : std::nullopt},
                     retractOptions());
  TraceAlways(kRetract, "RetractArea=%X", plan.area);
  return 0;
}

// After an error the parts of the device stand anywhere. A forced retract also looks for notes that nothing shows.
int Recovery::clearPath(const RetractPlan& plan, const RecoveryOptions& options, bool& initialised) {
  if (runner_.statusFlags() == 0 || state_.recovery & OperationState::kPathCleared) {
    const auto places = runner_.notePlaces();
    initialised = options_.GetForceRetract() && !mayBeThere(places.slot) && !mayBeThere(places.escrow);
    if (!initialised) return 0;
    return TraceFailure(kRetract, "Failed to _Initialize for force retract with return=[%d]",
                        control_.initialise(Kind::Normal, plan.toStacker));
  }
  initialised = true;
  const auto kind = options.readsNotes || plan.way != Way::ToArea ? Kind::Full : Kind::Normal;
  const int result =
      TraceFailure(kRetract, "Failed to _Initialize with return=[%d]", control_.initialise(kind, plan.toStacker));
  if (result == 0 && plan.way != Way::StayInEscrow) state_.recovery |= OperationState::kPathCleared;
  return result;
}

// Its notes go to their area, or into the slot when the bill checker is to see them.
int Recovery::clearEscrow(std::uint16_t code, const RetractPlan& plan, const RecoveryOptions& options) {
  if (!mayBeThere(runner_.notePlaces().escrow)) return 0;
  const bool readsThem = !(state_.recovery & OperationState::kPathCleared) &&
                         options.readsNotes == RecoveryOptions::kAlways && code != kToEscrow;
  if (readsThem || plan.way != Way::ToArea) return control_.initialise(Kind::Full, plan.toStacker);
  return retractFromEscrow(plan);
}

// What no count has told there, such as the pay-in of an earlier run, the units tell as it comes in.
int Recovery::retractFromEscrow(const RetractPlan& plan) {
  auto& tries = *state_.waiting.tries;
  const bool tellsIt = !std::exchange(tries.isEscrowMoved, true) && !tries.inEscrow;
  const auto before = units_.takenIn();
  const int result = commands_.retract(plan.escrowArea, plan.toStacker);
  if (result == 0 && tellsIt) tries.inEscrow = units_.takenIn() - before;
  return result;
}

int Recovery::clearSlot(std::string_view tag, const RetractPlan& plan, const RecoveryOptions& options) {
  for (int attempt = 1; attempt <= plan.attempts; ++attempt) {
    if (!mayBeThere(runner_.notePlaces().slot)) {
      TraceAlways(tag, "OutputPosition is Empty!!(%d)", attempt);
      break;
    }
    if (const int result = retractFromSlot(tag, options)) return result;
    if (const int result = TraceFailure(tag, "Failed to _Retract with return=%d", putAway(plan))) return result;
    if (const int result = look(tag)) return result;
  }
  const auto places = runner_.notePlaces();
  const bool inSlot = places.slot == Notes::Some;
  if (plan.way != Way::ToArea || (!inSlot && places.escrow != Notes::Some)) return 0;
  // Another payout would go on top of them.
  TraceError(tag, "Notes are still in the %s", inSlot ? "slot" : "escrow");
  return xfs::kHardwareError;
}

// With recovery attempts the device is initialised while it says that more notes remain.
int Recovery::retractFromSlot(std::string_view tag, const RecoveryOptions& options) {
  const int most = static_cast<int>(options_.GetAttemptCount4CSMRT());
  const auto levels = state_.levels.copy();
  for (int attempt = 0;; ++attempt) {
    const auto outcome = commands_.retractFromSlot(
        {.firstAttempt = attempt == 0, .stopsAtUnknown = options.stopsAtUnknown, .booksLevels = tag == kRetract});
    seenInEscrow_ = outcome.escrow;
    if (const int result = TraceFailure(tag, "Fail to _RetractFromCSM with return=%d", outcome.code)) return result;
    if (most == 0) return 0;
    if (!runner_.lastWords().moreInSlot()) {
      TraceAlways(tag, "# Finish _RetractFromCSM Count:%d", attempt + 1);
      return 0;
    }
    if (attempt == most) {
      TraceWarning(tag, ">>> End of recovery and continue to go...");
      return 0;
    }
    if (const int result =
            TraceFailure(tag, "Fail to _Initialize with return=%d", control_.initialise(Kind::Full, false)))
      return result;
    state_.levels.restore(levels);  // all notes lie in the slot again
    TraceAlways(tag, "_Initialize Recovery Count:%d", attempt + 1);
  }
}

// What has just come from the slot into the escrow.
int Recovery::putAway(const RetractPlan& plan) {
  if (plan.way == Way::ToArea) return commands_.retract(plan.area, plan.toStacker, true);
  if (plan.way == Way::BackToSlot) return control_.initialise(Kind::Full, plan.toStacker);
  TraceAlways(kRetract, "retract to staker. result=%d", 0);
  return 0;
}

// For the runner's verdict.
int Recovery::look(std::string_view tag) {
  SensorRecord sensors;
  return TraceFailure(tag, "Fail to _Sensor with return=%d", control_.readSensors(sensors));
}

bool Recovery::isReadySkipped() const {
  return options_.IsReduceSettingCstInfoTime() && xfs::isReset(options_.GetCurrentCommand());
}
