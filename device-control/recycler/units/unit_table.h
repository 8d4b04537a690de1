// Which physical units there are now, given those before. Each start and each exchange asks this one function, whatever
// has changed: a cassette, the note types, an option or the device's switches.
//
// The same cassette (`isSameCassette`) keeps all that only the table knows: marks, limits, shares, and which notes it
// is for. Another one has to be counted. A place whose cassette is out keeps what it had, until one is there or that
// cassette is found elsewhere. No count changes here.
//
// What the settings say of a cassette counts when options or note types have changed. One that is for notes of another
// value then has to be counted, too.
#pragma once

#include "device-control/recycler/rules/unit_status.h"
#include "device-control/recycler/units/cassette_notes.h"

// What a system information brings.
struct UnitNews {
  const SystemReply& told;
  const NoteTypes& types;
  std::uint32_t deviceType = 0;
  std::size_t currencies = 0;  // that are configured
  bool mapsAnew = false;       // options or note types have changed: the services see other units now
  bool takesLimits = false;    // options have: limits of the settings go before those of an operator
  bool changedUnits = false;   // an operator has had the cassettes in hand
  bool isTest = false;         // the vendor's test mode begins or ends: a cassette that stands in isn't looked at

  std::string_view traceTag() const { return mapsAnew ? "CMarsk::CreateCashUnitInfo" : "CMarsk::UpdateCashUnitInfo"; }
};

using CassetteOptions = std::array<std::optional<CassetteOption>, kCassettes>;

struct UnitTable {
  PhysicalUnits units;
  // Where the limits and totals of each place were before. With dwEnableChangeCashUnitInfo a cassette brings its own.
  std::array<std::size_t, kCassettes> origins{0, 1, 2, 3, 4};
};

// `record` is as it was before, but for the note lists of its units: they have the IDs of now.
UnitTable followUnits(const OPERATIONINFO& record, const UnitNews& news, const CQelVornProperty& options,
                      const DeviceFacts& device, const CassetteOptions& exchanged);

bool sharesCassetteE(const CQelVornProperty& options, const SystemReply& told);
UnitMaxima maximaOf(const CQelVornProperty& options);
