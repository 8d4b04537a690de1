// What the modules of a recycler remember of themselves: country, serial number, versions and dates. Clients address a
// cell by column and row; the rows are the modules.
#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <string_view>

#include "platform/bytes.h"

enum EepromColumn : int {
  kEepromCountry = 2,
  kEepromSerial = 3,
  kEepromVersion = 4,
  kEepromProduced = 5,
  kEepromExchanged = 6,
  kEepromId = 7,  // of some models only
};

constexpr std::string_view kManyCountries = "Multi Country";  // in the place of a country

struct EepromModule {
  std::string_view name;
  std::size_t read, written;  // its block in an answer and in a command: not always the same
  std::size_t selection;      // byte and bit of a command that select it
  Byte bit;
};

// Places count from the first byte of answer and command.
struct EepromRules {
  struct Blocks {
    std::size_t first, step;
  };
  Blocks read, written;
  std::size_t columns;      // selects columns 2 to 6 and 8 to 10, from bit 0 up
  std::size_t idSelection;  // its bit 0 selects column 7; 0: there is none
  std::span<const EepromModule> modules;

  int rowOf(std::string_view module) const;  // from 1 on; 0: there is no such module
  bool has(int column) const;                // whether it can be read
};

extern const EepromRules kSorvelEeprom, kKintraEeprom, kJesparEeprom, kMarskEeprom, kPelvoEeprom, kQuilloEeprom;

constexpr Byte kEepromCode = 'U', kEepromReads = 'R', kEepromWrites = 'W';
constexpr std::size_t kEepromMode = 20;  // where a command tells which of the two

// The country is a single byte here. Cells that the recycler doesn't have are empty, and writing them does nothing.
std::string eepromCell(const EepromRules& rules, int column, int row, std::span<const Byte> answer);
void putEepromCell(const EepromRules& rules, int column, int row, std::string_view content, std::span<Byte> command);
