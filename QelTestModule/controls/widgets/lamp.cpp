#include "QelTestModule/controls/widgets/lamp.h"

#include <QMouseEvent>
#include <string_view>

#include "QelTestModule/controls/base/look.h"
#include "QelTestModule/controls/base/resources.h"

namespace {

struct Light {
  const char* stateText;
  int bitmap;
  const char* korean;
  const char* english;
  QColor colour;
  bool showsCode;
};

constexpr Light kOffline{"", resources::kOfflineLamp, "오프라인", "OFFLINE", look::kWhite, false};
constexpr Light kOnline{"", resources::kOnlineLamp, "온 라 인", "ONLINE", look::kWhite, false};
constexpr Light kNormal{"정상", resources::kNormalLamp, " 정  상 ", "NORMAL", look::kWhite, false};
constexpr Light kOperating{"동작중", resources::kOperatingLamp, "동 작 중", "OPERATING", look::kYellow, false};
constexpr Light kSubnormal{"준정상", resources::kSubnormalLamp, "준 정 상", "SUBNORMAL", look::kYellow, true};
constexpr Light kError{"장애", resources::kErrorLamp, " 장  애 ", "ERROR", look::kYellow, true};

const Light& lightOf(const LampState& state) {
  if (!state.online) return kOffline;
  if (state.busy) return kOperating;
  for (const Light* light : {&kNormal, &kOperating, &kSubnormal, &kError})
    if (state.text == light->stateText) return *light;
  return kOnline;
}

void drawFitted(QPainter& painter, const QString& line, const QSize& room, const QRect& place, Qt::Alignment vertical) {
  painter.setFont(look::fittingFont(line, room));
  painter.drawText(place, Qt::AlignHCenter | vertical | Qt::TextSingleLine | Qt::TextIncludeTrailingSpaces, line);
}

}  // namespace

QString lampTextOf(std::uint8_t status) {
  const auto isOneOf = [status](std::string_view letters) { return letters.find(status) != letters.npos; };
  if (status == 0 || isOneOf("OP")) return kNormal.stateText;
  if (isOneOf("ABD")) return kOperating.stateText;
  return isOneOf("NQS") ? kSubnormal.stateText : kError.stateText;
}

LampLook lampLookOf(const LampState& state, int language) {
  const Light& light = lightOf(state);
  const bool korean = language == 1;
  // Filled up to the usual seven characters, so that the font doesn't jump from one code to the next.
  const QString code = (korean ? "장애코드:" : "ERROR CODE:") + state.errorCode.leftJustified(7);
  return {light.bitmap, korean ? light.korean : light.english, light.colour, light.showsCode ? code : QString()};
}

void CTmUsbStatus::SetType(TYPE_SIZE, int language) {
  language_ = language;
  update();
}

void CTmUsbStatus::SetOnLine(bool online) {
  state_ = {.online = online};
  repaint();
}

void CTmUsbStatus::SetDoing(bool busy) {
  if (std::exchange(state_.busy, busy) != busy) repaint();
}

void CTmUsbStatus::SetErrorCode(const QString& stateText, const QString& code) {
  state_.text = stateText;
  state_.errorCode = code;
  repaint();
}

void CTmUsbStatus::DrawItem(QPainter& painter, const QRect& rect) {
  const LampLook shown = lampLookOf(state_, language_);
  resources::bitmap(shown.bitmap).draw(painter, rect);
  painter.setPen(shown.captionColour);
  if (shown.secondLine.isEmpty()) {
    drawFitted(painter, shown.caption, rect.size() - QSize(20, 20), rect, Qt::AlignVCenter);
  } else {
    const QRect upper = rect.adjusted(0, 0, 0, -rect.height() / 3);
    const QRect lower = rect.adjusted(0, 2 * rect.height() / 3, 0, 0);
    drawFitted(painter, shown.caption, upper.size() - QSize(20, 10), upper, Qt::AlignBottom);
    painter.setPen(look::kWhite);
    drawFitted(painter, shown.secondLine, lower.size() - QSize(20, 10), lower, Qt::AlignTop);
  }
  look::drawFrame(painter, rect, look::kBlack);
}

void CTmUsbStatus::mousePressEvent(QMouseEvent* event) {
  if (event->button() != Qt::LeftButton || event->type() == QEvent::MouseButtonDblClick) return;
  if (state_.online && !state_.busy && !state_.errorCode.isEmpty())
    notify({WM_TM_STATUS_CLICK, static_cast<std::uint64_t>(controlId(*this))});
}
