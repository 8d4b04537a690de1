#include "device-control/front/mix/bundles.h"

#include <algorithm>
#include <numeric>

#include "device-control/config/unit_mapping.h"
#include "device-control/recycler/rules/unit_lookup.h"

std::uint64_t notesOf(const WFSCDMDENOMINATION& notes) {
  return std::accumulate(notes.lpulValues.begin(), notes.lpulValues.end(), std::uint64_t{0});
}

bool areInCassettes(const WFSCDMDENOMINATION& notes, const OPERATIONINFO& record, std::uint32_t mapping) {
  const auto gives = [&](std::size_t place) {
    const auto& cassette = record.physicalUnits[place];
    return cassette.usPStatus <= kUnitLow &&
           !((mapping & unit_mapping::kSharedRetract) && cassette.szPositionName == "RetractCassette");
  };
  for (std::size_t i = 0; i < notes.lpulValues.size(); ++i) {
    const std::int64_t wanted = notes.lpulValues[i];
    const auto& unit = record.cdmUnits.units[i];
    if (wanted != 0 &&
        (counted(unit.ulCount) < wanted || std::ranges::none_of(cassettesOf(unit, record.physicalUnits), gives)))
      return false;
  }
  return true;
}

std::vector<WFSCDMDENOMINATION> cutIntoBundles(const WFSCDMDENOMINATION& notes, const OPERATIONINFO& record,
                                               std::uint32_t size) {
  const auto& units = record.cdmUnits.units;
  std::vector<WFSCDMDENOMINATION> bundles;
  std::uint32_t room = 0;  // in the last bundle
  for (std::size_t i = 0; i < notes.lpulValues.size(); ++i) {
    for (std::uint32_t left = notes.lpulValues[i]; left != 0;) {
      if (room == 0) {
        bundles.push_back({notes.cCurrencyID, 0, std::vector<std::uint32_t>(units.size()), 0});
        room = size;
      }
      const auto taken = std::min(left, room);
      bundles.back().lpulValues[i] = taken;
      bundles.back().ulAmount += taken * static_cast<std::uint32_t>(units[i].ulValues);
      left -= taken;
      room -= taken;
    }
  }
  return bundles;
}

WFSCDMDENOMINATION together(WFSCDMDENOMINATION earlier, const WFSCDMDENOMINATION& more) {
  if (notesOf(more) != 0 && more.cCurrencyID != earlier.cCurrencyID) earlier.cCurrencyID = "   ";
  earlier.ulAmount += more.ulAmount;
  earlier.lpulValues.resize(std::max(earlier.lpulValues.size(), more.lpulValues.size()));
  for (std::size_t i = 0; i < more.lpulValues.size(); ++i) earlier.lpulValues[i] += more.lpulValues[i];
  return earlier;
}
