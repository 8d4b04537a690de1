#include "QelTestModule/controls/widgets/clock.h"

#include <string_view>
#include <utility>

namespace {

constexpr int kWidth = 10;   // of a digit
constexpr int kHeight = 10;  // of a segment: half a digit
constexpr int kAdvance = kWidth + 5;

void drawWithoutEnd(QPainter& painter, const QLine& line) {
  const int steps = std::max(std::abs(line.dx()), std::abs(line.dy()));
  for (int step = 0; step < steps; ++step) painter.drawPoint(line.p1() + (line.p2() - line.p1()) * step / steps);
}

}  // namespace

std::vector<QLine> segmentLinesOf(QChar character) {
  constexpr int w = kWidth, h = kHeight, m = w / 3 * 2;
  static constexpr QLine kSegments[][2] = {
      {{0, 0, 0, h}, {1, 1, 1, h - 1}},                          // 0 upper left
      {{1, -1, w + 1, -1}, {2, 0, w, 0}},                        // 1 top
      {{w, 1, w, h - 1}, {w + 1, 0, w + 1, h}},                  // 2 upper right
      {{2, h - 1, w, h - 1}, {1, h, w + 1, h}},                  // 3 middle
      {{0, h, 0, 2 * h}, {1, h + 1, 1, 2 * h - 1}},              // 4 lower left
      {{2, 2 * h - 1, w, 2 * h - 1}, {1, 2 * h, w + 1, 2 * h}},  // 5 bottom
      {{w, h + 1, w, 2 * h - 1}, {w + 1, h, w + 1, 2 * h}},      // 6 lower right
      {{m, 1, m, h - 1}, {m + 1, 0, m + 1, h}},                  // 7 upper centre
      {{m, h + 1, m, 2 * h - 1}, {m + 1, h, m + 1, 2 * h}},      // 8 lower centre
  };
  static constexpr std::string_view kDigits[] = {"012456", "78",     "12345", "12356",   "0236",
                                                 "01356",  "013456", "126",   "0123456", "012356"};
  std::vector<QLine> lines;
  if (character >= u'0' && character <= u'9')
    for (const char segment : kDigits[character.digitValue()])
      for (const QLine& line : kSegments[segment - '0']) lines.push_back(line);
  if (character == u'-') lines.emplace_back(0, h, w, h);
  if (character == u'.') lines.emplace_back(w, 2 * h - 2, w, 2 * h);
  if (character == u',') lines.emplace_back(w, 2 * h - 1, w - 1, 2 * h + 2);
  if (character == u':')
    for (const int y : {h / 2, h / 2 + h})
      for (const int x : {w / 2, w / 2 + 1}) lines.emplace_back(x, y - 1, x, y + 1);
  return lines;
}

CTmTimeCtrl::CTmTimeCtrl(QWidget* parent, TimeSource source) : OwnerDrawn(parent), source_(std::move(source)) {
  timer_.setInterval(50);
  connect(&timer_, &QTimer::timeout, this, [this] { DisplayTime(); });
}

bool CTmTimeCtrl::Create(const QRect& rect, QWidget* parent, int id) {
  setParent(parent);
  setGeometry(rect);
  setControlId(*this, id);
  show();
  return true;
}

void CTmTimeCtrl::SetType(int type) {
  type_ = type;
  update();
}

void CTmTimeCtrl::SetForeColor(const QColor& colour) {
  foreground_ = colour;
  update();
}

void CTmTimeCtrl::SetBackColor(const QColor& colour) {
  background_ = colour;
  update();
}

void CTmTimeCtrl::Start() {
  start_ = source_.counter();
  timer_.start();
}

void CTmTimeCtrl::Reset() {
  time_ = elapsed_ = {};
  start_.reset();
  update();
}

void CTmTimeCtrl::DisplayTime() {
  if (type_ == kClock || type_ == kStopwatch) time_ = source_.timeOfDay();
  if (type_ == kStopwatch) {
    const auto now = source_.counter();
    if (!start_) start_ = now;
    const auto ms = std::chrono::floor<std::chrono::milliseconds>(now - *start_).count();
    elapsed_ = {.day = static_cast<int>(ms / 86'400'000),
                .hour = static_cast<int>(ms / 3'600'000 % 24),
                .minute = static_cast<int>(ms / 60'000 % 60),
                .second = static_cast<int>(ms / 1000 % 60),
                .millisecond = static_cast<int>(ms % 1000)};
  }
  update();
}

QString CTmTimeCtrl::textOf(const LocalTime& time) {
  return QString::asprintf("%02d:%02d:%02d", time.hour, time.minute, time.second);
}

void CTmTimeCtrl::DrawItem(QPainter& painter, const QRect& rect) {
  painter.fillRect(rect, background_);
  look::drawFrame(painter, rect, look::kBlack);
  painter.setPen(foreground_);
  if (type_ == kClock || type_ == kStopwatch)
    DrawDigital(painter, rect, textOf(type_ == kClock ? time_ : elapsed_), Qt::AlignVCenter);
}

void CTmTimeCtrl::DrawDigital(QPainter& painter, const QRect& rect, const QString& text, Qt::Alignment alignment) {
  const int free = rect.width() - static_cast<int>(text.size()) * kAdvance;
  QPoint cell = rect.topLeft();
  cell.rx() += alignment & Qt::AlignHCenter ? free / 2 : alignment & Qt::AlignRight ? free : kWidth;
  if (alignment & Qt::AlignVCenter) cell.ry() += (rect.height() - 2 * kHeight) / 2;
  for (const QChar character : text) {
    for (const QLine& line : segmentLinesOf(character)) drawWithoutEnd(painter, line.translated(cell));
    cell.rx() += kAdvance;
  }
}
