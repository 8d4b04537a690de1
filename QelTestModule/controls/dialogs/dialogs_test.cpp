#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QApplication>
#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>
#include <QScrollBar>
#include <QTimer>
#include <QWheelEvent>

#include "QelTestModule/controls/dialogs/scrolling.h"
#include "QelTestModule/controls/dialogs/skin.h"
#include "QelTestModule/controls/dialogs/tool_dialogs.h"
#include "QelTestModule/controls/testing/samples.h"
#include "QelTestModule/controls/testing/window_test.h"
#include "QelTestModule/framework/base/data_model.h"
#include "platform/testing/test_root.h"

namespace {

using testing::ElementsAre;

// Runs the dialog for an operator who does this. 0: it was still open afterwards.
int modal(CTmDialog& dialog, const std::function<void()>& operate) {
  bool stayedOpen = false;
  QTimer::singleShot(0, &dialog, [&] {
    showAndActivate(dialog);
    operate();
    stayedOpen = dialog.isVisible();
    if (stayedOpen) dialog.done(0);
  });
  const int result = dialog.DoModal();
  return stayedOpen ? 0 : result;
}

void enter() { pressKey(Qt::Key_Return); }
void clickButton(const CTmDialog& dialog, int id) { QTest::mouseClick(dialog.GetDlgItem(id), Qt::LeftButton); }

TEST(CommSelect, AnswersWithTheChoiceOrThreeTimesMinusOne) {
  CTmCommSelect dialog;
  using Values = std::array<int, 3>;
  const auto accept = [&] { clickButton(dialog, 1); };
  const struct {
    Values defaults;
    std::function<void()> operate;
    int result;
    Values answer;
  } cases[] = {
      {{-1, -1, -1}, accept, 1, {0, 1, 115200}},
      {{1, 99, 38400}, enter, 1, {1, 99, 38400}},
      {{1, 100, 4800}, accept, 1, {1, 0, 115200}},
      {{1, 3, 9600}, [&] { clickButton(dialog, 2); }, 2, {-1, -1, -1}},
      {{1, 3, 9600}, [] { pressKey(Qt::Key_Escape); }, 2, {-1, -1, -1}},
      {{0, 3, 9600},
       [&] {
         EXPECT_FALSE(dialog.GetDlgItem(50037)->isVisible());
         pressKey(Qt::Key_Down), pressKey(Qt::Key_Tab), pressKey(Qt::Key_Down), enter();
       },
       1,
       {1, 4, 9600}},
  };
  for (const auto& [defaults, operate, result, answer] : cases) {
    dialog.SetDefaultCommType(defaults[0]);
    dialog.SetDefaultSerialPortNumber(defaults[1]);
    dialog.SetDefaultSerialBaudrate(defaults[2]);
    EXPECT_EQ(modal(dialog, operate), result);
    EXPECT_EQ((Values{dialog.GetCommType(), dialog.GetSerialPortNumber(), dialog.GetSerialBaudrate()}), answer);
  }
}

TEST(SerialInfo, EnterIsOkWhereverTheFocusIs) {
  CTmSerialInfoSetDlg dialog;
  dialog.SetPort("7"), dialog.SetBaud("300");
  EXPECT_EQ(modal(dialog, [] { pressKey(Qt::Key_Down), enter(); }), 1);
  EXPECT_EQ(dialog.GetSelectPort() + " " + dialog.GetSelectBaud(), "1 1440");
  EXPECT_EQ(modal(dialog, [&] { dialog.GetDlgItem(2)->setFocus(), enter(); }), 1);
  EXPECT_EQ(dialog.GetSelectBaud(), "9600");
}

TEST(SerialNumber, HasTenCharacters) {
  for (const auto& [typed, number] :
       {std::pair("", "0000000000"), {"123", "0000000123"}, {"AB3456789012", "AB34567890"}}) {
    CTmSerialNumberInputDlg dialog;
    EXPECT_EQ(modal(dialog, [text = typed] { typeText(text), enter(); }), 1);
    EXPECT_EQ(dialog.GetSerialNumber(), number);
  }
}

TEST(SerialNumber, SpeaksTheLanguageThatTheInstallationNames) {
  const TestRoot root;
  std::filesystem::copy(samples::installation() / "Config", root / "Config");
  CTmDataModel::ReleaseInstance();
  const auto texts = [] {
    CTmSerialNumberInputDlg dialog;
    dialog.show();
    return dialog.GetDlgItem<CxStatic>(50022)->XGetWindowText() + "|" + dialog.GetDlgItem<QPushButton>(1)->text();
  };
  EXPECT_EQ(texts(), "Enter the serial number|Confirm");
  replaceFile(root / "Config/Config.ini", "[CONFIG]\n");
  EXPECT_EQ(texts(), "기기 Serial Number를 10자리 이내로 입력해 주세요.|확인");
}

TEST(Password, IsNotShown) {
  CTmPasswordInputDlg dialog;
  dialog.SetLanguage(0);
  EXPECT_EQ(modal(dialog,
                  [&] {
                    typeText("secret");
                    EXPECT_FALSE(dialog.GetDlgItem<QLineEdit>(50035)->displayText().contains('s'));
                    enter();
                  }),
            1);
  EXPECT_EQ(dialog.GetPassword(), "secret");
  EXPECT_EQ(dialog.windowTitle(), "Input Password");
}

TEST(UnitSelect, PreselectsByTheBeginningOfAName) {
  ASSERT_TRUE(CTmDataModel::GetInstance()->units.LoadFile(samples::installation() / "Config/QelUnitInfo.ini"));
  CTmUnitSelect dialog;
  for (const auto& [preset, chosen] :
       {std::pair("sor", "Sorvel"), {"PEL", "Pelvo"}, {"Marsk", "Marsk"}, {"elvo", "Marsk"}, {"", "Sorvel"}}) {
    dialog.SetUnit(preset);
    EXPECT_EQ(modal(dialog, enter), 1);
    EXPECT_EQ(dialog.GetSelectUnit(), chosen);
  }
}

TEST(DipSwitches, EachLeverLiesByItsValue) {
  QWidget parent;
  CTmDipSwitchCtrl switches;
  switches.Create(3, &parent);
  switches.resize(120, 80);
  switches.SetData(std::vector{1, 0, 7, 1});
  const QImage shown = pictureOf(switches);
  for (int index = 0; const int top : {21, 41, 21})
    EXPECT_EQ(areaOf(shown.copy(40 * index++, 0, 40, 80), look::kLever), QRect(6, top, 28, 18));
  switches.SetEnable(false);
  EXPECT_EQ(areaOf(pictureOf(switches), look::kLever), QRect());
}

class Skin : public testing::Test {
 protected:
  Skin() {
    replaceFile(root / "skins/blue.ini",
                "[BACK_IMAGE]\nMain=pictures\\back.bmp\n[LABELs]\n"
                "a=Title, No such face,T,T,20,256,300,3,0,0,0,10,20,100,30,M,Deposit,T,<b>tip\n"
                "b=\n"
                "c=Short,Gulim,F,F,12,0,0,0,0,0,0,10,60,100,16,L,Total\n"
                "d=Title,Gulim,F,F,99999999999,0,0,0,0,0,0,2147483647\n");
    std::filesystem::create_directory(root / "skins/pictures");
    dialog.resize(200, 100);
    dialog.SetSkinFile(root / "skins/blue.ini");
  }

