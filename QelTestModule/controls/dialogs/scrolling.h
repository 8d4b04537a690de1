// Screens that are larger than their window. Their controls are children of `content()`. Until `SetDisplaySize` says
// otherwise, the content has the size of its template, else the first size of its window.
#pragma once

#include <QAbstractScrollArea>

#include "QelTestModule/controls/dialogs/templates.h"

// One direction, in pixels.
struct ScrollAxis {
  int display = 0;  // of the content
  int page = 0;     // what is in sight of it; 0 while it doesn't scroll
  int position = 0;

  // `room` is the whole window, which decides whether there is a bar; the other bar may cover some of it.
  void fit(int room, int covered);
  int furthest() const { return page > 0 ? display - page : 0; }
};

inline constexpr int kScrollLine = 60;
// For a turn of the wheel, 120 to the notch, where the desktop is set to so many lines for a notch. Positive is down.
int wheelPixels(int delta, int desktopLines);

class CScrollWnd : public QAbstractScrollArea {
 public:
  explicit CScrollWnd(QWidget* parent = nullptr);
  bool Create(QWidget* parent);  // without a size as yet

  QWidget* content() const { return content_; }
  void SetDisplaySize(int width, int height);

 protected:
  bool event(QEvent* event) override;
  bool eventFilter(QObject* watched, QEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;
  void scrollContentsBy(int, int) override;

 private:
  void updateBars();

  QWidget* content_;
  ScrollAxis across_, down_;
};

class CScrollFormView : public CScrollWnd {
 public:
  explicit CScrollFormView(const DialogTemplate& layout, QWidget* parent = nullptr);
};

class CScrollDlg : public CTmDialog {
 public:
  explicit CScrollDlg(QWidget* parent = nullptr) : CScrollDlg({}, parent) {}
  explicit CScrollDlg(const DialogTemplate& layout, QWidget* parent = nullptr);

  QWidget* content() const { return area_->content(); }
  void SetDisplaySize(int width, int height) { area_->SetDisplaySize(width, height); }

 protected:
  void resizeEvent(QResizeEvent*) override { area_->setGeometry(rect()); }

 private:
  CScrollWnd* area_;
};

// For a page inside another window: neither Enter nor Escape closes it.
class CTmScrollDialog : public CScrollDlg {
 public:
  using CScrollDlg::CScrollDlg;

 protected:
  void showEvent(QShowEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
};
