// A progress bar with a text and colours of its own, lying or upright. As a marquee it moves a block to and fro.
#pragma once

#include <QTimer>
#include <cstdint>
#include <utility>

#include "QelTestModule/controls/base/control.h"

// Where the bar stands. Each move leaves the position between `low` and `upperEnd`.
struct Progress {
  int position = 0;
  int step = 10;
  int low = 0;
  int high = 100;
  bool marquee = false;
  int blockPercent = 20;

  int upperEnd() const;  // of a marquee: beyond `high`, until its block has left the bar
  void moveTo(std::int64_t wanted);
  void stepOn();                                       // what goes beyond one end comes in at the other
  void tick(int& direction);                           // 1 or -1; it turns at both ends
  double fraction() const;                             // needs `low` below `high`, as does the next
  std::pair<int, int> filledPixels(int length) const;  // from, to
};

// Setters give the value before, unless they say otherwise, and show at once.
class CTextProgressCtrl : public OwnerDrawn<> {
 public:
  enum TextAlignment { kStart = 0, kCentre = 1, kEnd = 2 };  // an upright bar starts at the bottom
  struct Range {
    int low, high;
  };

  explicit CTextProgressCtrl(QWidget* parent = nullptr, Qt::Orientation orientation = Qt::Horizontal);

  // The range before has its high end in the upper 16 bits.
  std::uint32_t SetRange(std::uint16_t low, std::uint16_t high) { return SetRange32(low, high); }
  std::uint32_t SetRange32(int low, int high);
  int GetRange(bool lowEnd, Range* both = nullptr) const;
  int SetPos(int position);
  int OffsetPos(int delta);
  int GetPos() const { return progress_.position; }
  int SetStep(int step) { return std::exchange(progress_.step, step); }
  int StepIt();

  // An invalid colour, as at the start, stands for that of the palette, which the getters then give.
  QColor SetBarColor(const QColor& colour) { return change(bar_, colour); }
  QColor SetBarBkColor(const QColor& colour) { return change(barBackground_, colour); }
  QColor SetTextColor(const QColor& colour) { return change(text_, colour); }
  QColor SetTextBkColor(const QColor& colour) { return change(textOnBar_, colour); }  // of the text over the bar
  QColor GetBarColor() const { return resolved(bar_, QPalette::Highlight); }
  QColor GetBarBkColor() const { return resolved(barBackground_, QPalette::Button); }
  QColor GetTextColor() const { return resolved(text_, QPalette::WindowText); }
  QColor GetTextBkColor() const { return resolved(textOnBar_, QPalette::Base); }

  void SetWindowText(const QString& text) { change(caption_, text); }
  bool SetShowPercent(bool shown) { return change(showPercent_, shown); }  // right behind the text
  TextAlignment AlignText(TextAlignment alignment) { return change(alignment_, alignment); }

  // Both give the new value. Switching on or off also takes the percentage away. All marquees share one direction.
  bool SetMarquee(bool on, int intervalMs);
  int SetMarqueeOptions(int blockPercent);

  void CommonPaint() { repaint(); }
  void DrawItem(QPainter& painter, const QRect& rect) override;

 private:
  template <class Value>
  Value change(Value& member, const Value& value) {
    Value before = std::exchange(member, value);
    CommonPaint();
    return before;
  }
  QColor resolved(const QColor& colour, QPalette::ColorRole role) const;

  Qt::Orientation orientation_;
  Progress progress_;
  QTimer timer_;
  QString caption_;
  bool showPercent_ = true;
  TextAlignment alignment_ = kCentre;
  QColor bar_, barBackground_, text_, textOnBar_;
};
