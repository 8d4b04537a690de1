// Notes on their last way: to the customer, or back into a cash unit.
#include <algorithm>

#include "device-control/front/commands/giving.h"
#include "device-control/front/device.h"
#include "device-control/front/types/cash_units.h"
#include "device-control/recycler/booking/cash_in_rules.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"
#include "platform/text.h"

namespace {

bool hasNoPayout(const DEVICESTATUS& status) { return isEmpty(status.dispenseStacker) && isEmpty(status.output); }

// A payout or a count that failed may leave a note between cassette and slot, where only a reset gets it out.
bool hasStuckNote(const DEVICESTATUS& status) { return status.output.transportStatus == kPathNotEmpty; }

// A reject or retract that was cut off has left its notes in the escrow: with "no items" the customer would seem to
// have them. They may also be those of an unfinished pay-in, so they stay for a reset or the cash-in service. Those of
// an active one are listed.
int refuseEmptySlot(const FrontParts& parts, const DeviceView::Picture& picture, const char* tag, const char* why) {
  if (hasStuckNote(picture.status))
    return refuse(tag, xfs::kHardwareError, "Items have been left in the transport: reset the device");
  const auto& cashIn = picture.record->cashIn;
  const auto owner = ownerInEscrow({.holdsNotes = !isEmpty(picture.status.cashInStacker),
                                    .payInActive = cashIn.status == kCashInActive,
                                    .payInHasCounted = !cashIn.notes.empty()});
  if (owner == NoteOwner::Nobody || owner == NoteOwner::PayInCustomer || parts.state.isMeantForEscrow)
    return refuse(tag, xfs::kNoItems, why);
  return refuse(tag, xfs::kHardwareError, "Items have been left in the escrow: reset the device");
}

// Closes a shutter that stands open before notes are taken back.
int closeBeforeTakingBack(const FrontParts& parts, const DeviceView::Picture& picture, int failure) {
  parts.position.takeOver();
  if (picture.status.output.shutter != kShutterOpen || parts.recycler.CloseShutter(kPlainMove, true, true) == 0)
    return 0;
  TraceError("CQelVornDev::Execute", "Shutter failed to close");
  return failure;
}

// The area that notes are taken back to: 0 when the device has it.
int refusedArea(const FrontParts& parts, const Side& side, int area, const DeviceView::Picture& before) {
  if (isAreaOffered(side, area, before.capabilities) &&
      !isRetractAreaMissing(side, area, *before.record, parts.options.GetConvPCU2LCU()))
    return 0;
  TraceError("CQelVornDev::Execute", "Not supported retract area.");
  return side.refusedArea;
}

// What the counts tell of a retract that the recycler calls good.
int outcomeOfRetract(const FrontParts& parts, const Side& side, int area, const DeviceView::Picture& before,
                     const DeviceView::Picture& after, bool seen) {
  if (area == kToEscrow && parts.options.IsRetractToCSMMode2()) parts.state.isMeantForEscrow = true;
  const bool changed = hasTakenIn(*before.record, *after.record);
  TraceNormal("CQelVornDev::Execute", "Items were removed %d %d", parts.options.GetRjToCashInIfBinFull(), int{changed});
  if (changed) return 0;
  const bool inStacker = parts.options.IsRetractToCSM() && holdsNotes(after.status.dispenseStacker);
  const bool inEscrow =
      side.service == Service::Cim && parts.options.IsRetractToCSMMode2() && holdsNotes(after.status.cashInStacker);
  if (area == kToEscrow && (inStacker || inEscrow)) {
    TraceNormal("CQelVornDev::Execute", "Items were Items in the intermediateStacker%s.", inStacker ? "" : "(TE)");
    return 0;
  }
  // A device that was away when the command began has only kept its place: nobody has seen notes there.
  if (!seen || before.status.output.status == kSlotUnknown) {
    TraceError("CQelVornDev::Execute", "There were no Items");
    return side.code(xfs::kNoItems);
  }
  TraceError("CQelVornDev::Execute", "Items were removed before the operation was complete");
  return side.code(xfs::kItemsTaken);
}

}  // namespace

