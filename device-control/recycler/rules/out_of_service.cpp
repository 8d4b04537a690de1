#include "device-control/recycler/rules/out_of_service.h"

// bManipulated: it was out. bINOP: it is uncounted or broken. usInopMark: it is broken, or it was and is tried again.
// bNotConfiged: it has no value.

namespace {

constexpr int kBroken = 1, kBrokenAndUncounted = 2;  // of usInopMark

}  // namespace

std::optional<UnitStatus> OutOfService::statusOf(const PCUINFO& unit) const {
  if (wasOut(unit) && options_.waits) return kUnitManipulated;
  if (isInoperative(unit)) return kUnitInoperative;
  if (hasNoValue(unit)) return options_.noValueIsInoperative ? kUnitInoperative : kUnitNoValue;
  return {};
}

bool OutOfService::isUncounted(const PCUINFO& unit) {
  return unit.usInopMark == kBrokenAndUncounted || (isInoperative(unit) && unit.usInopMark == 0);
}

void OutOfService::pulled(PCUINFO& unit) { unit.bManipulated = 1; }

void OutOfService::replaced(PCUINFO& unit, const PCUINFO* before) const {
  const bool comesBroken = before && before->usInopMark != 0, wasCounted = before && !isUncounted(*before);
  const bool goesOn = options_.follows == Follows::Any || (options_.follows == Follows::Moved && wasCounted);
  unit.bManipulated = 1;
  unit.bINOP = !goesOn;
  unit.usInopMark = 0;
  if (comesBroken) broken(unit);
}

void OutOfService::uncounted(PCUINFO& unit) {
  if (unit.usInopMark != 0) unit.usInopMark = kBrokenAndUncounted;
  unit.bManipulated = unit.bINOP = 1;
}

void OutOfService::broken(PCUINFO& unit) {
  unit.usInopMark = isUncounted(unit) ? kBrokenAndUncounted : kBroken;
  unit.bINOP = 1;
}

void OutOfService::unaccountable(PCUINFO& unit) const {
  broken(unit);
  if (!options_.waits) unit.bManipulated = 0;
}

void OutOfService::counted(PCUINFO& unit) {
  const bool isBroken = unit.usInopMark != 0;
  unit.usInopMark = isBroken ? kBroken : 0;
  unit.bINOP = isBroken;
}

bool OutOfService::seenAgain(PCUINFO& unit) const {
  if (options_.waits) return false;
  const bool isBroken = unit.usInopMark != 0, isBack = wasOut(unit);
  if (isBroken) unit.bINOP = !isBack || isUncounted(unit);  // also when a kill has interrupted its try
  if (isBack) unit.usInopMark = 0;
  unit.bManipulated = 0;
  return isBack;
}

void OutOfService::exchanged(PCUINFO& unit, bool isEmpty) {
  const bool isBroken = unit.usInopMark != 0;
  unit.bINOP = isBroken && !wasOut(unit) && !isEmpty;
  unit.usInopMark = int{isInoperative(unit)};
  unit.bManipulated = 0;
}

void OutOfService::judged(PCUINFO& unit, bool wasTried) {
  if (!wasTried) unit.bINOP = 1;
  if (!isInoperative(unit)) unit.usInopMark = 0;
}

bool OutOfService::released(PCUINFO& unit) {
  const bool wasNoted = wasOut(unit) || isInoperative(unit) || hasNoValue(unit) || unit.usInopMark != 0;
  unit.bManipulated = unit.bINOP = unit.bNotConfiged = 0;
  unit.usInopMark = 0;
  return wasNoted;
}
