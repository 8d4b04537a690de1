// What the toolkit's controls have in common: a number, painting through `DrawItem`, and a window to tell.
#pragma once

#include <QPainter>
#include <QVariant>
#include <QWidget>
#include <optional>

#include "platform/message_window.h"

// The number by which dialogs, messages and resources know a control; 0 for none.
inline int controlId(const QWidget& control) { return control.property("controlId").toInt(); }
inline void setControlId(QWidget& control, int id) { control.setProperty("controlId", id); }

// The painter of one pass over a widget. Qt shows the pass only when it is done, so nothing flickers. Without a
// background it paints over what the widget's parent shows there.
class CMMemDC : public QPainter {
 public:
  explicit CMMemDC(QWidget* widget, const std::optional<QColor>& background = {}) : QPainter(widget) {
    if (background) fillRect(widget->rect(), *background);
  }
};

// A widget of any kind that paints all of itself.
template <class Widget = QWidget>
class OwnerDrawn : public Widget {
 public:
  using Widget::Widget;

  virtual void DrawItem(QPainter& painter, const QRect& rect) = 0;

 protected:
  void paintEvent(QPaintEvent*) override {
    CMMemDC painter(this);
    DrawItem(painter, this->rect());
  }
};

// A control that posts messages to its owner.
class Notifying {
 public:
  void SetNotifyWindow(int window) { window_ = window; }  // the id of a MessageWindow; 0 for none

 protected:
  void notify(const Message& message) const { MessageWindow::post(window_, message); }

 private:
  int window_ = 0;
};
