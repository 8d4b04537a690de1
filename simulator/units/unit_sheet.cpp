#include "simulator/units/unit_sheet.h"

std::vector<const UnitSheet*> unitSheets() {
  std::vector<const UnitSheet*> all;
  for (const auto family : {recyclerSheets(), checkerSheets(), dispenserSheets()})
    for (const UnitSheet& sheet : family) all.push_back(&sheet);
  return all;
}

const UnitSheet* sheetOf(std::string_view word) {
  for (const UnitSheet* sheet : unitSheets())
    if (sheet->word == word) return sheet;
  return nullptr;
}
