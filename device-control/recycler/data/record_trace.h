// Whole records as trace lines of level 2: units as columns, note lists as "[id]count".
#pragma once

#include <string_view>

#include "device-control/recycler/data/initial_info.h"
#include "device-control/recycler/data/records.h"

void TraceCdmCashUnitInfo(std::string_view tag, std::string_view message, const PhysicalUnits& units);
void TraceExtraPcuInfo(std::string_view tag, const PhysicalUnits& units);
void TraceCimCashInfo(std::string_view tag, std::string_view message, const LogicalUnits& units);
void TraceCashInStatus(std::string_view tag, std::string_view message, const OPERATIONINFO& record);
void TraceNoteTypeList(std::string_view tag, std::string_view message, const NoteTypes& types);
void TraceNoteNumberList(std::string_view tag, std::string_view message, const NOTENUMBERLIST& notes);
void TraceInitialInfo(std::string_view tag, std::string_view message, const InitialInfo& info);
void TraceNationIndexTable(std::string_view tag, std::string_view message, const InitialInfo& info);
