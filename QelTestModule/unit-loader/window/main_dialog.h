// UnitLoader's window: the units on the left, the three pages on the right, and below them the line for "Arg. Test".
#pragma once

#include <QLineEdit>
#include <QPushButton>
#include <QTabWidget>
#include <string>
#include <vector>

#include "QelTestModule/unit-loader/pages/unit_session.h"
#include "QelTestModule/unit-loader/window/message_dialog.h"
#include "QelTestModule/unit-loader/window/tab_pages.h"

class CQelTestModuleDlg : public QWidget {
 public:
  explicit CQelTestModuleDlg(std::vector<std::string> models, const ArgumentWaits& argumentWaits = {});

  const UnitSession& session() const { return session_; }

 protected:
  void resizeEvent(QResizeEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void closeEvent(QCloseEvent* event) override;  // refused while busy

 private:
  UnitSession::Hooks hooks();
  void askForArgTest();
  void showState();
  void showUnits();

  MessageBoxes boxes_{*this};
  UnitSession session_;

  // In the order in which the Tab key visits them.
  ToolGrid units_{this, {{"Unit Name", 12}, {"Main", 5}, {"BC", 5}}, 1};
  QTabWidget tabs_{this};
  CDownloadBinDlg downloadPage_{session_};
  CDownloadDBDlg databasePage_{session_};
  CEEPROMWriteDlg modulePage_{session_};
  QLineEdit arguments_;
  QPushButton argTest_{"Arg. Test"};
};
