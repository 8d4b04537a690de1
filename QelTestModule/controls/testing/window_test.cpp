#include "QelTestModule/controls/testing/window_test.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QListWidget>
#include <QTemporaryDir>
#include <optional>

#include "QelTestModule/controls/base/application.h"
#include "QelTestModule/controls/grid/spread.h"

// Qt isn't instrumented, so the thread sanitizer would see races all over it. Races in our own code are still found,
// which a suppression of Qt's name would hide: its loop is on every stack.
extern "C" [[gnu::visibility("default")]] const char* __tsan_default_options() {
  return "ignore_noninstrumented_modules=1";
}

namespace {

// Not made when the tests are only listed.
class WindowEnvironment : public testing::Environment {
  void SetUp() override {
    folder_.emplace();
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qunsetenv("DISPLAY");                                  // else the graphics driver is loaded all the same, and leaks
    qputenv("LC_ALL", "C.UTF-8");                          // a user's locale, which the application must not keep
    qputenv("DBUS_SESSION_BUS_ADDRESS", "disabled:");      // the bus library leaks
    qputenv("XDG_CONFIG_HOME", folder_->path().toUtf8());  // the file dialog writes its settings
    qputenv("XDG_RUNTIME_DIR", folder_->path().toUtf8());
    application_.emplace("window-tests", 1);
  }
  void TearDown() override { application_.reset(), folder_.reset(); }

  std::optional<QTemporaryDir> folder_;
  std::optional<ToolApplication> application_;
};

QWidget* keyboardTarget() {
  QWidget* popup = QApplication::activePopupWidget();
  return popup && popup->focusWidget() ? popup->focusWidget() : QApplication::focusWidget();
}

}  // namespace

int main(int count, char** arguments) {
  testing::InitGoogleTest(&count, arguments);
  testing::AddGlobalTestEnvironment(new WindowEnvironment);
  return RUN_ALL_TESTS();
}

bool eventually(const std::function<bool()>& holds) { return QTest::qWaitFor(holds, 60'000); }

void showAndActivate(QWidget& window) {
  window.show();
  window.activateWindow();
  EXPECT_TRUE(eventually([&] { return window.isActiveWindow(); }));
}

QImage pictureOf(QWidget& widget) { return widget.grab().toImage(); }

QColor pixelOf(QWidget& widget, int x, int y) { return pictureOf(widget).pixelColor(x, y); }

QRect areaOf(const QImage& picture, const QColor& colour) {
  QRect area;
  for (int y = 0; y < picture.height(); ++y)
    for (int x = 0; x < picture.width(); ++x)
      if (picture.pixel(x, y) == colour.rgb()) area |= QRect(x, y, 1, 1);
  return area;
}

void typeText(const QString& text) {
  for (const QChar letter : text) {  // the first letter may move the focus into an editor
    ASSERT_TRUE(keyboardTarget()) << "no widget has the focus";
    QTest::keyClicks(keyboardTarget(), letter);
  }
}

void pressKey(Qt::Key key, Qt::KeyboardModifiers modifiers) {
  ASSERT_TRUE(keyboardTarget()) << "no widget has the focus";
  QTest::keyClick(keyboardTarget(), key, modifiers);
}

void clickCell(TSpread& grid, int column, int row) {
  const QRect cell = grid.cellRect(column, row) & grid.rect();
  ASSERT_FALSE(cell.isEmpty()) << "column " << column << ", row " << row << " is out of sight";
  QWidget* target = grid.childAt(cell.center());
  if (target->isEnabled()) grid.setFocus(Qt::MouseFocusReason);
  QTest::mouseClick(target, Qt::LeftButton, {}, target->mapFrom(&grid, cell.center()));
}

bool chooseInCell(TSpread& grid, int column, int row, const QString& entry) {
  clickCell(grid, column, row);
  QWidget* popup = QApplication::activePopupWidget();
  auto* list = popup ? popup->findChild<QListWidget*>() : nullptr;
  if (!list) return false;
  const QListWidgetItem* item = list->findItems(entry, Qt::MatchExactly).value(0);
  if (!item) return popup->close(), false;
  list->scrollToItem(item);
  QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, list->visualItemRect(item).center());
  return true;
}

std::vector<Message> Mailbox::take() {
  message_loop::handleWaiting();
  return std::exchange(messages_, {});
}

QT_BEGIN_NAMESPACE
void PrintTo(const QString& text, std::ostream* out) { *out << testing::PrintToString(text.toStdString()); }
void PrintTo(const QColor& colour, std::ostream* out) { *out << colour.name().toStdString(); }
void PrintTo(const QRect& rect, std::ostream* out) {
  *out << rect.width() << 'x' << rect.height() << " at " << rect.x() << ',' << rect.y();
}
void PrintTo(const QSize& size, std::ostream* out) { *out << size.width() << 'x' << size.height(); }
void PrintTo(const QPoint& point, std::ostream* out) { *out << point.x() << ',' << point.y(); }
QT_END_NAMESPACE
