// Where a reset puts the notes that it finds, and a test of the cassettes those that it takes.
#pragma once

#include <optional>

#include "device-control/front/types/service_types.h"
#include "device-control/front/types/side.h"

enum class TargetOf { Reset, Test };

struct TargetOptions {
  bool laterVersion = false;
  bool checksNumber = false;   // dwCheckInvalideCashUnit
  bool throughEscrow = false;  // dwRetractToCSM 1: the escrow is the way of notes into the slot
  bool intoEscrow = false;     // dwRetractToCSM 2: the cash-in service may leave them there
  std::uint32_t mapping = 0;   // dwConvPCU2LCU
};

struct ResetTarget {
  int refusal = 0;                        // else nothing below counts, but for
  const LCUINFO* abnormalUnit = nullptr;  // the unit of the record that can't take the notes of a test

  std::uint16_t unit = 0;  // 0: the slot
  RetractRequest request{};
  std::uint8_t mode = 0;
  bool keepsShutterClosed = false;  // over notes in the slot
  bool countsAsRetracted = false;   // what the cassettes gain
};

ResetTarget chooseTarget(const Side& side, TargetOf use, const std::optional<ItemPosition>& input,
                         const OPERATIONINFO& record, const DEVICECAPS& capabilities, const TargetOptions& options);
