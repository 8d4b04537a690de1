#include "QelTestModule/controls/grid/spread.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QApplication>
#include <string>

#include "QelTestModule/controls/base/look.h"
#include "QelTestModule/controls/testing/window_test.h"
#include "platform/text.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Columns: a box, a drop-down, an edit cell.
class Grid : public testing::Test {
 protected:
  Grid() {
    grid.resize(300, 200);
    grid.setColumnCount(3);
    grid.setRowCount(4);
    grid.onClick = noting("click"), grid.onChoice = noting("choice"), grid.onEdit = noting("edit");
    grid.setCellType({1, 0, 1, 4}, CellType::checkBox("RC1"));
    grid.setCellType({2, TSpread::kAll}, CellType::dropDown({"MAIN", "RBU"}));
    grid.setCellType({3, TSpread::kAll}, CellType::edit());
    showAndActivate(grid);
  }
  TSpread::Report noting(const char* what) {
    return [this, what](int column, int row) { reports_.push_back(formatted("%s %d,%d", what, column, row)); };
  }
  std::vector<std::string> reports() { return std::exchange(reports_, {}); }
  std::vector<int> widths() const { return {grid.columnPixels(1), grid.columnPixels(2), grid.columnPixels(3)}; }

 private:
  std::vector<std::string> reports_;

 protected:
  CTmSpread grid;
};

TEST_F(Grid, ReportsClicksAndNeverTogglesABox) {
  grid.setLocked({1, 2}, true);
  grid.setChecked({1, 3}, true);
  clickCell(grid, 1, 0);
  clickCell(grid, 1, 2);
  clickCell(grid, 1, 3);
  pressKey(Qt::Key_Down);
  pressKey(Qt::Key_Space);
  EXPECT_THAT(reports(), ElementsAre("click 1,0", "click 1,2", "click 1,3", "click 1,4"));
  for (int row = 0; row <= 4; ++row) EXPECT_EQ(grid.isChecked(1, row), row == 3);

  grid.setEnabled(false);
  clickCell(grid, 1, 0);
  clickCell(grid, 1, 1);
  EXPECT_THAT(reports(), IsEmpty());
}

TEST_F(Grid, ADropDownKeepsAnyTextUntilAnEntryIsChosen) {
  for (const QString text : {"", "Unknown"})
    for (const auto key : {Qt::Key_Escape, Qt::Key_Return}) {
      grid.setText({2, 1}, text);
      clickCell(grid, 2, 1);
      ASSERT_TRUE(QApplication::activePopupWidget());
      pressKey(key);
      EXPECT_FALSE(QApplication::activePopupWidget());
      EXPECT_EQ(grid.text(2, 1), text);
      EXPECT_THAT(reports(), ElementsAre("click 2,1"));
    }
  EXPECT_TRUE(chooseInCell(grid, 2, 1, "RBU"));
  EXPECT_EQ(grid.text(2, 1), "RBU");
  EXPECT_THAT(reports(), ElementsAre("click 2,1", "choice 2,1"));

  clickCell(grid, 2, 1);
  grid.setLocked({2, 1}, true);
  EXPECT_FALSE(QApplication::activePopupWidget());
  EXPECT_FALSE(chooseInCell(grid, 2, 1, "MAIN"));
}

TEST_F(Grid, TypingSurvivesARepaintOfTheStateButNotALock) {
  grid.onEdit = [&, note = grid.onEdit](int column, int row) { note(column, row), grid.setLocked({3, 1}, true); };
  clickCell(grid, 3, 1);
  typeText("A1 ");
  grid.setText({3, TSpread::kAll}, "");
  grid.setColors({3, 1}, look::kWhite, look::kRed);
  typeText(QString(300, 'x'));
  grid.commitEdit();
  EXPECT_EQ(grid.text(3, 1), "A1 " + QString(252, 'x'));
  EXPECT_THAT(reports(), ElementsAre("click 3,1", "edit 3,1"));

  clickCell(grid, 3, 2);
  typeText("half");
  grid.setLocked({TSpread::kAll, 2}, true);
  typeText("more");
  pressKey(Qt::Key_F2);
  typeText("more");
  grid.commitEdit();
  EXPECT_EQ(grid.text(3, 2), "");
  EXPECT_THAT(reports(), ElementsAre("click 3,2"));

  pressKey(Qt::Key_Down);
  typeText("by keys");
  clickCell(grid, 1, 1);
  EXPECT_EQ(grid.text(3, 3), "by keys");
  EXPECT_THAT(reports(), ElementsAre("edit 3,3", "click 1,1"));
}

TEST_F(Grid, BlocksTakeAnyCornersAndPassOverWhatIsMissing) {
  grid.setText({3, 99, 2, 4}, "x");
  grid.setText({4, 1}, "beside");
  grid.setText({1, 5}, "below");
  grid.setColors({2, TSpread::kAll}, look::kGreen, look::kWhite);
  grid.SetEnable(TSpread::kAll, 1, false);
  EXPECT_EQ(grid.text(2, 4) + grid.text(3, 4) + grid.text(1, 4) + grid.text(2, 3) + grid.text(4, 1), "xx");
  EXPECT_EQ(areaOf(pictureOf(grid), look::kGreen), grid.cellRect(2, 2) | grid.cellRect(2, 4));
  EXPECT_EQ(grid.textColor(3, 1), look::kGreyedText);
  EXPECT_EQ(grid.textColor(3, 2), look::kBlack);
}

TEST_F(Grid, ColumnsShareTheViewportAlsoWhileHidden) {
  grid.hide();
  grid.resize(100 + grid.width() - grid.clientRect().width(), 200);
  grid.SetEqualColWidth();
  EXPECT_THAT(widths(), ElementsAre(33, 33, 34));

  grid.showColumn(3, false);
  grid.setColumnWidth(1, 2.5);
  grid.SetLastColWidth();
  EXPECT_THAT(widths(), ElementsAre(20, 80, 34));
}

TEST_F(Grid, RowsAndColumnsFitTheirTexts) {
  grid.setText({3, 1}, "one\ntwo\nthree, the longest line of them");
  grid.setSpan({3, 1, 3, 2});
  grid.SetMaxTextColWidth(3, 5);
  grid.SetMaxTextRowsHeight(0);
  EXPECT_GT(grid.columnPixels(3), grid.fontMetrics().horizontalAdvance("three, the longest line of them"));
  const int tall = grid.cellRect(1, 1).height();
  EXPECT_GE(tall, 3 * grid.fontMetrics().height());
  EXPECT_EQ(grid.cellRect(1, 2).height() + 1, 24);  // with its line

  grid.showRow(1, false);  // now the second row alone shows the span's text
  grid.SetMaxTextRowsHeight(0);
  EXPECT_EQ(grid.cellRect(1, 2).height(), tall);
  EXPECT_EQ(grid.cellRect(1, 3).height() + 1, 24);
}

}  // namespace
