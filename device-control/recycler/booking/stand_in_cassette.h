// The cassette for all notes that stands in for the reject unit, the retract unit or both.
//
// The device counts it as one. Each unit's share is added up here from the notes that each operation has moved, so a
// reply is booked once and never again. When the shares no longer add up to what the device counts, or another
// cassette is in its place, nobody knows whose notes are in there: it is out of service, and with it the units that it
// stands in for, until an operator has emptied it.
#pragma once

#include <optional>

#include "device-control/recycler/booking/mode_counts.h"
#include "device-control/recycler/data/reply_view.h"

struct StandInCassette {
  // What one reply says of it.
  struct Report {
    NOTENUMBERLIST moved, content;
    OperationReply::Counters counters;
    std::uint32_t stoodInFor = 0;  // the area for which the moved notes were meant
    bool gaveNotes = false;        // to a take-up
  };

  static StandInCassette loadedFrom(const OPERATIONINFO& record);

  // False: it holds notes of which no unit has a share. They are all its own, and the caller books them.
  bool book(OPERATIONINFO& record, const UnitRoles& roles, const Report& report, const CountOptions& options);
  // After the status of each unit is known: those that it stands in for take its status.
  void lendStatus(PhysicalUnits& units, const UnitRoles& roles) const;
  // After the device has told its cassettes.
  void checkSerialNumber(PhysicalUnits& units, const UnitRoles& roles, const OutOfService& outOfService);
  void checkShares(PhysicalUnits& units, const UnitRoles& roles, const OutOfService& outOfService);
  void renameNotes(const NoteTypes& before, const NoteTypes& now);
  // After an operator's counts. An exchange that has emptied it brings it back into service.
  void takeSetting(PhysicalUnits& units, const UnitRoles& roles, bool emptied, bool exchange);
  // Puts back what its status tells of, as long as nobody knows whose notes it holds.
  void keepOut(PCUINFO& cassette) const;

  std::optional<PCUINFO> backup;  // as last booked or set
  NOTENUMBERLIST reference;       // what the device counts in it
  bool inoperative = false;
  bool clearRequested = false;  // an exchange that has emptied it runs

 private:
  // The decisions of a booking, in their order.
  bool noticeOutage(PCUINFO& cassette);
  bool hasShares(const PhysicalUnits& units, const UnitRoles& roles) const;
  void clearEmptied(PhysicalUnits& units, const UnitRoles& roles, const OperationReply::Counters& counters) const;
  void judgeReturn(const PCUINFO& cassette, bool wasSameOut, OutOfService::Follows follows);
};
