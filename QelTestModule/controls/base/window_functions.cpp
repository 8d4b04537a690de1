#include "QelTestModule/controls/base/window_functions.h"

#include <QApplication>
#include <QMenu>
#include <chrono>
#include <thread>

void delay_msg(int milliseconds) {
  const int nap = milliseconds > 10 ? 30 : milliseconds;
  do {
    QApplication::processEvents();
    std::this_thread::sleep_for(std::chrono::milliseconds(nap));
  } while ((milliseconds -= nap) > 0);
}

std::vector<QWidget*> getToplevelWindows() {
  const QWidgetList windows = QApplication::topLevelWidgets();
  return {windows.begin(), windows.end()};
}

QRect GetItemRectInClient(const QWidget* widget) {
  if (!widget) return {};
  const QRect rect = widget->frameGeometry();  // of a window: on the screen
  if (!widget->isWindow() || !widget->parentWidget()) return rect;
  return {widget->parentWidget()->mapFromGlobal(rect.topLeft()), rect.size()};
}

namespace {

QAction* itemOf(const QWidget* menu, const QString& text) {
  if (menu)
    for (QAction* item : menu->actions())
      if (item->text() == text) return item;
  return nullptr;
}

}  // namespace

bool ChangeMenuName(QWidget* menu, const QString& text, const QString& newText) {
  QAction* item = itemOf(menu, text);
  if (!item) return false;
  menu->insertAction(item, new QAction(newText, menu));
  menu->removeAction(item);
  return true;
}

bool DeleteMenu(QWidget* menu, const QString& text) {
  QAction* item = itemOf(menu, text);
  if (item) menu->removeAction(item);
  return item != nullptr;
}

QMenu* FindMenu(const QWidget* menu, const QString& text) {
  const QAction* item = itemOf(menu, text);
  return item ? QMenu::menuInAction(item) : nullptr;
}
