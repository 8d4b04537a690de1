#include "QelTestModule/controls/widgets/buttons.h"

#include <QButtonGroup>
#include <algorithm>
#include <utility>

CxSkinBT::CxSkinBT(QWidget* parent, const QString& text, Kind kind) : OwnerDrawn(text, parent), kind_(kind) {
  setAttribute(Qt::WA_Hover);
  setCheckable(kind != kPushButton);
  setAutoExclusive(kind == kRadioButton);
  if (kind != kPushButton) setAutoDefault(false);  // Enter belongs to the dialog
}

CxSkinBT::CxSkinBT(QWidget* parent, const QString& text, Kind kind, const Look& look) : CxSkinBT(parent, text, kind) {
  SetSkin(look.normal, look.down, 0, look.disabled);
  textColour_ = look::kWhite;
  resize(normal_.size());
}

void CxSkinBT::SetSkin(int normal, int down, int over, int disabled, int focus, int mask, int drawMode, bool border,
                       int margin) {
  normal_ = resources::bitmap(normal);
  down_ = resources::bitmap(down);
  over_ = resources::bitmap(over);
  disabled_ = resources::bitmap(disabled != 0 ? disabled : normal);
  focus_ = resources::bitmap(focus);
  mask_ = resources::bitmap(mask).image();
  drawMode_ = static_cast<DrawMode>(std::clamp<int>(drawMode, kOwnSize, kTiled));
  border_ = border;
  margin_ = std::max(margin, 0);
  if (!mask_.isNull()) {
    setMask(CreateRgnFromBitmap(mask_, look::kWhite));
    if (drawMode_ == kOwnSize) resize(mask_.size());
  }
  update();
}

void CxSkinBT::SetNomalImage(int normal) {
  normal_ = resources::bitmap(normal);
  repaint();
}

QColor CxSkinBT::SetTextColor(const QColor& colour) { return std::exchange(textColour_, colour); }

void CxSkinBT::SetMultiLine(bool multiLine) {
  multiLine_ = multiLine;
  update();
}

void CxSkinBT::SetCheck(bool checked) {
  if (checked || kind_ != kRadioButton) return setChecked(checked);
  const bool inExclusiveGroup = group() && group()->exclusive();
  setAutoExclusive(false);
  if (inExclusiveGroup) group()->setExclusive(false);
  setChecked(false);
  if (inExclusiveGroup) group()->setExclusive(true);
  setAutoExclusive(true);
}

bool CxSkinBT::hitButton(const QPoint& point) const {
  return rect().contains(point) && (mask().isEmpty() || mask().contains(point));
}

const Artwork& CxSkinBT::currentBitmap() const {
  if (!isEnabled()) return disabled_;
  if (isDown() || isChecked()) return down_;
  if (normal_ && over_ && underMouse()) return over_;
  return normal_ && focus_ && hasFocus() ? focus_ : normal_;
}

void CxSkinBT::DrawItem(QPainter& painter, const QRect& rect) {
  const bool sunken = isEnabled() && (isDown() || isChecked());
  if (const Artwork& bitmap = currentBitmap())
    DrawBitmap(painter, bitmap, rect);
  else
    painter.fillRect(rect, look::kBackground);
  if (border_) look::drawEdge(painter, rect, sunken ? look::Edge::Sunken : look::Edge::Raised);
  if (hasFocus() && margin_ > 0) {
    painter.setPen(QPen(textColour_, 1, Qt::DotLine));
    painter.drawRect(rect.adjusted(margin_, margin_, -margin_ - 1, -margin_ - 1));
  }

  QRect place = rect.adjusted(margin_ + 2, isEnabled() ? 0 : 2, -margin_ - 2, 0);
  if (sunken) place.translate(1, 1);
  painter.setPen(isEnabled() ? textColour_ : look::kDisabledText);
  painter.drawText(place, Qt::AlignCenter | Qt::TextShowMnemonic | (multiLine_ ? Qt::TextWordWrap : Qt::TextSingleLine),
                   text());
}

void CxSkinBT::DrawBitmap(QPainter& painter, const Artwork& bitmap, const QRect& rect) const {
  if (drawMode_ == kOwnSize) return bitmap.draw(painter, {rect.topLeft(), bitmap.size()});
  painter.save();
  if (drawMode_ == kTiled) {
    painter.setBrushOrigin(rect.topLeft());
    painter.fillRect(rect, QBrush(bitmap.image()));
  } else {
    if (!mask_.isNull())  // it is stretched with the bitmap
      painter.setClipRegion(CreateRgnFromBitmap(mask_.scaled(rect.size()), look::kWhite).translated(rect.topLeft()));
    bitmap.draw(painter, rect);
  }
  painter.restore();
}

QRegion CxSkinBT::CreateRgnFromBitmap(const QImage& bitmap, const QColor& transparent) {
  QRegion region;
  for (int y = 0; y < bitmap.height(); ++y)
    for (int x = 0; x < bitmap.width(); ++x) {
      const int start = x;
      while (x < bitmap.width() && bitmap.pixel(x, y) != transparent.rgb()) ++x;
      if (x > start) region += QRect(start, y, x - start, 1);
    }
  return region;
}

void CTmGradButton::DrawItem(QPainter& painter, const QRect& rect) {
  auto [top, bottom] = isEnabled() ? look::kGradButton : look::kDisabledGradButton;
  if (isDown()) std::swap(top, bottom);
  QLinearGradient gradient(rect.topLeft(), rect.bottomLeft());
  gradient.setStops({{0, top}, {1, bottom}});
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(Qt::NoPen);
  painter.setBrush(gradient);
  painter.drawRoundedRect(rect, 1.5, 1.5);
  painter.setPen(isEnabled() ? look::kWhite : look::kDisabledText);
  painter.drawText(rect, Qt::AlignCenter | Qt::TextSingleLine | Qt::TextShowMnemonic, text());
}

CTmButton::CTmButton(QWidget* parent, const QString& text) : QPushButton(text, parent) { look::fillBackground(*this); }

CTmSliderCtrl::CTmSliderCtrl(QWidget* parent, Qt::Orientation orientation) : QSlider(orientation, parent) {
  look::fillBackground(*this);
}
