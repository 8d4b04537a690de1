// What the option dwConvPCU2LCU says, taken apart.
#pragma once

#include <cstdint>

// After the cleaning of the option at most one of these bits stays. `unit_mapping` tells what each means.
enum class UnitMode {
  Plain,  // the default: each unit is what its name says
  CassetteEForRejects,
  RejectAsRetract,
  SharedRetract,
  StandInBoth,
  StandInRetract,
  StandInReject,
  RejectOnCashInUnit,
};

// In these modes the device's reject unit takes the retracts.
constexpr bool mergesRetracts(UnitMode mode) {
  return mode == UnitMode::RejectAsRetract || mode == UnitMode::SharedRetract || mode == UnitMode::RejectOnCashInUnit;
}

struct UnitMapping {
  UnitMapping() = default;
  explicit UnitMapping(std::uint32_t bits);

  UnitMode mode = UnitMode::Plain;
  bool joinEqual = false;
  bool retractInFront = false;
  bool rejectInFront = false;
  bool retractBeforeReject = false;
  bool rejectMirrorsCashIn = false;
};
