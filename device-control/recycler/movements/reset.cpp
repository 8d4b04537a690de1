#include "device-control/recycler/movements/reset.h"

#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/recycler/units/cassette_ids.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr std::string_view kTag = "CMarsk::Reset";

// False: there is no such cassette, or nothing was the matter.
bool releaseOverflowOf(OperationRecord& operationRecord) {
  const auto record = operationRecord.access();
  const auto place = UnitRoles(*record).overflow();
  if (!place) return false;
  if (!OutOfService::released(record->physicalUnits[*place])) return false;
  record.commit();
  return true;
}

}  // namespace

Resetter::Resetter(const Context& context, CommandSet& commands, Initialiser& initialiser, Recovery& recovery,
                   Shutters& shutters, UnitChecks& checks)
    : host_(context.host),
      runner_(context.runner),
      units_(context.units),
      state_(context.state),
      link_(commands.link),
      control_(commands.control),
      initialiser_(initialiser),
      recovery_(recovery),
      shutters_(shutters),
      checks_(checks),
      serials_(commands.serials) {}

int Resetter::Reset(std::uint8_t mode, bool retracts, const RetractRequest& request) {
  const auto options = recoveryOptions(mode, request.area);
  state_.dispensePrepared = false;
  state_.levels.setP6Event(false);
  state_.dispensing = state_.cashInOpen = false;
  serials_.ResetSerialInfoFile(SerialReset::Always);
  const bool wasCleared = state_.recovery.fetch_and(~(OperationState::kConfigured | OperationState::kUnitsMatch)) &
                          OperationState::kPathCleared;
  if (const int result = wasCleared ? shutters_.closeForReset() : initialise(retracts, request.area, options))
    return result;
  state_.recovery |= OperationState::kPathCleared;

  int result = releaseOverflow();
  checks_.CheckChangedCashUnit();
  if (result == 0) result = retracts ? retract(mode, request, options, wasCleared) : leaveInSlot(mode);
  if (result == 0) result = makeReady(!retracts && !(wasCleared && recovery_.isReadySkipped()));
  if (result == 0) {
    releaseBins(mode);
    result = forgetErrors();
  }
  if (result == 0)
    result = TraceFailure(kTag, "Failed to CheckCashUnitInop with error=%d", checks_.CheckCashUnitInop());
  if (result != 0) {
    state_.recovery &= ~OperationState::kPathCleared;
    return result;
  }
  if (!retracts) state_.lastFailures = 0;
  if (recovery_.isReadySkipped()) state_.recovery |= OperationState::kConfigured;
  if (!(runner_.statusFlags() & kUtcError)) return 0;
  TraceError(kTag, "Fail to UTCError");
  return xfs::kHardwareError;
}

// Notes that the cash-in side sends into the cassettes needn't be read again.
RecoveryOptions Resetter::recoveryOptions(std::uint8_t mode, std::uint16_t code) const {
  const auto& settings = host_.options;
  auto options = RecoveryOptions::of(settings);
  if (code != kToCassette || (mode != 0 && !(mode & kResetCashInDefault))) return options;
  if (settings.GetBetterNoteInfoThanErrRateRaw() == RecoveryOptions::kExceptOwnNotes) return {};
  if (settings.GetStackOptionOnReset() == 1) options.readsNotes = 0;
  return options;
}

int Resetter::initialise(bool retracts, std::uint16_t code, const RecoveryOptions& options) {
  if (!retracts || options.readsNotes == RecoveryOptions::kAlways ||
      (options.readsNotes == RecoveryOptions::kAfterError && runner_.statusFlags() != 0))
    state_.fullInitialise = true;
  state_.initialiseRequired = true;  // also after that of a reject: notes have moved since
  const int result = TraceFailure(kTag, "Failed to _InitializeDevice with return=[%d]",
                                  initialiser_.Initialize(false, code == kToRejectUnit));
  if (result != 0) state_.fullInitialise = false;
  return result;
}

