// Where notes lie. A terminal may lack a reject or a retract unit of its own; then another unit takes its notes, and
// the services still see a reject and a retract unit. This class answers every question about that, for one table of
// physical units: nothing else in the recycler looks at the bits of dwConvPCU2LCU to find a unit.
//
// docs/operation-record.md has the table of modes.
#pragma once

#include <optional>
#include <string_view>

#include "device-control/recycler/data/areas.h"
#include "device-control/recycler/rules/unit_mode.h"

// dwRjToCashInIfBinFull.
enum class RejectsToCashIn { Never = 0, Always = 1, WhenFull = 2 };

struct RoleOptions {
  static RoleOptions of(const OPERATIONINFO& record);  // those that its tables were built with

  UnitMapping mapping{};
  bool p6 = false;
  RejectsToCashIn rejectsToCashIn = RejectsToCashIn::Never;
};

// With four cassettes fitted, E may be a unit that exists only in the table: its notes lie in the reject unit. This
// serial number says so.
constexpr std::size_t kCassetteE = 4;
constexpr std::string_view kSerialOfSharedE = "FFFFFFFFFE";
// And this one, that nobody has seen the cassette of a place.
constexpr std::string_view kSerialOfUnseen = "FFFFFFFFFF";

class UnitRoles {
 public:
  using Place = std::optional<std::size_t>;

  UnitRoles() = default;  // each unit is what its name says
  UnitRoles(const PhysicalUnits& units, const NoteTypes& types, const RoleOptions& options);
  explicit UnitRoles(const OPERATIONINFO& record)
      : UnitRoles(record.physicalUnits, record.noteTypes, RoleOptions::of(record)) {}

  UnitMode mode() const { return mode_; }
  bool p6() const { return p6_; }
  RejectsToCashIn rejectsToCashIn() const { return rejectsToCashIn_; }

  // The units share their notes as before: each share is still that unit's. Else the contents are divided anew.
  bool keepsSharesOf(const UnitRoles& before) const;

  // The cassette that takes the place of a unit. At most one of these four is there.
  Place standIn() const { return standIn_; }        // each unit has its share of the notes in it
  Place mirrored() const { return mirrored_; }      // the reject unit shows it
  Place substitute() const { return substitute_; }  // it is shown as the reject unit, and that as the retract unit
  Place overflow() const { return overflow_; }      // the reject unit is shown together with it
  bool isHidden(std::size_t unit) const { return unit == mirrored_ || unit == substitute_ || unit == overflow_; }

  bool isStoodInFor(std::size_t unit) const;  // by the mode, also when no cassette is there to do it
  bool isCounted(std::size_t unit) const;     // from its own block of the device's answers
  bool takesForgeriesAlong() const;           // the forgery unit is the second half of the retract unit
  // The unit of the device in which the notes of a unit of the table lie.
  std::size_t holderOf(std::size_t unit) const;
  // As unitAtPosition; the shared retract unit is found as the reject unit.
  Place unitAt(const PhysicalUnits& units, std::string_view positionName) const;

  // Where notes go that are meant for an area.
  struct Destination {
    std::uint32_t area = 0;
    std::uint32_t stoodInFor = 0;  // kAreaReject or kAreaRetract, when the stand-in cassette takes them
    bool operator==(const Destination&) const = default;
  };
  Destination destinationOf(std::uint32_t area, bool rejectUnitFull) const;
  // For a store: 0 sends notes that no cassette takes into the reject unit, 1 into the cash-in cassette, the area of a
  // cassette into that one. `configured` is dwRejectControl.
  Byte rejectControl(Byte configured, bool rejectUnitFull) const;
  // The cassette into which the device itself puts what it would reject.
  Place rejectCassette() const { return rejectCassette_; }

 private:
  bool overflows(bool rejectUnitFull) const;

  UnitMode mode_ = UnitMode::Plain;
  bool p6_ = false;
  RejectsToCashIn rejectsToCashIn_ = RejectsToCashIn::Never;
  Place standIn_, mirrored_, substitute_, overflow_;
  Place rejectCassette_, firstForAllNotes_;
  bool hasUsableCashIn_ = false;
};

// The notes of all units that lie in one unit of the device.
NOTENUMBERLIST sharesOf(std::size_t holder, const PhysicalUnits& units, const UnitRoles& roles);
