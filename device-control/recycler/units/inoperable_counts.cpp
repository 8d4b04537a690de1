#include "device-control/recycler/units/inoperable_counts.h"

#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

bool InoperableCounts::accept(const OPERATIONINFO& record, std::size_t unit, CountKind kind, bool reportedBefore) {
  constexpr std::string_view kTag = "CMarsk::SetInopCountOfCst";
  const auto limit = options_.GetInopCount(), cumulativeLimit = options_.GetCumulativeInopCount();
  if (limit == 0 && cumulativeLimit == 0) return true;
  if (record.physicalUnits[unit].usPStatus == kUnitInoperative) {
    TraceWarning(kTag, "already inop status index[%d]", unit);
    return true;
  }
  const int place = static_cast<int>(unit);
  auto cumulative = options_.GetInopCntCassette(place);
  const int more = reportedBefore || options_.GetUnitFlag(unit) ? 0 : countsFor(record, unit, kind);
  if (more > 0) {
    if (limit != 0) counts_[unit] += more;
    if (cumulativeLimit != 0) options_.SetInopCntCassette(place, cumulative += more);
    options_.SetUnitFlag(unit);
  }
  if (limit != 0) TraceWarning(kTag, "check [%d] pcu index[%d] InopCount : %d", int(kind), unit, counts_[unit]);
  if (cumulativeLimit != 0)
    TraceWarning(kTag, "check [%d] pcu index[%d] CumulativeInopCount : %d", int(kind), unit, cumulative);
  return (limit != 0 && counts_[unit] >= limit) || (cumulativeLimit != 0 && cumulative >= cumulativeLimit);
}

int InoperableCounts::countsFor(const OPERATIONINFO& record, std::size_t unit, CountKind kind) const {
  const auto& reporting = record.physicalUnits[unit];
  switch (kind) {
    case CountKind::None: return 0;
    case CountKind::Dispense: return reporting.fwType & kDispenses ? 1 : 0;
    case CountKind::Ready: return 1;
    case CountKind::Retract: return retractArea_ == areaOf(unit);
    case CountKind::Store: break;
  }
  return static_cast<int>(std::count_if(record.cashIn.notes.begin(), record.cashIn.notes.end(), [&](const auto& note) {
    return reporting.noteNumbers.find(note.usNoteID) != nullptr;
  }));
}

void InoperableCounts::clearWorking(const PhysicalUnits& units, const std::array<std::int64_t, kUnits>& countsBefore,
                                    const UnitStatusBytes& received) {
  const auto command = options_.GetCurrentCommand();
  for (const int sets :
       {xfs::kCimSetCashUnitInfo, xfs::kCdmSetCashUnitInfo, xfs::kCimEndExchange, xfs::kCdmEndExchange})
    if (command == static_cast<std::uint32_t>(sets)) return;
  if (options_.GetInopCount() == 0) return;
  for (std::size_t i = 0; i < units.size(); ++i) {
    const int status = i < kCassettes ? statusOfCassette(received[i]) : statusOfOtherUnit(received[i]);
    if (units[i].ulCount == countsBefore[i] || status == kUnitInoperative || !isUsable(units[i].usPStatus)) continue;
    TraceNormal("CMarsk::ClearInopCountOfCst", "Clear pcu index[%d] InopCount : %d -> 0", i, counts_[i]);
    counts_[i] = 0;
  }
}

void InoperableCounts::clearInReset(std::size_t unit) {
  if (xfs::isReset(options_.GetCurrentCommand())) clear(unit, "Clear count!!");
}

void InoperableCounts::clear(std::size_t unit, std::string_view text) {
  constexpr std::string_view kTag = "CMarsk::ClearInopCountOfCst";
  const int place = static_cast<int>(unit);
  if (options_.GetInopCount() != 0)
    TraceAlways(kTag, "%s pcu index[%d] InopCount : %d -> 0", text, unit, counts_[unit]);
  counts_[unit] = 0;
  if (options_.GetCumulativeInopCount() == 0) return;
  TraceAlways(kTag, "%s pcu index[%d] CumulativeInopCount : %d -> 0", text, unit, options_.GetInopCntCassette(place));
  options_.SetInopCntCassette(place, 0);
}
