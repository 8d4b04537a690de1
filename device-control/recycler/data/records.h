// The records of the recycler, byte for byte as the record file VornOPERATIONINFO.dat holds them: note lists,
// physical and logical cash units, note types, and the whole operation record. Names with prefixes (ulCount) are
// those of the file and of the XFS structures.
//
// All fields begin at zero. Counts come from a file or a device: lists are walked through their own begin and end,
// which never reach beyond the room.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <string_view>

#include "platform/bytes.h"

// Characters of a fixed field, filled up with zeros; a text as long as the field has none at its end.
template <std::size_t size>
class Text {
 public:
  Text() = default;
  explicit Text(std::string_view text) { *this = text; }
  Text& operator=(std::string_view text) {
    bytes_ = {};
    std::copy_n(text.begin(), std::min(text.size(), size), bytes_.begin());
    return *this;
  }
  std::string_view view() const {
    return {bytes_.data(), static_cast<std::size_t>(std::find(bytes_.begin(), bytes_.end(), '\0') - bytes_.begin())};
  }
  operator std::string_view() const { return view(); }

  friend bool operator==(const Text&, const Text&) = default;
  friend bool operator==(const Text& left, std::string_view right) { return left.view() == right; }

 private:
  std::array<char, size> bytes_{};
};
using Currency = Text<3>;

// A 16-bit count and room for its rows.
template <class Row, std::size_t room>
struct Table {
  U16 count;
  std::array<Row, room> rows;

  std::size_t size() const { return std::min<std::size_t>(count, room); }
  bool empty() const { return count == 0; }
  Row* begin() { return rows.data(); }
  Row* end() { return rows.data() + size(); }
  const Row* begin() const { return rows.data(); }
  const Row* end() const { return rows.data() + size(); }
  Row& operator[](std::size_t place) { return rows[place]; }
  const Row& operator[](std::size_t place) const { return rows[place]; }

  bool append(const Row& row) {  // false: the table is full
    if (size() == room) return false;
    rows[size()] = row;
    ++count;
    return true;
  }
};

// A cassette that gave more than it was known to hold has a negative count, with dwNegativeCountUse.
inline std::int32_t counted(const U32& count) { return static_cast<std::int32_t>(count); }

// How the bill checker has judged a note.
enum NoteLevel : std::uint16_t { kLevelNotTold = 0, kCounterfeit = 2, kSuspect = 3, kGenuine = 4 };

struct NoteNumber {
  U16 usNoteID;  // 0: notes of unknown type
  U32 ulCount;
  U16 usLevel;
};

struct NOTENUMBERLIST : Table<NoteNumber, 260> {  // its count is usNumOfNoteNumbers
  NoteNumber* find(int noteId);
  const NoteNumber* find(int noteId) const;
  std::int64_t countOf(int noteId) const;
  std::int64_t total() const;
  // Appends a note ID that it doesn't have, unless `notes` is 0. A full list drops it, with a line in the trace.
  void add(int noteId, std::int64_t notes, NoteLevel level = kLevelNotTold);
  void clearCounts();                       // the note IDs stay
  void merge(const NOTENUMBERLIST& other);  // adds the counts of equal note IDs and appends the others
};

// Values of usPStatus and usStatus. Rules rely on the order: up to kUnitEmpty a unit is in its place and works.
enum UnitStatus {
  kUnitOk = 0,
  kUnitFull = 1,
  kUnitHigh = 2,
  kUnitLow = 3,
  kUnitEmpty = 4,
  kUnitInoperative = 5,
  kUnitMissing = 6,
  kUnitNoValue = 7,
  kUnitManipulated = 9,
};

// Bits of a physical unit's fwType. The recycler itself has no units of the last three types.
enum PhysicalType {
  kNotFitted = 0,
  kTakesCashIn = 0x1,
  kDispenses = 0x2,
  kRecycles = kTakesCashIn | kDispenses,
  kTakesRetracts = 0x4,
  kTakesRejects = 0x8,
  kReplenishes = 0x10,
  kHoldsCoupons = 0x20,
  kHoldsDocuments = 0x40,
};

// Bits of fwItemType: which notes a unit takes.
enum ItemType { kNoNotes = 0, kAllNotes = 0x01, kOwnNotes = 0x04, kLevel2Notes = 0x08, kForgeries = 0x10 };

// Places in the table of physical units; 0 to 4 are the cassettes A to E.
constexpr std::size_t kCassettes = 5, kRejectUnit = 5, kRetractUnit = 6, kForgeryUnit = 7, kUnits = 8;

