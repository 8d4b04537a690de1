// The controls that take the mouse and the keys.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QButtonGroup>
#include <QClipboard>
#include <QGuiApplication>
#include <QUrl>

#include "QelTestModule/controls/testing/window_test.h"
#include "QelTestModule/controls/widgets/buttons.h"
#include "QelTestModule/controls/widgets/edits.h"
#include "QelTestModule/controls/widgets/link.h"
#include "QelTestModule/controls/widgets/tabs.h"
#include "platform/files.h"
#include "platform/testing/test_root.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

void click(QWidget& widget) { QTest::mouseClick(&widget, Qt::LeftButton); }

TEST(SkinButton, EachKindIsCheckedInItsWay) {
  QWidget parent;
  CTmSubButton push(&parent), box(&parent, "", CxSkinBT::kCheckBox);
  CTmSubButton first(&parent, "", CxSkinBT::kRadioButton), second(&parent, "", CxSkinBT::kRadioButton),
      apart(&parent, "", CxSkinBT::kRadioButton);
  QButtonGroup group;
  group.addButton(&apart);
  const auto checks = [&] {
    std::string text;
    for (const CxSkinBT* button : {&push, &box, &first, &second, &apart}) text += button->GetCheck() ? 'x' : '-';
    return text;
  };
  click(push), push.SetCheck(true), click(box), click(first), click(first), click(apart);
  EXPECT_EQ(checks(), "-xx-x");
  QTest::mousePress(&box, Qt::LeftButton);
  QTest::mouseRelease(&box, Qt::LeftButton, {}, {-5, -5});
  EXPECT_EQ(checks(), "-xx-x");
  for (QWidget* button : {&push, &box, &second}) QTest::keyClick(button, Qt::Key_Space);
  EXPECT_EQ(checks(), "---xx");
  second.SetCheck(false), apart.SetCheck(false);
  EXPECT_EQ(checks(), "-----");
}

TEST(SkinButton, AMaskShapesIt) {
  QImage face(40, 20, QImage::Format_RGB32), mask = face;
  face.fill(look::kGreen), mask.fill(look::kWhite);
  QPainter(&mask).fillRect(10, 5, 20, 10, look::kBlack);
  resources::addBitmap(1, face), resources::addBitmap(2, mask);
  QWidget parent;
  CxSkinBT button(&parent, "", CxSkinBT::kCheckBox);
  button.resize(50, 30);
  button.SetSkin(1, 0, 0, 0, 0, 2, CxSkinBT::kStretched);
  EXPECT_EQ(button.size(), QSize(50, 30));
  button.SetSkin(1, 0, 0, 0, 0, 2, -1);
  EXPECT_EQ(button.size(), mask.size());
  EXPECT_EQ(areaOf(pictureOf(parent), look::kGreen), QRect(10, 5, 20, 10));
  QTest::mouseClick(&button, Qt::LeftButton, {}, {2, 2});
  EXPECT_FALSE(button.GetCheck());
  click(button);
  EXPECT_EQ(areaOf(pictureOf(parent), look::kGreen), QRect()) << "checked, and without a bitmap for that";
}

TEST(Link, TriesLinkCaptionAndResourceThenGivesUp) {
  QStringList tried;
  bool opens = true;
  const auto desktop =
      std::exchange(CHyperlink::opener, [&](const QUrl& url) { return tried << url.toString(), opens; });
  for (const QString text :
       {"", "Manual", "rm -rf x; Port : 1", "www.example.org", "mailto:a@example.org", "/dev/null"})
    CHyperlink(text).Navigate();
  EXPECT_THAT(std::exchange(tried, {}),
              ElementsAre("https://www.example.org", "mailto:a@example.org", "file:///dev/null"));

  resources::addString(42, "help:third");
  CStaticLink link(nullptr, "help:second", QString("help:first"));
  setControlId(link, 42);
  click(link);
  EXPECT_THAT(std::exchange(tried, {}), ElementsAre("help:first"));
  opens = false;
  click(link), click(link);
  EXPECT_THAT(tried, ElementsAre("help:first", "help:second", "help:third"));
  CHyperlink::opener = desktop;
}