ServiceReply CQelVornDev::OnCdmPresent(const PositionInput& request) {
  constexpr auto kTag = "CQelVornDev::OnCdmPresent";
  if (const int result = refusal(parts_, kCdm, request.fwPosition); result != 0) return result;
  auto picture = view_.refresh();
  const bool open = picture.status.output.shutter == kShutterOpen;
  if (!open && hasNoPayout(picture.status)) {
    TraceError(kTag, "No items on the stacker");
    return xfs::kNoItems;
  }
  position_.takeOver();
  if (open) {
    TraceWarning(kTag, "shutter is open when it should be closed");
    if (recycler_->CloseShutter(kPlainMove, true, false) != 0) {
      TraceError(kTag, "Failed to control shutter Although shutter is closing, opening");
      return xfs::kHardwareError;
    }
    picture = view_.refresh();
    if (hasNoPayout(picture.status)) {
      position_.tellTaken();
      return xfs::kNoItems;
    }
  }
  const int result = presentNotes(parts_);
  if (result == 0 || result == xfs::kInternalError || result == xfs::kPresentItemsLeft ||
      result == xfs::kPresentNoItems)
    return result;
  return view_.now().status.output.shutter == kShutterClosed ? xfs::kShutterNotOpen : result;
}

ServiceReply CQelVornDev::OnCdmReject() {
  recycler_->ResetSerialInfoFile(0);
  if (const int result = refusal(parts_, kCdm); result != 0) return result;
  const auto picture = view_.refresh();
  if (hasNoPayout(picture.status))
    return refuseEmptySlot(parts_, picture, "CQelVornDev::OnCdmReject", "No items on the stacker");
  if (const int result = closeBeforeTakingBack(parts_, picture, xfs::kHardwareError); result != 0) return result;
  view_.refresh();
  position_.tellIfTaken(picture.status.output);
  const auto due = expectPutAway(parts_);
  const int result = recycler_->Reject();
  settlePutAway(parts_, due);
  return result;
}

ServiceReply CQelVornDev::OnCdmRetract(const RetractInput& request) {
  constexpr auto kTag = "CQelVornDev::OnCdmRetract";
  recycler_->ResetSerialInfoFile(0);
  if (const int result = refusal(parts_, kCdm); result != 0) return result;
  const auto before = view_.refresh();
  if (const int result = refusedArea(parts_, kCdm, request.usRetractArea, before); result != 0) return result;
  const bool seen = !hasNoPayout(before.status);
  auto found = position_.toPutAway(before);
  const auto endCashIn = [&](bool worked) {
    TraceNormal(kTag, "cash-in transaction ended by RETRACT(CDM)");
    found.event = PutAway::Event::RetractedByDispenser;
    found.worked = worked;
    if (const auto state = payInStateAfter(before.record->cashIn, found))
      recycler_->SetCashInStatus(*state, xfs::kCdmRetract);
  };
  if (!seen && !options_.GetForceRetract()) {
    found.owner = NoteOwner::Nobody;  // he may only stand there
    if (isEmpty(before.status.cashInStacker)) endCashIn(!hasStuckNote(before.status));
    return refuseEmptySlot(parts_, before, kTag, "No items to retract");
  }
  if (const int result = refusalToGather(parts_, kTag, request.usRetractArea); result != 0) return result;
  if (const int result = closeBeforeTakingBack(parts_, before, xfs::kShutterNotClosed); result != 0) return result;
  const auto due = expectPutAway(parts_);
  int result = recycler_->Retract({request.fwOutputPosition, kCdm.recyclerArea(request.usRetractArea), request.usIndex,
                                   mayFindPayIn(before.record->cashIn, found)});
  endCashIn(result == 0);  // after a failure notes may still lie in the escrow
  if (result != 0) {
    settlePutAway(parts_, due);
    return result;
  }
  result = outcomeOfRetract(parts_, kCdm, request.usRetractArea, before, view_.refresh(), seen);
  if (result == xfs::kItemsTaken && options_.IsReportItemsTakenEvent()) {
    TraceNormal(kTag, "Report WFS_SRVE_CDM_ITEMSTAKEN!!");
    events_.attach(kNotesTaken, JsonOut{{"fwPosition", 0}});
  }
  return result;
}

