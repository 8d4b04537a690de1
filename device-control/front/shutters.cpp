// The shutter as the application moves it, from either side.
#include "device-control/front/device.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

int positionOf(const std::optional<PositionInput>& request) { return request ? request->fwPosition : 0; }

}  // namespace

// What a command answers when the shutter is where it should go: by dwCheckInvalidShutterStatus it is refused or done.
std::optional<int> CQelVornDev::alreadyThere(const DeviceView::Picture& picture, int refused) const {
  const auto check = options_.GetCheckInvalidShutterStatus();
  if (check == 1) {
    TraceError("CQelVornDev::Execute", "Output shutter already there: %d", refused);
    return refused;
  }
  if (check == 0 || !picture.isOnline()) return {};
  TraceNormal("CQelVornDev::Execute", "Shutter normal action");
  return 0;
}

ServiceReply CQelVornDev::OnCdmOpenShutter(const std::optional<PositionInput>& request) {
  if (const int result = refusal(kCdm, positionOf(request)); result != 0) return result;
  const auto before = view_.refresh();
  if (before.status.output.shutter == kShutterOpen)
    if (const auto result = alreadyThere(before, xfs::kShutterOpen)) return *result;
  position_.takeOver();
  const int result = recycler_->OpenShutter(0, false);
  if (result == 0) return 0;
  const auto status = view_.refresh().status;
  return status.device != kDeviceOffline && status.output.shutter != kShutterOpen ? xfs::kShutterNotOpen : result;
}

ServiceReply CQelVornDev::OnCdmCloseShutter(const std::optional<PositionInput>& request) {
  if (const int result = refusal(kCdm, positionOf(request)); result != 0) return result;
  const auto before = view_.refresh();
  if (recycler_->GetShutterStatus(Shutter::Both) == kShutterClosed)
    if (const auto result = alreadyThere(before, xfs::kShutterClosed)) return *result;
  position_.takeOver();
  const int result = recycler_->CloseShutter(0, before.closesByMode(), false);
  const auto status = view_.refresh().status;
  if (before.status.output.status == 1 && status.output.status == 0) events_.attach(309, positionData());
  if (before.status.output.status == 0 && status.output.status == 1) events_.attach(1311, positionData());
  if (result == 0) return 0;
  if (status.output.status == 1) position_.presented();
  return status.device != kDeviceOffline && status.output.shutter != kShutterClosed ? xfs::kShutterNotClosed : result;
}
