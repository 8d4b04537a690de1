// A payout in parts. Counts of a denomination are those of the dispenser's units in the record, in their order.
#pragma once

#include <cstdint>
#include <vector>

#include "device-control/front/types/cdm_types.h"
#include "device-control/recycler/data/records.h"

std::uint64_t notesOf(const WFSCDMDENOMINATION& notes);
constexpr std::uint64_t bundlesFor(std::uint64_t notes, std::uint32_t size) { return (notes + size - 1) / size; }

// Whether each unit holds its notes and has a cassette that can give them. `mapping` is dwConvPCU2LCU.
bool areInCassettes(const WFSCDMDENOMINATION& notes, const OPERATIONINFO& record, std::uint32_t mapping);

// Unit after unit; all but the last bundle have `size` notes. Each has its own amount, and a count for every unit.
std::vector<WFSCDMDENOMINATION> cutIntoBundles(const WFSCDMDENOMINATION& notes, const OPERATIONINFO& record,
                                               std::uint32_t size);

// Of several currencies it has three blanks.
WFSCDMDENOMINATION together(WFSCDMDENOMINATION earlier, const WFSCDMDENOMINATION& more);
