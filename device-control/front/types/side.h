// The dispenser (CDM) and the cash-in service (CIM) are twins: the same device seen from two sides. What differs
// stands here.
#pragma once

#include "device-control/front/types/event_codes.h"
#include "device-control/recycler/data/bill_recycler.h"
#include "device-control/support/xfs_codes.h"

struct Side {
  Service service;
  const char* name;
  const char* inExchange;  // for the trace
  int base;                // of its commands, events and result codes: 300 or 1300
  LogicalUnits OPERATIONINFO::* table;
  int rejectUnit, retractUnit;  // type codes
  EventCode thresholdEvent, changeEvent, unitErrorEvent;
  EventCode mediaEvent;  // of the slot
  DEVICESTATUS::Position DEVICESTATUS::* slot;
  std::uint16_t DEVICECAPS::* retractAreas;
  int rejectArea, cassetteArea;  // the two areas that the services number the other way round
  int refusedArea;               // result code: the only one that isn't numbered alike
  int resetCommand;
  std::uint8_t resetMode, defaultResetMode;  // the latter when the application names no target

  // Codes are numbered alike on both sides; `code` is the dispenser's.
  int code(int dispenserCode) const { return dispenserCode + 300 - base; }
  const Table<LCUINFO, kUnits>& units(const OPERATIONINFO& record) const { return (record.*table).units; }

  // The recycler's name for an area of this side; 0 for none.
  std::uint16_t recyclerArea(int area) const {
    if (area == rejectArea) return kToRejectUnit;
    if (area == cassetteArea) return kToCassette;
    return area == kToRetractUnit || area == kToTransport || area == kToEscrow ? static_cast<std::uint16_t>(area) : 0;
  }
};

inline constexpr Side kCdm{.service = Service::Cdm,
                           .name = "CDM",
                           .inExchange = "CDM is in an exchange state.",
                           .base = 300,
                           .table = &OPERATIONINFO::cdmUnits,
                           .rejectUnit = kCdmReject,
                           .retractUnit = kCdmRetract,
                           .thresholdEvent = kUnitThreshold,
                           .changeEvent = kUnitChanged,
                           .unitErrorEvent = kUnitFailed,
                           .mediaEvent = kMediaDetected,
                           .slot = &DEVICESTATUS::output,
                           .retractAreas = &DEVICECAPS::cdmRetractAreas,
                           .rejectArea = 8,
                           .cassetteArea = 32,
                           .refusedArea = xfs::kNotRetractArea,
                           .resetCommand = xfs::kCdmReset,
                           .resetMode = kResetByDispenser,
                           .defaultResetMode = kResetByDispenser | kResetDispenserDefault};
inline constexpr Side kCim{.service = Service::Cim,
                           .name = "CIM",
                           .inExchange = "CIM is in the exchange state",
                           .base = 1300,
                           .table = &OPERATIONINFO::cimUnits,
                           .rejectUnit = kCimReject,
                           .retractUnit = kCimRetract,
                           .thresholdEvent = kCimUnitThreshold,
                           .changeEvent = kCimUnitChanged,
                           .unitErrorEvent = kCimUnitFailed,
                           .mediaEvent = kCimMediaDetected,
                           .slot = &DEVICESTATUS::input,
                           .retractAreas = &DEVICECAPS::cimRetractAreas,
                           .rejectArea = kToRejectUnit,
                           .cassetteArea = kToCassette,
                           .refusedArea = xfs::kCimNotRetractArea,
                           .resetCommand = xfs::kCimReset,
                           .resetMode = 0,
                           .defaultResetMode = kResetCashInDefault};
