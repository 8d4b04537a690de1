#include "QelTestModule/framework/base/tables/commands.h"

#include <algorithm>
#include <utility>

#include "QelTestModule/framework/base/helpers/fields.h"
#include "QelTestModule/framework/base/tables/lookup.h"
#include "platform/ini_file.h"
#include "platform/text.h"

namespace {

// Every line of every section.
template <class OnLine>
bool forEachLine(const std::filesystem::path& file, const OnLine& onLine) {
  const IniFile ini = IniFile::load(file);
  for (const auto& section : ini.sections())
    for (const auto& [key, line] : ini.entries(section)) onLine(section, key, Fields(line));
  return true;
}

// Braces keep the order of the fields.
TmCommand commandFrom(std::string model, Fields& fields) {
  return {std::move(model), fields.hexByte(), fields.hexByte(), fields.hexByte()};
}

bool sameIds(const TmCommand& left, const TmCommand& right) {
  return left.controlId == right.controlId && left.bulkId == right.bulkId;
}

}  // namespace

bool CTmCmdInfo::LoadFile(const std::filesystem::path& file, const CTmString& strings) {
  items_.clear();
  return forEachLine(file, [&](const std::string& model, const std::string& key, Fields fields) {
    CTmCmdInfoItem item{leadingNumber(key), commandFrom(model, fields), fields.text()};
    if (item.name.find("STR_") != item.name.npos) item.name = strings.GetString(item.name);
    items_.push_back(std::move(item));
  });
}

std::string CTmCmdInfo::GetCmdName(const std::string& model, Byte controlId, Byte bulkId, Byte subCode) const {
  const TmCommand command{model, controlId, bulkId, subCode};
  const bool known = std::ranges::find(items_, command, &CTmCmdInfoItem::command) != items_.end();
  const std::string& name =
      lastWith(items_, [&](const CTmCmdInfoItem& item) {
        return known ? item.command == command : item.command.model == model && sameIds(item.command, command);
      }).name;
  return name.empty() ? "Unknown" : name;
}

int CTmCmdInfo::GetCmdKey(const std::string& model, Byte controlId, Byte bulkId, Byte subCode) const {
  const TmCommand command{model, controlId, bulkId, subCode};
  const auto item = std::find_if(items_.rbegin(), items_.rend(), [&](const auto& i) { return i.command == command; });
  return item == items_.rend() ? -1 : item->number;
}

std::optional<TmCommand> CTmCmdInfo::GetCmd(std::string_view model, int number) const {
  const auto item = std::ranges::find_if(
      items_, [&](const CTmCmdInfoItem& i) { return i.number == number && i.command.model == model; });
  return item == items_.end() ? std::nullopt : std::optional(item->command);
}

bool CTmBulkWaitCmdInfo::LoadFile(const std::filesystem::path& file) {
  items_.clear();
  return forEachLine(file, [this](const std::string& model, const std::string&, Fields fields) {
    items_.push_back(commandFrom(model, fields));
  });
}

bool CTmBulkWaitCmdInfo::IsBulkWaitCmd(const std::string& model, Byte controlId, Byte bulkId, Byte subCode) const {
  return std::ranges::find(items_, TmCommand{model, controlId, bulkId, subCode}) != items_.end();
}

bool CTmNextCmdInfo::LoadFile(const std::filesystem::path& file) {
  items_.clear();
  return forEachLine(file, [this](const std::string&, const std::string&, Fields fields) {
    const TmCommand command = commandFrom(fields.text(), fields);
    items_.push_back({command, commandFrom(fields.text(), fields)});
  });
}

std::vector<CTmNextCmdInfoItem> CTmNextCmdInfo::GetNextCmd(const std::string& model, Byte controlId, Byte bulkId,
                                                           Byte subCode) const {
  const TmCommand command{model, controlId, bulkId, subCode};
  return allWith(items_, [&](const CTmNextCmdInfoItem& item) {
    return item.command.model == model && sameIds(item.command, command) &&
           (item.command.subCode == 0 || item.command.subCode == subCode);
  });
}

std::vector<CTmNextCmdInfoItem> CTmNextCmdInfo::GetNextCmdAll(std::string_view model) const {
  std::vector<CTmNextCmdInfoItem> found;
  for (const auto& item : items_)
    if (item.command.model == model &&
        std::ranges::none_of(found, [&](const auto& other) { return sameIds(other.next, item.next); }))
      found.push_back(item);
  return found;
}
