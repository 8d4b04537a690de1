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

  void sharedWithRetractUnit() {
    auto& retract = units_[kRetractUnit];
    if (booking_.byRetract) passCashInTo(retract);
    if (!options_.countsOperations) {
      divideCount(retract);
    } else if (booking_.growth() >= 0) {
      countOperation(retract, booking_.growth() > 0 && booking_.byRetract);
      unit_.ulCount = rejects_;
    }
    showRejects();
    if (!AdjustNoteNumberListCountEx(units_, booking_.before, booking_.byRetract, options_.countsOperations))
      AdjustNoteNumberListCount(units_, kRetractUnit, retract.ulCount == 0 ? 0 : notRejected());
  }

  void sharedWithCassetteE() {
    auto& cassette = units_[kCassetteE];
    if (booking_.byDeposit) passCashInTo(cassette);
    divideCount(cassette);
    showRejects();
    if (!AdjustDPCNoteNumberListCount(units_, booking_.before, booking_.byDeposit))
      AdjustNoteNumberListCount(units_, kCassetteE, notRejected());
  }

 private:
  std::int64_t notRejected() const { return std::max<std::int64_t>(booking_.now - rejects_, 0); }

  void divideCount(PCUINFO& sharer) {
    sharer.ulCount = notRejected();
    unit_.ulCount = booking_.now - notRejected();
  }

  void passCashInTo(PCUINFO& sharer) {
    if (booking_.growth() <= 0) return;
    sharer.ulCashInCount += booking_.growth();
    unit_.ulCashInCount -= booking_.growth();
  }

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
    case UnitMode::CassetteEForRejects: return unit.sharedWithCassetteE();
    case UnitMode::RejectAsRetract: return unit.asRetractUnit(roles.rejectsToCashIn() != RejectsToCashIn::Never);
    case UnitMode::SharedRetract: return unit.sharedWithRetractUnit();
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
  if (knowsContents(roles, unit)) {
    notes = units[unit].noteNumbers;
    if (const auto sharer = sharerOfRejectUnit(roles); sharer && unit == kRejectUnit)
      notes.merge(units[*sharer].noteNumbers);
    if (unit == kRetractUnit && !roles.p6()) {
      const auto forgeries = contentsOf(kForgeryUnit, units, roles, lastKnown);
      for (auto& note : notes) note.ulCount -= std::min<std::int64_t>(note.ulCount, forgeries.countOf(note.usNoteID));
    }
  }
  if (!roles.isCounted(unit)) notes.add(0, std::max<std::int64_t>(lastKnown[unit] - notes.total(), 0));
  return notes;
}

void carryOverCounts(OPERATIONINFO& record, const PhysicalUnits& before, const UnitRoles& rolesBefore,
                     const UnitNotes& lastKnown) {
  constexpr std::string_view kTag = "CMarsk::_GetSysInfo";
  const UnitRoles roles(record);
  const bool otherP6 = roles.p6() != rolesBefore.p6();
  auto& units = record.physicalUnits;
  const auto contents = [&](std::size_t unit) { return contentsOf(unit, before, rolesBefore, lastKnown); };
  const bool keepsShares = roles.keepsSharesOf(rolesBefore);
  if (const auto cassette = rolesBefore.standIn(); cassette && !keepsShares) {
    for (const auto guest : {kRejectUnit, kRetractUnit})
      if (rolesBefore.isStoodInFor(guest)) pour(before[guest].noteNumbers, units[*cassette].noteNumbers);
    units[*cassette].ulCount = units[*cassette].noteNumbers.total();
  }
  if (knowsContents(rolesBefore, kRetractUnit)) record.retractOperations = before[kRetractUnit].ulCount;

  for (auto place = kRejectUnit; place < kUnits; ++place) {
    if (roles.isStoodInFor(place) && keepsShares) continue;
    auto& unit = units[place];
    clearCounts(unit);
    if (roles.isStoodInFor(place)) continue;
    const bool wasKnown = knowsContents(rolesBefore, place);
    const bool layInCassette = rolesBefore.holderOf(place) < kCassettes;  // and are that one's now
    if (!layInCassette) unit.ulCashInCount = before[place].ulCashInCount;
    TraceAlways(kTag, "--->index(%d) ulCashInCount=[%d]", place, unit.ulCashInCount);
    if (!knowsContents(roles, place)) continue;
    unit.ulInterCashInCount = rolesBefore.isCounted(place) ? before[place].ulInterCashInCount : U32(lastKnown[place]);
    if (otherP6) unit.ulInterCashInCount = 0;
    pour(contents(place), unit.noteNumbers);
    if (place == kRetractUnit && !roles.p6()) pour(contents(kForgeryUnit), unit.noteNumbers);
    // A count of notes comes with the next booking; one of operations can't.
    if (wasKnown)
      unit.ulCount = before[place].ulCount;
    else if (place == kRetractUnit && rolesBefore.mode() == UnitMode::SharedRetract)
      unit.ulCount = record.retractOperations;
    else
      unit.ulCount = unit.noteNumbers.total() != 0 ? 1 : 0;
  }

  if (const auto sharer = sharerOfRejectUnit(roles); sharer && keepsShares) {
    for (const auto place : {kRejectUnit, *sharer}) {
      units[place].noteNumbers.clearCounts();
      pour(before[place].noteNumbers, units[place].noteNumbers);
      units[place].ulCount = before[place].ulCount;
      units[place].ulCashInCount = before[place].ulCashInCount;
    }
  }
  if (roles.isStoodInFor(kRejectUnit) || keepsShares) return;
  carryOverCashIn(units, before, rolesBefore.mode(), roles.mode(), lastKnown);
  if (roles.isStoodInFor(kRetractUnit)) units[kRetractUnit].ulCashInCount = 0;
  TraceAlways(kTag, "### index(%d) Update ulCashInCount=[%d]", kRejectUnit, units[kRejectUnit].ulCashInCount);
}
