#include "QelTestModule/controls/base/resources.h"

#include <QLinearGradient>
#include <QPainter>
#include <algorithm>
#include <map>

#include "QelTestModule/controls/base/look.h"

QImage Artwork::image() const {
  if (!painter_) return image_;
  QImage painted(size_, QImage::Format_ARGB32_Premultiplied);
  painted.fill(Qt::transparent);
  QPainter painter(&painted);
  draw(painter, painted.rect());
  return painted;
}

void Artwork::draw(QPainter& painter, const QRect& rect) const {
  if (!painter_) return painter.drawImage(rect, image_);
  painter.save();
  painter.setRenderHint(QPainter::Antialiasing);
  painter_(painter, rect, colour_);
  painter.restore();
}

namespace resources {
namespace {

using look::kBlack;
using look::kWhite;
using look::mixed;

void paintFace(QPainter& painter, const QRect& rect, const QColor& top, const QColor& bottom) {
  QLinearGradient gradient(rect.topLeft(), rect.bottomLeft());
  gradient.setStops({{0, top}, {1, bottom}});
  painter.setBrush(gradient);
  painter.setPen(mixed(bottom, kBlack, 18));
  painter.drawRoundedRect(QRectF(rect).adjusted(0.5, 0.5, -0.5, -0.5), 3, 3);
}

void face(QPainter& painter, const QRect& rect, const QColor& colour) {
  paintFace(painter, rect, mixed(colour, kWhite, 15), colour);
}

void pressedFace(QPainter& painter, const QRect& rect, const QColor& colour) {
  paintFace(painter, rect, mixed(colour, kBlack, 30), colour);
}

void fadedFace(QPainter& painter, const QRect& rect, const QColor& colour) {
  const QColor faded = mixed(kWhite, colour, 25);
  paintFace(painter, rect, faded, faded);
}

void lamp(QPainter& painter, const QRect& rect, const QColor& colour) { painter.fillRect(rect, colour); }

// Only at the left and right edge, so that the lamp's text stands on a plain ground.
void paintBands(QPainter& painter, const QRect& rect, const QColor& ground, const QColor& stripes) {
  constexpr int kWidth = 8, kStripe = 7;
  for (const int left : {rect.x(), look::rightOf(rect) - kWidth}) {
    const QRect band = QRect(left, rect.y(), kWidth, rect.height()) & rect;
    painter.save();
    painter.setClipRect(band, Qt::IntersectClip);
    painter.fillRect(band, ground);
    painter.setPen(Qt::NoPen);
    painter.setBrush(stripes);
    for (int y = band.y(); y < look::bottomOf(band) + kWidth; y += 2 * kStripe) {
      const QPoint corners[] = {
          {left, y}, {left + kWidth, y - kWidth}, {left + kWidth, y - kWidth + kStripe}, {left, y + kStripe}};
      painter.drawConvexPolygon(corners, 4);
    }
    painter.restore();
  }
}

void stripedLamp(QPainter& painter, const QRect& rect, const QColor& colour) {
  lamp(painter, rect, colour);
  paintBands(painter, rect, colour, mixed(colour, kWhite, 45));
}

void warningLamp(QPainter& painter, const QRect& rect, const QColor& colour) {
  lamp(painter, rect, colour);
  paintBands(painter, rect, kBlack, look::kYellow);
}

void paintMark(QPainter& painter, const QRect& rect, const QColor& colour, const QString& word) {
  painter.fillRect(rect, kWhite);
  painter.setFont(look::font(std::max(std::min(rect.height() * 2 / 3, rect.width() / 2), 1), look::kBold));
  painter.setPen(colour);
  painter.drawText(rect, Qt::AlignCenter, word);
}

void okMark(QPainter& painter, const QRect& rect, const QColor& colour) { paintMark(painter, rect, colour, "OK"); }
void ngMark(QPainter& painter, const QRect& rect, const QColor& colour) { paintMark(painter, rect, colour, "NG"); }

void cross(QPainter& painter, const QRect& rect, const QColor& colour) {
  const qreal side = std::min(rect.width(), rect.height());
  const QRectF ends = QRectF(rect).adjusted(side / 4, side / 4, -side / 4, -side / 4);
  painter.setPen(QPen(colour, side / 8, Qt::SolidLine, Qt::RoundCap));
  painter.drawLine(ends.topLeft(), ends.bottomRight());
  painter.drawLine(ends.bottomLeft(), ends.topRight());
}

struct Resource {
  Artwork bitmap;
  QByteArray image = {};
  QString string = {};
};

std::map<int, Resource>& table() {
  constexpr QSize kLamp(147, 60), kMark(140, 71), kCmd(137, 32), kMain(93, 32), kSub(73, 19);
  static std::map<int, Resource> all = {
      {kCloseSymbol, {{{16, 16}, cross, look::kRed}}},
      {kCmdButtonDisabled, {{kCmd, fadedFace, look::kGreen}}},
      {kCmdButtonDown, {{kCmd, pressedFace, look::kGreen}}},
      {kCmdButton, {{kCmd, face, look::kGreen}}},
      {kErrorLamp, {{kLamp, warningLamp, look::kRed}}},
      {kNormalLamp, {{kLamp, lamp, look::kGreen}}},
      {kOfflineLamp, {{kLamp, lamp, look::kGreyBlue}}},
      {kOnlineLamp, {{kLamp, lamp, look::kGreen}}},
      {kOperatingLamp, {{kLamp, stripedLamp, look::kBlue}}},
      {kSubnormalLamp, {{kLamp, stripedLamp, look::kPink}}},
      {kMainButtonDisabled, {{kMain, fadedFace, look::kBlue}}},
      {kMainButtonDown, {{kMain, pressedFace, look::kBlue}}},
      {kMainButton, {{kMain, face, look::kBlue}}},
      {kSubButtonDisabled, {{kSub, fadedFace, look::kGrey}}},
      {kSubButtonDown, {{kSub, pressedFace, look::kGrey}}},
      {kSubButton, {{kSub, face, look::kGrey}}},
      {kOkMark, {{kMark, okMark, look::kBlue}}},
      {kNgMark, {{kMark, ngMark, look::kRed}}},
  };
  return all;
}

Resource find(int number) {
  const auto found = table().find(number);
  return found == table().end() ? Resource() : found->second;
}

}  // namespace

Artwork bitmap(int number) { return find(number).bitmap; }
QByteArray image(int number) { return find(number).image; }
QString string(int number) { return find(number).string; }

void addBitmap(int number, const QImage& bitmap) { table()[number].bitmap = Artwork(bitmap); }
void addImage(int number, const QByteArray& file) { table()[number].image = file; }
void addString(int number, const QString& text) { table()[number].string = text; }

}  // namespace resources
