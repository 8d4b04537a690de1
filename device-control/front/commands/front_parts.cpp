#include "device-control/front/commands/front_parts.h"

#include <algorithm>

#include "device-control/config/unit_mapping.h"
#include "device-control/front/types/cash_units.h"
#include "device-control/support/xfs_codes.h"

int refuse(std::string_view tag, int result, std::string_view why) {
  TraceError(tag, "%s (%d)", why, result);
  return result;
}

int refusal(const FrontParts& parts, const Side& side, int position) {
  if (parts.state.exchange) return refuse("CQelVornDev::Execute", side.code(xfs::kExchangeActive), side.inExchange);
  if (parts.options.GetCheckInvalidPosition() && position != 0 &&
      !(position & parts.view.now().capabilities.positions)) {
    TraceError("CQelVornDev::Execute", "Not supported position. %d", position);
    return side.code(xfs::kUnsupportedPosition);
  }
  return 0;
}

int refusalOutsideCashIn(const FrontParts& parts, std::string_view tag) {
  if (const int result = refusal(parts, kCim); result != 0) return result;
  if (parts.view.refresh().record->cashIn.status != kCashInActive) return 0;
  return refuse(tag, xfs::kCimCashInActive, "CIM is in the cash-in state");
}

int refusalToGather(const FrontParts& parts, std::string_view tag, int area) {
  const auto picture = parts.view.now();
  const bool intoSlot = area == kToSlot || (area == kToEscrow && parts.options.IsRetractToCSM());
  if (!intoSlot || isEmpty(picture.status.cashInStacker) ||
      mayGather(parts.position.notes(), picture.record->cashIn.status))
    return 0;
  return refuse(tag, xfs::kHardwareError, "Others' items lie in the escrow: name a cash unit for all");
}

int endingOf(const ServiceHost& programs) {
  return programs.isCancelRequested() ? xfs::kCancelled : programs.isTimedOut() ? xfs::kTimeOut : 0;
}

void countAsNewCommand(CQelVornProperty& options) {
  if (options.GetCumulativeInopCount() + options.GetInopCount() > 0)
    options.SetCurrentCommand(options.GetCurrentCommand());
}

ServiceReply cashUnitInfo(const FrontParts& parts, const Side& side) {
  const auto picture = parts.view.now();
  if (side.service == Service::Cim) {
    std::vector<WFSCIMCASHIN> units;
    for (const auto& unit : side.units(*picture.record)) {
      constexpr auto kTag = "CQelVornDev::OnCimGetCashUnitInfo";
      TraceInformation(kTag, "usNumOfNoteNumbers=%d", unit.noteNumbers.size());
      TraceInformation(kTag, "usNumPhysicalCUs=%d", unit.physicalUnits.size());
      units.push_back(cimUnitOf(unit));
    }
    return {0, toJson(units)};
  }
  const bool physicalCounts = !(parts.options.GetConvPCU2LCU() & unit_mapping::kHidesPhysicalCounts);
  WFSCDMCUINFO info;
  for (const auto& unit : side.units(*picture.record)) info.lppList.push_back(cdmUnitOf(unit, physicalCounts));
  return {0, toJson(info)};
}

ServiceReply p6Info(const FrontParts& parts) {
  std::vector<LevelNotes> levels;
  if (const int result = parts.recycler.GetP6Info(levels); result != 0) return result;
  std::vector<WFSCIMP6INFO> info;
  for (const auto& level : levels)
    info.push_back({level.level, noteNumbersOf(level.notes), static_cast<std::uint16_t>(level.notes.total())});
  return {0, toJson(info)};
}

bool areUnreached(const FrontParts& parts) {
  return isFromCassettes(parts.position.owner()) && parts.view.now().record->presentState == kNotPresented;
}

bool mayHoldUncounted(const FrontParts& parts, const DeviceView::Picture& picture) {
  return picture.record->cashIn.status == kCashInActive && holdsNotes(picture.status.output) && !areUnreached(parts);
}

PutAwayDue expectPutAway(const FrontParts& parts) {
  const auto picture = parts.view.now();
  const PutAwayDue due{picture, mayHoldUncounted(parts, picture)};
  if (const auto state = payInStateAfter(picture.record->cashIn, parts.position.toPutAway(picture)))
    parts.recycler.SetCashInStatus(*state, xfs::kCimRetract);
  return due;
}

void settlePutAway(const FrontParts& parts, const PutAwayDue& due) {
  const auto now = parts.view.refresh();
  const auto& slot = now.status.output;
  const int was = due.picture.record->cashIn.status, state = now.record->cashIn.status;
  // Nothing is put away through an open shutter: from there the customer has taken them.
  const bool isOpen = parts.recycler.GetShutterStatus(Shutter::Inner) == kShutterOpen;
  const bool areOutside = slot.transportStatus == kPathEmpty && (holdsNotes(slot) || (isEmpty(slot) && isOpen));
  if (!areOutside && due.mayHoldUncounted && state == kCashInActive)
    parts.recycler.SetCashInStatus(kCashInUnknown, xfs::kCimRetract);
  if (areOutside && was == kCashInRolledBack && state == kCashInUnknown && isEmpty(now.status.cashInStacker) &&
      !hasTakenIn(*due.picture.record, *now.record))
    parts.recycler.SetCashInStatus(kCashInRolledBack, xfs::kCimRetract);
}

void tellItemInfo(const FrontParts& parts) {
  std::vector<LevelNotes> levels;
  if (!parts.events.isLaterVersion() || parts.recycler.GetItemInfoLevels(levels) != 0 || levels.empty()) return;
  std::vector<WFSCIMITEMINFOSUMMARY> summary;
  for (const std::uint16_t level : {kCounterfeit, kSuspect, kGenuine}) {
    const auto found = std::ranges::find(levels, level, &LevelNotes::level);
    summary.push_back({level, static_cast<std::uint16_t>(found == levels.end() ? 0 : found->notes.total())});
  }
  parts.events.attach(kCimItemInfoAvailable, toJson(summary));
}

void tellNotesTakenBack(const FrontParts& parts) {
  if (parts.events.isLaterVersion() && parts.recycler.GetP6EventState()) {
    TraceNormal("CQelVornDev::Execute", "#Input P6 Event");
    parts.events.attach(kCimSuspectNotes, p6Info(parts).out);
  }
  tellItemInfo(parts);
}
