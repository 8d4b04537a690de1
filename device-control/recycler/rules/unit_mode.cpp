#include "device-control/recycler/rules/unit_mode.h"

namespace {

UnitMode modeOf(std::uint32_t bits) {
  constexpr struct {
    std::uint32_t bit;
    UnitMode mode;
  } kModes[] = {{0x2000, UnitMode::CassetteEForRejects}, {0x40, UnitMode::RejectAsRetract},
                {0x80, UnitMode::SharedRetract},         {0x400, UnitMode::StandInBoth},
                {0x200, UnitMode::StandInRetract},       {0x800, UnitMode::StandInReject},
                {0x4000, UnitMode::RejectOnCashInUnit}};
  for (const auto& each : kModes)
    if (bits & each.bit) return each.mode;
  return UnitMode::Plain;
}

}  // namespace

UnitMapping::UnitMapping(std::uint32_t bits)
    : mode(modeOf(bits)),
      joinEqual(bits & 0x1),
      retractInFront(bits & 0x2),
      rejectInFront(bits & 0x4),
      retractBeforeReject(bits & 0x8),
      rejectMirrorsCashIn(bits & 0x10000) {}
