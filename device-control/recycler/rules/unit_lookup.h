// Finding physical units by what they are.
#pragma once

#include <optional>
#include <string_view>

#include "device-control/recycler/data/records.h"

std::optional<std::size_t> unitAtPosition(const PhysicalUnits& units, std::string_view positionName);
// The unit that takes deposits of all notes and gives none out: the last such one.
std::optional<std::size_t> cashInUnit(const PhysicalUnits& units);
// Rejected notes of the cassettes that dispense.
std::int64_t rejectsOfDispensingUnits(const PhysicalUnits& units);
bool isUsable(int status);  // ok, high, low or empty
