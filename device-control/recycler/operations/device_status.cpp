#include "device-control/recycler/operations/device_status.h"

#include <utility>

#include "device-control/recycler/booking/cash_in_rules.h"
#include "device-control/recycler/units/cassette_ids.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

DeviceStatus::DeviceStatus(const Context& context, CommandSet& commands)
    : host_(context.host),
      runner_(context.runner),
      device_(context.facts),
      link_(commands.link),
      control_(commands.control),
      outer_(commands.outer),
      units_(context.units),
      state_(context.state) {}

ShutterState DeviceStatus::innerShutter() {
  SensorRecord sensors;
  if (control_.readSensors(sensors) != 0) return kShutterUnknown;
  return sensors.innerShutterOpen() ? kShutterOpen : kShutterClosed;
}

std::string DeviceStatus::errorCode() const {
  if (units_.hasCassetteIdError()) return std::string(kCassetteIdError);
  const auto flags = runner_.statusFlags();
  if (host_.options.GetUseLogicalUTCError() != 0) {
    if (flags & kUtcError) return std::string(kLogicalUtcError);
  } else if (host_.options.IsHWErrorIfCSTChange() && flags & kCassettesChanged) {
    return "9510A00";
  }
  return link_.GetErrorCode();
}

DeviceStatus::Result DeviceStatus::read(DEVICESTATUS& status) {
  status = {};
  SensorRecord sensors;
  const auto unknownNotes = state_.unknownNotes.mark();
  // Both wait for a running command, so without a lock.
  const auto outerSensors = control_.readSensors(sensors) == 0 ? outer_->sensors() : std::nullopt;
  const std::lock_guard lock(mutex_);
  if (!outerSensors) return offline(status);
  runner_.setLinkLost(false);
  if (device_.get().lacksRejectUnit) sensors[8] &= 0xF5;  // the two sensors of a reject unit

  judgeNotes(sensors, status);
  judgeShutters(sensors, *outerSensors, status);
  judgePosition(sensors, status);
  units_.updateStatus(sensors);
  if (isUnitMissing()) state_.recovery &= ~(OperationState::kConfigured | OperationState::kUnitsMatch);
  const auto abnormal = abnormalMode(sensors);
  units_.record().access()->abnormalMode = abnormal;
  if (runner_.statusFlags() != 0 || abnormal != 0 || units_.hasCassetteIdError()) status.device = kDeviceError;

  auto result = kWorks;
  if (!sensors.notesInEscrow()) {
    state_.unknownNotes.forget(unknownNotes);
  } else if (state_.unknownNotes.stopDevice()) {
    status.cashInStacker = status.dispenseStacker = kStackerNotEmpty;
    result = kBlocked;
  }
  polls_.status = status;
  return result;
}

// Another one may come back in its place: the next exchange must read the units again.
bool DeviceStatus::isUnitMissing() const {
  const auto record = units_.record().access();
  return std::any_of(record->physicalUnits.begin(), record->physicalUnits.end(),
                     [](const PCUINFO& unit) { return unit.fwType != kNotFitted && unit.usPStatus == kUnitMissing; });
}

void DeviceStatus::judgeNotes(const SensorRecord& sensors, DEVICESTATUS& status) const {
  const auto places = runner_.notePlaces();
  const auto counted = GetCashInNoteTotal(*units_.record().access());
  const bool full = counted >= host_.options.GetMaxAcceptCount();
  const bool held = full || counted > 0 || places.escrow == Notes::Some;
  status.cashInStacker = full ? kStackerFull : held ? kStackerNotEmpty : kStackerEmpty;
  status.stackerItems = held ? kItemsOutOfReach : kItemsNone;

  const bool inPath = places.path == Notes::Some;
  status.output.transport = inPath ? kTransportInoperative : kTransportOk;
  status.output.transportStatus = inPath ? kPathNotEmpty : kPathEmpty;
  status.output.status = sensors.notesInSlot() ? kSlotNotEmpty : kSlotEmpty;
  status.dispenseStacker = sensors.notesInSlot() ? kStackerNotEmpty : kStackerEmpty;
  status.billReader = sensors.any(27, 0x10) ? kReaderInoperative : kReaderOk;
}

