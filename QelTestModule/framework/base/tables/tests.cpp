#include "QelTestModule/framework/base/tables/tests.h"

#include <algorithm>
#include <utility>

#include "QelTestModule/framework/base/helpers/fields.h"
#include "QelTestModule/framework/base/tables/lookup.h"
#include "platform/files.h"
#include "platform/ini_file.h"
#include "platform/text.h"

namespace {

constexpr std::pair<const char*, std::int16_t CTmCISRefItem::*> kLimits[] = {
    {"CIS_GREEN_MIN", &CTmCISRefItem::greenMinimum},
    {"CIS_GREEN_MAX", &CTmCISRefItem::greenMaximum},
    {"CIS_GREEN_STDV_MIN", &CTmCISRefItem::greenDeviationMinimum},
    {"CIS_GREEN_STDV_MAX", &CTmCISRefItem::greenDeviationMaximum},
    {"CIS_IR_MIN", &CTmCISRefItem::infraredMinimum},
    {"CIS_IR_MAX", &CTmCISRefItem::infraredMaximum},
    {"CIS_IR_STDV_MIN", &CTmCISRefItem::infraredDeviationMinimum},
    {"CIS_IR_STDV_MAX", &CTmCISRefItem::infraredDeviationMaximum},
    {"CIS_DIFF", &CTmCISRefItem::difference},
};

// A section bears the names of all levels above it: "MODULE\Intake\Belt".
std::string below(const std::string& section, const std::string& name) { return section + "\\" + name; }

std::vector<ModuleTest_Action1> itemsIn(const IniFile& ini, const std::string& section) {
  std::vector<ModuleTest_Action1> items;
  for (const auto& [id, text] : ini.entries(section)) items.push_back({hexNumber(id), text});
  return items;
}

std::vector<ModuleTest_Action> actionsIn(const IniFile& ini, const std::string& section) {
  std::vector<ModuleTest_Action> actions;
  for (const auto& [id, line] : ini.entries(section)) {
    Fields fields(line);
    actions.push_back(
        {hexNumber(id), fields.text(), fields.number(), fields.number(), fields.number(), fields.number(), {}});
    actions.back().items = itemsIn(ini, below(section, actions.back().name));
  }
  return actions;
}

std::vector<ModuleTest_Acturator> actuatorsIn(const IniFile& ini, const std::string& section) {
  std::vector<ModuleTest_Acturator> actuators;
  for (const auto& [id, name] : ini.entries(section))
    actuators.push_back({hexNumber(id), name, actionsIn(ini, below(section, name))});
  return actuators;
}

template <class List>
const auto& withId(const List& list, std::uint32_t id) {
  return firstWith(list, [id](const auto& item) { return item.id == id; });
}

}  // namespace

bool CTmATMTestInfo::LoadFile(const std::filesystem::path& file) {
  items_.clear();
  const auto folder = file.parent_path() / "ATMTest";
  for (const auto& [name, line] : IniFile::load(file).entries("ATM_TEST_INFO")) {
    Fields fields(line);
    items_.push_back({name, fields.text(), fields.hexByte(), fields.hexByte(), fields.hexByte(),
                      folder / nativePath(fields.text()).relative_path(), fields.text()});
  }
  return true;
}

std::optional<CTmATMTestItem> CTmATMTestInfo::GetATMTestInfo(std::string_view name) const {
  const auto item = std::ranges::find(items_, name, &CTmATMTestItem::name);
  return item == items_.end() ? std::nullopt : std::optional(*item);
}

bool CTmCISRefData::LoadFile(const std::filesystem::path& file) {
  items_.clear();
  const IniFile ini = IniFile::load(file);
  for (const auto& unit : ini.sections()) {
    items_.push_back({unit});
    for (const auto& [key, limit] : kLimits)
      items_.back().*limit = static_cast<std::int16_t>(leadingNumber(ini.get(unit, key, "")));
  }
  return true;
}

CTmCISRefItem CTmCISRefData::GetCISRefItem(std::string_view unit) const {
  if (unit.empty()) return {};
  return lastWith(items_, [&](const CTmCISRefItem& item) { return item.unit.find(unit) != std::string::npos; });
}

bool CTmModuleTestData::LoadFile(const std::filesystem::path& file) {
  modules_.clear();
  const IniFile ini = IniFile::load(file);
  for (const auto& [id, name] : ini.entries("MODULE"))
    modules_.push_back({hexNumber(id), name, actuatorsIn(ini, below("MODULE", name))});
  return true;
}

const std::vector<ModuleTest_Acturator>& CTmModuleTestData::GetActuratorList(std::uint32_t module) const {
  return withId(modules_, module).actuators;
}

const std::vector<ModuleTest_Action>& CTmModuleTestData::GetActionList(std::uint32_t module,
                                                                       std::uint32_t actuator) const {
  return withId(GetActuratorList(module), actuator).actions;
}

const std::vector<ModuleTest_Action1>& CTmModuleTestData::GetActionList(std::uint32_t module, std::uint32_t actuator,
                                                                        std::uint32_t action) const {
  return withId(GetActionList(module, actuator), action).items;
}

bool CTmMESExceptionErrorCodeInfo::LoadFile(const std::filesystem::path& file, std::string_view model) {
  codes_.clear();
  for (auto& [key, code] : IniFile::load(file).entries(model)) codes_.push_back(std::move(code));
  return true;
}

bool CTmMESExceptionErrorCodeInfo::IsExceptionErrorCode(std::string_view code) const {
  return std::ranges::find(codes_, code) != codes_.end();
}