ServiceReply CQelVornDev::OnCimRetract(const RetractInput& request) {
  constexpr auto kTag = "CQelVornDev::OnCimRetract";
  recycler_->ResetSerialInfoFile(0);
  if (const int result = refusal(parts_, kCim); result != 0) return result;
  const auto before = view_.refresh();
  if (const int result = refusedArea(parts_, kCim, request.usRetractArea, before); result != 0) return result;
  bool seen = !hasNoPayout(before.status) || !isEmpty(before.status.cashInStacker) || !isEmpty(before.status.input);
  auto found = position_.toPutAway(before);
  if (const int result = refusalToGather(parts_, kTag, request.usRetractArea); result != 0) return result;
  if (const int result = closeBeforeTakingBack(parts_, before, xfs::kCimShutterNotClosed); result != 0) return result;
  if (!seen && holdsNotes(view_.refresh().status.output)) {  // somebody has put them in just as the shutter shut
    seen = found.inSlot = true;
    found.owner = before.record->cashIn.status == kCashInActive ? NoteOwner::PayInCustomer : NoteOwner::NextPayIn;
  }

  std::optional<JsonOut> out;
  int result = hasStuckNote(before.status) ? xfs::kHardwareError : xfs::kCimNoItems;
  const auto due = expectPutAway(parts_);
  if (seen || options_.GetForceRetract()) {
    result = recycler_->Retract(
        {request.fwOutputPosition, request.usRetractArea, request.usIndex, mayFindPayIn(before.record->cashIn, found)});
    const auto after = view_.refresh();
    tellNotesTakenBack(parts_);
    if (auto units = changedCimUnits(*before.record, *after.record)) out = toJson(*units);
    if (result == 0) result = outcomeOfRetract(parts_, kCim, request.usRetractArea, before, after, seen);
  }
  TraceNormal(kTag, "cash-in transaction ended by RETRACT");
  const auto record = view_.now().record;
  found.event = result == xfs::kCimNoItems ? PutAway::Event::FoundNothing : PutAway::Event::Retracted;
  // The recycler has settled it when notes of an active one are missing.
  const bool isIncomplete = before.record->cashIn.status == kCashInActive && record->cashIn.status == kCashInUnknown;
  found.worked = result == 0 && !isIncomplete;
  const bool leavesThem =
      request.usRetractArea == kToEscrow && (options_.IsRetractToCSM() || options_.IsRetractToCSMMode2());
  found.isListed =
      record->cashIn.status == kCashInRetracted && (leavesThem || before.record->cashIn.status != kCashInRetracted);
  found.gained = notesGained(*record, before.record->physicalUnits);
  if (const auto state = payInStateAfter(before.record->cashIn, found))
    recycler_->SetCashInStatus(*state, xfs::kCimRetract);
  if (result != 0) settlePutAway(parts_, due);
  position_.closeWhenEmpty(false);
  if (result == xfs::kCimItemsTaken && options_.IsReportItemsTakenEvent()) {
    TraceNormal(kTag, "Report WFS_SRVE_CIM_ITEMSTAKEN!!");
    events_.attachAtSlot(kCimNotesTaken);
  }
  return {result, std::move(out)};
}

ServiceReply CQelVornDev::OnCdmCount(const WFSCDMCOUNT& request) {
  if (const int result = refusal(parts_, kCdm, request.fwPosition); result != 0) return result;
  const auto& name = request.lpPhysicalPositionName;
  const auto picture = view_.now();
  const auto& units = picture.record->cdmUnits.units;
  const bool known = std::any_of(units.begin(), units.end(), [&](const LCUINFO& unit) {
    return std::any_of(unit.physicalUnits.begin(), unit.physicalUnits.end(),
                       [&](const PCUINFO& physical) { return physical.szPositionName.view() == name; });
  });
  if (!request.bEmptyAll && !name.empty() && !known) {
    TraceError("CQelVornDev::OnCdmCount", "application passed in an invalid lpPhysicalPositionName(%s).",
               printable(name));
    return xfs::kInvalidData;
  }
  return recycler_->Count();
}
