// What the FSN library is handed for a file: one head, and a record for each note. All is pure.
#pragma once

#include "device-control/config/qel_vorn_property.h"
#include "device-control/recycler/serials/note_classes.h"

struct FsnHead {
  std::array<U16, 4> start{20, 10, 7, 26};
  std::array<U16, 6> text{0, 1, 0x2E, 0x53, 0x4E, 0x6F};
  U32 records{};
  std::array<U16, 4> end{0, 1, 2, 3};
};

// Texts have a word for each character.
struct FsnRecord {
  using Glyph = Bytes<1536>;

  U16 date, time;
  U16 genuine;
  std::array<U16, 3> errorWords;
  std::array<U16, 4> currency;
  U16 version, value;
  U16 characters;
  std::array<U16, 12> serialNumber;
  std::array<U16, 24> machineNumber;
  U16 reserve;  // from its highest digit down: what became of the note, 2, and two lengths of the machine number
  U16 images, height, width;
  U16 unused106;
  Glyph glyph;
};

// What all records of one file have in common.
struct FsnOrigin {
  static FsnOrigin of(const CQelVornProperty& options, const LocalTime& time, std::string_view checkerBoard,
                      bool paysOut);

  LocalTime time;
  std::string machineNumber;
  int lengths;           // the low byte of the reserve word
  bool tellsErrorWords;  // the bill checker's own go before those of the reject code
  bool paysOut;
};

FsnRecord BuildFSNRecord(const ListedNote& note, const FsnOrigin& origin);  // without its glyph

// The configured "00000/0000/MARSK0000" with the year behind its bank code: "00024/0000/MARSK0000".
std::string GetFsnMachineSNo(std::string_view configured, std::size_t bankCodeLength, int year);
