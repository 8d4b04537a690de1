#include "device-control/recycler/booking/mode_counts.h"

#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/support/vorn_trace.h"

namespace {

class RejectUnit {
 public:
  RejectUnit(OPERATIONINFO& record, const RejectUnitBooking& booking, const CountOptions& options)
      : record_(record),
        units_(record.physicalUnits),
        unit_(units_[kRejectUnit]),
        booking_(booking),
        options_(options),
        rejects_(rejectsOfDispensingUnits(units_)) {
    TraceNormal("CMarsk::GetRejectCount4RC", "##ulRejectCount=[%d]", rejects_);
  }

  void forItself() {
    unit_.ulCount = booking_.now;
    showRejects();
  }

  void asRetractUnit(bool overflows) {
    if (!options_.countsOperations) {
      unit_.ulCount = booking_.now;
      if (overflows || (booking_.now != 0 && booking_.now >= rejects_)) unit_.ulRejectCount = rejects_;
    } else if (booking_.growth() >= 0) {
      countOperation(unit_, booking_.growth() > 0);
      unit_.ulRejectCount = rejects_;
    }
  }

  void besideRejectCassette() {
    if (!options_.countsOperations)
      unit_.ulCount = booking_.now;
    else if (booking_.growth() > 0)
      ++unit_.ulCount;
  }

  void sharedWith(std::size_t place) {
    auto& sharer = units_[place];
    const bool isRetract = place == kRetractUnit, operations = isRetract && options_.countsOperations;
    if (booking_.isForSharer && booking_.growth() > 0) {
      sharer.ulCashInCount += booking_.growth();
      unit_.ulCashInCount -= booking_.growth();
    }
    const auto notRejected = std::max<std::int64_t>(booking_.now - rejects_, 0);
    if (!operations) {
      sharer.ulCount = notRejected;
      unit_.ulCount = booking_.now - notRejected;
    } else if (booking_.growth() >= 0) {
      countOperation(sharer, booking_.growth() > 0 && booking_.isForSharer);
      unit_.ulCount = rejects_;
    }
    showRejects();
    const bool addsUp = isRetract
                            ? AdjustNoteNumberListCountEx(units_, booking_.before, booking_.isForSharer, operations)
                            : AdjustDPCNoteNumberListCount(units_, booking_.before, booking_.isForSharer);
    if (!addsUp) AdjustNoteNumberListCount(units_, place, sharer.ulCount == 0 ? 0 : notRejected);
  }

 private:
  // The record keeps the count: the table loses it when it is built anew.
  void countOperation(PCUINFO& unit, bool happened) {
    if (happened) ++record_.rejectOperations;
    unit.ulCount = record_.rejectOperations;
  }

  void showRejects() {
    if (options_.rejectCountOfUnits) unit_.ulRejectCount = rejects_;
  }

  OPERATIONINFO& record_;
  PhysicalUnits& units_;
  PCUINFO& unit_;
  const RejectUnitBooking& booking_;
  const CountOptions& options_;
  const std::int64_t rejects_;
};

// Kinds that the new list doesn't have become unknown notes.
void pour(const NOTENUMBERLIST& from, NOTENUMBERLIST& to) {
  for (const auto& note : from)
    if (note.ulCount != 0) to.add(to.find(note.usNoteID) ? static_cast<int>(note.usNoteID) : 0, counted(note.ulCount));
}

void clearCounts(PCUINFO& unit) {
  for (const auto field :
       {&PCUINFO::ulCount, &PCUINFO::ulCashInCount, &PCUINFO::ulInterCashInCount, &PCUINFO::ulDispensedCount,
        &PCUINFO::ulPresentedCount, &PCUINFO::ulRetractedCount, &PCUINFO::ulRejectCount})
    unit.*field = 0;
  unit.noteNumbers.clearCounts();
}

void carryOverCashIn(PhysicalUnits& units, const PhysicalUnits& before, UnitMode from, UnitMode to,
                     const UnitNotes& lastKnown) {
  auto &reject = units[kRejectUnit], &retract = units[kRetractUnit];
  const auto &rejectBefore = before[kRejectUnit], &retractBefore = before[kRetractUnit];
  const auto rejects = rejectsOfDispensingUnits(before);
  const bool wasRetract = from == UnitMode::RejectAsRetract, wasShared = from == UnitMode::SharedRetract;
  if (from == to) return;
  if (to == UnitMode::SharedRetract) {
    if (!wasRetract)
      retract.ulCashInCount = 0;
    else if (rejectBefore.ulCashInCount >= rejects)
      retract.ulCashInCount = rejectBefore.ulCashInCount - rejects;
    if (wasRetract) reject.ulCashInCount = rejects;
  } else if (to == UnitMode::RejectAsRetract) {
    if (!wasShared) return;
    reject.ulCashInCount = rejectBefore.ulCashInCount + retractBefore.ulCashInCount;
    retract.ulCashInCount = 0;
  } else if (wasRetract || wasShared) {
    if (wasShared) reject.ulCashInCount = rejectBefore.ulCount + retractBefore.ulCount;
    retract.ulCashInCount = lastKnown[kRetractUnit] + lastKnown[kForgeryUnit];
    reject.ulRejectCount = rejects;
  }
}

}  // namespace

UnitRoles::Place sharerOfRejectUnit(const UnitRoles& roles) {
  for (const auto unit : {kCassetteE, kRetractUnit})
    if (roles.holderOf(unit) == kRejectUnit) return unit;
  return {};
}

