// The device's list of serial numbers, and what is made of it alone: two extra values, the list file of the command,
// and its line in the day's transaction file.
#pragma once

#include "device-control/recycler/data/host.h"
#include "device-control/recycler/data/passed_notes.h"

struct SerialEntry {
  int position;
  std::string first, second;  // printable; the first one is the note's serial number
};
// Entry i belongs to note i of the command, whatever position it tells.
using SerialList = std::vector<SerialEntry>;

// From the count on: at most 300 entries, as far as they lie whole within the bytes.
SerialList serialListOf(std::span<const Byte> bytes);

void publishList(Host& host, const SerialList& list, const PassedNotes& passed);
// Enciphered unless the settings ask for plain text. Without a key they aren't written.
void writeListFiles(const CQelVornProperty& options, const SerialList& list, const PassedNotes& passed);

// Of a list file or a register list: the characters as signed bytes, added up.
std::uint16_t signedSum(std::string_view text);