struct PCUINFO {
  Text<32> szPositionName;
  Text<6> szUnitID;
  U32 ulCashInCount;
  U32 ulCount;
  U32 ulMaximum;
  U16 usPStatus;
  U32 bHardwareSensors;
  U32 ulInitialCount;
  U32 ulDispensedCount;
  U32 ulPresentedCount;
  U32 ulRetractedCount;
  U32 ulRejectCount;
  U32 ulValues;  // value of one note; 0 when the unit holds several
  NOTENUMBERLIST noteNumbers;
  U32 fwType;
  U32 fwItemType;
  U32 ulMinimum;
  U32 bManipulated;
  U32 bINOP;
  U32 bNotConfiged;
  Text<6> CstType;  // five digits: recycling, then the four of the note set
  Text<10> serialNumber;
  U16 usInopMark;
  U32 ulInterCashInCount;  // notes in the unit, also while ulCount counts operations
};
using PhysicalUnits = Table<PCUINFO, kUnits>;

// Types of a logical unit, by the service that sees it.
enum CdmUnitType {
  kCdmNone = 0,
  kCdmReject = 2,
  kCdmCassette = 3,
  kCdmRetract = 6,
  kCdmCoupons = 7,
  kCdmDocuments = 8,
  kCdmReplenishment = 11,
  kCdmRecycling = 12,
};
enum CimUnitType { kCimNone = 0, kCimRecycling = 1, kCimCashIn = 2, kCimRetract = 4, kCimReject = 5 };

struct LCUINFO {
  U16 usNumber;  // from 1
  U32 fwType;
  U32 fwItemType;
  Text<6> szUnitID;
  Text<4> szCurrencyID;  // three blanks: notes of several currencies
  U32 ulValues;
  U32 ulCashInCount;
  U32 ulCount;
  U32 ulMaximum;
  U16 usStatus;
  U32 bAppLock;
  NOTENUMBERLIST noteNumbers;
  PhysicalUnits physicalUnits;  // its count is usNumPhysicalCUs
  U16 usCDMType;
  Bytes<32> reserved;
  U32 ulInitialCount;
  U32 ulDispensedCount;
  U32 ulPresentedCount;
  U32 ulRetractedCount;
  U32 ulRejectCount;
  U32 ulMinimum;
};
struct LogicalUnits {
  U16 reserved;
  Table<LCUINFO, kUnits> units;
};

using NoteCode = Bytes<3>;  // the device's name of a note type: nation, series, index

// One row of the device's own table of note types.
struct DeviceNote {
  Byte number = 0;  // in the list of reject notes: how many rejects of this note end a count
  Currency currency;
  Byte unused = 0;
  NoteCode code;
  U32 value;
  Bytes<12> rest;
};

struct NOTETYPEINFO {
  U16 usNoteID;
  Currency currency;
  U32 ulValues;
  U16 usRelease;
  U32 configured;
  DeviceNote device;
};
// The last row is no real note type: it stands for unknown notes, and searches by code, currency or value end
// before it.
using NoteTypes = Table<NOTETYPEINFO, 260>;

struct SystemTime {
  U16 year, month, dayOfWeek, day, hour, minute, second, milliseconds;
  static SystemTime now();  // local time
};

// What lies ready for the customer or was presented last. It sums up several dispenses of one payout.
struct PresentedCash {
  Currency currency;
  U32 amount;
  Table<U32, 260> counts;  // one for each logical unit of the dispenser
  U32 cashBox;
};
enum PresentState { kPresented = 1, kNotPresented = 2, kPresentUnknown = 3 };

struct CashInStatus {
  U16 status;
  U16 refused;
  NOTENUMBERLIST notes;
};
enum CashInState {
  kCashInOk = 0,
  kCashInRolledBack = 1,
  kCashInActive = 2,
  kCashInRetracted = 3,
  kCashInUnknown = 4,
  kCashInReset = 5,
};

// Bits of deviceType.
constexpr std::uint32_t kHasCashInLimit = 0x2, kAlwaysRejectsToCashIn = 0x4, kRejectsToCashInWhenFull = 0x8;

struct OPERATIONINFO {
  U32 size;
  Text<6> magic;
  SystemTime created;
  SystemTime lastAccess;  // empty as long as the record is new
  // Its device may still have the counts of another terminal: it hasn't cleared them, and they aren't in use yet.
  bool isNew() const { return lastAccess.year == 0; }

  // Options that the unit tables were built with. Another value makes the next start build them anew.
  U32 recycleMode;
  U32 unitMapping;
  U32 p6Control;
  U32 retractOperations;
  U32 currencies;
  U32 forgeryOperations;
  U32 serviceVersion;
  U32 rejectOperations;

  U32 abnormalMode;  // bit 0: operation mode, bit 1: DIP switch; either blocks commands that move cash
  U32 deviceType;    // bit 0: shutters close by mode, bit 1: cash-in limit; bits 2 and 3: dwRjToCashInIfBinFull 1 or 2
  PresentedCash presented;
  U16 presentState;
  CashInStatus cashIn;
  PhysicalUnits physicalUnits;
  LogicalUnits cdmUnits;
  LogicalUnits cimUnits;
  NoteTypes noteTypes;
};
