// The dispenser (CDM) and the cash-in service (CIM) are twins: the same device seen from two sides. What differs
// stands here.
#pragma once

#include "device-control/front/types/event_codes.h"
#include "device-control/recycler/data/bill_recycler.h"
#include "device-control/support/xfs_codes.h"

struct Side {
  Service service;
  const char* name;
  int base;  // of its commands, events and result codes: 300 or 1300
  LogicalUnits OPERATIONINFO::* table;
  int rejectUnit, retractUnit;  // type codes
  EventCode thresholdEvent, changeEvent, unitErrorEvent;
  std::uint16_t DEVICECAPS::* retractAreas;
  int rejectArea;   // the area that means the reject unit
  int refusedArea;  // result code: the only one that isn't numbered alike

  // Codes are numbered alike on both sides; `code` is the dispenser's.
  int code(int dispenserCode) const { return dispenserCode + 300 - base; }
  const Table<LCUINFO, kUnits>& units(const OPERATIONINFO& record) const { return (record.*table).units; }
};

inline constexpr Side kCdm{.service = Service::Cdm,
                           .name = "CDM",
                           .base = 300,
                           .table = &OPERATIONINFO::cdmUnits,
                           .rejectUnit = kCdmReject,
                           .retractUnit = kCdmRetract,
                           .thresholdEvent = kUnitThreshold,
                           .changeEvent = kUnitChanged,
                           .unitErrorEvent = kUnitFailed,
                           .retractAreas = &DEVICECAPS::cdmRetractAreas,
                           .rejectArea = 8,
                           .refusedArea = xfs::kNotRetractArea};
inline constexpr Side kCim{.service = Service::Cim,
                           .name = "CIM",
                           .base = 1300,
                           .table = &OPERATIONINFO::cimUnits,
                           .rejectUnit = kCimReject,
                           .retractUnit = kCimRetract,
                           .thresholdEvent = kCimUnitThreshold,
                           .changeEvent = kCimUnitChanged,
                           .unitErrorEvent = kCimUnitFailed,
                           .retractAreas = &DEVICECAPS::cimRetractAreas,
                           .rejectArea = kToRejectUnit,
                           .refusedArea = xfs::kCimNotRetractArea};
