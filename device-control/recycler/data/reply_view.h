// The answers of the main unit, read in place. Bytes that an answer lacks read as zero.
//
// A device keeps 40 or 128 note codes in each of its lists; every offset that differs follows from that number.
#pragma once

#include <span>
#include <vector>

#include "device-control/recycler/data/records.h"

struct ReplyForm {
  int codes = 40;             // note codes in each list, 40 or 128
  bool signedCounts = false;  // contents may be negative: the device was told so with the system information
};

// 32 bytes, in the answer of a sensor poll as in every operation reply.
struct SensorRecord : Bytes<32> {
  bool any(std::size_t byte, int bits) const { return (*this)[byte] & bits; }

  bool skewedNotes() const { return any(2, 0x07); }  // or a hand in the slot
  bool notesInSlot() const { return (*this)[2] != 0 || any(3, 0x03) || any(7, 0x03) || any(5, 0x07); }
  bool notesInEscrow() const { return any(1, 0x13); }
  bool innerShutterOpen() const { return any(26, 0x40); }
  bool housingOpen() const { return any(8, 0x30); }
  bool outOfPosition() const { return housingOpen() || any(24, 0x60); }
  bool notesInCassette(std::size_t cassette) const { return any(9 + 2 * cassette, 0x1F); }
  bool cassetteMissing(std::size_t cassette) const { return any(20, 1 << cassette); }
};

// The first words of an operation reply. Where notes lie follows from more than these: rules/note_places.h.
struct ReplyWords {
  int media = 0, jam = 0;
  std::uint32_t action = 0;

  static constexpr int kInSlot = 0x01, kInEscrow = 0x04, kOnPath = 0x80;  // bits of `jam`

  bool notesInSlot() const { return jam & kInSlot; }
  bool notesInEscrow() const { return jam & kInEscrow; }  // or rejected ones that wait
  bool notesOnPath() const { return jam & kOnPath; }
  bool closeRequired() const { return action & 0x100; }
  bool moreInSlot() const { return action & 0x200; }
  bool shutterMoved() const { return action & 0x400000; }
  bool notesRejected() const { return notesInEscrow() || action & 0x02000000; }
  bool wantsReject() const { return action & 0x02000010; }  // after an error
};

struct NoteRecord {  // one for each note that the bill checker has seen
  enum Reason : Byte { kGood = 0, kRefused = 1, kIsCounterfeit = 2, kIsSuspect = 3, kBySerialNumber = 4 };
  static constexpr Byte kUnfit = 8;  // a level: genuine, but too worn to be paid out
  Byte reason() const { return information[0]; }

  NoteCode code;  // first byte 0: no note
  Byte level;
  Byte rejectCode;
  Bytes<3> information;
};

struct ShortBlock : Bytes<486> {  // a block of counts as a device with short lists sends it
  static constexpr std::size_t kCodes = 40;
};

// Counts of notes, by the list that names them and the place in it.
class CountBlock {
 public:
  CountBlock(std::span<const Byte> bytes, ReplyForm form) : bytes_(bytes), form_(form) {}
  int count(std::size_t list, std::size_t place) const { return at(list * form_.codes + place); }
  int total(std::size_t list) const;
  int totalOfLists() const;
  std::vector<std::uint16_t> row(std::size_t list) const;
  std::span<const Byte> bytes() const {
    return bytes_.first(std::min<std::size_t>(bytes_.size(), 12 * form_.codes + 6));
  }
  int level3() const { return at(6 * form_.codes); }  // suspect notes
  int level2() const { return at(6 * form_.codes + 1); }
  int unknown() const { return at(6 * form_.codes + 2); }  // notes without a code

 private:
  int at(std::size_t place) const {
    const auto count = numberAt(bytes_, 2 * place, 2);
    return form_.signedCounts ? static_cast<std::int16_t>(count) : static_cast<int>(count);
  }

  std::span<const Byte> bytes_;
  ReplyForm form_;
};