// Notes of a failed payout or store are the bank's own: without a word from the terminal they count as rejected.
int Resetter::retract(std::uint8_t mode, RetractRequest request, const RecoveryOptions& options, bool wasCleared) {
  if (mode & kResetDispenserDefault &&
      state_.lastFailures & (OperationState::kDispenseFailed | OperationState::kStoreFailed)) {
    TraceAlways(kTag, "Failed to dispense or store");
    request.area = kToRejectUnit;
  }
  const int result =
      TraceFailure(kTag, "Failed to Retract with return=%d", recovery_.Retract(request, options, wasCleared));
  if (result == 0) TraceAlways(kTag, "It doesn't need Ready");
  return result;
}

int Resetter::leaveInSlot(std::uint8_t mode) const {
  TraceAlways(kTag, mode & kResetByDispenser ? "## Outputposition CDM" : "## Outputposition CIM");
  if (runner_.notePlaces().escrow != Notes::Some) return 0;
  TraceError(kTag, "Notes are still in the escrow");
  return xfs::kHardwareError;
}

// Nothing moves over notes in the slot.
int Resetter::makeReady(bool sendsReady) {
  constexpr std::uint32_t kNoReadyAfterReset = 0x8;  // of dwThread4Ready
  if (runner_.notePlaces().slot == Notes::Some) return 0;
  if (const int result =
          TraceFailure(kTag, "Failed to VornOpenShutterCheck with return=%d", shutters_.checkBeforeDispense()))
    return result;
  if (!sendsReady || host_.options.GetThread4Ready() & kNoReadyAfterReset) return 0;
  return TraceFailure(kTag, "Failed to _Ready with return=%d", control_.ready(0));
}

// With dwCuOKIfMANIP4RTRJ the units that only take notes need no exchange after they were pulled.
void Resetter::releaseBins(std::uint8_t mode) {
  if (!host_.options.GetCuOKIfMANIP4RTRJ()) return;
  const bool rejectToo = mode & kResetByDispenser || mergesRetracts(units_.roles().mode());
  const auto record = units_.record().access();
  for (auto place = rejectToo ? kRejectUnit : kRetractUnit; place < kUnits; ++place)
    OutOfService::released(record->physicalUnits[place]);
  record.commit();
}

// With the same option, the cassette that is shown together with the reject unit needs no exchange either. The device
// may use it again. When the configuration is the first to see another cassette there, it marks that one, and a second
// pass releases it.
int Resetter::releaseOverflow() {
  if (!host_.options.GetCuOKIfMANIP4RTRJ()) return 0;
  for (int pass = 0; pass < 2 && releaseOverflowOf(units_.record()); ++pass)
    if (const int result =
            TraceFailure(kTag, "Fail to ConfigureCashInit with return=%d", initialiser_.ConfigureCashInit()))
      return result;
  return 0;
}

// Three errors are about what is in the device, and stay until that is put right: cassette IDs, notes in the units
// that no service sees, and cassettes that differ from the settings.
int Resetter::forgetErrors() {
  if (units_.hasCassetteIdError()) {
    runner_.clearStatusFlags(0xFF);
    runner_.addStatusFlags(kCassetteIdFlag);
    reportCassetteIdError(host_.errors, link_.GetErrorCode());
    return xfs::kHardwareError;
  }
  const bool utcError = runner_.statusFlags() & kUtcError;
  runner_.clearStatusFlags(static_cast<std::uint8_t>(~(utcError ? kUtcError : kCassettesChanged)));
  if (utcError) host_.errors.report(xfs::kCimStatus, kLogicalUtcError);
  if (runner_.statusFlags() == 0) {
    host_.errors.report(xfs::kCdmStatus, kNoError, "System OK!");
    if (host_.extraValues.of(xfs::kCimStatus).contains("ErrorCode")) host_.errors.publish(xfs::kCimStatus, kNoError);
  }
  link_.ResetErrorCode();
  return 0;
}
