#include "device-control/recycler/operations/shutters.h"

#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

Shutters::Shutters(const Context& context, ControlCommands& control, DeviceStatus& status, OperationState& state)
    : host_(context.host),
      device_(context.facts),
      runner_(context.runner),
      control_(control),
      status_(status),
      state_(state) {}

int Shutters::open(std::uint16_t position, bool adjustError) {
  if (position & 0xFF) {
    TraceError("CMarsk::OpenShutter", "The cash-in side isn't available yet");
    return xfs::kUnsupportedCommand;
  }
  bool outer = position != 0;
  if (!outer) {
    DEVICESTATUS status;
    status_.read(status);
    outer = !isEmpty(status.input);
  }
  state_.opensShutter = true;
  int result = TraceFailure("CMarsk::OpenShutter", "Fail to _OpenShutter with return=%d",
                            control_.openShutter(false, outer, 0, !adjustError));
  if (adjustError) result = judgeOpen(result);
  if (result != 0) state_.opensShutter = false;
  return result;
}

bool Shutters::isOpen() {
  DEVICESTATUS status;
  status_.read(status);
  return status.output.shutter == kShutterOpen;
}

int Shutters::judgeOpen(int result) {
  constexpr std::string_view kTag = "CMarsk::AdjustShutterError";
  const bool tellsMoves = device_.isAtLeast("011105");
  if (tellsMoves) TraceAlways(kTag, "### b22 [%d]", runner_.lastWords().shutterMoved());
  if (result == 0) return 0;

  const auto shutter = status_.innerShutter();
  TraceAlways(kTag, "Shutter Status [%d]", static_cast<int>(shutter));
  if (shutter == kShutterUnknown) {
    TraceError(kTag, "Fail to OpenShutter. Offline!! Return WFS_ERR_CDM_PRERRORUNKNOWN");
    return xfs::kPresentUnknown;
  }
  DEVICESTATUS status;
  status_.read(status);
  if (status.device == kDeviceOffline) return xfs::kPresentUnknown;  // it has gone between the two readings
  if (shutter == kShutterOpen) {
    TraceWarning(kTag, "Fail to OpenShutter. But shutter is open. Return SUCCESS. [%d]", result);
    if (isEmpty(status.output)) host_.options.SetCloseShutterPending(true);
    return 0;
  }
  if (isEmpty(status.output)) {
    TraceWarning(kTag, "Fail to OpenShutter. But Media is taken. Return SUCCESS.");
    host_.options.SetCloseShutterPending(true);
    return 0;
  }
  if (tellsMoves && !control_.mayHaveOpened()) {
    TraceError(kTag, "Fail to OpenShutter. The shutter is never opened. Return WFS_ERR_CDM_PRERRORNOTIEMS.");
    runner_.addStatusFlags(kCommandFailed);
    return xfs::kPresentNoItems;
  }
  TraceError(kTag, "Fail to OpenShutter. Some note can be stolen. Return WFS_ERR_CDM_PRERRORITEMS.");
  return xfs::kPresentItemsLeft;
}

// It stays open over a skewed note: the customer may still pull it.
int Shutters::close(std::uint16_t position, bool byMode) {
  if ((position & 0xFF || !byMode) && hasSkewedNote(0)) return 0;
  return TraceFailure("CMarsk::CloseShutter", "Fail to _CloseShutter with return=%d",
                      control_.closeShutter(position, 0, true));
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
