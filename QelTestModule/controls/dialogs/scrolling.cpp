#include "QelTestModule/controls/dialogs/scrolling.h"

#include <QApplication>
#include <QPushButton>
#include <QScrollBar>
#include <QWheelEvent>
#include <algorithm>
#include <cstdint>
#include <cstdlib>

#include "QelTestModule/controls/base/look.h"

void ScrollAxis::fit(int room, int covered) {
  if (room >= display) {
    page = position = 0;
    return;
  }
  const int inSight = std::max(room - covered, 1);
  if (inSight == page && position <= furthest()) return;
  const std::int64_t scaled = page > 0 ? std::int64_t{position} * inSight / page : 0;
  position = static_cast<int>(std::max<std::int64_t>(std::min<std::int64_t>(scaled, display - inSight - 1), 0));
  page = inSight;
}

int wheelPixels(int delta, int desktopLines) {
  const int lines = std::max(std::abs(delta) / 120 * desktopLines / 3, 1);
  return (delta > 0 ? -lines : lines) * kScrollLine;
}

CScrollWnd::CScrollWnd(QWidget* parent) : QAbstractScrollArea(parent), content_(new QWidget(viewport())) {
  setFrameShape(NoFrame);
  viewport()->setBackgroundRole(QPalette::Window);
  look::fillBackground(*viewport());
  for (QScrollBar* bar : {horizontalScrollBar(), verticalScrollBar()}) {
    bar->setSingleStep(kScrollLine);
    bar->installEventFilter(this);
  }
}

bool CScrollWnd::Create(QWidget* parent) {
  setParent(parent);
  setWindowTitle("CScrollWnd");
  setGeometry({});
  show();
  return true;
}

void CScrollWnd::SetDisplaySize(int width, int height) {
  across_.display = width;
  down_.display = height;
  content_->resize(width, height);
  updateBars();
}

bool CScrollWnd::event(QEvent* event) {
  const bool handled = QAbstractScrollArea::event(event);
  if (event->type() != QEvent::Resize) return handled;
  if (across_.display == 0 && down_.display == 0 && !size().isEmpty())
    SetDisplaySize(width(), height());
  else
    updateBars();
  return handled;
}

void CScrollWnd::updateBars() {
  const int barWidth = verticalScrollBar()->sizeHint().width();
  across_.fit(width(), height() < down_.display ? barWidth : 0);
  down_.fit(height(), width() < across_.display ? barWidth : 0);
  // Copies: a bar that changes its range reports positions in between.
  const ScrollAxis across = across_, down = down_;
  for (const auto& [bar, axis] : {std::pair(horizontalScrollBar(), across), std::pair(verticalScrollBar(), down)}) {
    bar->setRange(0, axis.furthest());
    bar->setPageStep(axis.page);
    bar->setValue(axis.position);
  }
  setHorizontalScrollBarPolicy(across.page > 0 ? Qt::ScrollBarAlwaysOn : Qt::ScrollBarAlwaysOff);
  setVerticalScrollBarPolicy(down.page > 0 ? Qt::ScrollBarAlwaysOn : Qt::ScrollBarAlwaysOff);
  scrollContentsBy(0, 0);
}

void CScrollWnd::scrollContentsBy(int, int) {
  across_.position = horizontalScrollBar()->value();
  down_.position = verticalScrollBar()->value();
  content_->move(-across_.position, -down_.position);
}

// Over a bar, Qt would move three lines for a notch.
bool CScrollWnd::eventFilter(QObject* watched, QEvent* event) {
  if (event->type() != QEvent::Wheel) return QAbstractScrollArea::eventFilter(watched, event);
  wheelEvent(static_cast<QWheelEvent*>(event));
  return true;
}

void CScrollWnd::wheelEvent(QWheelEvent* event) {
  const int delta = event->angleDelta().y();
  event->setAccepted(down_.page > 0 && delta != 0);
  if (event->isAccepted())
    verticalScrollBar()->setValue(down_.position + wheelPixels(delta, QApplication::wheelScrollLines()));
}

CScrollFormView::CScrollFormView(const DialogTemplate& layout, QWidget* parent) : CScrollWnd(parent) {
  buildControls(layout, *content());
  resize(pixelsOf(layout.size));
  SetDisplaySize(width(), height());
}

CScrollDlg::CScrollDlg(const DialogTemplate& layout, QWidget* parent) : CTmDialog(parent), area_(new CScrollWnd(this)) {
  build(layout, *content());
  if (layout.size.isValid()) SetDisplaySize(width(), height());
}

void CTmScrollDialog::showEvent(QShowEvent* event) {
  for (QPushButton* button : findChildren<QPushButton*>()) {  // with the focus they would take Enter for a click
    button->setAutoDefault(false);
    button->setDefault(false);
  }
  CScrollDlg::showEvent(event);
}

void CTmScrollDialog::keyPressEvent(QKeyEvent* event) {
  if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter && event->key() != Qt::Key_Escape)
    CScrollDlg::keyPressEvent(event);
}
