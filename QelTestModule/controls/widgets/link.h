// Links: a text that the desktop opens, and a caption that opens one when it is clicked.
#pragma once

#include <functional>
#include <utility>

#include "QelTestModule/controls/base/control.h"

class QUrl;

class CHyperlink {
 public:
  static std::function<bool(const QUrl&)> opener;  // the desktop's; no shell ever sees a link

  CHyperlink(QString text = {}) : text_(std::move(text)) {}

  // Only a text with a scheme, one that begins with "www." and the name of a file are links. False: nothing opened.
  bool Navigate() const;

 private:
  QString text_;
};

// A click tries the link, then the caption, then the string resource with the control's id. When none of them opens,
// the control beeps and is a plain caption from then on.
class CStaticLink : public OwnerDrawn<> {
 public:
  static QColor g_colorUnvisited;
  static QColor g_colorVisited;

  explicit CStaticLink(QWidget* parent = nullptr, QString text = {}, CHyperlink link = {},
                       Qt::Alignment alignment = Qt::AlignLeft);

  void SetWindowText(const QString& text);
  void SetNoLink(bool noLink);

  void DrawItem(QPainter& painter, const QRect& rect) override;

 protected:
  void mousePressEvent(QMouseEvent* event) override;

 private:
  QString text_;
  CHyperlink link_;
  Qt::Alignment alignment_;
  QColor colour_ = g_colorUnvisited;
  bool noLink_ = false;
};
