#include "simulator/marsk/eeprom.h"

#include <algorithm>

namespace marsk {

namespace {

// A module is selected by a bit, written in one order and read in another.
struct Module {
  std::size_t selection;
  Byte bit;
  std::size_t written, read;
};
constexpr Module kSelections[] = {
    {6, 0x02, 0, 0}, {6, 0x04, 1, 1}, {6, 0x08, 2, 2}, {6, 0x10, 3, 3},  {6, 0x20, 4, 4},  // cassettes
    {7, 0x02, 8, 7},                                                                       // reject unit
    {6, 0x40, 5, 5}, {6, 0x80, 6, 6}, {7, 0x20, 9, 8}, {7, 0x40, 10, 9},
};

struct Field {
  Byte bit;
  std::size_t place, size;
};
constexpr Field kFields[] = {{0x01, 0, 1}, {0x02, 4, 10}, {0x04, 14, 2}, {0x08, 16, 6}, {0x10, 22, 6}};

}  // namespace

std::vector<Byte> ModuleMemory::read() const {
  constexpr std::size_t kFirst = 3, kStep = 885;
  std::vector<Byte> bytes(kFirst + kStep * modules_.size());
  for (std::size_t i = 0; i < modules_.size(); ++i)
    std::ranges::copy(modules_[i], bytes.begin() + static_cast<std::ptrdiff_t>(kFirst + kStep * i));
  return bytes;
}

// [5] which fields, [6] [7] which modules, [8 + 29 k] their bytes, [343] whether the id is written too.
void ModuleMemory::write(std::span<const Byte> fields) {
  for (const auto& module : kSelections) {
    if (!(numberAt(fields, module.selection, 1) & module.bit)) continue;
    auto& memory = modules_[module.read];
    const auto copy = [&](std::size_t place, std::size_t size) {
      for (std::size_t i = place; i < place + size; ++i)
        memory[i] = static_cast<Byte>(numberAt(fields, 8 + kRemembered * module.written + i, 1));
    };
    for (const auto& field : kFields)
      if (numberAt(fields, 5, 1) & field.bit) copy(field.place, field.size);
    if (numberAt(fields, 343, 1) & 1) copy(28, 1);
  }
}

}  // namespace marsk
