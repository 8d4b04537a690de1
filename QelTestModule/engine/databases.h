// The note databases of a bill checker, as its version answer lists them.
#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>

#include "platform/bytes.h"

// Where they stand. Places count from the answer's first byte; without a place the checker has no such column.
struct DatabaseRules {
  struct Column {
    std::size_t place = 0, step = 0;  // in the first row, and from there to the next one
  };

  int rows = 0;
  std::size_t count = 0;  // the answer tells here how many rows there are
  Column number{};        // else rows are numbered from 1 on
  Column present{};       // else all rows are filled
  Byte filled = 0;        // stands in `present` of a filled row; 0: anything else than 0 does
  Column version{};
  Column real{};  // else all are
  Column country{};
  bool named = false;        // their versions can be asked for by currency and kind
  std::size_t deletion = 0;  // where a download command has the words "delete number n"; 0: none can be deleted
};

struct NoteDatabase {
  int number = 0;
  std::string version;  // "01.02.03"
  bool real = true;     // else for tests
  Byte country = 0;
};

// Nothing for an empty row, and for one that doesn't exist.
std::optional<NoteDatabase> databaseAt(const DatabaseRules& rules, std::span<const Byte> answer, int row);
