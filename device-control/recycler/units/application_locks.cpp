#include "device-control/recycler/units/application_locks.h"

#include "device-control/recycler/data/initial_info.h"
#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/support/vorn_trace.h"

namespace {

constexpr Service kServices[] = {Service::Cim, Service::Cdm};

bool recycles(Service service, const LCUINFO& unit) {
  return service == Service::Cdm ? unit.fwType == kCdmRecycling : unit.fwType == kCimRecycling;
}

bool isLockable(Service service, const LCUINFO& unit) {
  if (recycles(service, unit)) return true;
  return service == Service::Cdm ? unit.fwType == kCdmCassette
                                 : unit.fwType == kCimCashIn && unit.fwItemType == kOwnNotes;
}

void traceCleared(Service service, std::size_t place) {
  TraceWarning("CMarsk::SetAppLock4LCUInfo", "%s AppLock Clear LCU%02d", service == Service::Cdm ? "CDM" : "CIM",
               place);
}

}  // namespace

void ApplicationLocks::load(OPERATIONINFO& record) {
  for (const auto service : kServices) {
    const auto& units = tableOf(service, record).units;
    for (std::size_t place = 0; place < units.size(); ++place)
      put(service, place, inUse_ && units[place].bAppLock != 0, record);
  }
}

void ApplicationLocks::set(Service service, const LogicalUnits& request, OPERATIONINFO& record) {
  if (!inUse_) return;
  const auto& units = tableOf(service, record).units;
  for (std::size_t place = 0; place < std::min(units.size(), request.units.size()); ++place) {
    const auto &unit = units[place], &told = request.units[place];
    const bool isSame = isLockable(service, unit) && isLockable(service, told) && told.ulValues == unit.ulValues;
    if (!isSame && (told.bAppLock || unit.bAppLock)) traceCleared(service, place);
    put(service, place, isSame && told.bAppLock != 0, record);
    share(service, place, record);
  }
}

void ApplicationLocks::restore(OPERATIONINFO& record) {
  for (const auto service : kServices) {
    const auto& units = tableOf(service, record).units;
    for (std::size_t place = 0; place < units.size(); ++place) {
      const auto& unit = units[place];
      const auto& lock = shadowOf(service, place);
      const bool isSame = isLockable(service, unit) && lock.type == unit.fwType && lock.value == unit.ulValues;
      if (lock.locked && !isSame) traceCleared(service, place);
      put(service, place, lock.locked && isSame, record);
    }
  }
  for (std::size_t place = 0; place < record.cimUnits.units.size(); ++place) share(Service::Cim, place, record);
}

void ApplicationLocks::clear(OPERATIONINFO& record) {
  shadow_ = {};
  restore(record);
}

void ApplicationLocks::put(Service service, std::size_t place, bool locked, OPERATIONINFO& record) {
  auto& unit = tableOf(service, record).units[place];
  unit.bAppLock = locked ? 1 : 0;
  shadowOf(service, place) = {unit.fwType, unit.ulValues, locked};
}

void ApplicationLocks::share(Service service, std::size_t place, OPERATIONINFO& record) {
  const auto& unit = tableOf(service, record).units[place];
  if (!recycles(service, unit)) return;
  const auto other = service == Service::Cdm ? Service::Cim : Service::Cdm;
  const auto& others = tableOf(other, record).units;
  const auto own = cassettesOf(unit, record.physicalUnits);
  for (std::size_t i = 0; i < others.size(); ++i)
    if (std::ranges::find_first_of(own, cassettesOf(others[i], record.physicalUnits)) != own.end())
      return put(other, i, unit.bAppLock != 0, record);
}

int lockedBits(const OPERATIONINFO& record) {
  int bits = 0;
  for (const auto service : kServices) {
    const bool cdm = service == Service::Cdm;
    for (const auto& unit : tableOf(service, record).units) {
      if (!unit.bAppLock) continue;
      for (const auto place : cassettesOf(unit, record.physicalUnits)) {
        TraceWarning("CMarsk::SetCstInop4AppLock", "PCU%02d %s AppLock", place, cdm ? "dispense" : "deposit");
        bits |= cdm ? dispenseBit(place) : depositBit(place);
      }
    }
  }
  return bits;
}
