// The notes that went by the bill checker during one command. A command hands over one such value, and lists, pictures
// and records are all made from it: so nothing of an earlier command can come to stand beside these notes.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

#include "device-control/recycler/data/reply_view.h"
#include "platform/local_time.h"

// Which way they went. A test dispense is a dispense; `Retract` leads from the escrow into a unit.
enum class Passage { Count, Store, RollBack, Dispense, FromSlot, Retract };

struct PassedNote {
  NoteRecord record;
  int noteId = 0;              // 0: no note type has its code
  std::string serialNumber{};  // empty: it wasn't read
  bool isDoubted = false;      // a count has booked it as counterfeit or suspect

  // From the bill checker; empty when it wasn't asked.
  std::filesystem::path serialImage{}, fullImage{};
  Bytes<6> errorWords{};
  std::vector<Byte> fieldData{};  // source of dot matrix and glyph
};

struct PassedNotes {
  Passage passage = Passage::Count;
  LocalTime time{};  // when the command was sent
  int command = 0;   // of XFS
  bool deviceError = false;
  std::uint32_t action = 0;         // word of the reply
  std::int64_t amount = 0;          // of the notes that arrived where the command sent them
  std::vector<PassedNote> notes{};  // note i has the position i + 1
};

struct PassageRow {
  std::uint32_t listBits;     // of dwSerialNumber: one of them asks for the serial numbers
  std::uint32_t pictureBit;   // of dwNoteSerialImage: it asks for pictures and records, too
  std::string_view listWord;  // in the transaction line
  std::string_view pictureWord;

  // The rest is empty for a passage that leaves no records.
  std::string_view rowKind{};    // in the database
  std::string_view traceWord{};  // "Completed ... Serial Image"
  int operationMode = 0;         // of the second INI format
  int tracedMode = 0;            // "UpdateSerialInfoEx Mode(...)"

  bool hasRecords() const { return !rowKind.empty(); }
};
const PassageRow& rowOf(Passage passage);

// Of its list file and its pictures: LOGDIR/Tibrant/SERIALNUMBERS/2024/03/27/OUT
std::filesystem::path serialFolderOf(const PassedNotes& passed, const std::filesystem::path& logDir);