class Tabs : public testing::Test {
 protected:
  Tabs() {
    for (const char* name : {"a", "b", "c", "d"}) tabs.AddTab(pages.emplace_back(new QWidget), name);
    tabs.SetNotifyWindow(owner.id());
    tabs.resize(400, 100);
    tabs.show();
  }
  std::string pagesInSight() const {
    std::string names;
    for (char name = 'a'; const QWidget* page : pages) {
      EXPECT_EQ(page->isEnabled(), page->isVisible());
      if (page->isVisible()) names += name;
      ++name;
    }
    return names;
  }
  void clickAt(const QPoint& point) { QTest::mouseClick(tabs.childAt(point), Qt::LeftButton, {}, point); }

  Mailbox owner;
  CTmTabCtrl tabs;
  std::vector<QWidget*> pages;
};

TEST_F(Tabs, OnlyTheChosenPageIsInSight) {
  tabs.EnableTab(2, false);
  clickAt(tabs.itemRect(2).center());
  EXPECT_EQ(pagesInSight(), "c");
  tabs.SetCurText("for now");
  EXPECT_EQ(tabs.GetCurText(), "for now");
  tabs.AddTab(0, nullptr, "new"), tabs.ShowTab(0, false), tabs.ShowTab(1, false);
  EXPECT_EQ(pagesInSight(), "c");
  EXPECT_EQ(tabs.GetCurText(), "c");
  tabs.ShowTab(3, false);
  EXPECT_EQ(pagesInSight(), "b");
  EXPECT_EQ(tabs.SetCurSel(1), 0);
  EXPECT_EQ(pagesInSight(), "d");

  for (const int position : {-1, 5}) {
    tabs.SetItemText(position, "x"), tabs.DelTab(position), tabs.SetCurSel(position);
    EXPECT_EQ(tabs.GetItemText(position), "");
  }
  EXPECT_EQ(pagesInSight(), "d");
  tabs.DeleteAllItems();
  EXPECT_EQ(pagesInSight(), "");
  EXPECT_THAT(owner.take(), IsEmpty());
}

TEST_F(Tabs, TheCloseSymbolDeletesItsTabWhileItIsThere) {
  tabs.ShowTab(0, false);
  tabs.ShowClose(2, true);
  const QPoint symbol = tabs.closeRect(1).topLeft() + QPoint(2, 8);
  tabs.ShowClose(2, false);
  clickAt(symbol);
  EXPECT_EQ(pagesInSight(), "c");
  EXPECT_THAT(owner.take(), IsEmpty());

  tabs.ShowClose(2, true);
  clickAt(symbol);
  EXPECT_THAT(owner.take(), ElementsAre(testing::FieldsAre(2054, 2, 0)));
  EXPECT_EQ(tabs.GetItemText(2), "d");
  EXPECT_EQ(pagesInSight(), "b");
}

TEST(HexEdit, KeepsDigitsInPairs) {
  CHexEdit edit;
  showAndActivate(edit);
  typeText("abGc");
  EXPECT_EQ(edit.text(), "AB C");
  typeText(" d");
  EXPECT_EQ(edit.text(), "AB CD");
  edit.setCursorPosition(1);
  pressKey(Qt::Key_Delete);
  EXPECT_EQ(edit.text(), "AC D");

  pressKey(Qt::Key_A, Qt::ControlModifier);
  typeText("x");
  EXPECT_EQ(edit.text(), "AC D");
  QGuiApplication::clipboard()->setText("12:34:zz");
  pressKey(Qt::Key_V, Qt::ControlModifier);
  EXPECT_EQ(edit.text(), "12 34");
  EXPECT_EQ(edit.cursorPosition(), 0);
}

TEST(TraceEdit, AppendsAndLogsTextsAsTheyStand) {
  const TestRoot root;
  CxTraceEdit trace;
  EXPECT_TRUE(trace.AddDebugLine("<b>unlogged</b>"));
  trace.SetLogFileName(root / "trace.log");
  trace.SetBold(true), trace.SetTextColor(look::kRed);
  EXPECT_TRUE(trace.AddDebugData("100% %s"));
  EXPECT_TRUE(trace.IsBold());
  EXPECT_EQ(trace.GetTextColor(), look::kRed);
  trace.selectAll();
  trace.SetBold(false);
  EXPECT_FALSE(trace.IsBold());
  trace.AddDebugLine(" done");
  EXPECT_EQ(trace.toPlainText(), "<b>unlogged</b>\n100% %s done\n");
  EXPECT_THAT(readFile(root / "trace.log").value(), testing::MatchesRegex(".{26}100% %s\r\n.{26} done\r\n"));

  trace.SetLogFileName(root.path());
  EXPECT_FALSE(trace.AddDebugLine("a folder takes no line"));
}

}  // namespace
