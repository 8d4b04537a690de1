#include "QelTestModule/engine/eeprom.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <vector>

#include "QelTestModule/engine/unit_table.h"
#include "platform/text.h"

namespace {

std::string textAt(std::span<const Byte> bytes, std::size_t place, std::size_t size) {
  return std::string(textOf(bytes.subspan(place, size)));
}

TEST(Eeprom, PlacesOfEachModel) {
  const struct {
    const char* unit;
    const char* module;
    int row;
    std::size_t selection;
    int bit;
    std::size_t written, read;
    std::size_t columns, idSelection;
  } cases[] = {
      {"Sorvel", "RC11", 1, 22, 0x02, 26, 42, 21, 536},   {"Sorvel", "TSK", 16, 24, 0x02, 476, 29997, 21, 536},
      {"Kintra", "RC1", 1, 24, 0x02, 28, 44, 22, 23},     {"Kintra", "BMD", 11, 27, 0x20, 508, 31996, 22, 23},
      {"Jespar", "RC1", 1, 22, 0x02, 26, 42, 21, 0},      {"Jespar", "TE", 11, 23, 0x20, 386, 24006, 21, 0},
      {"Marsk", "RC1", 1, 22, 0x02, 24, 39, 21, 359},     {"Marsk", "RJC", 6, 23, 0x02, 256, 6234, 21, 359},
      {"Marsk", "BMD", 10, 23, 0x40, 314, 8004, 21, 359}, {"Pelvo", "RC1", 1, 22, 0x02, 26, 42, 21, 0},
      {"Pelvo", "TE", 14, 24, 0x02, 416, 11820, 21, 0},   {"Quillo", "RB1", 1, 22, 0x02, 24, 39, 21, 0},
      {"Quillo", "CTS", 7, 23, 0x40, 234, 3441, 21, 0},
  };
  for (const auto& [unit, module, row, selection, bit, written, read, columns, idSelection] : cases) {
    SCOPED_TRACE(formatted("%s %s", unit, module));
    const EepromRules& rules = *unitRowOf(unit)->eeprom;
    ASSERT_EQ(rules.rowOf(module), row);

    std::vector<Byte> command(600), answer(40'000);
    const std::pair<int, std::string> cells[] = {{kEepromCountry, "251"},      {kEepromSerial, "ABCDE1234567"},
                                                 {kEepromVersion, "07"},       {kEepromProduced, "260314"},
                                                 {kEepromExchanged, "270415"}, {kEepromId, "x"}};
    for (const auto& [column, text] : cells) putEepromCell(rules, column, row, text, command);
    const std::string id = idSelection ? "x" : std::string(1, '\0');
    EXPECT_EQ(textAt(command, written, 29), "\xFB" + std::string(3, '\0') + "ABCDE1234507260314270415" + id);
    EXPECT_EQ(command[selection], bit + (selection == idSelection ? 1 : 0));
    EXPECT_EQ(command[columns], 0x1F);
    EXPECT_TRUE(idSelection == 0 || (command[idSelection] & 1));

    std::copy_n(command.begin() + written, 29, answer.begin() + read);
    const char* shown[] = {"251", "ABCDE12345", "07", "26/03/14", "27/04/15", idSelection ? "x" : ""};
    for (int column = kEepromCountry; column <= kEepromId; ++column)
      EXPECT_EQ(eepromCell(rules, column, row, answer), shown[column - kEepromCountry]);
  }
}

TEST(Eeprom, CellsThatDontExist) {
  const EepromRules& rules = kPelvoEeprom;
  std::vector<Byte> command(600);
  for (const auto& [column, row] : {std::pair(1, 1), {7, 1}, {11, 1}, {3, 0}, {3, 15}})
    putEepromCell(rules, column, row, "1", command);
  EXPECT_EQ(std::ranges::count(command, 0), 600);
  putEepromCell(rules, 10, 14, "1", command);
  EXPECT_EQ(command[21], 0x80);
  EXPECT_EQ(rules.rowOf("RC13") + rules.rowOf("rc1") + rules.rowOf(""), 0);
  EXPECT_EQ(eepromCell(rules, kEepromSerial, 1, std::vector<Byte>(36)), "") << "an answer without data";
}

}  // namespace
