#include "device-control/recycler/operations/connection.h"

#include <utility>

#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

Connection::Connection(const Context& context, CommandSet& commands, Ticker& ticker)
    : host_(context.host),
      units_(context.units),
      link_(commands.link),
      system_(commands.system),
      outer_(commands.outer),
      ticker_(ticker),
      serials_(commands.serials),
      collector_(commands.collector) {}

int Connection::connect() {
  collector_.files().cleanUpSoon();
  if (units_.load() == OperationRecord::Load::kUnavailable) {
    TraceError("CMarsk::ConnectDevice", "Fail to LoadOperationInfo");
    return xfs::kInternalError;
  }
  system_.begin();
  // A dead device is no reason to stop: the service starts offline and takes it up when it comes.
  TraceFailure("CMarsk::ConnectDevice", "Fail to Connect Device with return=%d", link_.ConnectDevice());
  outer_.connect();
  constexpr std::chrono::milliseconds kShutterPoll(3000);
  if (hasResettingShutter()) ticker_.every(kShutterPoll, "OutterShutterSensorThread", [this] { outer_->sensors(); });
  serials_.removeOldData();
  return 0;
}

int Connection::disconnect() {
  constexpr std::string_view kTag = "CMarsk::DisconnectDevice";
  if (hasResettingShutter()) TraceNormal(kTag, "## Stop outter shutter sensor thread ##");
  if (const char* late = ticker_.stop(std::chrono::milliseconds(host_.options.GetTerminateThreadTimeOut())))
    TraceError(kTag, "Kill %s", late);
  if (hasResettingShutter() && !std::exchange(resetDisabled_, true)) outer_->reset(false);
  outer_.disconnect();
  serials_.finishJobs();
  collector_.stop();
  link_.DisconnectDevice();
  return 0;
}

// It resets its USB endpoint when it hears nothing. So it is polled, and told when the silence is meant.
bool Connection::hasResettingShutter() const { return outer_->kind() == OuterKind::Usb && outer_->resetSetting() != 0; }
