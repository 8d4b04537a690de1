#include "device-control/front/types/cash_units.h"

#include <algorithm>
#include <functional>

#include "device-control/config/unit_mapping.h"
#include "device-control/support/vorn_trace.h"
#include "platform/text.h"

namespace {

template <class Number>
std::uint32_t count(const Number& number) {
  return static_cast<std::uint32_t>(number);
}

template <std::size_t size>
std::string text(const Text<size>& text) {
  return printable(text.view());
}

PhysicalCashUnit physicalOf(const PCUINFO& unit) {
  return {.lpPhysicalPositionName = text(unit.szPositionName),
          .cUnitID = text(unit.szUnitID),
          .ulCashInCount = count(unit.ulCashInCount),
          .ulInitialCount = count(unit.ulInitialCount),
          .ulCount = count(unit.ulCount),
          .ulRejectCount = count(unit.ulRejectCount),
          .ulMaximum = count(unit.ulMaximum),
          .usPStatus = static_cast<std::uint16_t>(unit.usPStatus),
          .bHardwareSensors = unit.bHardwareSensors != 0,
          .ulDispensedCount = count(unit.ulDispensedCount),
          .ulPresentedCount = count(unit.ulPresentedCount),
          .ulRetractedCount = count(unit.ulRetractedCount)};
}

CashUnit cashUnitOf(const LCUINFO& unit) {
  CashUnit result{.usNumber = static_cast<std::uint16_t>(unit.usNumber),
                  .cUnitID = text(unit.szUnitID),
                  .cCurrencyID = text(unit.szCurrencyID),
                  .ulValues = count(unit.ulValues),
                  .ulInitialCount = count(unit.ulInitialCount),
                  .ulCount = count(unit.ulCount),
                  .ulRejectCount = count(unit.ulRejectCount),
                  .ulMinimum = count(unit.ulMinimum),
                  .ulMaximum = count(unit.ulMaximum),
                  .bAppLock = unit.bAppLock != 0,
                  .usStatus = static_cast<std::uint16_t>(unit.usStatus),
                  .ulDispensedCount = count(unit.ulDispensedCount),
                  .ulPresentedCount = count(unit.ulPresentedCount),
                  .ulRetractedCount = count(unit.ulRetractedCount)};
  for (const auto& physical : unit.physicalUnits) result.lppPhysical.push_back(physicalOf(physical));
  return result;
}

void keepDifference(U32& now, const U32& before) {
  now = std::max<std::int64_t>(0, std::int64_t{counted(now)} - counted(before));
}

LCUINFO differenceOf(const LCUINFO& before, LCUINFO now) {
  keepDifference(now.ulCashInCount, before.ulCashInCount);
  keepDifference(now.ulCount, before.ulCount);
  for (auto& note : now.noteNumbers)
    if (const auto* known = before.noteNumbers.find(note.usNoteID)) keepDifference(note.ulCount, known->ulCount);
  for (std::size_t i = 0; i < std::min(now.physicalUnits.size(), before.physicalUnits.size()); ++i) {
    keepDifference(now.physicalUnits[i].ulCashInCount, before.physicalUnits[i].ulCashInCount);
    keepDifference(now.physicalUnits[i].ulCount, before.physicalUnits[i].ulCount);
  }
  return now;
}

}  // namespace

WFSCDMCASHUNIT cdmUnitOf(const LCUINFO& unit, bool physicalCounts) {
  WFSCDMCASHUNIT result{cashUnitOf(unit), static_cast<std::uint16_t>(unit.fwType)};
  for (auto& physical : result.lppPhysical) {
    if (!physicalCounts)
      physical = {.lpPhysicalPositionName = physical.lpPhysicalPositionName, .cUnitID = physical.cUnitID};
    physical.ulCashInCount.reset();
  }
  return result;
}

