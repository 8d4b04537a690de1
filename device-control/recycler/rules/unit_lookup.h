// Finding physical units by what they are, and what is done to them in more than one place.
#pragma once

#include <optional>
#include <string_view>
#include <vector>

#include "device-control/recycler/data/records.h"

std::optional<std::size_t> unitAtPosition(const PhysicalUnits& units, std::string_view positionName);
std::optional<std::size_t> FindUnitByUnitID(const PhysicalUnits& units, std::string_view unitId);
// The places of the cassettes among its physical units, in its order.
std::vector<std::size_t> cassettesOf(const LCUINFO& unit, const PhysicalUnits& units);

// In this place, with this number and these switches. All that ask whether a cassette has been exchanged ask here.
bool isSameCassette(const PCUINFO& known, const PCUINFO& unit);
bool haveSameUse(const PCUINFO& left, const PCUINFO& right);        // the same type and value
bool takesAllNotes(const PCUINFO& unit);                            // as deposits, and it gives none out
std::optional<std::size_t> cashInUnit(const PhysicalUnits& units);  // the last such cassette
bool HasUsableCashInUnit(const PhysicalUnits& units);
// Such a cassette for the notes of all nations.
enum class Search { FromTop, FromBottom };
std::optional<std::size_t> FindAllNotesCashInUnit(const PhysicalUnits& units, const NoteTypes& types, Search search);

// Rejected notes of the cassettes that dispense.
std::int64_t rejectsOfDispensingUnits(const PhysicalUnits& units);
bool isUsable(int status);  // ok, high, low or empty

void copyCounts(const PCUINFO& from, PCUINFO& to);  // count, counters, limits and note list
// The same notes keep their counts. Others become unknown ones: the next booking tells by the total what has come in.
void setNotes(PCUINFO& unit, const std::vector<int>& ids);
