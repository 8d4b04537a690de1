// The third page: what the modules of a recycler remember, one in each row. Columns and rows have the engine's
// numbers. Column 1 names the module, and row 0 is the header; in these two every cell is a box.
#pragma once

#include <array>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "QelTestModule/engine/eeprom.h"

class ModuleTable {
 public:
  static constexpr int kNameColumn = 1, kLastColumn = kEepromExchanged;
  struct Value {
    int column, row;
    std::string text;
  };

  explicit ModuleTable(const EepromRules* rules);  // null: the unit has no modules

  int rowCount() const { return static_cast<int>(modules_.size()); }
  std::string_view nameOf(int row) const { return modules_.at(static_cast<std::size_t>(row - 1)).name; }
  const std::string& text(int column, int row) const;
  bool isChecked(int row) const { return modules_.at(static_cast<std::size_t>(row - 1)).checked; }
  bool isSelected(int column) const { return selected_.at(static_cast<std::size_t>(column)); }
  bool isChosen(int column, int row) const;  // a cell with a value, whose row and column both are

  // A cell that is no box is passed over. The box above the names checks all modules and empties the columns that
  // aren't selected; when it unchecks them, it empties all.
  void toggle(int column, int row);
  void setText(int column, int row, std::string text);                       // only of a chosen cell
  void reload(const std::function<std::string(int column, int row)>& read);  // unchecks all modules

  // What is chosen and not empty, column by column. While the box above the names is checked, theirs count as values.
  std::vector<Value> chosenValues() const;

  std::vector<std::string> countries;  // to choose from

 private:
  struct Module {
    std::string_view name;
    bool checked = false;
    std::array<std::string, kLastColumn + 1> texts = {};  // by column
  };

  void followHeader();

  std::vector<Module> modules_;
  std::array<bool, kLastColumn + 1> selected_{};  // by column
};
