// The serial numbers that the bank wants the device to watch for: read from a text file, and sent when the device's
// own list differs.
#pragma once

#include "device-control/recycler/link/context.h"

struct RegisterList {
  struct Entry {
    Byte type, attribute;
    std::string serialNumber;
  };

  // "0/1/AB12,7/2/CD3": attribute, type 1 to 3, and at most 20 characters. Other items are left out; 200 are the most.
  static RegisterList of(std::string_view text);

  std::uint16_t checksum() const;
  std::vector<Byte> encode() const;  // what follows the count in the command

  std::vector<Entry> entries;
};

// 0, also when nothing had to be sent, or an XFS code. Without a readable file the device's list is emptied.
int CheckSerialNumbers(const Context& context);
