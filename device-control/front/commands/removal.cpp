#include "device-control/front/commands/removal.h"

#include "device-control/support/xfs_codes.h"

using std::chrono::milliseconds;
using Clock = std::chrono::steady_clock;

int handBack(const FrontParts& parts, std::string_view tag) {
  const int result =
      TraceFailure(tag, "Failed to OpenShutter with return %d", parts.recycler.OpenShutter(kHandBack, false));
  if (result == 0) parts.events.attachAtSlot(kCimNotesPresented);
  return result;
}

int closeSlot(const FrontParts& parts, std::uint16_t position, bool guarded) {
  guarded = guarded && !parts.options.GetShutterControl4HWERR() && CustomerPosition::isShutterOurs(parts.options);
  if (guarded) parts.options.SetCloseShutter4HWErrorDone(false);
  const int result = parts.recycler.CloseShutter(position, parts.view.now().closesByMode(), false);
  if (guarded) parts.options.SetCloseShutter4HWErrorDone(true);
  return result;
}

bool failsTooOften(const FrontParts& parts, int failedCloses) {
  const auto limit = parts.options.GetCloseShutter4ERRCount();
  if (limit == 0 || failedCloses < static_cast<int>(limit)) return false;
  if (parts.recycler.GetErrorCode() == kNoError) parts.host.errors.report(xfs::kCimStatus, "95D1319");
  TraceError("CQelVornDev::OnCimCashIn", "Close Shutter error count [%d]!", failedCloses);
  TraceError("CQelVornDev::IsCloseShutterErrCoutOver", "shutter error !");
  parts.recycler.AddStatusFlags(kCommandFailed);
  return true;
}

int waitForRemoval(const FrontParts& parts, const Removal& removal) {
  auto& view = parts.view;
  const auto begun = Clock::now();
  const auto limit = parts.programs.commandTimeout();
  int failedCloses = 0;
  parts.events.post();
  for (auto picture = view.refresh();;
       view.awaitChange(picture.status, parts.waits.longNap()), picture = view.refresh()) {
    if (!picture.isOnline()) {
      parts.position.leaveToCustomer();
      return refuse(removal.tag, xfs::kHardwareError, "Stop waiting. device inoperable.");
    }
    if (isFree(picture.status.output)) {
      const int result = closeSlot(parts, removal.closeWith, removal.guarded);
      picture = view.refresh();
      const auto closed = closedOver(picture.status.output, result);
      const bool givesUp = result != 0 && removal.endsOnFailedClose;
      if (closed == Closed::Yes || (closed == Closed::Failed && givesUp)) {
        parts.events.attachAtSlot(kCimNotesTaken);
        return givesUp ? result : picture.isOnline() || !removal.checksDevice ? 0 : xfs::kHardwareError;
      }
      if (closed == Closed::Failed && removal.guarded && !parts.options.GetShutterControl4HWERR() &&
          failsTooOften(parts, failedCloses++))
        return xfs::kHardwareError;
      if (!picture.isOnline()) return refuse(removal.tag, xfs::kHardwareError, "Stop waiting. error CloseShutter!");
      parts.recycler.OpenShutter(removal.reopenWith, false);
    }
    const bool timeIsUp = limit != milliseconds(0) && Clock::now() - begun >= limit;
    const bool cancelled = parts.programs.isAbandoned() || (removal.endsOnCancel && parts.programs.isCancelRequested());
    if (!timeIsUp && !cancelled) continue;
    parts.position.leaveToCustomer();
    TraceNormal(removal.tag, timeIsUp ? "Stop waiting. time is up." : "Stop waiting. cancelled by application.");
    return timeIsUp ? xfs::kTimeOut : xfs::kCancelled;
  }
}
