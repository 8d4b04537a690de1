#include "QelTestModule/controls/dialogs/status_window.h"

#include <QEvent>
#include <QScreen>

#include "QelTestModule/controls/base/look.h"
#include "QelTestModule/controls/dialogs/templates.h"

CTmStatusWindow::CTmStatusWindow(QWidget* parent) : OwnerDrawn(parent, Qt::Dialog | Qt::FramelessWindowHint) {
  resize(pixelsOf({500, 70}));
  setFont(look::font(47));  // 35 points
  setWindowOpacity(127 / 255.0);
}

bool CTmStatusWindow::Create(QWidget* parent) {
  setParent(parent, windowFlags());
  const QRect around = parent ? parent->window()->geometry() : screen()->availableGeometry();
  move(around.center() - rect().center());
  show();
  return true;
}

void CTmStatusWindow::DrawItem(QPainter& painter, const QRect& rect) {
  painter.fillRect(rect, look::kPopupBackground);
  painter.setPen(look::kPopupText);
  painter.drawText(rect, Qt::AlignCenter | Qt::TextSingleLine, windowTitle());
}

bool CTmStatusWindow::event(QEvent* event) {
  if (event->type() == QEvent::WindowTitleChange) update();
  return OwnerDrawn::event(event);
}
