#include "device-control/front/monitor/service_state.h"

#include <algorithm>

#include "device-control/recycler/rules/unit_lookup.h"

ServiceState acceptorState(const OPERATIONINFO& record, const CQelVornProperty& options) {
  const auto& units = record.cimUnits.units;
  std::size_t good = 0, high = 0, locked = 0, allNotes = 0, badAllNotes = 0, retractAndReject = 0;
  for (const auto& unit : units) {
    const int status = unit.usStatus;
    const bool isGood = status == kUnitOk || status == kUnitLow || status == kUnitEmpty;
    if (unit.fwType == kCimRetract || unit.fwType == kCimReject) {
      const bool fullReject = status == kUnitFull && unit.fwType == kCimReject && options.IsAccOKIfRJFull();
      if (!isUsable(status) && !fullReject) return kServiceStopped;
      ++retractAndReject;
      continue;
    }
    if (unit.fwType == kCimCashIn && (unit.fwItemType & kAllNotes)) {
      ++allNotes;
      if (!isGood && status != kUnitHigh) ++badAllNotes;
    } else if (options.IsUseAppLock() && unit.bAppLock != 0) {
      ++locked;
    }
    if (isGood) ++good;
    if (status == kUnitHigh) ++high;
  }
  if (options.IsAccOKIfRJCashIn())
    high += static_cast<std::size_t>(std::ranges::count_if(record.cdmUnits.units, [](const LCUINFO& unit) {
      return unit.fwType == kCdmReject && isUsable(unit.usStatus);
    }));

  const bool noAllNotes = badAllNotes == allNotes;
  if (good + high == 0 || (noAllNotes && options.GetAccStopIfTypeAllNotAvail())) return kServiceStopped;
  const std::size_t cashIn = units.size() - retractAndReject;
  if (locked != 0 && locked == cashIn - allNotes) return noAllNotes ? kServiceStopped : kServiceLimited;
  return good == cashIn ? kServiceOk : kServiceLimited;
}

ServiceState dispenserState(const OPERATIONINFO& record, const CQelVornProperty& options) {
  std::size_t cassettes = 0, usable = 0, low = 0;
  std::int64_t notes = 0;
  for (const auto& unit : record.cdmUnits.units) {
    const int status = unit.usStatus;
    if (unit.fwType == kCdmRetract || unit.fwType == kCdmReject) {
      if (!isUsable(status)) return kServiceStopped;
      continue;
    }
    ++cassettes;
    if (status < kUnitEmpty) notes += counted(unit.ulCount);
    if (options.IsUseAppLock() && unit.bAppLock != 0) continue;
    if (status == kUnitLow) ++low;
    if (status < kUnitLow) ++usable;
  }
  if (usable + low == 0 || (notes == 0 && options.GetDispCuStopIfCountZero())) return kServiceStopped;
  if (usable == 0 && options.IsDisLowStatus()) return kServiceStopped;
  return usable == cassettes ? kServiceOk : kServiceLimited;
}
