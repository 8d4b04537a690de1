#include "QelTestModule/controls/widgets/graphs.h"

#include <QMouseEvent>
#include <QPolygon>
#include <algorithm>
#include <cstdint>

#include "QelTestModule/controls/base/look.h"
#include "platform/files.h"

namespace {

constexpr std::size_t kDumpSize = 67'072;
constexpr int kMargin = 10;
constexpr int kAxisMargin = 35;
constexpr int kDotDistance = 4;
constexpr double kFar = 1e6;  // beyond any screen, and safely within an int

int truncated(double value) { return static_cast<int>(std::clamp(value, -kFar, kFar)); }

void drawDottedRow(QPainter& painter, const QRect& plot, int y) {
  for (int x = plot.x(); x < look::rightOf(plot); x += kDotDistance) painter.drawPoint(x, y);
}

void drawDottedColumn(QPainter& painter, const QRect& plot, int x) {
  for (int y = plot.y(); y < look::bottomOf(plot); y += kDotDistance) painter.drawPoint(x, y);
}

void drawMarker(QPainter& painter, const QRect& plot, const GraphPoint& point, const QColor& colour) {
  painter.setPen(look::kYellow);
  drawDottedRow(painter, plot, point.place.y());
  painter.fillRect(QRect(point.place - QPoint(3, 3), QSize(6, 6)), colour);
  const QRect label(point.place + QPoint(3, -7), QSize(30, 14));
  painter.fillRect(label, colour);
  painter.setPen(colour == look::kWhite ? look::kBlack : look::kWhite);
  painter.drawText(label, Qt::AlignCenter, QString::number(point.value));
}

}  // namespace

std::vector<GraphPoint> graphPointsOf(std::span<const int> samples, const GraphRange& range, const QRect& plot) {
  std::vector<GraphPoint> points;
  if (range.last <= range.first || range.high <= range.low) return points;
  const double first = range.first, low = range.low;
  const double down = plot.height() / (range.last - first), across = plot.width() / (range.high - low);
  for (int index = std::max(range.first, 0); index < range.last && index < std::ssize(samples); ++index) {
    const double value = std::max(samples[index], range.low);
    points.push_back(
        {{truncated((value - low) * across + plot.x()), truncated((index - first) * down + plot.y())}, samples[index]});
  }
  return points;
}

CBcImageGraphCtrl::CBcImageGraphCtrl(QWidget* parent) : OwnerDrawn(parent) { setMouseTracking(true); }

bool CBcImageGraphCtrl::AddGraphData(std::span<const int> samples, const QColor& colour) {
  traces_.push_back({{samples.begin(), samples.end()}, colour});
  update();
  return true;
}

bool CBcImageGraphCtrl::loadTraces(const std::filesystem::path& dump, const DumpBlock& block,
                                   std::span<const QColor> colours) {
  const auto bytes = readFile(dump);
  if (!bytes || bytes->size() < kDumpSize) return false;
  ClearGraphData();
  const auto* next = reinterpret_cast<const std::uint8_t*>(bytes->data()) + block.offset;
  for (int channel = 0; channel < block.channels; ++channel) {
    std::vector<int> samples(block.samples);
    for (int& sample : samples) sample = next[0] | next[1] << 8, next += 2;
    AddGraphData(samples, colours[channel % colours.size()]);
  }
  return true;
}

void CBcImageGraphCtrl::mouseMoveEvent(QMouseEvent* event) { change(mouseRow_, event->pos().y()); }

void CBcImageGraphCtrl::DrawItem(QPainter& painter, const QRect& rect) {
  painter.fillRect(rect, look::kBlack);
  const QRect plot =
      rect.adjusted(sampleAxis_ ? kAxisMargin : kMargin, kMargin, -kMargin, valueAxis_ ? -kAxisMargin : -kMargin);
  look::drawFrame(painter, plot, look::kShadow);

  painter.setPen(look::kWhite);
  if (sampleAxis_) {
    const QRect strip(rect.x(), plot.y(), kAxisMargin, plot.height());
    painter.drawText(strip, Qt::AlignHCenter | Qt::AlignTop, QString::number(range_.first));
    painter.drawText(strip, Qt::AlignHCenter | Qt::AlignBottom, QString::number(range_.last));
  }
  if (valueAxis_) {
    const QRect strip(plot.x(), look::bottomOf(plot), plot.width(), kAxisMargin);
    painter.drawText(strip, Qt::AlignLeft | Qt::AlignVCenter, QString::number(range_.low));
    painter.drawText(strip, Qt::AlignRight | Qt::AlignVCenter, QString::number(range_.high));
  }
  for (int line = 1; line <= sampleLines_; ++line)
    drawDottedRow(painter, plot, plot.y() + plot.height() * line / (sampleLines_ + 1));
  for (int line = 1; line <= valueLines_; ++line)
    drawDottedColumn(painter, plot, plot.x() + plot.width() * line / (valueLines_ + 1));
  DrawGraph(painter, plot);
}

