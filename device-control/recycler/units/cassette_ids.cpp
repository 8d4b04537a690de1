#include "device-control/recycler/units/cassette_ids.h"

#include "device-control/recycler/rules/out_of_service.h"
#include "device-control/recycler/rules/unit_roles.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr std::string_view kTag = "CMarsk::CheckCassetteIDs";

bool hasId(const PCUINFO& unit) {
  return unit.usPStatus != kUnitMissing && unit.fwType != kNotFitted && unit.serialNumber != kSerialOfSharedE;
}

}  // namespace

bool IsCassetteIdFromDevice(const CQelVornProperty& options, const DeviceFacts& device) {
  return options.IsCstOperMode() && device.isAtLeast("011112");
}

std::bitset<kCassettes> cassettesWithoutLetter(const SystemReply& system) {
  std::bitset<kCassettes> blank;
  for (std::size_t i = 0; i < system.cassettesFitted(); ++i) {
    blank[i] = !system.sensors.cassetteMissing(i) && !system.cassettes[i].hasLetter();
    if (blank[i])
      TraceError("CMarsk::_GetSysInfo", "## CSTID Error => index[%d] Set CSTID to CST_%c", i,
                 static_cast<char>('A' + i));
  }
  return blank;
}

bool CheckCassetteIds(PhysicalUnits& units) {
  bool distinct = true;
  for (std::size_t i = 0; i < kCassettes; ++i) {
    auto& unit = units[i];
    const auto same = std::count_if(units.begin(), units.begin() + kCassettes,
                                    [&](const PCUINFO& each) { return hasId(each) && each.szUnitID == unit.szUnitID; });
    if (!hasId(unit) || (same == 1 && unit.szUnitID != kBlankUnitId)) continue;
    TraceAlways(kTag, "## Set INOP Flag %d:[%s]", i, unit.szUnitID.view());
    OutOfService::broken(unit);
    distinct = false;
  }
  return distinct;
}

void reportCassetteIdError(const ErrorCodes& errors, std::string_view deviceCode) {
  TraceError(kTag, "HWError 9590700 (Cassette ID Error)");
  if (deviceCode == kNoError) errors.report(xfs::kCdmStatus, kCassetteIdError, "HWError (Cassette ID Error)");
}
