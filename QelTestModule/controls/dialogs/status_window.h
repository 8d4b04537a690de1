// One large line over a program's window, such as "Please wait": the text of `setWindowTitle`. It is half transparent
// where the desktop has a compositor.
#pragma once

#include <QDialog>

#include "QelTestModule/controls/base/control.h"

class CTmStatusWindow : public OwnerDrawn<QDialog> {
 public:
  explicit CTmStatusWindow(QWidget* parent = nullptr);
  virtual bool Create(QWidget* parent);  // shows it in the middle of that window, which goes on taking input

  void DrawItem(QPainter& painter, const QRect& rect) override;

 protected:
  bool event(QEvent* event) override;
};
