#include "QelTestModule/controls/widgets/link.h"

#include <QApplication>
#include <QDesktopServices>
#include <QFileInfo>
#include <QMouseEvent>
#include <QUrl>

#include "QelTestModule/controls/base/look.h"
#include "QelTestModule/controls/base/resources.h"

std::function<bool(const QUrl&)> CHyperlink::opener = QDesktopServices::openUrl;

bool CHyperlink::Navigate() const {
  if (QFileInfo::exists(text_)) return opener(QUrl::fromLocalFile(QFileInfo(text_).absoluteFilePath()));
  const QUrl address(text_.startsWith("www.", Qt::CaseInsensitive) ? "https://" + text_ : text_);
  return address.isValid() && !address.isRelative() && opener(address);
}

QColor CStaticLink::g_colorUnvisited = look::kLink;
QColor CStaticLink::g_colorVisited = look::kVisitedLink;

CStaticLink::CStaticLink(QWidget* parent, QString text, CHyperlink link, Qt::Alignment alignment)
    : OwnerDrawn(parent), text_(std::move(text)), link_(std::move(link)), alignment_(alignment) {
  SetNoLink(false);
}

void CStaticLink::SetWindowText(const QString& text) {
  text_ = text;
  update();
}

void CStaticLink::SetNoLink(bool noLink) {
  noLink_ = noLink;
  setCursor(noLink ? Qt::ArrowCursor : Qt::PointingHandCursor);
  update();
}

void CStaticLink::DrawItem(QPainter& painter, const QRect& rect) {
  if (!noLink_) {
    QFont underlined = font();
    underlined.setUnderline(true);
    painter.setFont(underlined);
    painter.setPen(colour_);
  }
  painter.drawText(rect, alignment_ | Qt::TextWordWrap, text_);
}

void CStaticLink::mousePressEvent(QMouseEvent* event) {
  if (noLink_ || event->button() != Qt::LeftButton || event->type() == QEvent::MouseButtonDblClick) return;
  if (link_.Navigate() || CHyperlink(text_).Navigate() || CHyperlink(resources::string(controlId(*this))).Navigate()) {
    colour_ = g_colorVisited;
    update();
  } else {
    QApplication::beep();
    SetNoLink(true);
  }
}