class OperationReply {
 public:
  // `bytes` begin where the operation reply begins: at 12 of the answer, after an initialise at 268, after a ready
  // at 284.
  OperationReply(std::span<const Byte> bytes, ReplyForm form) : bytes_(bytes), form_(form) {}

  bool isWhole() const { return bytes_.size() >= countersAt(kCassettes); }
  ReplyWords words() const {
    return {static_cast<int>(numberAt(bytes_, 0, 2)), static_cast<int>(numberAt(bytes_, 2, 2)), numberAt(bytes_, 4, 4)};
  }
  bool testNotes() const { return numberAt(bytes_, 9, 1) & 0x80; }
  Bytes<kUnits> unitStatus() const { return field<Bytes<kUnits>>(21); }
  int failingPart() const { return static_cast<int>(numberAt(bytes_, 90, 1)); }
  int errorPath() const { return static_cast<int>(numberAt(bytes_, 91, 1)); }
  Bytes<32> rejectStatistics() const { return field<Bytes<32>>(187); }
  SensorRecord sensors() const { return field<SensorRecord>(219); }
  NoteRecord note(std::size_t place) const { return field<NoteRecord>(299 + 8 * place); }
  static constexpr std::size_t kNotes = 300;
  std::span<const Byte> notes() const { return part(299, kNotes * sizeof(NoteRecord)); }

  std::size_t codes() const { return form_.codes; }
  // The note codes of the cassettes A to E and of the reject unit.
  std::span<const Byte> lists() const { return part(listAt(0), listAt(6) - listAt(0)); }
  std::size_t codesInList(std::size_t list) const;
  NoteCode code(std::size_t list, std::size_t place) const { return field<NoteCode>(listAt(list) + 1 + 3 * place); }

  std::size_t countsAt() const { return listAt(6); }  // some commands answer only from there on
  int pickedFromSlot() const { return static_cast<int>(numberAt(bytes_, countsAt(), 2)); }
  int pickedFromEscrow() const { return static_cast<int>(numberAt(bytes_, countsAt() + 2, 2)); }
  int picked(std::size_t cassette) const {
    return static_cast<int>(numberAt(bytes_, countsAt() + 12 + 2 * cassette, 2));
  }
  // Notes that this operation has moved: 0 to 4 into the cassettes, 6 to the slot, 7 to the escrow.
  CountBlock moved(std::size_t place) const { return {block(place), {form_.codes, false}}; }
  CountBlock delivered() const { return moved(6); }
  CountBlock escrow() const { return moved(7); }  // after a count or a retract from the slot: all that lies there
  // Notes in a unit, by the cassettes' lists. A cassette fills only its own one.
  CountBlock content(std::size_t unit) const { return {block(10 + unit), form_}; }

  struct Counters {
    U32 rejected, retracted, cashIn, dispensed, presented;
  };
  Counters counters(std::size_t cassette) const { return field<Counters>(countersAt(cassette)); }

 private:
  template <class Field>
  Field field(std::size_t place) const {
    Field field;
    const auto found = part(place, sizeof field);
    std::copy(found.begin(), found.end(), reinterpret_cast<Byte*>(&field));
    return field;
  }
  std::span<const Byte> part(std::size_t place, std::size_t size) const {
    place = std::min(place, bytes_.size());
    return bytes_.subspan(place, std::min(size, bytes_.size() - place));
  }
  std::size_t listAt(std::size_t list) const { return 2699 + list * (1 + 3 * form_.codes); }
  std::size_t blockAt(std::size_t place) const { return countsAt() + 32 + place * (12 * form_.codes + 6); }
  std::size_t countersAt(std::size_t cassette) const { return blockAt(19) + 6 + 20 * cassette; }
  std::span<const Byte> block(std::size_t place) const { return part(blockAt(place), bytes_.size()); }

  std::span<const Byte> bytes_;
  ReplyForm form_;
};