void CBcImageGraphCtrl::DrawGraph(QPainter& painter, const QRect& plot) {
  for (const Trace& trace : traces_) DrawGraph(painter, plot, trace.samples, trace.colour);
}

void CBcImageGraphCtrl::DrawGraph(QPainter& painter, const QRect& plot, std::span<const int> samples,
                                  const QColor& colour) {
  QPolygon line;
  std::optional<GraphPoint> marked;
  for (const GraphPoint& point : graphPointsOf(samples, range_, plot)) {
    line << point.place;
    if (point.place.y() == mouseRow_) marked = point;
  }
  painter.setPen(colour);
  painter.drawPolyline(line);
  if (mouseTrack_ && marked) drawMarker(painter, plot, *marked, colour);
}

QRect CBcImageGraphCtrl::columnOf(const QRect& plot, std::size_t trace) const {
  const auto edge = [&](std::size_t index) {
    return plot.x() + plot.width() * static_cast<int>(index) / static_cast<int>(traces_.size());
  };
  return look::between(edge(trace), plot.y(), edge(trace + 1), look::bottomOf(plot));
}

CBcImageGraphDDCtrl::CBcImageGraphDDCtrl(QWidget* parent) : CBcImageGraphCtrl(parent) {
  SetRange(0, 500, 0, 1024);
  SetXLines(3);
  ShowXAxis(true);
}

bool CBcImageGraphDDCtrl::SetGraphData(const std::filesystem::path& dump) {
  return loadTraces(dump, {.offset = 8640, .channels = 8, .samples = 1000}, {&look::kWhite, 1});
}

void CBcImageGraphDDCtrl::DrawGraph(QPainter& painter, const QRect& plot) {
  for (std::size_t index = 0; const Trace& trace : traces())
    DrawGraph(painter, columnOf(plot, index++), trace.samples, trace.colour);
}

CBcImageGraphMRCtrl::CBcImageGraphMRCtrl(QWidget* parent) : CBcImageGraphCtrl(parent) {
  SetRange(0, 400, 0, 256);
  SetXLines(3);
  ShowXAxis(true);
}

bool CBcImageGraphMRCtrl::SetGraphData(const std::filesystem::path& dump) {
  return loadTraces(dump, {.offset = 640, .channels = 9, .samples = 400}, {&look::kWhite, 1});
}

void CBcImageGraphMRCtrl::DrawGraph(QPainter& painter, const QRect& plot) {
  constexpr double kAtRest = 123;
  for (std::size_t index = 0; const Trace& trace : traces()) {
    std::vector<int> spread = trace.samples;
    if (sensibility() > 1)
      for (int& sample : spread) sample = truncated(sample + sensibility() * (sample - kAtRest));
    DrawGraph(painter, columnOf(plot, index++), spread, trace.colour);
  }
}

CBcImageGraphUVCtrl::CBcImageGraphUVCtrl(QWidget* parent) : CBcImageGraphCtrl(parent) {
  SetRange(0, 800, 0, 1024);
  SetYLines(3);
  ShowYAxis(true);
}

bool CBcImageGraphUVCtrl::SetGraphData(const std::filesystem::path& dump, int side) {
  const int channels = side == 0 || side == 1 ? 3 : 0;
  return loadTraces(dump, {.offset = side == 1 ? 34'640 : 28'640, .channels = channels, .samples = 1000},
                    look::kTraces);
}

void CBcImageGraphUVCtrl::SetSensibility(int sensibility) {
  CBcImageGraphCtrl::SetSensibility(sensibility);
  if (sensibility != 0) SetRange(range().first, range().last, range().low, 1024 / sensibility);
}