void countRejectUnit(OPERATIONINFO& record, const UnitRoles& roles, const RejectUnitBooking& booking,
                     const CountOptions& options) {
  RejectUnit unit(record, booking, options);
  if (mergesRetracts(roles.mode()) && !options.countsOperations)
    TraceNormal("CMarsk::UpdateCashUnitCount", "## ulRejectCount(%d)", rejectsOfDispensingUnits(record.physicalUnits));
  switch (roles.mode()) {
    case UnitMode::CassetteEForRejects: return unit.sharedWith(kCassetteE);
    case UnitMode::RejectAsRetract: return unit.asRetractUnit(roles.rejectsToCashIn() != RejectsToCashIn::Never);
    case UnitMode::SharedRetract: return unit.sharedWith(kRetractUnit);
    case UnitMode::RejectOnCashInUnit: return unit.besideRejectCassette();
    default: return unit.forItself();
  }
}

void followRejectCassette(PhysicalUnits& units, const UnitRoles& roles, const CountOptions& options) {
  auto& reject = units[kRejectUnit];
  if (const auto place = roles.mirrored()) {
    const auto& cassette = units[*place];
    reject.ulCashInCount = cassette.ulCashInCount;
    reject.ulCount = cassette.ulCount;
    reject.noteNumbers = cassette.noteNumbers;
    reject.ulDispensedCount = reject.ulPresentedCount = reject.ulRetractedCount = 0;
    reject.ulRejectCount = options.rejectCountOfUnits ? reject.ulCount : U32();
  }
  if (const auto place = roles.substitute()) {
    if (options.rejectCountOfUnits) units[*place].ulRejectCount = rejectsOfDispensingUnits(units);
    units[*place].ulRetractedCount = reject.ulRejectCount = 0;
  }
}

bool knowsContents(const UnitRoles& roles, std::size_t unit) {
  return !roles.isStoodInFor(unit) && roles.holderOf(unit) == unit;
}

NOTENUMBERLIST contentsOf(std::size_t unit, const PhysicalUnits& units, const UnitRoles& roles,
                          const UnitNotes& lastKnown) {
  NOTENUMBERLIST notes;
  if (knowsContents(roles, unit)) notes = sharesOf(unit, units, roles);
  if (unit == kRetractUnit && !roles.p6()) {
    const auto forgeries = contentsOf(kForgeryUnit, units, roles, lastKnown);
    for (auto& note : notes) note.ulCount -= std::min<std::int64_t>(note.ulCount, forgeries.countOf(note.usNoteID));
  }
  if (!roles.isCounted(unit)) notes.add(0, std::max<std::int64_t>(lastKnown[unit] - notes.total(), 0));
  return notes;
}

void carryOverCounts(OPERATIONINFO& record, const PhysicalUnits& before, const UnitRoles& rolesBefore,
                     const UnitNotes& lastKnown) {
  constexpr std::string_view kTag = "CMarsk::_GetSysInfo";
  const UnitRoles roles(record);
  auto& units = record.physicalUnits;
  const auto contents = [&](std::size_t unit) { return contentsOf(unit, before, rolesBefore, lastKnown); };
  const bool keepsShares = roles.keepsSharesOf(rolesBefore);
  if (knowsContents(rolesBefore, kRetractUnit)) record.retractOperations = before[kRetractUnit].ulCount;

  for (auto place = kRejectUnit; place < kUnits; ++place) {
    if (keepsShares && (place == kRejectUnit || !knowsContents(roles, place))) continue;  // only forgeries have moved
    auto& unit = units[place];
    clearCounts(unit);
    if (roles.isStoodInFor(place)) continue;
    const bool layInCassette = rolesBefore.holderOf(place) < kCassettes;  // and are that one's now
    if (!layInCassette) unit.ulCashInCount = before[place].ulCashInCount;
    TraceAlways(kTag, "--->index(%d) ulCashInCount=[%d]", place, unit.ulCashInCount);
    if (!knowsContents(roles, place)) continue;
    unit.ulInterCashInCount = rolesBefore.isCounted(place) ? before[place].ulInterCashInCount : U32(lastKnown[place]);
    if (roles.p6() != rolesBefore.p6()) unit.ulInterCashInCount = 0;
    pour(contents(place), unit.noteNumbers);
    if (place == kRetractUnit && !roles.p6()) pour(contents(kForgeryUnit), unit.noteNumbers);
    // A count of notes comes with the next booking; one of operations can't.
    if (knowsContents(rolesBefore, place))
      unit.ulCount = before[place].ulCount;
    else if (place == kRetractUnit && rolesBefore.mode() == UnitMode::SharedRetract)
      unit.ulCount = record.retractOperations;
    else
      unit.ulCount = unit.noteNumbers.total() != 0 ? 1 : 0;
  }

  if (keepsShares) return;
  if (const auto cassette = rolesBefore.standIn()) {
    for (const auto guest : {kRejectUnit, kRetractUnit})
      if (rolesBefore.isStoodInFor(guest)) pour(before[guest].noteNumbers, units[*cassette].noteNumbers);
    units[*cassette].ulCount = units[*cassette].noteNumbers.total();
  }
  if (roles.isStoodInFor(kRejectUnit)) return;
  carryOverCashIn(units, before, rolesBefore.mode(), roles.mode(), lastKnown);
  if (roles.isStoodInFor(kRetractUnit)) units[kRetractUnit].ulCashInCount = 0;
  TraceAlways(kTag, "### index(%d) Update ulCashInCount=[%d]", kRejectUnit, units[kRejectUnit].ulCashInCount);
}
