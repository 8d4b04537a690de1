// Commands that set what the device believes its units to hold. None of them moves a note. Each gives 0 or an XFS code.
#pragma once

#include "device-control/recycler/booking/count_setting.h"
#include "device-control/recycler/link/context.h"

class UnitCommands {
 public:
  explicit UnitCommands(const Context& context) : runner_(context.runner), units_(context.units) {}

  // `units`: the areas whose counts begin at zero, `cashIn`: whose cash-in counters.
  int resetUnits(std::uint16_t units, std::uint16_t cashIn);
  // A setting is sent in these two steps, each up to its first failure.
  int resetFor(const CountSetting& setting);
  int setCounts(const CountSetting& setting);
  int traceCounts();  // asks for those of the reject, retract and forgery unit; nothing is booked

 private:
  int setByNoteId(const CountSetting::Bin& bin);
  int setBoxes(const CountSetting::Boxes& boxes);

  CommandRunner& runner_;
  CashUnits& units_;
};