  const TestRoot root;
  const std::filesystem::path picture = root / "skins/pictures/back.bmp";
  CSkinDialog dialog;
};

TEST_F(Skin, GivesSizeAndLabels) {
  QImage back(321, 123, QImage::Format_RGB32);
  back.fill(look::kBlue);
  back.save(picture.c_str());
  dialog.show();
  EXPECT_EQ(dialog.size(), back.size());
  dialog.LoadSkins();
  EXPECT_EQ(pixelOf(dialog, 10, 20), look::kBlue);
  ASSERT_EQ(dialog.findChildren<QWidget*>().size(), 3);

  EXPECT_THAT((std::array{dialog.GetLabelIndex("Title"), dialog.GetLabelIndex("Short"), dialog.GetLabelIndex("title")}),
              ElementsAre(0, 1, -1));
  const CxStatic& title = *dialog.labels()[0].control;
  EXPECT_TRUE(title.isVisible() && title.font().bold() && title.font().italic());
  EXPECT_EQ(title.font().family(), look::font().family());
  EXPECT_EQ(title.geometry(), QRect(10, 20, 100, 30));
  EXPECT_EQ(title.GetTextColor(), QColor(0, 44, 3));
  EXPECT_EQ(title.toolTip(), look::plainToolTip("<b>tip"));
  EXPECT_EQ(dialog.labels()[1].keyPosition, 2);
  EXPECT_EQ(dialog.labels()[1].control->toolTip(), look::plainToolTip("Total"));  // its last field, twice more
  dialog.SetLableText("Title", "Payout");
  EXPECT_EQ(title.XGetWindowText(), "Payout");
}

TEST_F(Skin, WithoutItsPictureKeepsSizeAndLabels) {
  for (const bool damaged : {false, true}) {
    if (damaged) replaceFile(picture, "BM and no more");
    dialog.LoadSkins();
    EXPECT_EQ(dialog.size(), QSize(200, 100));
    EXPECT_EQ(dialog.labels().size(), 3);
    EXPECT_EQ(pixelOf(dialog, 10, 20), QColor(244, 244, 244));
  }
}

TEST(Scrolling, TheWheelMovesWholeLines) {
  for (const auto& [delta, desktopLines, pixels] :
       {std::array{-120, 3, 60}, {240, 3, -120}, {-120, 6, 120}, {15, 1, -60}})
    EXPECT_EQ(wheelPixels(delta, desktopLines), pixels);
}

TEST(Scrolling, FollowsWheelAndSize) {
  CScrollWnd window;
  window.resize(300, 1000);  // its first size is that of its content
  window.show();
  QScrollBar& bar = *window.verticalScrollBar();
  const auto resize = [&](int width, int height) {
    window.resize(width, height);
    QApplication::processEvents();
    return look::bottomOf(window.content()->geometry()) - window.viewport()->height();  // what is out of sight below
  };
  EXPECT_EQ(resize(300, 200), 800);
  for (QWidget* target : {window.viewport(), static_cast<QWidget*>(&bar)}) {
    QWheelEvent notch({5, 5}, {}, {}, {0, -120}, {}, {}, Qt::NoScrollPhase, false);
    QApplication::sendEvent(target, &notch);
  }
  EXPECT_EQ(window.content()->y(), -120);
  resize(300, 400);
  EXPECT_EQ(window.content()->y(), -240);

  resize(200, 400);  // now the other bar covers a strip
  bar.triggerAction(QScrollBar::SliderToMaximum);
  EXPECT_EQ(resize(200, 400), 0);
  EXPECT_EQ(resize(300, 700), 1);
  EXPECT_EQ(resize(300, 1000), 0);
  EXPECT_FALSE(bar.isVisible() || window.horizontalScrollBar()->isVisible());
}

TEST(Scrolling, TheToolkitsDialogIgnoresEnterAndEscape) {
  CTmScrollDialog dialog(templateOf(kCommSelectTemplate));
  EXPECT_EQ(modal(dialog, [&] { dialog.GetDlgItem(1)->setFocus(), enter(), pressKey(Qt::Key_Escape); }), 0);
  EXPECT_EQ(modal(dialog, [&] { clickButton(dialog, 1); }), 1);
}

}  // namespace
