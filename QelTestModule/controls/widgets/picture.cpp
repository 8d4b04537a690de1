#include "QelTestModule/controls/widgets/picture.h"

#include <QBuffer>
#include <QFile>

#include "QelTestModule/controls/base/look.h"
#include "QelTestModule/controls/base/resources.h"
#include "QelTestModule/framework/base/pictures/note_image.h"

bool CPicture::Load(int imageResource) {
  QByteArray file = resources::image(imageResource);
  QBuffer data(&file);
  return !file.isEmpty() && data.open(QIODevice::ReadOnly) && Load(data);
}

bool CPicture::Load(const std::filesystem::path& file) {
  QFile data(file);
  return !file.empty() && data.open(QIODevice::ReadOnly) && Load(data);
}

bool CPicture::Load(QIODevice& data) {
  image_ = QImage::fromData(data.readAll());
  return !image_.isNull();
}

bool CPicture::Render(QPainter& painter, const QRect& rect) const {
  painter.drawImage(rect == QRect() ? image_.rect() : rect, image_);
  return true;
}

CPictureCtrl::CPictureCtrl(QWidget* parent, int id, bool autoLoad) : CStaticLink(parent) {
  setControlId(*this, id);
  if (autoLoad && id > 0) picture_.Load(id);
  SetNoLink(resources::string(id).isEmpty());
}

void CPictureCtrl::DrawItem(QPainter& painter, const QRect& rect) {
  painter.fillRect(rect, palette().window());
  painter.setRenderHint(QPainter::SmoothPixmapTransform);
  if (picture_) picture_.Render(painter, {rect.topLeft(), picture_.GetImageSize().boundedTo(rect.size())});
}

namespace {

QImage imageOf(const Bitmap& bitmap) {
  QImage image(bitmap.width, bitmap.height, QImage::Format_RGB32);
  auto pixel = bitmap.pixels.begin();
  for (int y = 0; y < image.height(); ++y) {
    auto* row = reinterpret_cast<QRgb*>(image.scanLine(y));
    for (int x = 0; x < image.width(); ++x, ++pixel) row[x] = qRgb(pixel->red, pixel->green, pixel->blue);
  }
  return image;
}

}  // namespace

bool CBcImageStatic::LoadImageW(const std::filesystem::path& file, int imageNumber) {
  CBcImage note;
  const bool loaded = note.LoadImageW(file, imageNumber);
  image_ = imageOf(note.bitmap());
  repaint();
  return loaded;
}

void CBcImageStatic::SetDock(int dock) {
  dock_ = dock;
  repaint();
}

void CBcImageStatic::SetLocation(const QPoint& location) {
  location_ = location;
  repaint();
}

QRect CBcImageStatic::placeIn(const QRect& rect) const {
  switch (dock_) {
    case kLeft: return {rect.x(), rect.y(), image_.width(), rect.height()};
    case kTop: return {rect.x(), rect.y(), rect.width(), image_.height()};
    case kRight: return {look::rightOf(rect) - image_.width(), rect.y(), image_.width(), rect.height()};
    case kBottom: return {rect.x(), look::bottomOf(rect) - image_.height(), rect.width(), image_.height()};
    case kFill: return rect;
    default: return {rect.topLeft() + location_, image_.size()};
  }
}

void CBcImageStatic::DrawItem(QPainter& painter, const QRect& rect) {
  painter.fillRect(rect, image_.isNull() ? look::kWhite : look::kBlack);
  if (image_.isNull()) return;
  // The painter's own smoothing skips pixels when it shrinks, and the fine lines of a note would flicker.
  const QRect place = placeIn(rect);
  painter.drawImage(place, image_.scaled(place.size(), Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
}
