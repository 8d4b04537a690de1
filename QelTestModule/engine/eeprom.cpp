#include "QelTestModule/engine/eeprom.h"

#include <algorithm>
#include <mutex>

#include "QelTestModule/engine/test_module.h"
#include "QelTestModule/framework/base/data_model.h"
#include "QelTestModule/framework/base/helpers/functions.h"
#include "platform/text.h"

namespace {

constexpr std::string_view kManyCountriesCode = "251";

// A field within a module's block; each '#' is a character of it.
struct Field {
  std::string_view format;
  std::size_t place, size;
};
constexpr Field kFields[] = {{"#", 0, 1},         {"##########", 4, 10}, {"##", 14, 2},
                             {"##/##/##", 16, 6}, {"##/##/##", 22, 6},   {"#", 28, 1}};
constexpr int kFirstColumn = kEepromCountry, kLastColumn = 10;

// Name, block read, block written, selection.
constexpr EepromModule kSorvelModules[] = {
    {"RC11", 0, 0, 22, 0x02},  {"RC12", 1, 1, 22, 0x04},  {"RC13", 2, 2, 22, 0x08},   {"RC14", 3, 3, 22, 0x10},
    {"RC21", 4, 4, 22, 0x20},  {"RC22", 5, 5, 22, 0x40},  {"RC23", 6, 6, 22, 0x80},   {"RC24", 7, 7, 23, 0x01},
    {"RC31", 8, 8, 23, 0x02},  {"RC32", 9, 9, 23, 0x04},  {"RC33", 10, 10, 23, 0x08}, {"RC34", 11, 11, 23, 0x10},
    {"RJC", 12, 12, 23, 0x20}, {"CST", 13, 13, 23, 0x40}, {"CSM", 14, 14, 24, 0x01},  {"TSK", 15, 15, 24, 0x02}};
constexpr EepromModule kKintraModules[] = {
    {"RC1", 0, 0, 24, 0x02},   {"RC2", 1, 1, 24, 0x04},   {"RC3", 2, 2, 24, 0x08},  {"RC4", 3, 3, 24, 0x10},
    {"RC5", 4, 4, 24, 0x20},   {"RC6", 5, 5, 24, 0x40},   {"CST", 8, 8, 25, 0x08},  {"CSM", 11, 11, 25, 0x10},
    {"TSK", 12, 12, 25, 0x20}, {"BMU", 15, 15, 27, 0x10}, {"BMD", 16, 16, 27, 0x20}};
constexpr EepromModule kJesparModules[] = {{"RC1", 0, 0, 22, 0x02},   {"RC2", 1, 1, 22, 0x04}, {"RC3", 2, 2, 22, 0x08},
                                           {"RC4", 3, 3, 22, 0x10},   {"RC5", 4, 4, 22, 0x20}, {"RC6", 5, 5, 22, 0x40},
                                           {"RC7", 6, 6, 22, 0x80},   {"RC8", 7, 7, 23, 0x01}, {"CCST", 8, 8, 23, 0x02},
                                           {"CSM", 11, 11, 23, 0x10}, {"TE", 12, 12, 23, 0x20}};
constexpr EepromModule kMarskModules[] = {{"RC1", 0, 0, 22, 0x02}, {"RC2", 1, 1, 22, 0x04}, {"RC3", 2, 2, 22, 0x08},
                                          {"RC4", 3, 3, 22, 0x10}, {"RC5", 4, 4, 22, 0x20}, {"RJC", 7, 8, 23, 0x02},
                                          {"CSM", 5, 5, 22, 0x40}, {"TE", 6, 6, 22, 0x80},  {"BMU", 8, 9, 23, 0x20},
                                          {"BMD", 9, 10, 23, 0x40}};
constexpr EepromModule kPelvoModules[] = {
    {"RC1", 0, 0, 22, 0x02},   {"RC2", 1, 1, 22, 0x04},  {"RC3", 2, 2, 22, 0x08},    {"RC4", 3, 3, 22, 0x10},
    {"RC5", 4, 4, 22, 0x20},   {"RC6", 5, 5, 22, 0x40},  {"RC7", 6, 6, 22, 0x80},    {"RC8", 7, 7, 23, 0x01},
    {"RC9", 8, 8, 23, 0x02},   {"RC10", 9, 9, 23, 0x04}, {"RC11", 10, 10, 23, 0x08}, {"RC12", 11, 11, 23, 0x10},
    {"CSM", 12, 12, 24, 0x01}, {"TE", 13, 13, 24, 0x02}};
constexpr EepromModule kQuilloModules[] = {{"RB1", 0, 0, 22, 0x02}, {"RB2", 1, 1, 22, 0x04}, {"RB3", 2, 2, 22, 0x08},
                                           {"RB4", 3, 3, 22, 0x10}, {"CSM", 5, 5, 22, 0x40}, {"TSK", 6, 6, 22, 0x80},
                                           {"CTS", 7, 7, 23, 0x40}};

const EepromModule* moduleOf(const EepromRules& rules, int row) {
  return row > 0 && row <= std::ssize(rules.modules) ? &rules.modules[static_cast<std::size_t>(row - 1)] : nullptr;
}

void select(std::span<Byte> command, std::size_t place, unsigned bits) {
  putNumber(command, place, 1, numberAt(command, place, 1) | bits);
}

const CTmNoteData& notes() { return CTmDataModel::GetInstance()->notes; }

}  // namespace