WFSCIMCASHIN cimUnitOf(const LCUINFO& unit) {
  WFSCIMCASHIN result{cashUnitOf(unit), count(unit.fwType), count(unit.fwItemType), count(unit.ulCashInCount),
                      static_cast<std::uint16_t>(unit.usCDMType)};
  for (const auto& note : unit.noteNumbers)
    result.lpNoteNumberList.push_back({static_cast<std::uint16_t>(note.usNoteID), count(note.ulCount)});
  if (unit.fwItemType == kOwnNotes && !unit.noteNumbers.empty()) {
    result.lpusNoteIDs.emplace();
    for (const auto& note : result.lpNoteNumberList) result.lpusNoteIDs->push_back(note.usNoteID);
  }
  return result;
}

JsonOut unitJson(const Side& side, const LCUINFO& unit) {
  return side.service == Service::Cdm ? toJson(cdmUnitOf(unit)) : toJson(cimUnitOf(unit));
}

JsonOut unitErrorJson(const Side& side, const LCUINFO& unit, UnitFailure failure) {
  return {{"wFailure", failure}, {"lpCashUnit", unitJson(side, unit)}};
}

WFSCIMP6SIGNATURE signatureOf(const P6Signature& signature) {
  return {signature.noteId, signature.orientation, hexText(signature.data)};
}

NoteNumberList noteNumbersOf(const NOTENUMBERLIST& notes) {
  NoteNumberList result;
  for (const auto& note : notes) {
    const auto id = static_cast<std::uint16_t>(note.usNoteID);
    const auto known = std::ranges::find(result, id, &WFSCIMNOTENUMBER::usNoteID);
    if (known == result.end())
      result.push_back({id, count(note.ulCount)});
    else
      known->ulCount += count(note.ulCount);
  }
  return result;
}

bool hasTakenIn(const OPERATIONINFO& before, const OPERATIONINFO& now) {
  const auto hasGained = [](const PCUINFO& old, const PCUINFO& unit) {
    return counted(unit.ulCount) > counted(old.ulCount) || unit.ulCashInCount > old.ulCashInCount;
  };
  return !std::ranges::equal(before.physicalUnits, now.physicalUnits, std::not_fn(hasGained));
}

bool isCountChanged(const Side& side, const OPERATIONINFO& before, const OPERATIONINFO& now) {
  const auto& old = side.units(before);
  const auto& units = side.units(now);
  return !std::equal(old.begin(), old.begin() + std::min(old.size(), units.size()), units.begin(),
                     [](const LCUINFO& left, const LCUINFO& right) { return left.ulCount == right.ulCount; });
}

std::optional<std::vector<WFSCIMCASHIN>> changedCimUnits(const OPERATIONINFO& before, const OPERATIONINFO& now) {
  const auto& old = kCim.units(before);
  const auto& units = kCim.units(now);
  std::vector<WFSCIMCASHIN> changed;
  for (std::size_t i = 0; i < std::min(old.size(), units.size()); ++i) {
    if (units[i].ulCount == old[i].ulCount) continue;
    TraceNormal("CQelVornDev::MakeOutput", "#LCU changed: Number=%d", int{units[i].usNumber});
    changed.push_back(cimUnitOf(differenceOf(old[i], units[i])));
  }
  if (changed.empty()) return {};
  return changed;
}

const LCUINFO* unitOfType(const Side& side, int type, const OPERATIONINFO& record) {
  for (const auto& unit : side.units(record))
    if (unit.fwType == type) return &unit;
  return nullptr;
}

const LCUINFO* unitOfNumber(const Side& side, int number, const OPERATIONINFO& record) {
  for (const auto& unit : side.units(record))
    if (unit.usNumber == number) return &unit;
  return nullptr;
}

bool isAreaOffered(const Side& side, int area, const DEVICECAPS& capabilities) {
  return (capabilities.*side.retractAreas & area) != 0;
}

bool isRetractAreaMissing(const Side& side, int area, const OPERATIONINFO& record, std::uint32_t mapping) {
  using namespace unit_mapping;
  const auto isMissing = [&](int type) {
    return std::ranges::any_of(
        side.units(record), [&](const LCUINFO& unit) { return unit.fwType == type && unit.usStatus == kUnitMissing; });
  };
  return ((mapping & (kStandInRetract | kStandInBoth)) && area == kToRetractUnit && isMissing(side.retractUnit)) ||
         ((mapping & (kStandInReject | kStandInBoth)) && area == side.rejectArea && isMissing(side.rejectUnit));
}
