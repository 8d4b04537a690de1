// A reset brings the device back to work, and clears away the notes that it finds.
//
// The state of a pay-in changes only when the recycler has been asked: a reset that was refused has moved no note,
// and after one that failed notes may still lie in the escrow.
#include "device-control/front/commands/reset.h"

#include "device-control/front/commands/giving.h"
#include "device-control/front/device.h"
#include "device-control/front/types/cash_units.h"
#include "device-control/support/xfs_codes.h"

namespace {

using Picture = DeviceView::Picture;

const char* tagOf(const Side& side) {
  return side.service == Service::Cdm ? "CQelVornDev::OnCdmReset" : "CQelVornDev::OnCimReset";
}

// From service version 16 on a reset is the way out of everything.
int refusalOfReset(const FrontParts& parts, const Side& side, const Picture& picture) {
  if (parts.events.isLaterVersion()) {
    parts.state.exchange = false;
    return 0;
  }
  if (const int result = refusal(parts, side); result != 0) return result;
  if (side.service == Service::Cim && picture.record->cashIn.status == kCashInActive &&
      !parts.options.GetIgnoreTransaction4Reset())
    return refuse(tagOf(side), xfs::kCimCashInActive, "Cash-in transaction active");
  return 0;
}

// The dispenser's reset runs within a pay-in, too. That can't go on when notes of its list have left the escrow.
bool hasLostItsNotes(const Picture& before, const Picture& after) {
  const auto& cashIn = after.record->cashIn;
  return cashIn.status == kCashInActive && (!isEmpty(before.status.cashInStacker) || !cashIn.notes.empty());
}

// One that was over before stays as it is told: the reset has nothing of it to put away.
bool mayEndCashIn(const Picture& before) {
  const int state = before.record->cashIn.status;
  if (isUnfinished(state)) return true;
  return state != kCashInOk && !(isEmpty(before.status.output) && isEmpty(before.status.cashInStacker));
}

int resetEndingCashIn(const FrontParts& parts, const Side& side, const ResetTarget& target, const Picture& before) {
  const auto endCashIn = [&](const char* trace, CashInState state) {
    if (!mayEndCashIn(before)) return;
    TraceNormal("CQelVornDev::Execute", "%s%s", trace, side.service == Service::Cdm ? "(CDM)" : "");
    parts.recycler.SetCashInStatus(state, side.resetCommand);
  };
  const bool later = parts.events.isLaterVersion();
  if (!later && parts.options.GetIgnoreTransaction4Reset())
    endCashIn("Although the spec is incorrect in xfs-support the transaction ended by RESET", kCashInUnknown);
  const int result = parts.recycler.Reset(target.mode, target.unit, target.request);
  if (later || hasLostItsNotes(before, parts.view.refresh()))
    endCashIn("cash-in transaction ended by RESET", later && result == 0 ? kCashInReset : kCashInUnknown);
  return result;
}

bool hasFoundNotes(const FrontParts& parts, const Side& side, const ResetTarget& target, int result,
                   const Picture& before, const Picture& after) {
  const auto& slot = after.status.output;
  const bool changed = isCountChanged(side, *before.record, *after.record) ||
                       (parts.options.GetRjToCashInIfBinFull() && isCountChanged(kCim, *before.record, *after.record));
  if (result == 0) return target.unit == 0 ? holdsNotes(slot) : changed;
  return changed || holdsNotes(slot) || slot.transportStatus == kPathNotEmpty || holdsNotes(after.status.cashInStacker);
}

int reset(const FrontParts& parts, const Side& side, const std::optional<ItemPosition>& input, bool isCommand) {
  const bool cashIn = side.service == Service::Cim;
  parts.recycler.ResetSerialInfoFile(0);
  const auto before = parts.view.refresh();
  if (const int result = refusalOfReset(parts, side, before); result != 0) return result;
  auto target = chooseTarget(side, TargetOf::Reset, input, *before.record, before.capabilities, targetOptions(parts));
  if (target.refusal != 0) return target.refusal;
  const int area = target.unit == 0 ? kToSlot : target.request.area;
  if (const int result = refusalToGather(parts, tagOf(side), area); result != 0) return result;
  parts.state.resetsIntoCassettes = target.countsAsRetracted;
  target.request.ofPayIn = mayFindPayIn(before.record->cashIn, parts.position.toPutAway(before));

  parts.position.takeOver();
  if (cashIn) parts.position.closeWhenEmpty(false);
  if (parts.recycler.ResetOutterShutter() != 0) return refuse(tagOf(side), xfs::kHardwareError, "Hand Sensor Error!");
  // Not that of `expectPutAway`: a reset into the slot expects to put nothing away, but notes may stay on their way.
  const PutAwayDue due{before, mayHoldUncounted(parts, before)};
  if (target.unit != 0) expectPutAway(parts);
  int result = isCommand ? resetEndingCashIn(parts, side, target, before)
                         : parts.recycler.Reset(target.mode, target.unit, target.request);
  if (cashIn) tellNotesTakenBack(parts);
  settlePutAway(parts, due);
  const auto after = parts.view.now();
  if (target.unit == 0 && holdsNotes(after.status.output)) parts.position.leftByReset();
  // A customer who was quicker has taken all before.
  const bool areGone = result == 0 && holdsNotes(before.status.output) && isEmpty(after.status.output) &&
                       isEmpty(after.status.cashInStacker);
  if (areGone && !hasTakenIn(*before.record, *after.record)) parts.position.tellTaken();
  if (!hasFoundNotes(parts, side, target, result, before, after)) return result;

  TraceNormal(tagOf(side), "Media detected");
  parts.events.attach(side.mediaEvent, input ? std::optional(toJson(ItemPosition(*input))) : std::nullopt);
  if (result != 0 || !cashIn || target.unit != 0 || target.keepsShutterClosed ||
      !CustomerPosition::isShutterOurs(parts.options))
    return result;
  if (!expectGiven(parts, parts.position.owner())) return xfs::kInternalError;
  result =
      TraceFailure(tagOf(side), "Failed to OpenShutter with return %d", parts.recycler.OpenShutter(kHandBack, false));
  if (result == 0) parts.position.leaveToCustomer();
  return result;
}

}  // namespace

TargetOptions targetOptions(const FrontParts& parts) {
  return {.laterVersion = parts.events.isLaterVersion(),
          .checksNumber = parts.options.GetCheckInvalideCashUnit() != 0,
          .throughEscrow = parts.options.IsRetractToCSM(),
          .intoEscrow = parts.options.IsRetractToCSMMode2(),
          .mapping = parts.options.GetConvPCU2LCU()};
}

int resetAtStart(const FrontParts& parts) { return reset(parts, kCim, {}, false); }

ServiceReply CQelVornDev::OnCdmReset(const std::optional<ItemPosition>& request) {
  return reset(parts_, kCdm, request, true);
}

ServiceReply CQelVornDev::OnCimReset(const std::optional<ItemPosition>& request) {
  return reset(parts_, kCim, request, true);
}
