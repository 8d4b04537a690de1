// What the modules of the simulated recycler remember of themselves: country, serial number, versions, dates.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "platform/bytes.h"

namespace marsk {

class ModuleMemory {
 public:
  // As the commands 'U' carry it, from the byte behind their head on.
  std::vector<Byte> read() const;
  void write(std::span<const Byte> fields);

 private:
  static constexpr std::size_t kModules = 11, kRemembered = 29;
  std::array<Bytes<kRemembered>, kModules> modules_{};
};

}  // namespace marsk
