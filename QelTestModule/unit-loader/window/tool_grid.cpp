#include "QelTestModule/unit-loader/window/tool_grid.h"

#include <algorithm>

ToolGrid::ToolGrid(QWidget* parent, const std::vector<Column>& columns, int filling)
    : TSpread(parent), filling_(filling) {
  setColumnCount(static_cast<int>(columns.size()));
  int number = 0;
  for (const auto& [title, width, isBox] : columns) {
    widths_.push_back(width);
    if (isBox)
      setCellType({++number, 0}, CellType::checkBox(title));
    else
      setText({++number, 0}, title);
  }
}

void ToolGrid::fitColumns() {
  const auto leastPixels = [this](int column) {
    return qRound(std::max(widths_[column - 1], textWidth({column, 0}).value_or(0)) * kPixelsPerWidthUnit);
  };
  int room = clientRect().width();
  for (int column = 1; column <= columnCount(); ++column) {
    if (column == filling_ || isColumnHidden(column)) continue;
    setColumnPixels(column, leastPixels(column));
    room -= columnPixels(column);
  }
  setColumnPixels(filling_, std::max(room, leastPixels(filling_)));
}

void ToolGrid::resizeEvent(QResizeEvent* event) {
  TSpread::resizeEvent(event);
  fitColumns();
}

CellType dropDown(const std::vector<std::string>& choices) {
  QStringList texts;
  for (const std::string& choice : choices) texts << shown(choice);
  return CellType::dropDown(texts);
}
