// That each click reaches the session, and each of its states the screen. What they mean is tested with the session.
#include "QelTestModule/controls/testing/window_test.h"

#include <gmock/gmock.h>

#include <QApplication>
#include <QFileDialog>
#include <QListView>
#include <QScreen>
#include <QTabBar>

#include "QelTestModule/engine/testing/simulated_unit.h"
#include "QelTestModule/unit-loader/window/main_dialog.h"

using namespace std::chrono_literals;

namespace {

constexpr char kMain[] = "Marsk_Gaddow_MAIN_EPAP_V010203.bin";

QPushButton& button(const QWidget& within, const QString& label) {
  for (auto* each : within.findChildren<QPushButton*>())
    if (each->text() == label && each->isVisible()) return *each;
  throw std::runtime_error("no button " + label.toStdString());
}

void click(const QWidget& within, const QString& label) { QTest::mouseClick(&button(within, label), Qt::LeftButton); }

// Waits for the next box, and gives its caption and text.
QString answerBox(const QString& label = "OK") {
  if (!eventually([] { return dynamic_cast<CTMDialog*>(QApplication::activeModalWidget()); })) return {};
  const QWidget& box = *QApplication::activeModalWidget();
  const QString said = box.windowTitle() + ": " + box.findChild<QLabel*>()->text();
  click(box, label);
  return said;
}

QString rowOf(const TSpread& grid, int row) {
  QStringList texts;
  for (int column = 1; column <= grid.columnCount(); ++column) texts << grid.text(column, row);
  return texts.join('|');
}

class Window : public testing::Test {
 protected:
  Window() {
    unit.main.restartTime = unit.checker.restartTime = 20ms;
    unit.marsk.with([](auto& state) { state.versions.main = "V011112"; });
    showAndActivate(window);
  }

  // Blank modules show that they were read only by losing their check.
  void connect() {
    clickCell(units, 1, 1);
    ToolGrid& modules = turnTo(2);
    clickCell(modules, 1, 1);
    ASSERT_TRUE(modules.isChecked(1, 1));
    ASSERT_TRUE(
        eventually([&] { return !modules.isChecked(1, 1) && window.session().databases().rows().size() == 1; }));
    turnTo(0);
  }
  ToolGrid& turnTo(int page) {
    QTest::mouseClick(tabs.tabBar(), Qt::LeftButton, {}, tabs.tabBar()->tabRect(page).center());
    return static_cast<TabPage*>(tabs.currentWidget())->grid();
  }
  // Chooses all that the file dialog offers of these.
  void load(const std::vector<std::string>& names, int offered) {
    std::filesystem::create_directory(root / "fw");
    for (const auto& name : names) replaceFile(root / "fw" / name, name, 0600, Flush::No);
    click(window, "Load");
    auto* dialog = dynamic_cast<QFileDialog*>(QApplication::activeModalWidget());
    ASSERT_TRUE(dialog);
    dialog->setDirectory((root / "fw").c_str());
    auto& list = *dialog->findChild<QListView*>("listView");
    ASSERT_TRUE(eventually([&] { return list.model()->rowCount(list.rootIndex()) == offered; }));
    list.model()->sort(0);
    list.selectAll();
    click(*dialog, "&Open");
    showAndActivate(window);
  }
  bool barRuns() const { return tabs.currentWidget()->findChild<QProgressBar*>()->maximum() == 0; }

