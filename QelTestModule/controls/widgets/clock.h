// A clock or stopwatch in seven-segment digits.
#pragma once

#include <QLine>
#include <QTimer>
#include <chrono>
#include <functional>
#include <optional>
#include <vector>

#include "QelTestModule/controls/base/control.h"
#include "QelTestModule/controls/base/look.h"
#include "platform/local_time.h"

// The lines of a digit or of one of "-.,:", measured from the upper left of its cell; none for other characters. The
// last point of a line is not painted.
std::vector<QLine> segmentLinesOf(QChar character);

struct TimeSource {
  std::function<LocalTime()> timeOfDay = LocalTime::now;
  std::function<std::chrono::steady_clock::time_point()> counter = std::chrono::steady_clock::now;
};

class CTmTimeCtrl : public OwnerDrawn<> {
 public:
  enum Type { kClock = 1, kStopwatch = 2 };  // any other shows no digits

  explicit CTmTimeCtrl(QWidget* parent = nullptr, TimeSource source = {});
  bool Create(const QRect& rect, QWidget* parent, int id);

  void SetType(int type);
  void SetForeColor(const QColor& colour);
  void SetBackColor(const QColor& colour);

  void Start();
  void Stop() { timer_.stop(); }     // only the display stands still
  void Resume() { timer_.start(); }  // so the stopwatch jumps by the stopped time
  void Reset();                      // a stopwatch that runs on begins at 0
  void DisplayTime();                // each tick does this

  // As at the last tick. The elapsed text begins again after 24 hours; `day` counts them.
  void GetTime(LocalTime& time) const { time = time_; }
  void GetTime(QString& text) const { text = textOf(time_); }
  void GetElapsedTime(LocalTime& time) const { time = elapsed_; }
  void GetElapsedTime(QString& text) const { text = textOf(elapsed_); }

  void DrawItem(QPainter& painter, const QRect& rect) override;
  static void DrawDigital(QPainter& painter, const QRect& rect, const QString& text, Qt::Alignment alignment);
  QSize sizeHint() const override { return {137, 36}; }

 private:
  static QString textOf(const LocalTime& time);

  TimeSource source_;
  QTimer timer_;
  int type_ = kClock;
  LocalTime time_;
  LocalTime elapsed_;
  std::optional<std::chrono::steady_clock::time_point> start_;
  QColor foreground_ = look::kBlack;
  QColor background_ = look::kWhite;
};
