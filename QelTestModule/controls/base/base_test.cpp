#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QDialog>
#include <QMenu>
#include <algorithm>
#include <clocale>
#include <numeric>
#include <thread>

#include "QelTestModule/controls/base/look.h"
#include "QelTestModule/controls/base/screen_defaults.h"
#include "QelTestModule/controls/base/sizing.h"
#include "QelTestModule/controls/base/window_functions.h"
#include "QelTestModule/controls/grid/spread.h"
#include "QelTestModule/controls/testing/samples.h"
#include "QelTestModule/controls/testing/window_test.h"
#include "QelTestModule/controls/widgets/tabs.h"
#include "QelTestModule/framework/dispenser-protocols/zendar/zendar_records.h"  // has no word that Qt makes a macro of
#include "platform/files.h"
#include "platform/testing/test_root.h"
#include "platform/text.h"

namespace {

using testing::ElementsAre;

TEST(ToolApplication, MessagesArriveInOrderInsideADialogThatAMessageOpened) {
  constexpr std::uint32_t kOpen = 1, kCount = 2;
  std::vector<std::uint64_t> sent(500), arrived;
  std::iota(sent.begin(), sent.end(), 0);
  QDialog dialog;
  bool closed = false;
  const MessageWindow window([&](const Message& message) {
    if (message.number == kOpen) {
      const std::jthread sender([&, id = static_cast<int>(message.first)] {
        for (const auto each : sent) MessageWindow::post(id, {kCount, each});
      });
      closed = dialog.exec() == QDialog::Accepted;
    } else {
      arrived.push_back(message.first);
      if (arrived.size() == sent.size()) dialog.accept();
    }
    return 0;
  });
  MessageWindow::post(window.id(), {kOpen, static_cast<std::uint64_t>(window.id())});
  ASSERT_TRUE(eventually([&] { return closed; }));
  EXPECT_EQ(arrived, sent);
}

TEST(ToolApplication, KeepsTheLocale) { EXPECT_STREQ(std::setlocale(LC_ALL, nullptr), "C"); }

// Its exit code; `settings` are arguments of env(1).
int runGallery(const TestRoot& root, std::vector<std::string> settings) {
  settings.insert(settings.end(), {"TSAN_OPTIONS=ignore_noninstrumented_modules=1",
                                   Program::folder() / "controls-gallery", root.path()});
  return Program("/usr/bin/env", settings, root / "output").exitCode();
}

TEST(ToolApplication, WithoutADisplayAProgramEndsWithItsCodeAndOneLine) {
  for (const std::string display : {"--unset=DISPLAY", "DISPLAY=unix:54321"}) {
    const TestRoot root;
    EXPECT_EQ(runGallery(root, {"--unset=QT_QPA_PLATFORM", "--unset=WAYLAND_DISPLAY", display}), 2);
    EXPECT_THAT(readFile(root / "output").value(),
                testing::MatchesRegex("controls-gallery: no window can be opened: [^\n]*display[^\n]*\n"));
  }
}

TEST(Gallery, PaintsEveryPageAndDialog) {
  const TestRoot root;
  ASSERT_EQ(runGallery(root, {}), 0) << readFile(root / "output").value_or("");
  for (const char* name : {"Texts.png", "Pictures.png", "CTmUnitSelect.png", "CTmStatusWindow.png"})
    EXPECT_FALSE(QImage((root / name).c_str()).isNull()) << name;
}

TEST(Sizing, EachFlagKeepsItsPart) {
  using enum CTmSizing::Flag;
  const struct {
    unsigned flags;
    QRect expected;
  } cases[] = {
      {0, {16, 52, 47, 103}},  // 16.5 to 63, and 52.5 to 155
      {kKeepWidth, {16, 52, 31, 102}},
      {kKeepHeight, {16, 52, 46, 41}},
      {kKeepPosition, {11, 21, 46, 102}},
      {kKeepPosition | kKeepWidth | kKeepHeight, {11, 21, 31, 41}},
  };
  for (const auto& [flags, expected] : cases)
    EXPECT_EQ(inProportion({11, 21, 31, 41}, flags, {200, 100}, {300, 250}), expected) << flags;
}

TEST(Sizing, MovesChildrenAndColumnsOnceEnabled) {
  for (const int parentWidth : {400, 0}) {
    QWidget parent, panel(&parent);
    parent.resize(parentWidth, 100);
    panel.move(7, 9);
    TSpread grid(&panel);
    grid.setGeometry(10, 10, 200, 50);
    grid.setColumnCount(2);
    grid.setColumnPixels(1, 50), grid.setColumnPixels(2, 101);
    CTmSizing sizing;
    EXPECT_EQ(sizing.AddChildWnd(&grid), 0);
    sizing.SetParentWnd(&parent);
    EXPECT_EQ(sizing.AddChildWnd(&grid, CTmSizing::kGrid, &panel), 1);
    EXPECT_FALSE(sizing.Sizing(800, 100));
    EXPECT_EQ(grid.width(), 200);

    sizing.SetEnable(true);
    EXPECT_TRUE(sizing.Sizing(800, 100));
    EXPECT_EQ(grid.geometry(), parentWidth ? QRect(20, 10, 400, 50) : QRect(10, 10, 200, 50));
    EXPECT_EQ(grid.columnPixels(2), parentWidth ? 200 : 101);
  }
}

// Lines of the element "E": row, column, type, mode.
CTmDefaultValueData tableOf(std::initializer_list<std::tuple<int, int, const char*, const char*>> lines) {
  const TestRoot root;
  std::string file;
  for (const auto& [row, column, type, mode] : lines)
    file += formatted("1,S,E,%d,%d,%s,N,0,%s\n", row, column, type, mode);
  replaceFile(root / "TM_Config.csv", file, 0600, Flush::No);
  CTmDefaultValueData table;
  EXPECT_TRUE(table.LoadFile(root / "TM_Config.csv"));
  return table;
}

TEST(ScreenDefaults, TailorAGrid) {
  QWidget parent;
  TSpread grid(&parent);
  grid.setColumnCount(6), grid.setRowCount(6);
  CTmDefaultValueData sample;
  ASSERT_TRUE(sample.LoadFile(samples::installation() / "Config/TM_Config.csv"));
  SetGridView(sample, grid, "DEPOSIT_GRID");
  for (int row = 1; row <= 6; ++row) {
    EXPECT_EQ(grid.isLocked(6, row), row == 3);
    EXPECT_EQ(grid.textColor(1, row), row == 3 ? look::kGreyedText : look::kBlack);
  }
  EXPECT_TRUE(grid.isEnabled());

  SetGridView(tableOf({{3, 0, "GRID_R", "NORMAL"},
                       {3, 0, "GRID_R", "HIDDEN"},  // the same number again
                       {5, 0, "GRID_R", "HIDDEN"},
                       {0, 5, "GRID_C", "HIDDEN"},  // the same, though a column's
                       {0, 2, "GRID_C", "HIDDEN"},
                       {0, 0, "", "DISABLE"}}),
              grid, "E");
  EXPECT_EQ(grid.textColor(1, 3), look::kBlack);
  EXPECT_TRUE(grid.isLocked(1, 3));
  for (int number = 1; number <= 6; ++number) {
    EXPECT_EQ(grid.isRowHidden(number), number == 5);
    EXPECT_EQ(grid.isColumnHidden(number), number == 2);
  }
  EXPECT_FALSE(grid.isEnabled());
}

TEST(ScreenDefaults, TailorViewsAndButtons) {
  QWidget parent;
  const std::vector<QWidget*> all = {new QWidget(&parent), nullptr,
                                     new QWidget(&parent), new QWidget(&parent),
                                     new QWidget(&parent), new QWidget(&parent)};
  const auto states = [&] {  // on, disabled, hidden
    std::string text;
    for (const QWidget* each : all)
      text += !each ? '-' : !each->isVisibleTo(&parent) ? 'h' : each->isEnabled() ? 'o' : 'd';
    return text;
  };
  const auto table =
      tableOf({{1, 0, "", "HIDDEN"}, {2, 0, "", ""}, {4, 0, "", "DISABLE"}, {4, 0, "", "HIDDEN"}, {6, 0, "", ""}});
  const QRect first(10, 20, 80, 25);
  SetViewView(table, all, "unknown");
  SetButtonView(table, first, 90, 5, all, "unknown");
  EXPECT_EQ(states(), "o-oooo");

  SetButtonView(table, first, 90, 5, all, "E");
  EXPECT_EQ(states(), "h-hdho");
  EXPECT_EQ(all[3]->geometry(), first);
  EXPECT_EQ(all[5]->geometry(), first.translated(90, 5));
  SetViewView(table, all, "E");
  EXPECT_EQ(states(), "h-hohh");
}

QStringList textsOf(const QMenu& menu) {
  QStringList texts;
  for (const QAction* item : menu.actions()) texts << (item->isEnabled() ? "" : "-") + item->text();
  return texts;
}

TEST(ScreenDefaults, TailorTabsAndMenus) {
  const auto table = tableOf({{0, 0, "", "HIDDEN"}, {1, 7, "", "HIDDEN"}, {2, 7, "", "DISABLE"}, {9, 0, "", "HIDDEN"}});
  CTmTabCtrl tabs;
  for (const char* name : {"a", "b", "c"}) tabs.AddTab(nullptr, name);
  tabs.ShowTab(1, false);
  SetTabView(table, tabs, "E");
  EXPECT_THAT((std::array{tabs.IsShowTab(0), tabs.IsShowTab(1), tabs.IsShowTab(2)}), ElementsAre(false, true, true));

  QMenu menu;
  for (const char* name : {"a", "b", "c"}) menu.addAction(name);
  SetWinMenuVisible(table, menu, 0, 1, 8, "E");
  SetWinMenuVisible(table, menu, 3, 1, 7, "E");
  SetWinMenuVisible(table, menu, 2, 2, 7, "E");
  SetWinMenuVisible(table, menu, 1, 1, 7, "E");
  EXPECT_THAT(textsOf(menu), ElementsAre("a", "-c"));
}

TEST(WindowFunctions, FindMenuItemsByTheirText) {
  QMenu menu;
  menu.addAction("Open");
  QMenu* units = menu.addMenu("Units");
  units->addAction("Marsk");
  menu.addAction("Open");
  EXPECT_EQ(FindMenu(&menu, "Units"), units);
  EXPECT_FALSE(FindMenu(&menu, "Open") || DeleteMenu(&menu, "Marsk") || DeleteMenu(&menu, "open") ||
               ChangeMenuName(nullptr, "Open", "x"));
  EXPECT_TRUE(ChangeMenuName(&menu, "Units", "Devices"));
  EXPECT_FALSE(FindMenu(&menu, "Devices"));
  EXPECT_TRUE(DeleteMenu(&menu, "Open"));
  EXPECT_THAT(textsOf(menu), ElementsAre("Devices", "Open"));
}

TEST(WindowFunctions, ADelayDeliversMessages) {
  bool arrived = false;
  const MessageWindow window([&](const Message&) { return arrived = true; });
  MessageWindow::post(window.id(), {1});
  const auto start = std::chrono::steady_clock::now();
  delay_msg(31);
  EXPECT_TRUE(arrived);
  EXPECT_GE(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(60));
}

}  // namespace
