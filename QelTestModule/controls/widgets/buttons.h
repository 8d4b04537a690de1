// The toolkit's buttons and its slider. They are Qt's own in all but their look: connect to `clicked`.
#pragma once

#include <QPushButton>
#include <QRegion>
#include <QSlider>

#include "QelTestModule/controls/base/control.h"
#include "QelTestModule/controls/base/look.h"
#include "QelTestModule/controls/base/resources.h"

// A button drawn from bitmaps. A radio button unchecks those among its siblings, or those of its QButtonGroup.
class CxSkinBT : public OwnerDrawn<QPushButton> {
 public:
  enum Kind { kPushButton = 0, kCheckBox = 2, kRadioButton = 4 };
  enum DrawMode { kOwnSize = 0, kStretched = 1, kTiled = 2 };

  explicit CxSkinBT(QWidget* parent = nullptr, const QString& text = {}, Kind kind = kPushButton);

  // Numbers of bitmaps, 0 for none. What is white in the mask is no part of the button; at the bitmaps' own size the
  // button also takes the size of its mask. With a margin the focus is shown that far inside the edge.
  void SetSkin(int normal, int down = 0, int over = 0, int disabled = 0, int focus = 0, int mask = 0,
               int drawMode = kStretched, bool border = false, int margin = 0);
  void SetNomalImage(int normal);
  QColor SetTextColor(const QColor& colour);  // gives the one before
  void SetToolTipText(const QString& text) { setToolTip(look::plainToolTip(text)); }
  void SetMultiLine(bool multiLine);

  void SetCheck(bool checked);  // unlike `setChecked` it can leave no radio button checked
  bool GetCheck() const { return isChecked(); }

  void DrawItem(QPainter& painter, const QRect& rect) override;

 protected:
  struct Look {
    int normal, down, disabled;
  };
  CxSkinBT(QWidget* parent, const QString& text, Kind kind, const Look& look);

  void DrawBitmap(QPainter& painter, const Artwork& bitmap, const QRect& rect) const;
  static QRegion CreateRgnFromBitmap(const QImage& bitmap, const QColor& transparent);

  bool hitButton(const QPoint& point) const override;
  void nextCheckState() override { setChecked(kind_ == kRadioButton || !isChecked()); }

 private:
  const Artwork& currentBitmap() const;

  Kind kind_;
  Artwork normal_, down_, over_, disabled_, focus_;
  QImage mask_;
  DrawMode drawMode_ = kStretched;
  bool border_ = false;
  int margin_ = 0;
  QColor textColour_ = look::kBlack;
  bool multiLine_ = false;
};

// Green, blue and grey. Each starts at the size of its face.
class CTmCmdButton : public CxSkinBT {
 public:
  explicit CTmCmdButton(QWidget* parent = nullptr, const QString& text = {}, Kind kind = kPushButton)
      : CxSkinBT(parent, text, kind,
                 {resources::kCmdButton, resources::kCmdButtonDown, resources::kCmdButtonDisabled}) {}
};

class CTmMainButton : public CxSkinBT {
 public:
  explicit CTmMainButton(QWidget* parent = nullptr, const QString& text = {}, Kind kind = kPushButton)
      : CxSkinBT(parent, text, kind,
                 {resources::kMainButton, resources::kMainButtonDown, resources::kMainButtonDisabled}) {}
};

class CTmSubButton : public CxSkinBT {
 public:
  explicit CTmSubButton(QWidget* parent = nullptr, const QString& text = {}, Kind kind = kPushButton)
      : CxSkinBT(parent, text, kind,
                 {resources::kSubButton, resources::kSubButtonDown, resources::kSubButtonDisabled}) {}
};

// The dark button of the small dialogs.
class CTmGradButton : public OwnerDrawn<QPushButton> {
 public:
  explicit CTmGradButton(QWidget* parent = nullptr, const QString& text = {}) : OwnerDrawn(text, parent) {}

  void DrawItem(QPainter& painter, const QRect& rect) override;
};

// Plain ones, on the toolkit's grey whatever lies behind them.
class CTmButton : public QPushButton {
 public:
  explicit CTmButton(QWidget* parent = nullptr, const QString& text = {});
};

class CTmSliderCtrl : public QSlider {
 public:
  explicit CTmSliderCtrl(QWidget* parent = nullptr, Qt::Orientation orientation = Qt::Horizontal);
};
