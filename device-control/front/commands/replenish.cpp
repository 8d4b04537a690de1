// An operator empties a cash-in unit through the slot, bundle by bundle. Whatever ends it, the answer tells all notes
// that were taken up.
#include <algorithm>

#include "device-control/front/commands/removal.h"
#include "device-control/front/device.h"
#include "device-control/front/mix/bundles.h"
#include "device-control/recycler/data/record_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr auto kTag = "CQelVornDev::OnCimReplenish";

int refusalOfRequest(const WFSCIMREP& request, const Table<LCUINFO, kUnits>& units) {
  if (request.usNumberSource == 0 || request.usNumberSource > units.size())
    return refuse(kTag, xfs::kUnsupportedData, "lpvIn->usNumberSource is invalid");
  if (request.lppReplenishTargets.empty() || request.lppReplenishTargets[0].usNumberTarget != 0)
    return refuse(kTag, xfs::kUnsupportedData, "lpvIn->lppReplenishTargets[0] is invalid");
  const auto& source = units[request.usNumberSource - 1u];
  if (source.fwType == kCimCashIn && (source.fwItemType & kAllNotes)) return 0;
  return refuse(kTag, xfs::kUnsupportedData,
                formatted("Unsupport source CST type [%s]", printable(source.szUnitID.view())));
}

int handOut(const FrontParts& parts) {
  TraceNormal(kTag, "OpenShutter");
  int result = TraceFailure(kTag, "Failed to OpenShutter with return %d", parts.recycler.OpenShutter(kHandBack, false));
  if (result == 0)
    result = waitForRemoval(
        parts,
        {.tag = kTag, .closeWith = kHandBack, .reopenWith = kHandBack, .guarded = false, .endsOnFailedClose = true});
  if (result == 0) TraceNormal(kTag, "item taken");
  return result;
}

// A source that has no more notes than it gave is no failure. One that can't give those it has is.
int whyNoMore(const FrontParts& parts, std::size_t source) {
  const int status = kCim.units(*parts.view.refresh().record)[source].usStatus;
  if (status <= kUnitEmpty) return 0;
  return refuse(kTag, xfs::kCimCashUnitError, formatted("The source has the status %d", status));
}

int takeUp(const FrontParts& parts, std::size_t source, std::uint32_t notes, TakenNotes& all) {
  const auto picture = parts.view.now();
  const std::uint32_t size = picture.bundleSize;
  if (notes > size) parts.events.attach(kCimPartialReplenish, JsonOut{{"usDispNum", bundlesFor(notes, size)}});
  for (std::uint32_t left = notes; left != 0;) {
    if (parts.programs.isCancelRequested()) return xfs::kCancelled;
    NoteCounts requested{}, taken{};
    requested[source] = std::min(left, size);
    const int result = parts.recycler.Takeup(requested, taken, all, left != notes);
    if (result != 0 && result != xfs::kNotDispensable) return result;
    if (result != 0 || taken[source] == 0) return whyNoMore(parts, source);
    if (left > size) {
      WFSCDMDENOMINATION bundle{.lpulValues = {taken.begin(), taken.begin() + kCim.units(*picture.record).size()}};
      parts.events.attach(kCimBundleReplenished, toJson(bundle));
    }
    left -= std::min(left, taken[source]);
    if (const int handed = handOut(parts); handed != 0) return handed;
  }
  return 0;
}

WFSCIMREPRES resultOf(const TakenNotes& taken, const NoteTypes& types) {
  TraceNoteNumberList(kTag, "## DISPENSED NOTE", taken.notes);
  WFSCIMREPRES result{static_cast<std::uint32_t>(taken.notes.total()), taken.rejected};
  for (const auto& type : types)
    if (const auto notes = taken.notes.countOf(type.usNoteID); notes != 0)
      result.lppReplenishTargetResults.push_back(
          {0, static_cast<std::uint16_t>(type.usNoteID), static_cast<std::uint32_t>(notes)});
  return result;
}

}  // namespace

ServiceReply CQelVornDev::OnCimReplenish(const WFSCIMREP& request) {
  if (!recycler_->IsReplenishSupported()) return refuse(kTag, xfs::kUnsupportedCommand, "EP not support this command");
  if (const int result = refusalOutsideCashIn(parts_, kTag); result != 0) return result;
  const auto picture = view_.now();
  const auto& units = kCim.units(*picture.record);
  if (const int result = refusalOfRequest(request, units); result != 0) return result;
  // A customer's may lie there, also while the slot isn't known: he would get the unit's notes on top.
  if (!isEmpty(picture.status.output)) return refuse(kTag, xfs::kCimPositionNotEmpty, "position not empty");
  position_.takeOver();
  if (picture.status.output.shutter == kShutterOpen && closeSlot(parts_, kPlainMove, false) != 0)
    return refuse(kTag, xfs::kHardwareError, "Shutter failed to close");

  const std::size_t source = request.usNumberSource - 1u;
  const auto& target = request.lppReplenishTargets[0];
  const auto held = static_cast<std::uint32_t>(std::max(counted(units[source].ulCount), 0));
  TakenNotes taken;
  const int result =
      takeUp(parts_, source, target.bRemoveAll ? held : std::min(held, target.ulNumberOfItemsToMove), taken);
  return {result, toJson(resultOf(taken, picture.record->noteTypes))};
}