// Of a shutter with a library of its own the status shows only that it can't be read.
void DeviceStatus::judgeShutters(const SensorRecord& sensors, const OuterSensors& outerSensors, DEVICESTATUS& status) {
  const auto& options = host_.options;
  const auto kind = outer_->kind();
  const bool two = isOnLink(kind);
  const auto outer = two ? outerStateOf(kind, outerSensors) : OuterState();
  const bool jammed = options.GetUseShutterJammed() && (control_.shutterFailed() || outer_->hasFailed());
  const bool innerOpen = sensors.innerShutterOpen(), outerOpen = outer.open && !jammed;
  const bool open = two && options.GetDualShutterStatusOpen() == 1 ? innerOpen && outerOpen : innerOpen || outerOpen;
  status.output.shutter = jammed ? kShutterJammed : open ? kShutterOpen : kShutterClosed;
  status.output.hand = outer.hand || sensors.skewedNotes();
  status.input = status.output;  // one slot for both

  watchForcedOpen(innerOpen || outerOpen);
  host_.extraValues.publish(xfs::kCdmStatus, "VornShutter", innerOpen ? "OPEN" : "CLOSED");
  if (two) host_.extraValues.publish(xfs::kCdmStatus, "OuterShutter", outerOpen ? "OPEN" : "CLOSED");
}

void DeviceStatus::watchForcedOpen(bool open) {
  constexpr int kForced = 3;  // polls with a shutter that nobody has opened
  const bool wasOpen = std::exchange(polls_.wasOpen, open);
  if (!host_.options.GetHWErrorIfShutterOpen()) return;
  if (!open) {
    polls_.forcedOpen = 0;
    if (wasOpen) state_.opensShutter = false;
  } else if (!state_.opensShutter && polls_.forcedOpen < kForced) {
    TraceAlways("CMarsk::GetDeviceStatus", "Shutter open forcibly. count - %d", ++polls_.forcedOpen);
  }
  if (polls_.forcedOpen < kForced || runner_.statusFlags() != 0) return;
  runner_.addStatusFlags(kCommandFailed);
  TraceError("CMarsk::GetDeviceStatus", "HWError (Shutter open forcibly)");
  if (host_.errors.stored() == kNoError) host_.errors.report(xfs::kCdmStatus, "9513700", "Shutter open forcibly.");
}

void DeviceStatus::judgePosition(const SensorRecord& sensors, DEVICESTATUS& status) {
  status.devicePosition = sensors.outOfPosition() ? kNotInPosition : kInPosition;
  if (!sensors.outOfPosition()) return;
  state_.recovery = sensors.housingOpen() ? OperationState::kOutOfPosition : 0u;
  const auto mode = host_.options.GetHWErrorIfDeviceNotInPosition();
  if (mode == 0 || mode == 2)
    runner_.clearStatusFlags(kOutOfPosition);
  else
    runner_.addStatusFlags(kOutOfPosition);
}

// Bit 0: the main unit is in another mode than that for operation. Bit 1: a DIP switch has been on for a second.
std::uint32_t DeviceStatus::abnormalMode(const SensorRecord& sensors) {
  constexpr auto kSettled = std::chrono::seconds(1);
  const auto now = std::chrono::steady_clock::now();
  bool switched = false;
  if (sensors.any(29, 0x10) && device_.isAtLeast("010806")) {
    if (polls_.jamSince == decltype(polls_.jamSince)()) polls_.jamSince = now;
    switched = now - polls_.jamSince > kSettled;
  } else {
    polls_.jamSince = {};
  }
  return (sensors.any(21, 0x10) ? 1u : 0u) | (switched ? 2u : 0u);
}

DeviceStatus::Result DeviceStatus::offline(DEVICESTATUS& status) {
  host_.options.SetInitialInfoRequired(true);
  // Whatever is told of it, it may have been switched off.
  state_.initialiseRequired = true;
  state_.recovery = 0;
  const bool idle = !state_.dispensing && !state_.cashInOpen && !runner_.linkLost();
  if (host_.options.GetDisableIdleCheck() & 1 && idle) {
    status = polls_.status;
    return kOffline;
  }
  status = unknownStatus(kDeviceOffline);
  polls_.status = status;
  return kOffline;
}
