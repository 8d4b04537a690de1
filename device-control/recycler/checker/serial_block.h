// The bill checker's block of serial numbers, a record for each note, and the files that are made of it.
#pragma once

#include <span>
#include <string>

#include "device-control/recycler/checker/retention.h"
#include "device-control/recycler/data/passed_notes.h"

struct SerialRecord {
  struct Image {
    U16 isPresent, width, height;
    Byte unused6;
    Byte bits;  // 8: grey
  };
  struct Head {
    Bytes<14> key;  // of the serial number
    Image first;
    Byte unused22;
    Byte serialLength;
    Bytes<32> serialNumber;
    Bytes<66> unused56;
    Image second;
    Bytes<103> unused130;
    Byte isEnciphered;
    Bytes<6> unused234;
    Bytes<6> errorWords;
    Bytes<8> unused246;
    Byte fillCharacter;  // stands for one that wasn't read
    Byte unused255;
  };

  Head head;
  // A colour record has one image: green and blue in the first area, red in the second.
  Bytes<20'480> firstArea;
  Bytes<10'240> secondArea;
  Bytes<10'240> fieldData;
};
static_assert(sizeof(SerialRecord::Head) == 256 && sizeof(SerialRecord) == 41'216);

// Printable, with '-' for each character that wasn't read. Empty when the record holds none.
std::string DecodeNoteSerial(const SerialRecord::Head& head);

// A ".gsn" file: the head, the JPEG file, and the 16-bit sum of that.
std::string gsnOf(std::span<const Byte> head, std::string_view jpeg);

// Writes the pictures of each record, and gives each note its paths, error words and field data. A path is set only
// when its file is there. False: the block is no whole number of records, and nothing was done.
bool GetParserSerialImage(std::span<const Byte> block, PassedNotes& passed, const CQelVornProperty& options,
                          Retention& files, const std::stop_token& stop = {});

// The ".gsn" file of a note's first image, whether it is there or not.
std::filesystem::path serialImageFile(const PassedNotes& passed, int position, const CQelVornProperty& options,
                                      int image = 1);
