// The grid of the toolkit. Columns and rows count from 1, row 0 is the header; there is no header column.
//
//   grid.setColumnCount(2), grid.setRowCount(20);
//   grid.setText({2, 0}, "B/D Type");
//   grid.setCellType({1, 0, 1, 20}, CellType::checkBox());
//   grid.setCellType({2, TSpread::kAll}, CellType::dropDown({"MAIN", "RBU"}));
//   grid.onClick = [&](int column, int row) { if (column == 1) grid.setChecked({1, row}, !grid.isChecked(1, row)); };
//
// The grid reports what the operator does, and nothing that code does. It never toggles a box: its owner decides.
// Setting what a cell already has disturbs nobody who is typing, so an owner may paint its whole state at any time.
// Cells that don't exist are passed over, and read as empty.
#pragma once

#include <QColor>
#include <QStringList>
#include <QWidget>
#include <functional>
#include <optional>
#include <utility>

struct CellType {
  enum Kind {
    kText,      // only shown
    kEdit,      // takes up to 255 characters while it isn't locked
    kCheckBox,  // checked when its text is "1"
    kDropDown,  // holds any text, also none or one that its list lacks
  };

  static CellType edit() { return {kEdit}; }
  static CellType checkBox(QString label = {}) { return {kCheckBox, std::move(label)}; }
  static CellType dropDown(QStringList choices) { return {kDropDown, {}, std::move(choices)}; }
  bool operator==(const CellType&) const = default;

  Kind kind = kText;
  QString label = {};
  QStringList choices = {};
};

// One cell, or a block by two corners in any order. -1 is all columns, or all rows below the header.
struct Cells {
  int column;
  int row;
  int otherColumn = column;
  int otherRow = row;
};

class TSpread : public QWidget {
 public:
  static constexpr int kAll = -1;
  static constexpr double kPixelsPerWidthUnit = 8;
  static constexpr double kPixelsPerHeightUnit = 1.5;

  explicit TSpread(QWidget* parent = nullptr);
  ~TSpread() override;

  using Report = std::function<void(int column, int row)>;
  Report onClick;      // by mouse or space key; also on a header and on a locked cell
  Report onChoice;     // a drop-down cell has taken another text
  Report onEdit;       // an edit cell has taken another text
  void commitEdit();   // takes a text that is still being typed, and reports it
  void cancelInput();  // drops such a text, and closes an open list

  void setColumnCount(int count);
  void setRowCount(int count);
  int columnCount() const;
  int rowCount() const;

  void setText(Cells cells, const QString& text);
  QString text(int column, int row) const;
  void setChecked(Cells cells, bool checked) { setText(cells, checked ? "1" : "0"); }
  bool isChecked(int column, int row) const { return text(column, row) == "1"; }
  void setCellType(Cells cells, const CellType& type);
  CellType cellType(int column, int row) const;
  void setLocked(Cells cells, bool locked);
  bool isLocked(int column, int row) const;

  void setColors(Cells cells, const QColor& background, const QColor& text);
  QColor backgroundColor(int column, int row) const;
  QColor textColor(int column, int row) const;
  void setCellFont(Cells cells, const QFont& font);  // else the grid's
  // Else headers and boxes without a label are centred, and all others begin at the left.
  void setAlignment(Cells cells, Qt::Alignment horizontal);
  void setSpan(Cells cells);  // shows the block as one cell, its first
  int spanStartRow(int column, int row) const;
  void setHighlightHeaders(bool highlight);  // the header above the cell that has the focus

  // The setters take -1 too. A hidden column keeps its width.
  void showColumn(int column, bool shown);
  void showRow(int row, bool shown);
  bool isColumnHidden(int column) const;
  bool isRowHidden(int row) const;
  void setColumnWidth(int column, double units);
  void setColumnPixels(int column, int pixels);
  int columnPixels(int column) const;
  void setRowHeight(int row, double units);
  // What the widest or tallest of these cells needs, in units; nothing when none of them exists.
  std::optional<double> textWidth(Cells cells) const;
  std::optional<double> textHeight(Cells cells) const;

  QRect clientRect() const;                   // where the cells are: without frame, header and scroll bars
  QRect cellRect(int column, int row) const;  // in the grid's coordinates; empty for a hidden cell

  QSize sizeHint() const override { return {320, 200}; }

 protected:
  void resizeEvent(QResizeEvent* event) override;

 private:
  class Table;
  Table* table_;
};

// A grid with what the toolkit's screens often ask of one.
class CTmSpread : public TSpread {
 public:
  using TSpread::TSpread;

  void SetEnable(int column, int row, bool enable);  // black or grey text; it locks nothing

  void SetEqualColWidth();  // the last columns get the pixels that are left over
  void SetLastColWidth();   // the last visible column takes what the others leave
  void SetMaxTextColWidth(int column, double minimum);
  void SetMaxTextRowHeight(int row, double minimum);
  void SetMaxTextRowsHeight(double height);  // the minimum is 16, whatever the height
};