const EepromRules kSorvelEeprom{{42, 1997}, {26, 30}, 21, 536, kSorvelModules};
const EepromRules kKintraEeprom{{44, 1997}, {28, 30}, 22, 23, kKintraModules};
const EepromRules kJesparEeprom{{42, 1997}, {26, 30}, 21, 0, kJesparModules};
const EepromRules kMarskEeprom{{39, 885}, {24, 29}, 21, 359, kMarskModules};
const EepromRules kPelvoEeprom{{42, 906}, {26, 30}, 21, 0, kPelvoModules};
const EepromRules kQuilloEeprom{{39, 486}, {24, 30}, 21, 0, kQuilloModules};

int EepromRules::rowOf(std::string_view module) const {
  const auto found = std::ranges::find(modules, module, &EepromModule::name);
  return found == modules.end() ? 0 : static_cast<int>(found - modules.begin()) + 1;
}

bool EepromRules::has(int column) const {
  return column >= kEepromCountry && (column < kEepromId || (column == kEepromId && idSelection != 0));
}

std::string eepromCell(const EepromRules& rules, int column, int row, std::span<const Byte> answer) {
  const auto* module = moduleOf(rules, row);
  if (!module || !rules.has(column)) return {};
  const Field& field = kFields[column - kFirstColumn];
  const auto place = rules.read.first + rules.read.step * module->read + field.place;
  if (column == kEepromCountry) return std::to_string(numberAt(answer, place, 1));
  return filledIn({field.format, place}, answer);
}

void putEepromCell(const EepromRules& rules, int column, int row, std::string_view content, std::span<Byte> command) {
  const auto* module = moduleOf(rules, row);
  const bool selectedOnly = column > kEepromId && column <= kLastColumn;
  if (!module || (!rules.has(column) && !selectedOnly)) return;
  select(command, module->selection, module->bit);
  if (column == kEepromId)
    select(command, rules.idSelection, 1);
  else
    select(command, rules.columns, 1u << (column - kFirstColumn - (column > kEepromId)));
  if (selectedOnly) return;

  const Field& field = kFields[column - kFirstColumn];
  const auto place = rules.written.first + rules.written.step * module->written + field.place;
  if (column == kEepromCountry) return putNumber(command, place, 1, static_cast<Byte>(leadingNumber(content)));
  std::ranges::copy(content.substr(0, field.size), command.begin() + static_cast<std::ptrdiff_t>(place));
}

int CQelTestModule_BL::ReadEEPROM() {
  const std::shared_lock inUse(life_);
  std::unique_lock filling(filling_);
  if (!main_.connected || !beginEeprom(kEepromReads)) return 0;
  if (!send(kMainUnit, {'A', kEepromCode}, std::move(filling))) return 0;
  sendTraceLog();
  return 1;
}

// A Marsk may answer enciphered. Then the settings must follow before it is asked again.
int CQelTestModule_BL::CheckReadEEPROM() {
  const std::shared_lock inUse(life_);
  if (!queued_ || !main_.row || !main_.row->versions->readsAgain) return 1;
  const auto* answer = main_.store ? main_.store->findAnswer('A', kEepromCode, 0) : nullptr;
  if (!answer) return 0;
  const int first = answer->at(0);
  if (first == kSealed) setEncryption(true, false);
  return first == kEepromCode || first == 0;
}

std::string CQelTestModule_BL::GetDataFromEEPROM(int column, int row) const {
  const std::shared_lock inUse(life_);
  const auto* answer = eepromRules() ? main_.store->findAnswer('A', kEepromCode, 0) : nullptr;
  if (!answer) return {};
  auto cell = eepromCell(*eepromRules(), column, row, answer->bytes());
  if (column != kEepromCountry || cell.empty()) return cell;
  return cell == kManyCountriesCode ? std::string(kManyCountries) : notes().GetNationName(cell);
}

void CQelTestModule_BL::SetReadyForWriteEEPROM() {
  const std::shared_lock inUse(life_);
  const std::lock_guard filling(filling_);
  beginEeprom(kEepromWrites);
}

void CQelTestModule_BL::SetDataForWriteEEPROM(int column, int row, const std::string& text) {
  const std::shared_lock inUse(life_);
  const auto* command = eepromRules() ? main_.store->findCommand('A', kEepromCode, 0) : nullptr;
  if (!command) return;
  std::string content = text;
  if (column == kEepromCountry)
    content = text == kManyCountries ? std::string(kManyCountriesCode) : notes().GetNationName2Code(text);
  else if (column == kEepromProduced || column == kEepromExchanged)
    std::erase(content, '/');
  if (column == kEepromCountry && content.empty()) return;  // unknown: the module keeps what it has
  const std::lock_guard filling(filling_);
  putEepromCell(*eepromRules(), column, row, CxFunc::ConvertUnicodeToMultibyte(content), command->bytes());
}

int CQelTestModule_BL::WriteEEPROM() {
  const std::shared_lock inUse(life_);
  return main_.connected && eepromRules() && send(kMainUnit, {'A', kEepromCode}, std::unique_lock(filling_));
}

bool CQelTestModule_BL::beginEeprom(Byte mode) {
  const auto* command = eepromRules() ? main_.store->findCommand('A', kEepromCode, 0) : nullptr;
  if (!command) return false;
  command->record->clear();
  putNumber(command->bytes(), kEepromMode, 1, mode);
  return true;
}

const EepromRules* CQelTestModule_BL::eepromRules() const { return main_.store ? main_.row->eeprom : nullptr; }
