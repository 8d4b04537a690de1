#include "device-control/recycler/operations/recovery.h"

#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr std::string_view kTag = "CMarsk::Reject";
using Kind = ControlCommands::InitialiseKind;

}  // namespace

Recovery::Recovery(const Context& context, ControlCommands& control, DispenseCommands& dispense, OperationState& state)
    : host_(context.host), runner_(context.runner), control_(control), dispense_(dispense), state_(state) {}

int Recovery::Reject() {
  const auto& options = host_.options;
  state_.lastDispensed = {};
  state_.dispensing = false;
  if (runner_.statusFlags() != 0) {
    // During a dispense or test the value 3 stands for 0: speed goes before the quality of what is read on the notes.
    const auto command = options.GetCurrentCommand();
    const bool payout = command == xfs::kCdmDispense || command == xfs::kCdmTestCashUnits;
    const bool readsNotes =
        options.GetBetterNoteInfoThanErrRate() != 0 && !(payout && options.GetBetterNoteInfoThanErrRateRaw() == 3);
    if (const int result = TraceFailure(kTag, "Failed to _Initialize with return=[%d]",
                                        control_.initialise(readsNotes ? Kind::Full : Kind::Normal, true)))
      return result;
  }
  if (runner_.statusFlags() & kOutOfPosition)
    if (const int result = TraceFailure(kTag, "Fail to _Retract with return=%d", dispense_.retract(kAreaReject, true)))
      return result;
  if (const int result =
          TraceFailure(kTag, "Fail to _Retract with return=%d", clearSlot(options.GetSerialNumber() ? 1 : 2)))
    return result;
  if (options.GetThread4Ready() & 0x2) return 0;
  return TraceFailure(kTag, "Failed to _Ready with return=%d", control_.ready(0));
}

int Recovery::clearSlot(int attempts) {
  SensorRecord sensors;
  if (const int result = TraceFailure(kTag, "Fail to _Sensor with return=%d", control_.readSensors(sensors)))
    return result;
  for (int attempt = 1; attempt <= attempts; ++attempt) {
    // After a failed command the sensors alone aren't believed.
    if (!(runner_.statusFlags() & kCommandFailed) && !sensors.notesInSlot()) {
      TraceAlways(kTag, "OutputPosition is Empty!!(%d)", attempt);
      return 0;
    }
    if (const int result = retractFromSlot()) return result;
    if (const int result =
            TraceFailure(kTag, "Failed to _Retract with return=%d", dispense_.retract(kAreaReject, true)))
      return result;
    if (const int result = TraceFailure(kTag, "Fail to _Sensor with return=%d", control_.readSensors(sensors)))
      return result;
  }
  if (!sensors.notesInSlot()) return 0;
  // Another payout would go on top of them.
  TraceError(kTag, "Notes are still in the slot after %d attempts", attempts);
  return xfs::kHardwareError;
}

// With recovery attempts the device is initialised while it says that more notes remain.
int Recovery::retractFromSlot() {
  const int most = static_cast<int>(host_.options.GetAttemptCount4CSMRT());
  for (int attempt = 0;; ++attempt) {
    if (const int result =
            TraceFailure(kTag, "Fail to _RetractFromCSM with return=%d", dispense_.retractFromSlot(attempt == 0)))
      return result;
    if (most == 0) return 0;
    if (!runner_.lastWords().moreInSlot()) {
      TraceAlways(kTag, "# Finish _RetractFromCSM Count:%d", attempt + 1);
      return 0;
    }
    if (attempt == most) {
      TraceWarning(kTag, ">>> End of recovery and continue to go...");
      return 0;
    }
    if (const int result =
            TraceFailure(kTag, "Fail to _Initialize with return=%d", control_.initialise(Kind::Full, false)))
      return result;
    TraceAlways(kTag, "_Initialize Recovery Count:%d", attempt + 1);
  }
}
