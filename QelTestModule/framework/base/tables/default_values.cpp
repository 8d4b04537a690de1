#include "QelTestModule/framework/base/tables/default_values.h"

#include <algorithm>
#include <cstdint>

#include "QelTestModule/framework/base/tables/csv.h"

using Line = tag_SCREEN_DEAULT_VALUE;

namespace {

enum Column { kElement = 2, kRowNumber, kColumnNumber, kKind, kValue = 7, kMode, kColumns };

int kindOf(const std::string& word) {
  return word == "GRID_R" ? Line::kRow : word == "GRID_C" ? Line::kColumn : Line::kWhole;
}
int modeOf(const std::string& word) {
  return word == "DISABLE" ? Line::kDisabled : word == "HIDDEN" ? Line::kHidden : Line::kNormal;
}

}  // namespace

bool CTmDefaultValueData::LoadFile(const std::filesystem::path& file) {
  cCsvTable table;
  if (!table.Load(file, ',', '"')) return false;
  elements_.clear();
  std::string current;
  while (table.Next()) {
    if (table.ColCount() < kColumns) continue;
    const std::string& element = table.AsString(kElement);
    if (element != current) elements_[element].clear();
    current = element;
    elements_[element].push_back({table.AsInt(kColumnNumber), table.AsInt(kRowNumber), kindOf(table.AsString(kKind)),
                                  table.AsInt(kValue), modeOf(table.AsString(kMode))});
  }
  elements_.erase("");
  return true;
}

const CTmDefaultValueData::Lines* CTmDefaultValueData::GetGridInfo(std::string_view element) const {
  const auto lines = elements_.find(element);
  return lines == elements_.end() ? nullptr : &lines->second;
}

int CTmDefaultValueData::GetValue_GridCell(std::string_view element, int column, int row, bool onlyNormal) const {
  const Lines* lines = column != 0 && row != 0 ? GetGridInfo(element) : nullptr;
  if (!lines) return -1;
  const auto line = std::ranges::find_if(*lines, [&](const Line& candidate) {
    return candidate.column == static_cast<std::uint16_t>(column) && candidate.row == static_cast<std::uint16_t>(row);
  });
  return line == lines->end() || (onlyNormal && line->mode != Line::kNormal) ? -1 : line->value;
}
