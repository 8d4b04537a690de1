#include "device-control/recycler/movements/present_status.h"

#include "device-control/recycler/units/rule_options.h"
#include "device-control/support/xfs_codes.h"

bool PresentStatus::set(PresentState state, bool clear) {
  const auto record = record_.access();
  if (clear) {
    const auto currency = record->presented.currency;
    record->presented = {};
    record->presented.currency = currency;
    record->presented.counts.count = record->cdmUnits.units.size();
    host_.extraValues.clear(xfs::kCdmPresentStatus);  // what has come back of an earlier payout
  }
  const bool isUntold = state_.waiting.isUntold || record->presented.amount == 0;
  const bool isUnclear = state == kPresented ? isUntold : !clear && state_.waiting.isGiven;
  record->presentState = isUnclear ? unclearPresent(host_.options) : state;
  return clear ? record.commitBeforeMoving() : record.commit();
}

void PresentStatus::setCurrency(const Currency& currency) {
  const auto record = record_.access();
  record->presented.currency = currency;
  record.commit();
}
