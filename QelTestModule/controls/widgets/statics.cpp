#include "QelTestModule/controls/widgets/statics.h"

#include <QApplication>
#include <QDropEvent>
#include <QMimeData>
#include <QRubberBand>
#include <QUrl>
#include <algorithm>

#include "platform/files.h"

namespace {

// The first line of a text, and where the next one begins; nothing when this is the last.
std::pair<QStringView, std::optional<qsizetype>> firstLine(QStringView text,
                                                           const std::function<bool(QStringView)>& fits) {
  for (qsizetype taken = 0; taken < text.size();) {
    const QStringView line = text.first(taken), rest = text.sliced(taken);
    if (rest.startsWith(u"\r\n") || rest.startsWith(u"\n\r")) return {line, taken + 2};
    const qsizetype withNext = taken + (rest.front().isHighSurrogate() && rest.size() > 1 ? 2 : 1);
    if (taken > 0 && !fits(text.first(withNext))) {
      const qsizetype blank = line.lastIndexOf(u' ');
      if (blank < 0 || blank == taken - 1) return {line, taken};
      return {line.first(blank), blank + 1};
    }
    taken = withNext;
  }
  return {text, std::nullopt};
}

// The one BMP file that is being dropped; empty for anything else.
std::filesystem::path droppedBitmap(const QDropEvent& event) {
  const QList<QUrl> urls = event.mimeData()->urls();
  const QString file = urls.size() == 1 ? urls.first().toLocalFile() : QString();
  return file.endsWith(".bmp", Qt::CaseInsensitive) ? file.toStdString() : "";
}

}  // namespace

std::vector<QStringView> breakLines(QStringView text, const std::function<bool(QStringView)>& fits) {
  std::vector<QStringView> lines;
  for (;;) {
    const auto [line, next] = firstLine(text, fits);
    lines.push_back(line);
    if (!next) return lines;
    text = text.sliced(*next);
  }
}

CxStatic::CxStatic(QWidget* parent, const QString& text, const StaticStyle& style) : OwnerDrawn(parent), style_(style) {
  setAcceptDrops(true);
  SetWindowTextW(text);
}

void CxStatic::SetWindowTextW(const QString& text) {
  text_ = text;
  setAccessibleName(text);
  update();
}

void CxStatic::SetTextColor(const QColor& colour) {
  textColour_ = colour;
  update();
}

void CxStatic::SetBkColor(const QColor& colour, const QColor& second, BackFillMode mode) {
  background_ = colour;
  secondBackground_ = second.isValid() ? second : colour;
  fillMode_ = mode;
  update();
}

void CxStatic::SetTransparent(bool transparent) {
  transparent_ = transparent;
  update();
}

void CxStatic::SetFont3D(bool on, Type3D type) {
  offset3D_ = !on ? 0 : type == kRaised ? -1 : 1;
  update();
}

bool CxStatic::SetBitmap(const std::filesystem::path& file, ImageSize size) {
  return SetBitmap(QImage::fromData(QByteArrayView(readFile(file).value_or("")), "BMP"), size);
}

bool CxStatic::showBitmap(const Artwork& bitmap, ImageSize size) {
  if (!bitmap) return false;
  bitmap_ = bitmap;
  if (size == kSizeOfBitmap) resize(bitmap.size());
  SetTransparent(false);
  return true;
}

void CxStatic::SetTooltipText(const QString& text, bool activate) {
  if (text.isEmpty()) return;
  toolTip_ = text;
  ActivateTooltip(activate);
}

void CxStatic::ActivateTooltip(bool activate) { setToolTip(activate ? look::plainToolTip(toolTip_) : QString()); }

void CxStatic::DrawItem(QPainter& painter, const QRect& rect) {
  if (!transparent_) {
    if (fillMode_ == kSolid || bitmap_)
      painter.fillRect(rect, background_);
    else
      DrawGradientFill(painter, rect);
  }
  if (bitmap_) bitmap_.draw(painter, rect);
  painter.setFont(font());
  painter.setPen(textColour_);
  DrawTextW(painter, rect);
}

void CxStatic::DrawGradientFill(QPainter& painter, const QRect& rect) const {
  const QRectF area(rect);
  QLinearGradient gradient(area.topLeft(), fillMode_ == kHorizontalGradient ? area.topRight() : area.bottomLeft());
  gradient.setStops({{0, background_}, {1, secondBackground_}});
  painter.fillRect(rect, gradient);
}

void CxStatic::DrawTextW(QPainter& painter, const QRect& rect) {
  const QFontMetrics metrics = painter.fontMetrics();
  const int flags = Qt::TextSingleLine | Qt::TextExpandTabs | (style_.noPrefix ? 0 : Qt::TextShowMnemonic);
  auto lines =
      breakLines(text_, [&](QStringView line) { return metrics.size(flags, line.toString()).width() <= rect.width(); });

  if (autoAdjust_ && std::ssize(lines) * metrics.height() > rect.height() && autoAdjustHeight_ > 1) {
    QFont smaller = font();
    smaller.setPixelSize(--autoAdjustHeight_);
    setFont(smaller);  // for the next pass, which this asks for
    update();
  }

  QString elided;
  const int inSight = std::max(rect.height() / metrics.height(), 1);
  if (style_.ellipsis != Qt::ElideNone && std::ssize(lines) > inSight) {
    lines.resize(inSight);
    const QString rest = text_.sliced(lines.back().data() - text_.constData());
    lines.back() = elided = metrics.elidedText(rest.simplified(), style_.ellipsis, rect.width(), flags);
  }

  const int freeHeight = rect.height() - static_cast<int>(lines.size()) * metrics.height();
  QRect place(rect.x(), rect.y() + (style_.alignment & Qt::AlignVCenter ? freeHeight / 2 : 0), rect.width(),
              metrics.height());
  const int placing = flags | Qt::TextDontClip | (style_.alignment & Qt::AlignHorizontal_Mask);
  for (const QStringView line : lines) {
    painter.drawText(place, placing, line.toString());
    if (offset3D_ != 0) painter.drawText(place.translated(offset3D_, offset3D_), placing, line.toString());
    place.translate(0, metrics.height());
  }
}

