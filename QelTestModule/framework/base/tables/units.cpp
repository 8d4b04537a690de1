#include "QelTestModule/framework/base/tables/units.h"

#include <algorithm>
#include <charconv>

#include "QelTestModule/framework/base/helpers/fields.h"
#include "QelTestModule/framework/base/tables/lookup.h"
#include "platform/ini_file.h"
#include "platform/text.h"

namespace {

constexpr std::size_t kBoard = 3;

// "1A", "0x1A": the digits at the start.
std::uint32_t codeFrom(std::string_view text) {
  if (sameText(text.substr(0, 2), "0x")) text.remove_prefix(2);
  std::uint32_t code = 0;
  std::from_chars(text.data(), text.data() + text.size(), code, 16);
  return code;
}

}  // namespace

bool CTmDipSwitchData::LoadFile(const std::filesystem::path& file) {
  nations_.clear();
  const IniFile ini = IniFile::load(file);
  for (const auto& [key, line] : ini.entries("CURRENCY")) {
    Fields fields(line, '/');
    auto& nation = nations_.emplace_back(DipSwitch_NationRecord{fields.text(), fields.text(), fields.text(), {}});
    for (const auto& [number, record] : ini.entries(nation.section)) {
      Fields texts(record, '/');
      for (std::string& text : nation.switches.emplace_back().fields) text = texts.text();
    }
  }
  return true;
}

std::vector<std::string> CTmDipSwitchData::GetNationNames() const {
  std::vector<std::string> names;
  for (const auto& nation : nations_) names.push_back(nation.name);
  return names;
}

const CTmDipSwitchData::Switches& CTmDipSwitchData::GetDipSwitchRecords(std::string_view section) const {
  return firstWith(nations_, [&](const auto& nation) { return nation.section == section; }).switches;
}

CTmDipSwitchData::Switches CTmDipSwitchData::FindDipSwitchRecord(std::string_view section,
                                                                 std::string_view board) const {
  return allWith(GetDipSwitchRecords(section), [&](const auto& record) { return record.fields[kBoard] == board; });
}

bool CTmRejectCodeData::LoadFile(const std::filesystem::path& file) {
  texts_.clear();
  for (const auto& [code, text] : IniFile::load(file).entries("REJECT_CODE")) texts_[codeFrom(code)] = text;
  return true;
}

std::string CTmRejectCodeData::GetRejectCode(std::uint32_t code) const {
  const auto text = texts_.find(code);
  return text == texts_.end() ? "" : text->second;
}

bool CTmUnitInfo::LoadFile(const std::filesystem::path& file) {
  items_.clear();
  const IniFile ini = IniFile::load(file);
  for (const auto& section : ini.sections())
    items_.push_back({ini.get(section, "UNIT", ""), ini.get(section, "BC_UNIT", "")});
  return true;
}

TM_UNIT_ITEM CTmUnitInfo::GetUnitInfo(std::string_view unit) const {
  return firstWith(items_, [&](const TM_UNIT_ITEM& item) { return item.unit == unit; });
}

bool CTmUnitInfo::IsUnitNameExist(std::string_view unit) const {
  return std::ranges::find(items_, unit, &TM_UNIT_ITEM::unit) != items_.end();
}
