#include "QelTestModule/controls/widgets/progress.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "QelTestModule/controls/base/look.h"

namespace {

int marqueeDirection = 1;

int truncated(double value) {
  return static_cast<int>(std::clamp<double>(value, std::numeric_limits<int>::min(), std::numeric_limits<int>::max()));
}

}  // namespace

int Progress::upperEnd() const { return marquee ? truncated(((blockPercent + 100.0) * high + 0.5) / 100) : high; }

void Progress::moveTo(std::int64_t wanted) {
  position = static_cast<int>(std::min<std::int64_t>(std::max<std::int64_t>(wanted, low), upperEnd()));
}

void Progress::stepOn() {
  const std::int64_t next = std::int64_t{position} + step;
  moveTo(next < low ? high - (low - next) : next > high ? low + (next - high) : next);
}

void Progress::tick(int& direction) {
  moveTo(std::int64_t{position} + direction);
  if (position >= upperEnd()) direction = -1;
  if (position <= low) direction = 1;
}

double Progress::fraction() const { return (static_cast<double>(position) - low) / (static_cast<double>(high) - low); }

std::pair<int, int> Progress::filledPixels(int length) const {
  const double end = std::trunc(length * fraction());
  const double start = marquee ? end - std::trunc((static_cast<double>(length) * blockPercent + 50) / 100) : 0;
  const auto inside = [length](double pixel) { return std::max(std::min(truncated(pixel), length), 0); };
  return {inside(std::min(start, end)), inside(end)};
}

CTextProgressCtrl::CTextProgressCtrl(QWidget* parent, Qt::Orientation orientation)
    : OwnerDrawn(parent), orientation_(orientation) {
  connect(&timer_, &QTimer::timeout, this, [this] {
    progress_.tick(marqueeDirection);
    update();
  });
}

std::uint32_t CTextProgressCtrl::SetRange32(int low, int high) {
  const auto lowBefore = static_cast<std::uint16_t>(std::exchange(progress_.low, low));
  const auto highBefore = static_cast<std::uint16_t>(std::exchange(progress_.high, high));
  update();
  return std::uint32_t{highBefore} << 16 | lowBefore;
}

int CTextProgressCtrl::GetRange(bool lowEnd, Range* both) const {
  if (both) *both = {progress_.low, progress_.high};
  return lowEnd ? progress_.low : progress_.high;
}

int CTextProgressCtrl::SetPos(int position) {
  Progress moved = progress_;
  moved.moveTo(position);
  return change(progress_, moved).position;
}

int CTextProgressCtrl::OffsetPos(int delta) { return SetPos(truncated(static_cast<double>(GetPos()) + delta)); }

int CTextProgressCtrl::StepIt() {
  Progress moved = progress_;
  moved.stepOn();
  return change(progress_, moved).position;
}

bool CTextProgressCtrl::SetMarquee(bool on, int intervalMs) {
  progress_.marquee = on;
  if (on)
    timer_.start(std::max(intervalMs, 10));  // a shorter one would keep a processor busy
  else
    timer_.stop();
  SetShowPercent(false);
  return on;
}

int CTextProgressCtrl::SetMarqueeOptions(int blockPercent) {
  change(progress_.blockPercent, blockPercent);
  return blockPercent;
}

QColor CTextProgressCtrl::resolved(const QColor& colour, QPalette::ColorRole role) const {
  return colour.isValid() ? colour : palette().color(role);
}

void CTextProgressCtrl::DrawItem(QPainter& painter, const QRect& rect) {
  if (progress_.low >= progress_.high) return;
  look::drawFrame(painter, rect, look::kShadow);

  // An upright bar is a lying one, turned so that it starts at the bottom.
  const QRect inside = rect.adjusted(1, 1, -1, -1);
  QRect bar({0, 0}, inside.size());
  if (orientation_ == Qt::Horizontal) {
    painter.translate(inside.topLeft());
  } else {
    painter.translate(inside.x(), look::bottomOf(inside));
    painter.rotate(-90);
    bar = bar.transposed();
  }
  const auto [from, to] = progress_.filledPixels(bar.width());
  const QRect filled = look::between(from, 0, to, bar.height());

  QString text = caption_;
  if (showPercent_) text += QString::asprintf("%d%%", truncated(progress_.fraction() * 100 + 0.5));
  const Qt::Alignment side = alignment_ == kStart ? Qt::AlignLeft
                             : alignment_ == kEnd ? Qt::AlignRight
                                                  : Qt::AlignHCenter;
  const auto paintPart = [&](const QRegion& part, const QColor& ground, const QColor& ink) {
    painter.setClipRegion(part);
    painter.fillRect(bar, ground);
    painter.setPen(ink);
    painter.drawText(bar.adjusted(2, 0, -3, 0), side | Qt::AlignVCenter | Qt::TextSingleLine, text);
  };
  paintPart(QRegion(bar) - filled, GetBarBkColor(), GetTextColor());
  paintPart(filled, GetBarColor(), GetTextBkColor());
}