void CxStatic::enterEvent(QEnterEvent*) {
  // Only the active window shows tool tips. No other program loses the keyboard for that.
  if (!toolTip().isEmpty() && QApplication::activeWindow()) activateWindow();
}

void CxStatic::mousePressEvent(QMouseEvent* event) {
  if (!moveable_ || event->button() != Qt::RightButton || !parentWidget()) return OwnerDrawn::mousePressEvent(event);
  constexpr int kHandle = 4;
  const QPoint at = event->pos();
  Qt::Edges edges;
  edges.setFlag(Qt::LeftEdge, at.x() < kHandle).setFlag(Qt::RightEdge, at.x() >= width() - kHandle);
  edges.setFlag(Qt::TopEdge, at.y() < kHandle).setFlag(Qt::BottomEdge, at.y() >= height() - kHandle);
  if (!edges) edges = Qt::LeftEdge | Qt::RightEdge | Qt::TopEdge | Qt::BottomEdge;
  delete drag_.outline;
  drag_ = {at, edges, event->modifiers().testFlag(Qt::ControlModifier),
           new QRubberBand(QRubberBand::Rectangle, parentWidget())};
  drag_.outline->setGeometry(draggedTo(at));
  drag_.outline->show();
}

void CxStatic::mouseMoveEvent(QMouseEvent* event) {
  if (!drag_.outline) return OwnerDrawn::mouseMoveEvent(event);
  drag_.outline->setGeometry(draggedTo(event->pos()));
}

void CxStatic::mouseReleaseEvent(QMouseEvent* event) {
  if (!drag_.outline || event->button() != Qt::RightButton) return OwnerDrawn::mouseReleaseEvent(event);
  delete drag_.outline;
  if (const QRect dragged = draggedTo(event->pos()); !dragged.isEmpty()) setGeometry(dragged);
}

QRect CxStatic::draggedTo(const QPoint& mouse) const {
  if (drag_.drawsAnew) return QRect(pos(), QSize(mouse.x(), mouse.y())).normalized();
  const QPoint way = mouse - drag_.start;
  const auto follow = [this](Qt::Edge edge, int pixels) { return drag_.edges & edge ? pixels : 0; };
  return geometry()
      .adjusted(follow(Qt::LeftEdge, way.x()), follow(Qt::TopEdge, way.y()), follow(Qt::RightEdge, way.x()),
                follow(Qt::BottomEdge, way.y()))
      .normalized();
}

void CxStatic::dragEnterEvent(QDragEnterEvent* event) {
  event->setDropAction(Qt::CopyAction);  // a file manager would delete a file that it takes for moved
  event->setAccepted(!droppedBitmap(*event).empty());
}

void CxStatic::dropEvent(QDropEvent* event) {
  event->setDropAction(Qt::CopyAction);
  event->setAccepted(SetBitmap(droppedBitmap(*event), kSizeOfControl));
}

struct CxStatic::Look {
  int height;
  int weight;
  QColor colour;
};

CxStatic::CxStatic(QWidget* parent, const QString& text, const StaticStyle& style, const Look& look)
    : CxStatic(parent, text, style) {
  setFont(look::font(look.height, look.weight));
  textColour_ = look.colour;
  transparent_ = true;
}

CTmStatic::CTmStatic(QWidget* parent, const QString& text, const StaticStyle& style)
    : CxStatic(parent, text, style, {12, look::kNormal, look::kBlack}) {}
CTmValueStatic::CTmValueStatic(QWidget* parent, const QString& text, const StaticStyle& style)
    : CxStatic(parent, text, style, {12, look::kNormal, look::kBlack}) {}
CTmMainStatic::CTmMainStatic(QWidget* parent, const QString& text, const StaticStyle& style)
    : CTmStatic(parent, text, style, {12, look::kBold, look::kCaption}) {}
CTmSubStatic::CTmSubStatic(QWidget* parent, const QString& text, const StaticStyle& style)
    : CTmStatic(parent, text, style, {12, look::kNormal, look::kCaption}) {}
CTmSensorStatic::CTmSensorStatic(QWidget* parent, const QString& text, const StaticStyle& style)
    : CTmStatic(parent, text, style, {11, look::kNormal, look::kBlack}) {}

void CTmPassCountCtrl::DrawItem(QPainter& painter, const QRect& rect) {
  const QRect box = rect.adjusted(0, 14, -2, -2), inside = box.adjusted(1, 1, -1, -1);
  painter.fillRect(box.translated(2, 2), look::kShadow);
  painter.fillRect(box, look::kCountFrame);
  painter.fillRect(inside, look::kWhite);
  painter.setPen(look::kCaption);
  painter.drawText(QRect(rect.x(), rect.y(), rect.width(), 13), Qt::AlignCenter | Qt::TextSingleLine, title_);
  painter.setPen(valueColour_);
  painter.drawText(inside, Qt::AlignCenter | Qt::TextSingleLine, value_);
}
