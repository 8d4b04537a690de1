#include "QelTestModule/framework/base/tables/screen_strings.h"

#include <utility>

#include "QelTestModule/framework/base/helpers/fields.h"
#include "QelTestModule/framework/base/tables/load_table.h"
#include "QelTestModule/framework/base/tables/lookup.h"

bool CTmString::LoadFile(const std::filesystem::path& database, int language) {
  const char* column = language == 1 ? "KOR" : language == 3 ? "CHA" : language == 4 ? "RUS" : "ENG";
  decltype(texts_) read;
  const bool loaded = LoadTable(database, "TB_SCR_STRING", {"DEFINE", column}, "SCREENSTRING", lastError_,
                                [&](auto text) { read[text[0]] = std::move(text[1]); });
  if (loaded || !read.empty()) texts_ = std::move(read);
  return loaded;
}

std::string CTmString::GetString(const std::string& id) const {
  const auto text = texts_.find(id);
  return text == texts_.end() ? "" : text->second;
}

bool CTmMechaSimCmdInfo::LoadFile(const std::filesystem::path& database, const CTmString& strings) {
  constexpr std::size_t kTwoDigits = 4;  // "0x1F"
  items_.clear();
  return LoadTable(database, "TB_MECHASIM_IF_CODE", {"CMD", "CMD_NM"}, "MECHASIMINFO", lastError_, [&](auto text) {
    items_.push_back({hexNumber(std::string_view(text[0]).substr(0, kTwoDigits)),
                      text[1].starts_with("STR_") ? strings.GetString(text[1]) : text[1]});
  });
}

std::uint32_t CTmMechaSimCmdInfo::GetMechaSimCmd(std::string_view name) const {
  return lastWith(items_, [&](const auto& item) { return item.name == name; }).code;
}

std::string CTmMechaSimCmdInfo::GetMechaSimCmdName(std::uint32_t code) const {
  return lastWith(items_, [&](const auto& item) { return item.code == code; }).name;
}
