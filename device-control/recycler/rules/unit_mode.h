// How the physical units of the device become the cash units that the services see: the option dwConvPCU2LCU.
#pragma once

#include <cstdint>

// After the cleaning of the option at most one of these bits stays.
enum class UnitMode {
  Plain,                // the default: each unit is what its name says
  CassetteEForRejects,  // 0x2000
  RejectAsRetract,      // 0x40: the reject unit is shown as the retract unit
  SharedRetract,        // 0x80: reject and retract unit share their notes
  StandInBoth,          // 0x400: the all-notes cassette stands in for reject and retract unit,
  StandInRetract,       // 0x200: for the retract unit,
  StandInReject,        // 0x800: for the reject unit
  RejectOnCashInUnit,   // 0x4000: rejects are counted on the cash-in unit
};

// In these modes the device's reject unit takes the retracts.
constexpr bool mergesRetracts(UnitMode mode) {
  return mode == UnitMode::RejectAsRetract || mode == UnitMode::SharedRetract || mode == UnitMode::RejectOnCashInUnit;
}

struct UnitMapping {
  UnitMapping() = default;
  explicit UnitMapping(std::uint32_t bits);

  UnitMode mode = UnitMode::Plain;
  bool joinEqual = false;            // 0x1: cassettes with the same notes form one logical unit
  bool retractInFront = false;       // 0x2: listed before the cassettes, else behind them
  bool rejectInFront = false;        // 0x4
  bool retractBeforeReject = false;  // 0x8
  bool rejectMirrorsCashIn = false;  // 0x10000: the reject unit shows the all-notes cassette
};
