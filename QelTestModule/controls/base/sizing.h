// Keeps the controls of a window in proportion when it is resized.
//
//   sizing.SetParentWnd(this), sizing.AddChildWnd(grid, CTmSizing::kGrid), sizing.SetEnable(true);
//   void resizeEvent(QResizeEvent*) override { sizing.Sizing(width(), height()); }
//
// Every size is reckoned from the layout at the time of adding, so no error of rounding adds up.
#pragma once

#include <QPointer>
#include <QWidget>
#include <vector>

class CTmSizing {
 public:
  enum Flag : unsigned {
    kKeepWidth = 0x1,
    kKeepHeight = 0x2,
    kKeepPosition = 0x10,
    kGrid = 0x1000,  // a TSpread, whose columns follow its width
  };

  virtual ~CTmSizing() = default;

  bool SetParentWnd(QWidget* parent);
  // Gives the number of children. `reference` is the child's own parent, where that isn't the window itself.
  int AddChildWnd(QWidget* child, unsigned flags = 0, QWidget* reference = nullptr);
  void SetEnable(bool enable) { enabled_ = enable; }
  bool Sizing(int width, int height);  // false: disabled, or without children

 private:
  struct Child {
    QPointer<QWidget> widget;
    QRect rect;
    unsigned flags;
    std::vector<int> columnPercents = {};
  };

  QPointer<QWidget> parent_;
  QSize parentSize_;
  std::vector<Child> children_;
  bool enabled_ = false;
};

// Where a child goes when its window grows from one size to another. From an empty size no proportion follows: it
// stays.
QRect inProportion(const QRect& child, unsigned flags, const QSize& from, const QSize& to);
