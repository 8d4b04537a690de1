#include "device-control/recycler/operations/connection.h"

#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

Connection::Connection(const Context& context, CQelDevCommWrapper& link, SystemInfo& system)
    : host_(context.host), record_(context.units.record()), link_(link), system_(system) {}

int Connection::connect() {
  const auto& options = host_.options;
  const auto loaded = record_.load({.keepsLocks = options.IsUseAppLock(),
                                    .mapsUnitsAnew = options.IsEnableChangeCashUnitInfo(),
                                    .rejectToCashIn = options.GetRjToCashInIfBinFull()});
  if (loaded == OperationRecord::Load::kUnavailable) {
    TraceError("CMarsk::ConnectDevice", "Fail to LoadOperationInfo");
    return xfs::kInternalError;
  }
  system_.begin(loaded == OperationRecord::Load::kNew);
  // A dead device is no reason to stop: the service starts offline and takes it up when it comes.
  TraceFailure("CMarsk::ConnectDevice", "Fail to Connect Device with return=%d", link_.ConnectDevice());
  return 0;
}

int Connection::disconnect() {
  link_.DisconnectDevice();
  return 0;
}
