// What the main unit tells about itself: the answer of the system-information command, decoded as a whole.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "device-control/recycler/data/reply_view.h"

struct CassetteBlock {
  int nation = 0;  // 0: the first one of the note types; 251: notes of all nations
  Byte dip = 0;    // 0x10 recycling, 0x0F note set
  Text<10> serialNumber;
  char idLetter = 0;
  std::vector<NoteCode> codes;        // up to the first empty one
  std::vector<std::uint16_t> counts;  // six rows; they only go into the trace

  bool hasLetter() const { return idLetter >= 'A' && idLetter <= 'Z'; }
  Text<6> type() const;  // CstType: the five switches as digits, recycling first
};

struct NoteDatabase {
  int id = 0;
  int length = 0;  // of its record, without the head
  int number = 0;  // from 0
  std::string version;
  bool real = false;  // else for test notes
  std::vector<DeviceNote> notes;
};

struct SystemReply {
  explicit SystemReply(std::span<const Byte> answer);

  int codes = 40;
  // "D011112": a letter, then digits that are compared as text. 'D' is a test version without secure channel.
  std::string mainVersion, recyclingUnitVersion, checkerVersion, algorithmVersion, extraVersion;
  std::string mainBoard, recyclingUnitBoard, checkerBoard;
  Byte newMainCpu = 0, newRecyclingCpu = 0;
  bool setsCountsByNoteId = false, testsToTransport = false, checksShutterForCount = false;
  bool needsInitialise = false;
  bool extendedClose = false;
  Byte crypto = 0;
  std::array<CassetteBlock, kCassettes> cassettes;
  Bytes<4> dipSwitches;
  std::size_t cassettesFitted() const;  // from A on: 3, 4 or 5
  bool lacksRejectUnit() const { return (dipSwitches[0] & 0x1D) == 0x18; }
  Bytes<4> resetInformation;
  SensorRecord sensors;
  std::vector<NoteDatabase> databases;
  Bytes<7> checkerBoot, checkerAlgorithm;  // versions
  bool readsSerialNumbers = false;
  Byte checksRegister = 0;
  U16 registeredSerials, registerChecksum;
  bool allowsFpgaDownload = false;
  std::optional<std::string> referenceBoard;

  // A bill checker whose FPGA tells only zeros goes by the reference, where the firmware has one.
  std::string effectiveCheckerBoard() const {
    return checkerBoard == "00000000" ? referenceBoard.value_or(checkerBoard) : checkerBoard;
  }
};
