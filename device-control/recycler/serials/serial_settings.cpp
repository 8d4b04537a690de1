#include "device-control/recycler/serials/serial_settings.h"

#include "device-control/support/vorn_trace.h"

namespace {

// dwControlOverlapSerialNumber has a hex digit for each passage; its lowest bit that is set names the mode 0, 1 or 2.
enum OverlapDigit { kCashIn, kEnd, kRollBack, kFromSlot, kRetract, kDispense };

Byte overlapOf(std::uint32_t setting, OverlapDigit digit) {
  const auto bits = setting >> 4 * digit;
  return bits & 1 ? 0 : bits & 2 ? 1 : bits & 4 ? 2 : 0;
}

// The passages that follow a count, or a retract from the slot, must agree with it: its mode 2 holds for all, and its
// mode 1 only while none of them has mode 0. Where its mode 0 is asked for, they can't have mode 1.
void follow(Byte first, Byte& later, bool firstIsNamed) {
  if (first == 2) later = 2;
  if (first == 0 && firstIsNamed && later == 1) later = 0;
}

}  // namespace

InitialInfo::SerialModes GetInitialSerialNumbers(const CQelVornProperty& options) {
  const auto reading = [&](std::uint32_t bit) -> Byte {
    return options.GetSerialNumber() & bit ? 1 : options.GetSerialNumber() & bit << 4 ? 2 : 0;
  };
  const auto overlap = options.GetControlOverlapSerialNumber();
  const auto namesMode0 = [&](OverlapDigit digit) { return (overlap >> 4 * digit & 1) != 0; };
  InitialInfo::SerialModes modes{.cashIn = reading(0x1),
                                 .dispense = reading(0x2),
                                 .retract = reading(0x4),
                                 .checksRegister = static_cast<Byte>(options.GetRegister4SerialNumber() & 0x1),
                                 .overlapCashIn = overlapOf(overlap, kCashIn),
                                 .overlapEnd = overlapOf(overlap, kEnd),
                                 .overlapRollBack = overlapOf(overlap, kRollBack),
                                 .overlapDispense = static_cast<Byte>(2 * (overlapOf(overlap, kDispense) == 1)),
                                 .overlapFromSlot = overlapOf(overlap, kFromSlot),
                                 .overlapRetract = overlapOf(overlap, kRetract)};
  follow(modes.overlapCashIn, modes.overlapEnd, namesMode0(kCashIn));
  follow(modes.overlapCashIn, modes.overlapRollBack, namesMode0(kCashIn));
  follow(modes.overlapFromSlot, modes.overlapRetract, namesMode0(kFromSlot));
  if (modes.overlapCashIn == 1 && namesMode0(kRollBack)) modes.overlapEnd = 0;
  if (modes.overlapCashIn == 1 && (modes.overlapEnd == 0 || modes.overlapRollBack == 0)) modes.overlapCashIn = 0;
  if (modes.overlapFromSlot == 1 && modes.overlapRetract == 0) modes.overlapFromSlot = 0;

  TraceAlways("CMarsk::GetInitialSerialNumbers",
              "##Set Config SerialNumbers: \r\nCashIn(%02xh) Dispense(%02xh) Retract(%02xh) RegSerialNum(%02xh)\r\n"
              "OverlapCashIn(%02xh) OverlapEnd(%02xh) OverlapRollBack(%02xh)\r\nOverlapDispense(%02xh) "
              "OverlapCSM(%02xh) OverlapTE(%02xh) StackPosition(%04xh)\r\n",
              modes.cashIn, modes.dispense, modes.retract, modes.checksRegister, modes.overlapCashIn, modes.overlapEnd,
              modes.overlapRollBack, modes.overlapDispense, modes.overlapFromSlot, modes.overlapRetract,
              options.GetStackPos4AbnormalSerialNo());
  return modes;
}

void ResetUniqueRelease(NoteTypes& types) {
  for (auto& type : types) {
    const auto isLike = [&](const auto& other) {
      return other.currency == type.currency && other.ulValues == type.ulValues;
    };
    if (std::ranges::count_if(types, isLike) == 1) type.usRelease = 0;
  }
}
