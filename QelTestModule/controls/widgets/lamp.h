// The status lamp of one device: whether it is there, at work or in error, and with which code.
#pragma once

#include <cstdint>

#include "QelTestModule/controls/base/control.h"

// The operator has clicked on an error. The first value is the lamp's control id; `GetErrorCode` tells the code.
inline constexpr std::uint32_t WM_TM_STATUS_CLICK = 2258;

struct LampState {
  bool online = false;
  bool busy = false;
  QString text = {};  // in every language one of "정상", "동작중", "준정상", "장애", or none
  QString errorCode = {};
};
QString lampTextOf(std::uint8_t status);  // of the status byte in an answer's head

struct LampLook {
  int bitmap;
  QString caption;
  QColor captionColour;
  QString secondLine;  // the error code, where the state has one
};
LampLook lampLookOf(const LampState& state, int language);  // 1 Korean, any other English

class CTmUsbStatus : public OwnerDrawn<>, public Notifying {
 public:
  enum TYPE_SIZE { kSmall, kLarge };  // without effect: the texts fill a lamp of any size

  using OwnerDrawn::OwnerDrawn;

  void SetType(TYPE_SIZE size, int language);
  // These show at once, also while the caller goes on working.
  void SetOnLine(bool online);  // forgets all else
  void SetDoing(bool busy);
  void SetErrorCode(const QString& stateText, const QString& code);
  void SetErrorCode(std::uint8_t status, const QString& code) { SetErrorCode(lampTextOf(status), code); }
  const QString& GetErrorCode() const { return state_.errorCode; }

  void DrawItem(QPainter& painter, const QRect& rect) override;
  QSize sizeHint() const override { return {147, 60}; }

 protected:
  void mousePressEvent(QMouseEvent* event) override;

 private:
  LampState state_;
  int language_ = 0;
};
