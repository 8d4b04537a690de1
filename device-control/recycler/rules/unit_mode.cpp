#include "device-control/recycler/rules/unit_mode.h"

#include "device-control/config/unit_mapping.h"

namespace {

UnitMode modeOf(std::uint32_t bits) {
  constexpr struct {
    std::uint32_t bit;
    UnitMode mode;
  } kModes[] = {{unit_mapping::kCassetteEForRejects, UnitMode::CassetteEForRejects},
                {unit_mapping::kRejectAsRetract, UnitMode::RejectAsRetract},
                {unit_mapping::kSharedRetract, UnitMode::SharedRetract},
                {unit_mapping::kStandInBoth, UnitMode::StandInBoth},
                {unit_mapping::kStandInRetract, UnitMode::StandInRetract},
                {unit_mapping::kStandInReject, UnitMode::StandInReject},
                {unit_mapping::kRejectOnCashInUnit, UnitMode::RejectOnCashInUnit}};
  for (const auto& each : kModes)
    if (bits & each.bit) return each.mode;
  return UnitMode::Plain;
}

}  // namespace

UnitMapping::UnitMapping(std::uint32_t bits)
    : mode(modeOf(bits)),
      joinEqual(bits & unit_mapping::kJoinEqual),
      retractInFront(bits & unit_mapping::kRetractInFront),
      rejectInFront(bits & unit_mapping::kRejectInFront),
      retractBeforeReject(bits & unit_mapping::kRetractBeforeReject),
      rejectMirrorsCashIn(bits & unit_mapping::kRejectMirrorsCashIn) {}