  const SampleRoot root;
  SimulatedUnit unit{root / "usb"};
  CQelTestModuleDlg window{{"Marsk", "Tazel", "Zendar"}, {.settling = 1ms}};
  TSpread& units = dynamic_cast<TSpread&>(*window.children().first());
  QTabWidget& tabs = *window.findChild<QTabWidget*>();
  QLineEdit& arguments = *window.findChild<QLineEdit*>({}, Qt::FindDirectChildrenOnly);
};

TEST_F(Window, ShowsTheChosenUnit) {
  EXPECT_LE(window.width(), window.screen()->availableSize().width()) << "the buttons stand at the right edge";
  EXPECT_EQ(units.rowCount(), 2);
  EXPECT_FALSE(button(window, "Load").isEnabled());
  connect();
  EXPECT_EQ(rowOf(units, 1) + ' ' + rowOf(units, 2), "Marsk|O|O Zendar||");
  EXPECT_EQ(units.backgroundColor(3, 1), QColor(0, 255, 0));
  EXPECT_TRUE(tabs.currentWidget()->findChild<QLabel*>()->text().startsWith("Main:: EP:V01.11.12"));

  clickCell(units, 1, 2);
  EXPECT_EQ(rowOf(units, 1) + ' ' + rowOf(units, 2), "Marsk|| Zendar|X|X");
  EXPECT_EQ(units.backgroundColor(2, 2), QColor(255, 0, 0));
  const ToolGrid& notes = turnTo(1);
  EXPECT_EQ(rowOf(notes, 0), "0|ID|ACC NOTE|STATUS");
  EXPECT_TRUE(notes.isColumnHidden(1));
}

TEST_F(Window, TheTabKeyGoesDownThePage) {
  connect();
  QWidget *const files = turnTo(0).focusProxy(), *const load = &button(window, "Load");
  load->setFocus();
  for (QWidget* next : {files, static_cast<QWidget*>(&arguments), static_cast<QWidget*>(&button(window, "Arg. Test")),
                        units.focusProxy(), static_cast<QWidget*>(tabs.tabBar()), load}) {
    pressKey(Qt::Key_Tab);
    EXPECT_EQ(QApplication::focusWidget(), next);
  }
}

TEST_F(Window, DownloadsAndCantBeLeftMeanwhile) {
  connect();
  load({kMain, "OMBREL_EPAP.BIN", "Pelvo_MAIN_EPAP.bin"}, 2);
  ToolGrid& files = turnTo(0);
  EXPECT_EQ(rowOf(files, 1), QString("1|MAIN|EPAP|V01.11.12|V01.02.03|") + kMain + '|');
  EXPECT_EQ(rowOf(files, 2), "1||Unknown|||OMBREL_EPAP.BIN|");
  ASSERT_TRUE(chooseInCell(files, 2, 2, "BC") && chooseInCell(files, 3, 2, "EPBT"));
  EXPECT_EQ(rowOf(files, 2), "1|BC|EPBT|D01.01.01||OMBREL_EPAP.BIN|");
  showAndActivate(window);  // without a screen nobody gives the keyboard back after a list
  clickCell(files, 1, 1);
  EXPECT_FALSE(files.isChecked(1, 0));
  click(window, "Delete");
  EXPECT_EQ(files.rowCount(), 1);
  EXPECT_FALSE(button(window, "Download").isEnabled());
  clickCell(files, 1, 0);

  // No event is served until the wait below, so the download lasts.
  click(window, "Download");
  EXPECT_TRUE(barRuns());
  for (const char* label : {"Load", "Delete", "Download", "Arg. Test"})
    EXPECT_FALSE(button(window, label).isEnabled()) << label;
  EXPECT_FALSE(units.isEnabled() || files.isEnabled());
  EXPECT_FALSE(window.close());
  QTest::keyClick(&tabs, Qt::Key_Escape);
  ASSERT_TRUE(window.isVisible());
  ASSERT_TRUE(eventually([&] { return files.text(7, 1) == "OK"; }));
  EXPECT_EQ(textOf(unit.marsk.image('D')), kMain);
  EXPECT_FALSE(barRuns());

  pressKey(Qt::Key_Escape);
  EXPECT_TRUE(window.isVisible()) << "the focus is on the page";
  arguments.setFocus();
  pressKey(Qt::Key_Return);
  EXPECT_TRUE(window.isVisible());
  pressKey(Qt::Key_Escape);
  EXPECT_FALSE(window.isVisible());
}

TEST_F(Window, DeletesDatabasesAndWritesModules) {
  connect();
  ToolGrid& databases = turnTo(1);
  EXPECT_EQ(rowOf(databases, 1), "0|United States|01.02.03|REAL");
  clickCell(databases, 1, 0);
  click(window, "Delete");
  ASSERT_TRUE(eventually([&] { return databases.rowCount() == 0; }));

  ToolGrid& modules = turnTo(2);
  clickCell(modules, 2, 0), clickCell(modules, 3, 0), clickCell(modules, 1, 2);
  for (int row = 1; row <= modules.rowCount(); ++row)
    for (int column = 2; column <= 6; ++column) EXPECT_EQ(modules.isLocked(column, row), row != 2 || column > 3);
  ASSERT_TRUE(chooseInCell(modules, 2, 2, "Multi Country"));
  showAndActivate(window);
  clickCell(modules, 3, 2);
  typeText("ABCDE12345");
  button(window, "Write").click();  // unlike the mouse, this doesn't take the focus from the cell first
  EXPECT_EQ(answerBox(), "EEPROM Write: Success");
  EXPECT_EQ(CQelTestModule_BL::GetInstance()->ReadEEPROM(), 1);
  ASSERT_TRUE(eventually([&] { return !modules.isChecked(1, 2); }));
  EXPECT_TRUE(rowOf(modules, 2).startsWith("0|Multi Country|ABCDE12345|")) << rowOf(modules, 2).toStdString();
}

TEST_F(Window, AsksBeforeItTriesALine) {
  arguments.setText("-U:Marsk");
  click(window, "Arg. Test");
  click(window, "Arg. Test");
  EXPECT_EQ(answerBox(), "UnitLoader: ARG_ERRORCODE_LOADING_FAIL (5)\n\n-U:, -C: or -S: is missing");

  arguments.setText("-U:Marsk -C:V -S:MAIN:EPAP:0:2");
  click(window, "Arg. Test");
  EXPECT_TRUE(answerBox("No").startsWith("UnitLoader: Check argument.")) << "the same text waits only once";
  EXPECT_FALSE(window.session().isBusy());
  click(window, "Arg. Test");
  answerBox("Yes");
  EXPECT_TRUE(barRuns());
  EXPECT_EQ(answerBox(), "UnitLoader: ARG_ERRORCODE_UNKNOWN (101)");
}

TEST_F(Window, ShowsBoxesOneAfterTheOther) {
  const auto& showMessage = CQelTestModule_BL::GetInstance()->showMessage;
  showMessage("<b>first</b>"), showMessage("second");
  EXPECT_FALSE(QApplication::activeModalWidget()) << "not inside a handler";
  EXPECT_EQ(answerBox(), "ERROR: <b>first</b>");
  EXPECT_EQ(answerBox(), "ERROR: second");
}

}  // namespace
