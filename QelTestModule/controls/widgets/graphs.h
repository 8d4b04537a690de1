// Signals of a bill checker's sensors. Samples run down the control as the note ran through the unit; values go across.
// The x axis is that of the samples.
#pragma once

#include <filesystem>
#include <span>
#include <vector>

#include "QelTestModule/controls/base/control.h"

struct GraphRange {
  int first = 0;      // sample
  int last = 0xFFFF;  // the first one that isn't drawn
  int low = 0;        // value; a lower one is drawn as this
  int high = 0xFFFF;
};

struct GraphPoint {
  QPoint place;
  int value;
};
// One for each sample in the range; none when the range of samples or of values is empty.
std::vector<GraphPoint> graphPointsOf(std::span<const int> samples, const GraphRange& range, const QRect& plot);

class CBcImageGraphCtrl : public OwnerDrawn<> {
 public:
  struct Trace {
    std::vector<int> samples;
    QColor colour;
  };

  explicit CBcImageGraphCtrl(QWidget* parent = nullptr);

  virtual void SetRange(int first, int last, int low, int high) { change(range_, {first, last, low, high}); }
  virtual void SetSensibility(int sensibility) { change(sensibility_, sensibility); }
  virtual void ShowXAxis(bool shown) { change(sampleAxis_, shown); }
  virtual void ShowYAxis(bool shown) { change(valueAxis_, shown); }
  virtual void ShowMouseTrack(bool shown) { change(mouseTrack_, shown); }  // marks the samples on the mouse's row
  virtual void SetXLines(int count) { change(sampleLines_, count); }
  virtual void SetYLines(int count) { change(valueLines_, count); }
  virtual void ClearGraphData() { change(traces_, {}); }
  virtual bool AddGraphData(std::span<const int> samples, const QColor& colour);

  const std::vector<Trace>& traces() const { return traces_; }
  const GraphRange& range() const { return range_; }

  void DrawItem(QPainter& painter, const QRect& rect) override;

 protected:
  virtual void DrawGraph(QPainter& painter, const QRect& plot);  // all traces over each other
  virtual void DrawGraph(QPainter& painter, const QRect& plot, std::span<const int> samples, const QColor& colour);

  // Where the channels of one kind of sensor lie in a dump, one behind the other, 16 bits for each sample.
  struct DumpBlock {
    int offset;
    int channels;
    int samples;
  };
  // The channels take the colours in turn. False: no whole dump, and the traces stay.
  bool loadTraces(const std::filesystem::path& dump, const DumpBlock& block, std::span<const QColor> colours);
  QRect columnOf(const QRect& plot, std::size_t trace) const;  // for traces side by side
  int sensibility() const { return sensibility_; }

  void mouseMoveEvent(QMouseEvent* event) override;

 private:
  template <class Value>
  void change(Value& member, const Value& value) {
    member = value;
    update();
  }

  std::vector<Trace> traces_;
  GraphRange range_;
  int sensibility_ = 1;
  int sampleLines_ = 0;
  int valueLines_ = 0;
  bool sampleAxis_ = false;
  bool valueAxis_ = false;
  bool mouseTrack_ = false;
  int mouseRow_ = -1;
};

// Thickness: eight channels side by side.
class CBcImageGraphDDCtrl : public CBcImageGraphCtrl {
 public:
  explicit CBcImageGraphDDCtrl(QWidget* parent = nullptr);
  virtual bool SetGraphData(const std::filesystem::path& dump);

 protected:
  using CBcImageGraphCtrl::DrawGraph;
  void DrawGraph(QPainter& painter, const QRect& plot) override;
};

// Magnetism: nine channels side by side. A sensibility above 1 spreads the values around that of a sensor at rest.
class CBcImageGraphMRCtrl : public CBcImageGraphCtrl {
 public:
  explicit CBcImageGraphMRCtrl(QWidget* parent = nullptr);
  virtual bool SetGraphData(const std::filesystem::path& dump);

 protected:
  using CBcImageGraphCtrl::DrawGraph;
  void DrawGraph(QPainter& painter, const QRect& plot) override;
};

// Ultraviolet: three channels of one side of the note, over each other. The sensibility divides the range of values.
class CBcImageGraphUVCtrl : public CBcImageGraphCtrl {
 public:
  explicit CBcImageGraphUVCtrl(QWidget* parent = nullptr);
  virtual bool SetGraphData(const std::filesystem::path& dump, int side);  // a side other than 0 and 1 has no traces
  void SetSensibility(int sensibility) override;
};
