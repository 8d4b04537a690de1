#include "device-control/recycler/rules/unit_lookup.h"

std::optional<std::size_t> unitAtPosition(const PhysicalUnits& units, std::string_view positionName) {
  for (std::size_t i = 0; i < units.size(); ++i)
    if (units[i].szPositionName == positionName) return i;
  return {};
}

std::optional<std::size_t> cashInUnit(const PhysicalUnits& units) {
  for (auto i = units.size(); i-- > 0;)
    if (i != kForgeryUnit && units[i].fwType == kTakesCashIn && units[i].fwItemType & kAllNotes) return i;
  return {};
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
