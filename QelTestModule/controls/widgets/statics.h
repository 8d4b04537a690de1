// Captions, values and marks. `CxStatic` can do all of it; the classes below it are the toolkit's fixed looks.
// Their texts are plain, never markup.
#pragma once

#include <QPointer>
#include <filesystem>
#include <functional>
#include <string_view>
#include <vector>

#include "QelTestModule/controls/base/control.h"
#include "QelTestModule/controls/base/look.h"
#include "QelTestModule/controls/base/resources.h"
#include "platform/text.h"

// Lines end at CR LF or LF CR, not at one of the two alone. A line that is too wide ends at its last blank, else
// within its word; it has at least one character. The lines are views into the text.
std::vector<QStringView> breakLines(QStringView text, const std::function<bool(QStringView line)>& fits);

struct StaticStyle {
  Qt::Alignment alignment = Qt::AlignLeft;     // with Qt::AlignVCenter the lines stand in the middle
  Qt::TextElideMode ellipsis = Qt::ElideNone;  // for the last line in sight, when more would follow
  bool noPrefix = false;                       // else '&' underlines the next letter
};

class CxStatic : public OwnerDrawn<> {
 public:
  enum BackFillMode { kSolid = 0, kHorizontalGradient = 1, kVerticalGradient = 2 };
  enum Type3D { kRaised = 0, kSunken = 1 };
  enum ImageSize { kSizeOfBitmap = 0, kSizeOfControl = 1 };

  explicit CxStatic(QWidget* parent = nullptr, const QString& text = {}, const StaticStyle& style = {});

  void SetWindowTextW(const QString& text);
  const QString& XGetWindowText() const { return text_; }
  // printf-style, at most 2,047 characters at a time.
  template <class... Arguments>
  void Format(std::string_view format, const Arguments&... arguments) {
    SetWindowTextW(shortened(formatted(format, arguments...)));
  }
  template <class... Arguments>
  void AppendText(std::string_view format, const Arguments&... arguments) {
    SetWindowTextW(text_ + shortened(formatted(format, arguments...)));
  }

  void SetTextColor(const QColor& colour);
  QColor GetTextColor() const { return textColour_; }
  void SetBkColor(const QColor& colour, const QColor& second = {}, BackFillMode mode = kSolid);
  void SetTransparent(bool transparent);
  void SetFont(const QString& face, int height, int weight) { setFont(look::font(face, height, weight)); }
  void SetFont(const QFont& font) { setFont(font); }
  void SetFont3D(bool on, Type3D type = kRaised);
  void SetAutoAdjustFont(bool on) { autoAdjust_ = on; }  // a text that is too high gets a font of 7, 6 ... 1 pixels
  void SetRounded(bool) {}                               // no static has round corners
  // With the right button: dragged by its middle it moves, by an edge it is resized, with Ctrl it is drawn anew.
  void SetMoveable(bool moveable) { moveable_ = moveable; }

  // A BMP file can also be dropped on the control. False: no such bitmap, and the one before stays.
  bool SetBitmap(const QImage& bitmap, ImageSize size) { return showBitmap(Artwork(bitmap), size); }
  bool SetBitmap(int resource, ImageSize size) { return showBitmap(resources::bitmap(resource), size); }
  bool SetBitmap(const std::filesystem::path& file, ImageSize size);

  void InitToolTip() {}                                            // a tool tip needs no preparing
  void SetTooltipText(const QString& text, bool activate = true);  // an empty text changes nothing
  void ActivateTooltip(bool activate);

  void DrawItem(QPainter& painter, const QRect& rect) override;

 protected:
  struct Look;
  CxStatic(QWidget* parent, const QString& text, const StaticStyle& style, const Look& look);

  void DrawGradientFill(QPainter& painter, const QRect& rect) const;
  void DrawTextW(QPainter& painter, const QRect& rect);

  void enterEvent(QEnterEvent* event) override;
  void mousePressEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void dragEnterEvent(QDragEnterEvent* event) override;
  void dropEvent(QDropEvent* event) override;

 private:
  struct Drag {
    QPoint start;     // in the control
    Qt::Edges edges;  // those that follow the mouse
    bool drawsAnew = false;
    QPointer<QWidget> outline;  // null while nothing is dragged
  };

  static QString shortened(const std::string& text) { return QString::fromStdString(text).left(2047); }
  bool showBitmap(const Artwork& bitmap, ImageSize size);
  QRect draggedTo(const QPoint& mouse) const;

  QString text_;
  StaticStyle style_;
  QColor textColour_ = look::kBlack;
  QColor background_ = look::kBackground;
  QColor secondBackground_ = look::kBackground;
  BackFillMode fillMode_ = kSolid;
  bool transparent_ = false;
  Artwork bitmap_;
  int offset3D_ = 0;  // of the text's second stroke, down and to the right
  bool autoAdjust_ = false;
  int autoAdjustHeight_ = 8;
  QString toolTip_;
  bool moveable_ = false;
  Drag drag_;
};

class CTmStatic : public CxStatic {
 public:
  explicit CTmStatic(QWidget* parent = nullptr, const QString& text = {}, const StaticStyle& style = {});

 protected:
  using CxStatic::CxStatic;
};

class CTmValueStatic : public CxStatic {
 public:
  explicit CTmValueStatic(QWidget* parent = nullptr, const QString& text = {}, const StaticStyle& style = {});
};

class CTmMainStatic : public CTmStatic {
 public:
  explicit CTmMainStatic(QWidget* parent = nullptr, const QString& text = {}, const StaticStyle& style = {});
};

class CTmSubStatic : public CTmStatic {
 public:
  explicit CTmSubStatic(QWidget* parent = nullptr, const QString& text = {}, const StaticStyle& style = {});
  void SetEnable(bool enable) { SetTextColor(enable ? look::kCaption : look::kGreyedText); }  // only the colour
};

class CTmSensorStatic : public CTmStatic {
 public:
  explicit CTmSensorStatic(QWidget* parent = nullptr, const QString& text = {}, const StaticStyle& style = {});
};

class CTmOkNgStatic : public CxStatic {
 public:
  explicit CTmOkNgStatic(QWidget* parent = nullptr) : CxStatic(parent) { SetOk(); }
  void SetOk() { SetBitmap(resources::kOkMark, kSizeOfControl); }
  void SetNg() { SetBitmap(resources::kNgMark, kSizeOfControl); }
};

// A value in a box below its title. What is set shows when the owner calls `update`.
class CTmPassCountCtrl : public OwnerDrawn<> {
 public:
  using OwnerDrawn::OwnerDrawn;

  void SetTitle(const QString& title) { title_ = title; }
  void SetValue(const QString& value) { value_ = value; }
  void SetValueColor(const QColor& colour) { valueColour_ = colour; }

  void DrawItem(QPainter& painter, const QRect& rect) override;

 private:
  QString title_;
  QString value_;
  QColor valueColour_ = look::kBlack;
};
