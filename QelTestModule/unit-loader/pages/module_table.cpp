#include "QelTestModule/unit-loader/pages/module_table.h"

#include <utility>

ModuleTable::ModuleTable(const EepromRules* rules) {
  if (!rules) return;
  for (const EepromModule& module : rules->modules) modules_.push_back({module.name});
}

const std::string& ModuleTable::text(int column, int row) const { return modules_.at(row - 1).texts.at(column); }

bool ModuleTable::isChosen(int column, int row) const {
  const bool holdsValue = column > kNameColumn && column <= kLastColumn && row >= 1 && row <= rowCount();
  return holdsValue && isSelected(column) && isChecked(row);
}

void ModuleTable::toggle(int column, int row) {
  if (column < kNameColumn || column > kLastColumn || row < 0 || row > rowCount()) return;
  if (row == 0) {
    selected_[column] = !selected_[column];
    if (column == kNameColumn) followHeader();
  } else if (column == kNameColumn) {
    modules_[row - 1].checked = !isChecked(row);
    selected_[kNameColumn] = false;
  }
}

void ModuleTable::followHeader() {
  for (Module& module : modules_) {
    module.checked = selected_[kNameColumn];
    for (int column = kEepromCountry; column <= kLastColumn; ++column)
      if (!module.checked || !selected_[column]) module.texts[column].clear();
  }
}

void ModuleTable::setText(int column, int row, std::string text) {
  if (isChosen(column, row)) modules_[row - 1].texts[column] = std::move(text);
}

void ModuleTable::reload(const std::function<std::string(int column, int row)>& read) {
  selected_[kNameColumn] = false;
  for (int row = 1; row <= rowCount(); ++row) {
    Module& module = modules_[row - 1];
    module.checked = false;
    for (int column = kEepromCountry; column <= kLastColumn; ++column) module.texts[column] = read(column, row);
  }
}

std::vector<ModuleTable::Value> ModuleTable::chosenValues() const {
  std::vector<Value> values;
  for (int column = kNameColumn; column <= kLastColumn; ++column)
    for (int row = 1; row <= rowCount(); ++row) {
      const std::string value = column == kNameColumn ? "1" : text(column, row);
      if (isSelected(column) && isChecked(row) && !value.empty()) values.push_back({column, row, value});
    }
  return values;
}
