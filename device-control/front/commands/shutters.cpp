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
  const int result = recycler_->OpenShutter(kPlainMove, false);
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
  const int result = recycler_->CloseShutter(kPlainMove, before.closesByMode(), false);
  const auto status = view_.refresh().status;
  if (holdsNotes(before.status.output) && isEmpty(status.output)) events_.attachAtSlot(kNotesTaken);
  if (isEmpty(before.status.output) && holdsNotes(status.output)) events_.attachAtSlot(kCimNotesInserted);
  if (result == 0) return 0;
  return status.device != kDeviceOffline && status.output.shutter != kShutterClosed ? xfs::kShutterNotClosed : result;
}

// 1306 opens for what lies in the slot, for a pay-in, or just so.
int CQelVornDev::openForCashIn(const DeviceView::Picture& picture) {
  const bool active = picture.record->cashIn.status == kCashInActive;
  const std::uint16_t position = holdsNotes(picture.status.input) ? kHandBack : active ? kForInsertion : kCashInSide;
  TraceNormal("CQelVornDev::OnCimOpenShutter", "open with %d", position);
  position_.takeOver();
  const int result = recycler_->OpenShutter(position, false);
  if (result != 0 || CustomerPosition::isShutterOurs(options_)) return result;
  if (position == kHandBack) {
    events_.attachAtSlot(kCimNotesPresented);
    position_.leaveToCustomer();
  } else {
    position_.awaitInsertion();
  }
  return 0;
}

ServiceReply CQelVornDev::OnCimOpenShutter(const std::optional<PositionInput>& request) {
  if (const int result = refusal(kCim, positionOf(request)); result != 0) return result;
  const auto before = view_.refresh();
  if (before.status.input.shutter == kShutterOpen)
    if (const auto result = alreadyThere(before, xfs::kCimShutterOpen)) return *result;
  const int result = openForCashIn(before);
  if (result == 0) return 0;
  const auto status = view_.refresh().status;
  if (result == kReadyFailed) return xfs::kHardwareError;
  return status.device != kDeviceOffline && status.output.shutter != kShutterOpen ? xfs::kCimShutterNotOpen : result;
}

ServiceReply CQelVornDev::OnCimCloseShutter(const std::optional<PositionInput>& request) {
  if (const int result = refusal(kCim, positionOf(request)); result != 0) return result;
  const auto before = view_.refresh();
  if (recycler_->GetShutterStatus(Shutter::Both) == kShutterClosed)
    if (const auto result = alreadyThere(before, xfs::kCimShutterClosed)) return *result;
  position_.takeOver();
  const bool outer = options_.GetSysConfigValue("OutterShutter", 1) != 0;
  const int result = recycler_->CloseShutter(outer ? kCashInSide : kPlainMove, before.closesByMode(), false);
  const auto status = view_.refresh().status;
  if (holdsNotes(before.status.input) && isEmpty(status.input)) events_.attachAtSlot(kCimNotesTaken);
  if (isEmpty(before.status.input) && holdsNotes(status.input)) events_.attachAtSlot(kCimNotesInserted);
  if (result == 0) return 0;
  return status.device != kDeviceOffline && status.input.shutter != kShutterClosed ? xfs::kCimShutterNotClosed : result;
}
