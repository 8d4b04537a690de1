#include "device-control/front/types/unit_input.h"

#include <algorithm>

#include "device-control/support/vorn_trace.h"

namespace {

constexpr auto kTag = "CQelVornDev::MakeInput";

// Since which service version an application tells a number.
enum class Told { Never, Later, Always };

struct Number {
  U32 LCUINFO::* logical;
  U32 PCUINFO::* physical;
  std::uint32_t (*ofLogical)(const WFSCIMCASHIN&);
  std::uint32_t (*ofPhysical)(const PhysicalCashUnit&);
  Told byDispenser, byCashIn;

  bool isTold(const Side& side, const InputOptions& options) const {
    const Told told = side.service == Service::Cdm ? byDispenser : byCashIn;
    return told == Told::Always || (told == Told::Later && options.laterVersion);
  }
};

template <auto member, class Unit>
std::uint32_t of(const Unit& unit) {
  return std::optional<std::uint32_t>(unit.*member).value_or(0);
}

using Logical = WFSCIMCASHIN;
using Physical = PhysicalCashUnit;
constexpr Number kNumbers[] = {
    {&LCUINFO::ulCount, &PCUINFO::ulCount, of<&Logical::ulCount>, of<&Physical::ulCount>, Told::Always, Told::Always},
    {&LCUINFO::ulMaximum, &PCUINFO::ulMaximum, of<&Logical::ulMaximum>, of<&Physical::ulMaximum>, Told::Always,
     Told::Always},
    {&LCUINFO::ulCashInCount, &PCUINFO::ulCashInCount, of<&Logical::ulCashInCount>, of<&Physical::ulCashInCount>,
     Told::Never, Told::Always},
    {&LCUINFO::ulInitialCount, &PCUINFO::ulInitialCount, of<&Logical::ulInitialCount>, of<&Physical::ulInitialCount>,
     Told::Always, Told::Later},
    {&LCUINFO::ulRejectCount, &PCUINFO::ulRejectCount, of<&Logical::ulRejectCount>, of<&Physical::ulRejectCount>,
     Told::Always, Told::Later},
    {&LCUINFO::ulDispensedCount, &PCUINFO::ulDispensedCount, of<&Logical::ulDispensedCount>,
     of<&Physical::ulDispensedCount>, Told::Later, Told::Later},
    {&LCUINFO::ulPresentedCount, &PCUINFO::ulPresentedCount, of<&Logical::ulPresentedCount>,
     of<&Physical::ulPresentedCount>, Told::Later, Told::Later},
    {&LCUINFO::ulRetractedCount, &PCUINFO::ulRetractedCount, of<&Logical::ulRetractedCount>,
     of<&Physical::ulRetractedCount>, Told::Later, Told::Later},
};

bool isSameUnit(const Side& side, const LCUINFO& unit, const WFSCIMCASHIN& told) {
  return unit.usNumber == told.usNumber && unit.fwType == told.fwType &&
         (side.service == Service::Cdm || unit.fwItemType == told.fwItemType) &&
         printable(unit.szUnitID.view()) == told.cUnitID && printable(unit.szCurrencyID.view()) == told.cCurrencyID;
}

// The first one gets the remainder.
void shareOut(std::int64_t total, U32 PCUINFO::* field, PhysicalUnits& units) {
  if (units.empty()) return;
  const auto sharers = static_cast<std::int64_t>(units.size());
  for (auto& unit : units) unit.*field = total / sharers;
  units[0].*field += total % sharers;
}

void takePhysicalUnits(const Side& side, const WFSCIMCASHIN& told, const InputOptions& options, LCUINFO& unit) {
  for (const auto& number : kNumbers) unit.*number.logical = 0;
  for (auto& physical : unit.physicalUnits) {
    const auto name = printable(physical.szPositionName.view());
    const auto given = std::ranges::find(told.lppPhysical, name, &PhysicalCashUnit::lpPhysicalPositionName);
    if (name.empty() || given == told.lppPhysical.end()) continue;
    for (const auto& number : kNumbers) {
      if (number.isTold(side, options)) physical.*number.physical = number.ofPhysical(*given);
      unit.*number.logical += physical.*number.physical;
    }
  }
  if (told.lppPhysical.empty()) unit.ulMaximum = told.ulMaximum;
}

void take(const Side& side, const WFSCIMCASHIN& told, const InputOptions& options, LCUINFO& unit) {
  const bool dispenser = side.service == Service::Cdm;
  unit.bAppLock = told.bAppLock ? 1 : 0;
  if (options.takesValue) unit.ulValues = told.ulValues;
  if (!told.lpNoteNumberList.empty()) unit.noteNumbers = {};
  for (const auto& note : told.lpNoteNumberList) unit.noteNumbers.append({note.usNoteID, note.ulCount, kLevelNotTold});
  takePhysicalUnits(side, told, options, unit);
  if (dispenser || options.laterVersion) unit.ulMinimum = told.ulMinimum;
  shareOut(unit.ulMinimum, &PCUINFO::ulMinimum, unit.physicalUnits);

  const bool zero = unit.ulCount == 0 && (dispenser ? unit.ulRejectCount : unit.ulCashInCount) == 0;
  if (!options.sharesAlways && !(zero && options.sharesWhenZero)) return;
  for (const auto& number : kNumbers) {
    if (!number.isTold(side, options)) continue;
    unit.*number.logical = number.ofLogical(told);
    shareOut(unit.*number.logical, number.physical, unit.physicalUnits);
  }
}

}  // namespace

std::vector<WFSCIMCASHIN> asCashInUnits(const WFSCDMCUINFO& info) {
  std::vector<WFSCIMCASHIN> units;
  for (const auto& unit : info.lppList) units.push_back({unit, unit.usType});
  return units;
}

bool MakeInput(const Side& side, std::span<const WFSCIMCASHIN> told, const InputOptions& options, LogicalUnits& table) {
  for (auto& unit : table.units) {
    const auto given = std::ranges::find_if(told, [&](const auto& each) { return isSameUnit(side, unit, each); });
    if (given == told.end()) {
      TraceError(kTag, "Failed to find usNumber=%d,UnitID={%s}", unit.usNumber, printable(unit.szUnitID.view()));
      continue;
    }
    if (given->lpNoteNumberList.size() > unit.noteNumbers.rows.size()) {
      TraceError(kTag, "Unit %d can't have %d note numbers", unit.usNumber, given->lpNoteNumberList.size());
      return false;
    }
    take(side, *given, options, unit);
  }
  return true;
}
