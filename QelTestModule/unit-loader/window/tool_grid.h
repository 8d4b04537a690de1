// A grid as all of UnitLoader's are set up.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "QelTestModule/controls/grid/spread.h"

class ToolGrid : public TSpread {
 public:
  struct Column {
    QString title;
    double width;  // in the grid's units; a title that needs more gets it
    bool isBox = false;
  };

  // The column `filling` takes the room that the others leave, and never less than its own width.
  ToolGrid(QWidget* parent, const std::vector<Column>& columns, int filling);

  void fitColumns();  // after rows, titles or hidden columns have changed

 protected:
  void resizeEvent(QResizeEvent* event) override;

 private:
  std::vector<double> widths_;
  int filling_;
};

inline QString shown(std::string_view text) { return QString::fromUtf8(text.data(), std::ssize(text)); }
CellType dropDown(const std::vector<std::string>& choices);
