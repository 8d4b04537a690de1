#include "device-control/recycler/rules/unit_lookup.h"

std::optional<std::size_t> unitAtPosition(const PhysicalUnits& units, std::string_view positionName) {
  for (std::size_t i = 0; i < units.size(); ++i)
    if (units[i].szPositionName == positionName) return i;
  return {};
}

std::optional<std::size_t> FindUnitByUnitID(const PhysicalUnits& units, std::string_view unitId) {
  for (std::size_t i = 0; i < units.size(); ++i)
    if (units[i].szUnitID == unitId) return i;
  return {};
}

std::vector<std::size_t> cassettesOf(const LCUINFO& unit, const PhysicalUnits& units) {
  std::vector<std::size_t> places;
  for (const auto& copy : unit.physicalUnits)
    if (const auto place = unitAtPosition(units, copy.szPositionName); place && *place < kCassettes)
      places.push_back(*place);
  return places;
}

bool isSameCassette(const PCUINFO& known, const PCUINFO& unit) {
  return known.szPositionName == unit.szPositionName && known.serialNumber == unit.serialNumber &&
         known.CstType == unit.CstType;
}

bool haveSameUse(const PCUINFO& left, const PCUINFO& right) {
  return left.fwType == right.fwType && left.ulValues == right.ulValues;
}

bool takesAllNotes(const PCUINFO& unit) { return unit.fwType == kTakesCashIn && unit.fwItemType & kAllNotes; }

std::optional<std::size_t> cashInUnit(const PhysicalUnits& units) {
  for (auto i = std::min(units.size(), kCassettes); i-- > 0;)
    if (takesAllNotes(units[i])) return i;
  return {};
}

bool HasUsableCashInUnit(const PhysicalUnits& units) {
  return std::any_of(units.begin(), units.begin() + std::min(units.size(), kCassettes),
                     [](const PCUINFO& unit) { return takesAllNotes(unit) && isUsable(unit.usPStatus); });
}

std::optional<std::size_t> FindAllNotesCashInUnit(const PhysicalUnits& units, const NoteTypes& types, Search search) {
  std::optional<std::size_t> found;
  for (std::size_t i = 0; i < std::min(units.size(), kCassettes); ++i)
    if (takesAllNotes(units[i]) && units[i].noteNumbers.size() == types.size() && (!found || search == Search::FromTop))
      found = i;
  return found;
}

std::int64_t rejectsOfDispensingUnits(const PhysicalUnits& units) {
  std::int64_t rejects = 0;
  for (const auto& unit : units)
    if (unit.fwType & kDispenses) rejects += unit.ulRejectCount;
  return rejects;
}

bool isUsable(int status) {
  return status == kUnitOk || status == kUnitHigh || status == kUnitLow || status == kUnitEmpty;
}

void copyCounts(const PCUINFO& from, PCUINFO& to) {
  for (const auto field : {&PCUINFO::ulCount, &PCUINFO::ulCashInCount, &PCUINFO::ulInterCashInCount,
                           &PCUINFO::ulDispensedCount, &PCUINFO::ulPresentedCount, &PCUINFO::ulRetractedCount,
                           &PCUINFO::ulRejectCount, &PCUINFO::ulInitialCount, &PCUINFO::ulMaximum, &PCUINFO::ulMinimum})
    to.*field = from.*field;
  to.noteNumbers = from.noteNumbers;
}

void setNotes(PCUINFO& unit, const std::vector<int>& ids) {
  const auto before = unit.noteNumbers;
  unit.noteNumbers = {};
  for (const int id : ids) {
    const auto* known = before.find(id);
    unit.noteNumbers.append(known ? *known : NoteNumber{id, 0, 0});
  }
  if (auto* unknown = unit.noteNumbers.find(0)) unknown->ulCount += before.total() - unit.noteNumbers.total();
}
