#include "QelTestModule/framework/base/tables/sensors.h"

#include <algorithm>

#include "QelTestModule/framework/base/helpers/fields.h"
#include "platform/ini_file.h"

namespace {

constexpr std::string_view kGroupMark = "GS";

template <class Matches>
const CTmSensorInfoItem* find(const std::vector<CTmSensorInfoItem>& items, Matches matches) {
  const auto item = std::ranges::find_if(items, matches);
  return item == items.end() ? nullptr : &*item;
}

}  // namespace

bool CTmSensorInfo::LoadIni(const std::filesystem::path& file) {
  items_.clear();
  byName_.clear();
  for (const auto& [key, line] : IniFile::load(file).entries("SENSOR_LIST")) {
    Fields fields(line);
    // Braces keep the order of the fields.
    items_.push_back({fields.number(), fields.number(), fields.number(), fields.text(), fields.number(),
                      fields.number(), fields.text()});
    if (const auto& name = items_.back().name; !name.empty()) byName_[name] = items_.size() - 1;
  }
  return true;
}

const CTmSensorInfoItem* CTmSensorInfo::GetItem(int number1, int number2, int number3) const {
  return find(items_, [&](const Item& item) {
    return item.number1 == number1 && item.number2 == number2 && item.number3 == number3;
  });
}

const CTmSensorInfoItem* CTmSensorInfo::GetItem(std::string_view name) const {
  auto found = byName_.find(name);
  if (found == byName_.end()) {
    std::string plain(name);
    for (std::size_t at = 0; (at = plain.find(kGroupMark, at)) != plain.npos;) plain.erase(at, kGroupMark.size());
    found = byName_.find(plain);
  }
  return found == byName_.end() ? nullptr : &items_[found->second];
}

const CTmSensorInfoItem* CTmSensorInfo::GetItem(int number1, int number2, std::string_view name) const {
  return find(items_, [&](const Item& item) {
    return item.number1 == number1 && item.number2 == number2 && item.name == name;
  });
}

const CTmSensorInfoItem* CTmSensorInfo::GetItem(int number1, std::string_view name) const {
  return find(items_, [&](const Item& item) { return item.number1 == number1 && item.name == name; });
}

std::vector<const CTmSensorInfoItem*> CTmSensorInfo::GetSortedItem(int number1) const {
  std::vector<const Item*> sorted;
  for (const auto& [name, place] : byName_)
    if (items_[place].number1 == number1) sorted.push_back(&items_[place]);
  return sorted;
}
