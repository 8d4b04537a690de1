// All that a simulated unit is: a constant sheet, which `UnitMachine` plays. Each family has a file of sheets. They
// include nothing of the toolkit, so that host and device can't share a mistake.
//
// Places count from the first byte of a frame, as it lies on the wire.
#pragma once

#include <cstddef>
#include <span>
#include <string_view>
#include <vector>

#include "simulator/framing.h"
#include "simulator/units/module_memory.h"
#include "simulator/units/note_databases.h"

namespace sheet {

constexpr int kAny = -1;

struct Placed {
  std::size_t place;  // behind the head that the framing writes
  std::string_view text;
};

enum class Does {
  Nothing,
  KeepsImage,
  KeepsImageAndRestarts,
  ListsDatabases,
  UsesModuleMemory,
  KeepsNoteTable,  // and tells it
  TellsNoteTable,  // behind the reply's `size` bytes
};

// All zero but for its texts.
struct Reply {
  Byte code;
  int type = kAny;   // the parameter that the framing calls the program code
  std::size_t size;  // heads and foot included
  std::span<const Placed> texts = {};
  Does does = Does::Nothing;
};

}  // namespace sheet

struct UnitSheet {
  std::string_view word;
  std::string_view device = {};  // the name on the bus, when it is another
  const Framing* framing;
  std::span<const sheet::Reply> replies;  // tried in order; an unlisted code gets the bare head with 'E'
  Byte restartRequest = 0;                // the control class that restarts a checker
  std::string_view restartsToo = {};      // the checker that leaves the bus with this unit
  const DatabaseSheet* databases = nullptr;
  const MemorySheet* memory = nullptr;

  std::string_view nameOnBus() const { return device.empty() ? word : device; }
};

std::span<const UnitSheet> recyclerSheets();
std::span<const UnitSheet> checkerSheets();
std::span<const UnitSheet> dispenserSheets();

std::vector<const UnitSheet*> unitSheets();       // of all families
const UnitSheet* sheetOf(std::string_view word);  // null: there is none
