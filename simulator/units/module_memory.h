// What the modules of a simulated recycler remember of themselves: country, serial number, versions, dates.
#pragma once

#include <cstddef>
#include <span>
#include <string_view>
#include <vector>

#include "platform/bytes.h"

// Where the command 'U' and its answer have it. Places count from the first byte of the frame.
struct MemorySheet {
  struct Blocks {
    std::size_t first, step;
  };
  // A module is selected by a bit. Its block in a command is not always that in an answer.
  struct Module {
    std::size_t selection;
    Byte bit;
    std::size_t written, read;
  };

  Blocks written, read;
  std::size_t blocks;  // of an answer
  std::size_t fields;  // bits that select what is written
  int idFlag;          // its bit 0 selects the id too. Below 0 it counts from the end of the frame; 0: there is none
  std::span<const Module> modules;
};

extern const MemorySheet kMarskMemory;

class ModuleMemory {
 public:
  explicit ModuleMemory(const MemorySheet& sheet) : sheet_(sheet), modules_(sheet.blocks) {}

  // The answer, from this place on; with `step` its blocks have another size than the sheet says.
  std::vector<Byte> read(std::size_t from, std::size_t step = 0) const;
  void write(std::span<const Byte> body);  // what follows the 16 bytes of the command's head
  void setSerialNumber(std::size_t block, std::string_view text);

 private:
  static constexpr std::size_t kRemembered = 29;

  const MemorySheet& sheet_;
  std::vector<Bytes<kRemembered>> modules_;
};
