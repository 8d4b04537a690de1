#include "QelTestModule/controls/base/screen_defaults.h"

#include <QAction>
#include <algorithm>
#include <span>
#include <utility>

#include "QelTestModule/controls/base/look.h"
#include "QelTestModule/controls/grid/spread.h"
#include "QelTestModule/controls/widgets/tabs.h"

namespace {

using Line = tag_SCREEN_DEAULT_VALUE;

// An element that the table knows has at least one.
std::span<const Line> linesOf(const CTmDefaultValueData& table, std::string_view element) {
  const auto* lines = table.GetGridInfo(element);
  return lines ? std::span(*lines) : std::span<const Line>();
}

int modeOfIndex(std::span<const Line> lines, std::size_t index) {
  const auto line = std::ranges::find(lines, static_cast<int>(index + 1), &Line::row);
  return line == lines.end() ? Line::kHidden : line->mode;
}

}  // namespace

void SetGridView(const CTmDefaultValueData& table, TSpread& grid, std::string_view element) {
  int remembered = 0;
  for (const Line& line : linesOf(table, element)) {
    if (line.kind == Line::kWhole) {
      if (line.mode == Line::kDisabled) grid.setEnabled(false);
      if (line.mode == Line::kHidden) grid.hide();
      continue;
    }
    const bool isRow = line.kind == Line::kRow;
    const int number = isRow ? line.row : line.column;
    if (std::exchange(remembered, number) == number) continue;
    const Cells cells = isRow ? Cells{TSpread::kAll, number} : Cells{number, TSpread::kAll};
    if (line.mode != Line::kHidden)
      grid.setColors(cells, look::kWhite, line.mode == Line::kDisabled ? look::kGreyedText : look::kBlack);
    if (line.mode == Line::kDisabled)
      grid.setLocked(cells, true);
    else if (isRow)
      grid.showRow(number, line.mode == Line::kNormal);
    else
      grid.showColumn(number, line.mode == Line::kNormal);
  }
}

void SetGridDefault(const CTmDefaultValueData&, TSpread&, std::string_view) {}

void SetViewView(const CTmDefaultValueData& table, const std::vector<QWidget*>& views, std::string_view element) {
  const auto lines = linesOf(table, element);
  if (lines.empty()) return;
  bool found = false;
  for (std::size_t index = 0; index < views.size(); ++index) {
    if (!views[index]) continue;
    const bool shown = !found && modeOfIndex(lines, index) != Line::kHidden;
    views[index]->setEnabled(shown);
    views[index]->setVisible(shown);
    found |= shown;
  }
}

void SetButtonView(const CTmDefaultValueData& table, const QRect& first, int stepRight, int stepDown,
                   const std::vector<QWidget*>& buttons, std::string_view element) {
  const auto lines = linesOf(table, element);
  if (lines.empty()) return;
  QRect next = first;
  for (std::size_t index = 0; index < buttons.size(); ++index) {
    QWidget* button = buttons[index];
    if (!button) continue;
    const int mode = modeOfIndex(lines, index);
    const bool shown = mode != Line::kHidden;
    button->setGeometry(shown ? next : first);
    button->setVisible(shown);
    if (mode == Line::kDisabled) button->setEnabled(false);
    if (shown) next.translate(stepRight, stepDown);
  }
}

void SetTabView(const CTmDefaultValueData& table, CTmTabCtrl& tabs, std::string_view element) {
  for (const Line& line : linesOf(table, element))
    if (line.row >= 1) tabs.ShowTab(line.row - 1, line.mode != Line::kHidden);
}

int SetWinMenuVisible(const CTmDefaultValueData& table, QWidget& menu, int position, int row, int column,
                      std::string_view element) {
  for (const Line& line : linesOf(table, element)) {
    QAction* item = menu.actions().value(position);
    if (!item || line.row != row || line.column != column) continue;
    if (line.mode == Line::kHidden)
      menu.removeAction(item);
    else
      item->setEnabled(line.mode == Line::kNormal);
  }
  return 0;
}
