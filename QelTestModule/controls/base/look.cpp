#include "QelTestModule/controls/base/look.h"

#include <QFontDatabase>
#include <QPainter>
#include <QPalette>
#include <QWidget>
#include <algorithm>
#include <cstdlib>

namespace look {

constexpr int kLargestHeight = 1000;  // heights also come from skin files

QFont font(int height, int weight) {
  QFont made("NanumGothic");
  made.setPixelSize(height == 0 ? kUsualHeight : std::abs(std::clamp(height, -kLargestHeight, kLargestHeight)));
  made.setWeight(static_cast<QFont::Weight>(std::clamp(weight, 1, 1000)));
  return made;
}

QFont font(const QString& face, int height, int weight) {
  QFont made = font(height, weight);
  if (QFontDatabase::families().contains(face, Qt::CaseInsensitive)) made.setFamily(face);
  return made;
}

QFont fixedFont() {
  QFont made = font("NanumGothicCoding", 13, kNormal);
  made.setStyleHint(QFont::Monospace);
  return made;
}

QFont fittingFont(const QString& line, const QSize& room) {
  int fitting = 1;
  for (int tooLarge = std::min(room.height(), kLargestHeight) + 1; fitting + 1 < tooLarge;) {
    const int height = (fitting + tooLarge) / 2;
    const QFontMetrics metrics(font(height));
    const bool fits = metrics.horizontalAdvance(line) <= room.width() && metrics.height() <= room.height();
    (fits ? fitting : tooLarge) = height;
  }
  return font(fitting);
}

QPalette palette() {
  QPalette made(kBackground, kBackground);
  for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText, QPalette::ToolTipText}) {
    made.setColor(role, kBlack);
    made.setColor(QPalette::Disabled, role, mixed(kDisabledText, kBackground, 25));
  }
  for (const auto role : {QPalette::Base, QPalette::ToolTipBase, QPalette::HighlightedText})
    made.setColor(role, kWhite);
  made.setColor(QPalette::Disabled, QPalette::Base, kBackground);
  made.setColor(QPalette::AlternateBase, kSkinBackground);
  made.setColor(QPalette::PlaceholderText, kDisabledText);
  made.setColor(QPalette::Highlight, kBlue);
  made.setColor(QPalette::Disabled, QPalette::Highlight, kLine);
  made.setColor(QPalette::Link, kLink);
  made.setColor(QPalette::LinkVisited, kVisitedLink);
  return made;
}

void fillBackground(QWidget& widget) {
  QPalette own = widget.palette();
  own.setColor(widget.backgroundRole(), kBackground);
  widget.setPalette(own);
  widget.setAutoFillBackground(true);
}

QColor mixed(const QColor& colour, const QColor& other, int percentOfOther) {
  const auto mix = [&](int own, int others) { return own + (others - own) * percentOfOther / 100; };
  return {mix(colour.red(), other.red()), mix(colour.green(), other.green()), mix(colour.blue(), other.blue())};
}

namespace {

void drawSides(QPainter& painter, const QRect& rect, const QColor& topLeft, const QColor& bottomRight) {
  if (rect.isEmpty()) return;
  painter.fillRect(rect.x(), rect.y(), rect.width(), 1, topLeft);
  painter.fillRect(rect.x(), rect.y(), 1, rect.height(), topLeft);
  painter.fillRect(rect.x(), rect.bottom(), rect.width(), 1, bottomRight);
  painter.fillRect(rect.right(), rect.y(), 1, rect.height(), bottomRight);
}

}  // namespace

void drawFrame(QPainter& painter, const QRect& rect, const QColor& colour) { drawSides(painter, rect, colour, colour); }

void drawEdge(QPainter& painter, const QRect& rect, Edge edge) {
  if (edge == Edge::Raised)
    drawSides(painter, rect, kWhite, kShadow);
  else
    drawSides(painter, rect, kShadow, kWhite);
}

QString plainToolTip(const QString& text) {
  return text.isEmpty() ? text : "<p style='white-space:pre'>" + text.toHtmlEscaped() + "</p>";
}

}  // namespace look
