// Pictures on the screen: any picture file, and one image of a note that a unit has uploaded.
#pragma once

#include <QImage>
#include <filesystem>

#include "QelTestModule/controls/widgets/link.h"

class QIODevice;

// BMP, JPEG, GIF, ICO or PNG, told by its content. Copies share the pixels.
class CPicture {
 public:
  // False: no picture was made. The one before is gone as well, unless there was nothing to open.
  bool Load(int imageResource);
  bool Load(const std::filesystem::path& file);
  bool Load(QIODevice& data);
  void Free() { image_ = {}; }

  explicit operator bool() const { return !image_.isNull(); }
  QSize GetImageSize() const { return image_.size(); }
  QSize GetHIMETRICSize() const { return image_.size() * 2540 / 96; }  // in 0.01 mm
  bool Render(QPainter& painter, const QRect& rect = {}) const;        // without a rectangle: as it is, at the origin

 private:
  QImage image_;
};

// Shows a picture at its upper left, squeezed where it is too large. With an id it loads the picture resource of that
// number, and the string resource of that number, if there is one, makes it a link.
class CPictureCtrl : public CStaticLink {
 public:
  explicit CPictureCtrl(QWidget* parent = nullptr, int id = 0, bool autoLoad = true);

  template <class Source>  // as for CPicture::Load
  bool LoadImageW(Source&& source) {
    update();
    return picture_.Load(source);
  }
  QSize GetImageSize() const { return picture_.GetImageSize(); }
  const CPicture& GetPicture() const { return picture_; }

  void DrawItem(QPainter& painter, const QRect& rect) override;

 private:
  CPicture picture_;
};

// A note image on black; all white while it has none. Changes show at once.
class CBcImageStatic : public OwnerDrawn<> {
 public:
  // At an edge the image keeps its size across that edge and is stretched along it.
  enum Dock { kLeft = 0, kTop = 1, kRight = 2, kBottom = 3, kFill = 4, kAtLocation = 5 };

  using OwnerDrawn::OwnerDrawn;

  bool LoadImageW(const std::filesystem::path& file, int imageNumber);
  void SetDock(int dock);
  void SetLocation(const QPoint& location);
  void SetGorvix(bool) {}  // the images of all units are shown alike

  void DrawItem(QPainter& painter, const QRect& rect) override;

 private:
  QRect placeIn(const QRect& rect) const;

  QImage image_;
  int dock_ = kAtLocation;
  QPoint location_;
};
