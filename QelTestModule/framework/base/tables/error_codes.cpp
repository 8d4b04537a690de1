#include "QelTestModule/framework/base/tables/error_codes.h"

#include <algorithm>
#include <utility>

#include "QelTestModule/framework/base/tables/load_table.h"
#include "QelTestModule/framework/base/tables/lookup.h"
#include "platform/text.h"

namespace {

constexpr char kAnyCharacter = 'X';  // also one that the code doesn't have

bool fits(std::string_view pattern, std::string_view code) {
  if (pattern.find(kAnyCharacter) == pattern.npos || code.size() > pattern.size()) return false;
  for (std::size_t i = 0; i < pattern.size(); ++i)
    if (pattern[i] != kAnyCharacter && (i >= code.size() || pattern[i] != code[i])) return false;
  return true;
}

}  // namespace

bool CErrDBHandler::LoadFile(const std::filesystem::path& database) {
  std::vector<ERRINFO> read;
  const bool loaded =
      LoadTable(database, "ErrorCode",
                {"Unit", "Model", "ErrorCode", "ErrorCodeEx", "ErrorPartIndex", "Description", "Action", "ActionMovie"},
                "ERRDB", lastError_, [&](auto text) {
                  read.push_back({std::move(text[0]), std::move(text[1]), upperCase(text[2]), upperCase(text[3]),
                                  std::move(text[4]), std::move(text[5]), std::move(text[6]), std::move(text[7])});
                });
  if (loaded || !read.empty()) rows_ = std::move(read);
  return loaded;
}

std::vector<ERRINFO> CErrDBHandler::GetErrInfo(std::string_view code) const {
  const std::string wanted = upperCase(code);
  auto rows = rowsWith(&ERRINFO::ErrorCode, wanted);
  if (rows.empty() && usesWildcards_)
    rows = allWith(rows_, [&](const ERRINFO& row) { return fits(row.ErrorCode, wanted); });
  return rows;
}

std::vector<ERRINFO> CErrDBHandler::GetErrInfoEx(std::string_view code) const {
  return rowsWith(&ERRINFO::ErrorCodeEx, upperCase(code));
}

std::vector<ERRINFO> CErrDBHandler::rowsWith(std::string ERRINFO::* field, const std::string& code) const {
  constexpr std::size_t kWhole = 7, kShort = 5;
  const auto containing = [&](std::string_view part) {
    return allWith(rows_, [&](const ERRINFO& row) { return (row.*field).find(part) != std::string::npos; });
  };
  auto rows = containing(code);
  return rows.empty() && code.size() == kWhole ? containing(std::string_view(code).substr(0, kShort)) : rows;
}
