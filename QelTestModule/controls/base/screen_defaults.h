// Tailors widgets as a site's "TM_Config.csv" says. A screen calls these after it has made its controls:
//
//   SetGridView(CTmDataModel::GetInstance()->defaultValues, grid, "DEPOSIT_GRID");
//
// An element that the table lacks changes nothing. Views, buttons and tabs are named by a line's row, from 1 on; null
// ones are passed over.
#pragma once

#include <QRect>
#include <string_view>
#include <vector>

#include "QelTestModule/framework/base/tables/default_values.h"

class CTmTabCtrl;
class QWidget;
class TSpread;

// Greys and locks, hides or shows rows and columns; disables or hides the whole grid. A line is passed over when its
// number is that of the row or column line before it, and sites' files rely on that.
void SetGridView(const CTmDefaultValueData& table, TSpread& grid, std::string_view element);
// Changes nothing: a screen asks `GetValue_GridCell` for the values that it wants.
void SetGridDefault(const CTmDefaultValueData& table, TSpread& grid, std::string_view element);

// Shows the first view that has a line and isn't hidden by it, and no other.
void SetViewView(const CTmDefaultValueData& table, const std::vector<QWidget*>& views, std::string_view element);

// Lines up the buttons that have a line and aren't hidden by it, without gaps.
void SetButtonView(const CTmDefaultValueData& table, const QRect& first, int stepRight, int stepDown,
                   const std::vector<QWidget*>& buttons, std::string_view element);

void SetTabView(const CTmDefaultValueData& table, CTmTabCtrl& tabs, std::string_view element);

// Greys, enables or removes the item at a position, from 0 on, as the lines with this row and column say. Always 0.
int SetWinMenuVisible(const CTmDefaultValueData& table, QWidget& menu, int position, int row, int column,
                      std::string_view element);
