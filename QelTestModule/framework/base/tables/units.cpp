#include "QelTestModule/framework/base/tables/units.h"

#include <algorithm>

#include "QelTestModule/framework/base/helpers/fields.h"
#include "QelTestModule/framework/base/helpers/functions.h"
#include "QelTestModule/framework/base/tables/lookup.h"
#include "platform/ini_file.h"

namespace {

constexpr std::size_t kBoard = 3;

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
  for (const auto& [code, text] : IniFile::load(file).entries("REJECT_CODE"))
    texts_[static_cast<std::uint32_t>(CxFunc::HexaStringToInteger(code))] = text;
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
