// The note databases of a simulated bill checker, and how its version answer lists them.
#pragma once

#include <array>
#include <cstddef>
#include <optional>
#include <span>
#include <string>

#include "platform/bytes.h"
#include "simulator/machine.h"

struct HeldDatabase {
  bool present = false;
  std::string version = "000000";
  bool real = true;
  Byte country = 0;
  std::string currency = "USD";
  std::optional<Byte> number = {};  // that it is listed with; else that of its row
};
using HeldDatabases = std::array<HeldDatabase, 10>;

// The third is there: version 01.02.03, for real notes of country 2.
inline HeldDatabases databasesAtFirst() { return {{{}, {}, {true, "010203", true, 2}}}; }

// Places count from the first byte of the answer. Without a place the checker has no such column.
struct DatabaseSheet {
  struct Column {
    std::size_t place = 0, step = 0;  // in the first row, and from there to the next one
  };

  std::size_t rows;
  std::size_t count = 0;  // tells how many rows there are
  Column number = {};
  Column present = {};  // 0x80 in a filled row
  Column version = {}, real = {}, country = {};
  bool deletes = false;  // a download with the program code `kDeletesDatabase` names one in the next parameter
};

// The table of most checkers, with its count in front.
constexpr DatabaseSheet tenDatabasesFrom(std::size_t first, bool deletes) {
  return {10, first - 1, {first, 10}, {first + 1, 10}, {first + 2, 10}, {first + 8, 10}, {first + 9, 10}, deletes};
}

constexpr Byte kDeletesDatabase = 8;

// `data` is the answer from the place `from` on.
void listDatabases(const DatabaseSheet& sheet, const HeldDatabases& databases, std::span<Byte> data, std::size_t from);
MachineAnswer deleteDatabase(HeldDatabases& databases, Byte number);  // from 1 on
