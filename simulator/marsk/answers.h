// What the simulated recycler tells of itself, byte by byte. All numbers are little-endian; `codesInList` (40 or 128)
// decides the places.
#pragma once

#include <array>
#include <string>
#include <vector>

#include "simulator/marsk/device_record.h"
#include "simulator/marsk/notes.h"
#include "simulator/units/note_databases.h"

namespace marsk {

// Running totals of a cassette since they were reset.
struct CassetteCounters {
  std::uint32_t rejected = 0, retracted = 0, takenIn = 0, givenOut = 0, presented = 0;
};

// The device counts notes, it doesn't see them. Sensors and what can be picked follow the notes; the counts that it
// tells follow the books. A movement changes both, a hand only the notes, a host's setting only the books.
struct UnitState {
  void put(const Note& note) { ++notes[note], ++books[note]; }

  Pile notes;
  Pile books;
  bool missing = false;
  bool inoperative = false;
  std::string serial = "0000000000";  // ten characters
  char letter = 0;                    // of a cassette, as the next two
  Byte nation = 0;                    // 0: it tells none; 251: it takes all notes
  Byte dip = 0;                       // 0x10 it recycles, 0x0F its note set
  CassetteCounters counters;
};

constexpr Byte kReasonRefused = 1;
constexpr int kToSlot = 6, kInEscrow = 7;  // blocks of moved notes

// What one operation did.
struct OperationReport {
  struct Picked {
    Note note;
    Byte rejectCode = 0;
    Byte reason = 0;  // 0 good, 1 refused, else the level for which it is kept
    std::string serial{};
  };
  struct Moved {
    int block;  // 0 to 4 into a cassette, 6 to the customer's slot, 7 into the escrow
    MovingNote note;
    bool standsOnce = false;  // a counterfeit or suspect note counts for its level, and not for its code too
  };

  std::uint16_t media = 0;
  std::uint32_t action = 0;
  std::vector<Picked> notes;
  std::vector<Moved> moved;
  std::array<std::uint16_t, 2> fromSlotAndEscrow{};
  std::array<std::uint16_t, kCassettes> fromCassettes{};
  Byte failingPart = 0, errorPath = 0;
};

struct Versions {
  std::string main = "D011112", recyclingUnit = "D010203", checker = "D010305", algorithm = "D010101";
  std::string mainBoard = "11011006", recyclingBoard = "11010101", checkerBoard = "11020202";
};

using SensorRecord = std::array<Byte, 32>;
using Units = std::array<UnitState, kUnits>;

struct State {
  explicit State(int codesInList) : record(codesInList) {}

  // The switches of the main board say whether three, four or five cassettes are fitted.
  bool isFitted(int cassette) const { return cassette < (dipSwitches & 0x01 ? 3 : dipSwitches & 0x04 ? 4 : 5); }
  bool takesIn(int cassette) const { return isFitted(cassette) && record.takesIn(cassette); }
  bool isFull(int unit) const;

  DeviceRecord record;
  Units units;
  Versions versions;
  std::vector<NoteKind> kinds;  // of the bill checker's database; none: it has no database
  // That of dollars holds `kinds`, whatever their currency; any other one a single note.
  HeldDatabases databases{{{true, "010203"}}};
  Byte support = 0x15;           // 0x01 set by note id, 0x04 test to transport, 0x10 shutter check for count
  std::array<Byte, 2> boards{};  // kind of processor of the main board and of the recycling unit's
  Byte capability = 0;           // the secure channel that it wants
  bool readsSerialNumbers = true;
  std::vector<std::string> registered;  // the serial numbers that the host wants it to watch for
  std::uint16_t registerSum = 0;        // as it came with them
  bool longMemoryBlocks = false;        // in the answer of 'U'
  bool extendedClose = false;           // a close can look for folded notes
  bool namesNotes = true;               // in its jam word; else that tells only what has stopped on its way
  bool countsRetractsApart = false;     // notes that come back into a cassette don't count as taken in there
  bool initialised = false;
  bool negativeCounts = false;
  std::uint32_t dipSwitches = 0;

  std::vector<MovingNote> slot;      // behind the shutter, or within the customer's reach when it is open
  std::vector<MovingNote> path;      // stopped on their way
  std::vector<MovingNote> escrow;    // between slot and units
  std::vector<MovingNote> rejected;  // wait for the command that puts them away
  std::vector<MovingNote> held;      // a customer has held them fast, and takes them with the next ones
  bool shutterOpen = false;
  bool outerShutterShut = false;  // one stands in front of the slot, and keeps the customer away
  bool pulledOut = false;         // of its housing
  bool sweeps = false;            // a normal initialise also empties the slot, into the reject unit
  bool handInSlot = false;
  bool skewed = false, folded = false;  // a note of those in the slot, until they are taken
};

SensorRecord sensorsOf(const State& state);
// Its first 12 bytes are left for the head.
std::vector<Byte> systemInformation(const State& state);
// The part that all answers of moving commands share. Some send it only from its counts on.
std::vector<Byte> operationReply(const State& state, const OperationReport& report);
std::size_t countsPlace(int codesInList);

}  // namespace marsk
