// What an answer of a device gives to a file: a picture, a log. Records tell it by their function `upload`.
#pragma once

#include <span>
#include <vector>

#include "QelTestModule/framework/base/protocol/wire.h"

struct Upload {
  int note = -1;                               // its number, for the file name
  std::vector<std::span<const Byte>> parts{};  // the file is these, one after another; none: the device refused
  char image = 'Y';                            // 'N': there is none, 'O': it was overwritten
  bool flagged = true;                         // the device asks to keep it: counts in save mode 1
};

template <Fixed Entry>
std::span<const Byte> bytesOf(const std::vector<Entry>& entries) {
  return {reinterpret_cast<const Byte*>(entries.data()), entries.size() * sizeof(Entry)};
}
