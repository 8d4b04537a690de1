// The three pages of the window. Each passes clicks on to the session and paints its state; none keeps any itself.
#pragma once

#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <functional>
#include <vector>

#include "QelTestModule/unit-loader/pages/unit_session.h"
#include "QelTestModule/unit-loader/window/tool_grid.h"

// From top to bottom: a version text, a bar that runs while the window is busy with the buttons beside it, and a grid.
class TabPage : public QWidget {
 public:
  void showState();

  ToolGrid& grid() { return grid_; }

 protected:
  // Without a height there is no version text.
  TabPage(UnitSession& session, int versionHeight, const std::vector<ToolGrid::Column>& columns, int filling);

  QPushButton& addButton(const char* label, std::function<void()> click);  // from left to right
  virtual void showPage() = 0;
  // The boxes of the first column, and the one above them.
  template <class Row>
  void showBoxes(const CheckList<Row>& list) {
    grid_.setRowCount(static_cast<int>(list.rows().size()));
    grid_.setCellType({1, TSpread::kAll}, CellType::checkBox());
    grid_.setChecked({1, 0}, list.allChecked());
    for (int row = 0; const Row& each : list.rows()) grid_.setChecked({1, ++row}, each.checked);
  }

  void resizeEvent(QResizeEvent*) override { layOut(); }
  void keyPressEvent(QKeyEvent* event) override;

  UnitSession& session_;
  QLabel version_{this};
  ToolGrid grid_;

 private:
  void layOut();

  int versionHeight_;  // a text that needs more in a narrow window gets it
  QProgressBar bar_{this};
  std::vector<QPushButton*> buttons_;
};

class CDownloadBinDlg : public TabPage {
 public:
  explicit CDownloadBinDlg(UnitSession& session);

 private:
  void chooseFiles();
  void showPage() override;

  QPushButton &load_, &delete_, &download_;
  QString folder_;  // of the files that were loaded last
};

class CDownloadDBDlg : public TabPage {
 public:
  explicit CDownloadDBDlg(UnitSession& session);

 private:
  void showPage() override;

  QPushButton& delete_;
};

class CEEPROMWriteDlg : public TabPage {
 public:
  explicit CEEPROMWriteDlg(UnitSession& session);

 private:
  void showPage() override;

  QPushButton& write_;
};
