// The shutter as the application moves it, from either side.
#include "device-control/front/commands/giving.h"
#include "device-control/front/device.h"
#include "device-control/support/xfs_codes.h"

namespace {

int positionOf(const std::optional<PositionInput>& request) { return request ? request->fwPosition : 0; }

// What a command answers when the shutter is where it should go: by dwCheckInvalidShutterStatus it is refused or done.
std::optional<int> alreadyThere(const FrontParts& parts, const DeviceView::Picture& picture, int refused,
                                const char* why) {
  const auto check = parts.options.GetCheckInvalidShutterStatus();
  if (check == 1) return refuse("CQelVornDev::Execute", refused, why);
  if (check == 0 || !picture.isOnline()) return {};
  TraceNormal("CQelVornDev::Execute", "Shutter normal action");
  return 0;
}

// The cash-in service opens for what lies in the slot, for a pay-in, or just so.
int openForCashIn(const FrontParts& parts, const DeviceView::Picture& picture) {
  const bool active = picture.record->cashIn.status == kCashInActive;
  const std::uint16_t position = holdsNotes(picture.status.input) ? kHandBack : active ? kForInsertion : kCashInSide;
  TraceNormal("CQelVornDev::OnCimOpenShutter", "%s shutter open",
              position == kHandBack ? "Output"
              : active              ? "Input"
                                    : "Forced");
  const int result = parts.recycler.OpenShutter(position, false);
  if (result != 0 || CustomerPosition::isShutterOurs(parts.options)) return result;
  if (position == kHandBack) {
    parts.events.attachAtSlot(kCimNotesPresented);
    parts.position.leaveToCustomer();
  } else {
    if (isFree(picture.status.input)) parts.position.tellTaken();  // just before
    parts.position.awaitInsertion();
  }
  return 0;
}

int openShutter(const FrontParts& parts, const Side& side, int position) {
  if (const int result = refusal(parts, side, position); result != 0) return result;
  const auto before = parts.view.refresh();
  if ((before.status.*side.slot).shutter == kShutterOpen)
    if (const auto result = alreadyThere(parts, before, side.code(xfs::kShutterOpen), "Output shutter already opened"))
      return *result;
  // A payout that waits for its 303 is the customer's from here on, too.
  const auto owner = parts.position.owner();
  const auto state = static_cast<PresentState>(int{before.record->presentState});
  const bool givesNotes = holdsNotes(before.status.output);
  if (givesNotes && !expectGiven(parts, owner)) return xfs::kInternalError;
  parts.position.takeOver();
  const int result =
      side.service == Service::Cim ? openForCashIn(parts, before) : parts.recycler.OpenShutter(kPlainMove, false);
  if (result == 0) {
    if (!givesNotes) return 0;
    // After a crash in a pay-in 1306 may also give its notes back: that stays unclear.
    if (side.service == Service::Cim) {
      if (CustomerPosition::isShutterOurs(parts.options)) parts.position.watch(owner);  // he may have them already
      return 0;
    }
    if (mayBePayout(owner) && state != kPresentUnknown) tellPresented(parts, owner, state);
    parts.position.watch(owner);
    return 0;
  }
  const auto status = parts.view.refresh().status;
  if (givesNotes && status.output.shutter == kShutterOpen) parts.position.watch(owner);
  if (givesNotes && mayBePayout(owner) && result != xfs::kPresentUnknown && status.output.shutter == kShutterClosed)
    tellOutOfReach(parts, owner, state);
  if (result == kReadyFailed) return xfs::kHardwareError;
  return status.device != kDeviceOffline && status.output.shutter != kShutterOpen ? side.code(xfs::kShutterNotOpen)
                                                                                  : result;
}

int closeShutter(const FrontParts& parts, const Side& side, int position) {
  if (const int result = refusal(parts, side, position); result != 0) return result;
  const auto before = parts.view.refresh();
  if (parts.recycler.GetShutterStatus(Shutter::Both) == kShutterClosed)
    if (const auto result =
            alreadyThere(parts, before, side.code(xfs::kShutterClosed), "Output shutter already closed"))
      return *result;
  parts.position.takeOver();
  const bool outer = side.service == Service::Cim && parts.options.GetSysConfigValue("OutterShutter", 1) != 0;
  const int result = parts.recycler.CloseShutter(outer ? kCashInSide : kPlainMove, before.closesByMode(), false);
  const auto status = parts.view.refresh().status;
  const auto &was = before.status.*side.slot, &slot = status.*side.slot;
  parts.position.tellIfTaken(was);
  if (isEmpty(was) && holdsNotes(slot)) parts.position.tellInserted();
  if (result == 0) return 0;
  return status.device != kDeviceOffline && slot.shutter != kShutterClosed ? side.code(xfs::kShutterNotClosed) : result;
}

}  // namespace

ServiceReply CQelVornDev::OnCdmOpenShutter(const std::optional<PositionInput>& request) {
  return openShutter(parts_, kCdm, positionOf(request));
}

ServiceReply CQelVornDev::OnCimOpenShutter(const std::optional<PositionInput>& request) {
  return openShutter(parts_, kCim, positionOf(request));
}

ServiceReply CQelVornDev::OnCdmCloseShutter(const std::optional<PositionInput>& request) {
  return closeShutter(parts_, kCdm, positionOf(request));
}

ServiceReply CQelVornDev::OnCimCloseShutter(const std::optional<PositionInput>& request) {
  return closeShutter(parts_, kCim, positionOf(request));
}
