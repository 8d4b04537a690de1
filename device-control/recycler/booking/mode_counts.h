// What each unit mode makes of the notes in the device's reject unit, and what it takes over from another mode.
#pragma once

#include <array>

#include "device-control/recycler/booking/note_lists.h"
#include "device-control/recycler/rules/out_of_service.h"
#include "device-control/recycler/rules/unit_roles.h"

struct CountOptions {
  bool countsOperations = true;     // dwNumberOfRetractOperations: ulCount of the units that take retracts
  bool rejectCountOfUnits = false;  // dwulRejectCount4RJCU: the reject unit also shows the cassettes' rejects
  OutOfService outOfService{};
};

// One booking of the device's reject unit.
struct RejectUnitBooking {
  SharedLists before;  // its own list, and that of the unit which shares it
  std::int64_t now = 0;
  bool isForSharer = false;  // what has come
  std::int64_t growth() const { return now - before.total(); }
};

// The unit of the table that shares the reject unit, if any.
UnitRoles::Place sharerOfRejectUnit(const UnitRoles& roles);
// The list of the reject unit names all that lies in there. Sets the counts, and divides the list.
void countRejectUnit(OPERATIONINFO& record, const UnitRoles& roles, const RejectUnitBooking& booking,
                     const CountOptions& options);
// After all units are booked: those that only show a cassette follow it.
void followRejectCassette(PhysicalUnits& units, const UnitRoles& roles, const CountOptions& options);

// Whether the table knows the notes in this unit of the device, 5 to 7. If not, it may show those of a cassette.
bool knowsContents(const UnitRoles& roles, std::size_t unit);
using UnitNotes = std::array<std::int64_t, kUnits>;
// What lies in such a unit. `lastKnown`: the notes in each unit when it was last counted; those that the list of a unit
// which isn't counted doesn't name are unknown ones.
NOTENUMBERLIST contentsOf(std::size_t unit, const PhysicalUnits& units, const UnitRoles& roles,
                          const UnitNotes& lastKnown);
// The units of `record` share their notes in another way than those `before`. The device tells the contents again; what
// it doesn't keep is divided anew, and so are the note lists, so that the next booking finds no notes that have come.
void carryOverCounts(OPERATIONINFO& record, const PhysicalUnits& before, const UnitRoles& rolesBefore,
                     const UnitNotes& lastKnown);
