// For tests of widgets. A program made with `qel_window_tests` runs them inside a `ToolApplication`, without a screen,
// without a session bus, and with settings folders of its own. Mouse and keys are those of QTest.
#pragma once

#include <QtTest/qtestkeyboard.h>
#include <QtTest/qtestmouse.h>

#include <QColor>
#include <QImage>
#include <QWidget>
#include <functional>
#include <ostream>
#include <vector>

#include "platform/message_window.h"

class TSpread;

// Serves events until it holds. False: not within a minute.
[[nodiscard]] bool eventually(const std::function<bool()>& holds);

void showAndActivate(QWidget& window);  // afterwards it has the keyboard

QImage pictureOf(QWidget& widget);  // painted anew
QColor pixelOf(QWidget& widget, int x, int y);
QRect areaOf(const QImage& picture, const QColor& colour);  // around all pixels of exactly this colour

// To the widget that has the focus, or to an open list, as a keyboard does it.
void typeText(const QString& text);
void pressKey(Qt::Key key, Qt::KeyboardModifiers modifiers = {});

// With the mouse, so a disabled grid takes nothing. The cell must be in sight.
void clickCell(TSpread& grid, int column, int row);
// Opens a drop-down cell and clicks on that entry. False: no list opened, or it lacks the entry and was closed again.
[[nodiscard]] bool chooseInCell(TSpread& grid, int column, int row, const QString& entry);

// A window that keeps what is posted to it.
class Mailbox {
 public:
  int id() const { return window_.id(); }
  std::vector<Message> take();  // all that was posted since the last time

 private:
  std::vector<Message> messages_;
  MessageWindow window_{[this](const Message& message) { return messages_.push_back(message), 0; }};
};

// Readable values in the message of a failure.
QT_BEGIN_NAMESPACE
void PrintTo(const QString& text, std::ostream* out);
void PrintTo(const QColor& colour, std::ostream* out);
void PrintTo(const QRect& rect, std::ostream* out);
void PrintTo(const QSize& size, std::ostream* out);
void PrintTo(const QPoint& point, std::ostream* out);
QT_END_NAMESPACE
