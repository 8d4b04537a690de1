// Bitmaps, picture files and strings by number. The toolkit's own bitmaps are there from the start; a program adds
// its own before it makes its windows. For the thread of the windows only.
#pragma once

#include <QByteArray>
#include <QImage>
#include <QString>
#include <utility>

// A bitmap, or nothing. The toolkit's own are painted anew at each size, so they stay sharp when they are stretched.
class Artwork {
 public:
  using Painter = void (*)(QPainter& painter, const QRect& rect, const QColor& colour);

  Artwork() = default;
  explicit Artwork(QImage image) : size_(image.size()), image_(std::move(image)) {}
  Artwork(QSize size, Painter painter, const QColor& colour) : size_(size), painter_(painter), colour_(colour) {}

  explicit operator bool() const { return !size_.isEmpty(); }
  QSize size() const { return size_; }
  QImage image() const;                                   // at its own size
  void draw(QPainter& painter, const QRect& rect) const;  // stretched

 private:
  QSize size_;
  QImage image_;
  Painter painter_ = nullptr;
  QColor colour_;
};

namespace resources {

enum ToolkitBitmap {
  kCloseSymbol = 50000,
  kCmdButtonDisabled = 50001,
  kCmdButtonDown = 50002,
  kCmdButton = 50003,
  kErrorLamp = 50004,
  kNormalLamp = 50005,
  kOfflineLamp = 50006,
  kOnlineLamp = 50007,
  kOperatingLamp = 50008,
  kSubnormalLamp = 50009,
  kMainButtonDisabled = 50011,
  kMainButtonDown = 50012,
  kMainButton = 50013,
  kSubButtonDisabled = 50014,
  kSubButtonDown = 50015,
  kSubButton = 50016,
  kOkMark = 50018,
  kNgMark = 50019,
};

// A number can have one of each kind. What it lacks is empty.
Artwork bitmap(int number);
QByteArray image(int number);  // the bytes of a picture file
QString string(int number);

void addBitmap(int number, const QImage& bitmap);
void addImage(int number, const QByteArray& file);
void addString(int number, const QString& text);

}  // namespace resources
