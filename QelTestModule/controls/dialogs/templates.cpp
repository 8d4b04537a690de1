#include "QelTestModule/controls/dialogs/templates.h"

#include <QComboBox>
#include <QLineEdit>
#include <utility>

#include "QelTestModule/controls/widgets/buttons.h"
#include "QelTestModule/controls/widgets/statics.h"

namespace {

using enum TemplateControl::Kind;

constexpr int kButtonUnits = 14;

constexpr TemplateControl kSerialNumber[] = {
    {kCaption, 50022, {7, 9, 302, 10}, "기기 Serial Number를 10자리 이내로 입력해 주세요."},
    {kEdit, 50023, {7, 29, 180, 14}},
    {kGradButton, 1, {205, 29, 50, 14}, "확인"},
    {kGradButton, 2, {259, 29, 50, 14}, "취소"},
};
constexpr TemplateControl kUnitSelect[] = {
    {kCaption, 50026, {9, 9, 118, 10}, "Select Unit."},
    {kDropList, 50027, {7, 24, 159, 35}},
    {kGradButton, 1, {64, 43, 50, 14}, "OK"},
    {kGradButton, 2, {118, 43, 50, 14}, "Cancel"},
};
constexpr TemplateControl kSerialInfo[] = {
    {kCaption, 50029, {7, 8, 33, 10}, "Port : "},  //
    {kDropList, 50030, {48, 7, 115, 35}},         {kCaption, 50031, {7, 28, 36, 10}, "Baud : "},
    {kDropList, 50032, {47, 27, 116, 35}},        {kGradButton, 1, {59, 50, 50, 14}, "확인"},
    {kGradButton, 2, {113, 50, 50, 14}, "취소"},
};
constexpr TemplateControl kPasswordInput[] = {
    {kCaption, 50034, {7, 7, 156, 12}, "비밀번호를 입력해주세요."},
    {kPassword, 50035, {7, 27, 156, 14}},
    {kGradButton, 1, {59, 47, 50, 14}, "확인"},
    {kGradButton, 2, {113, 47, 50, 14}, "취소"},
};
constexpr TemplateControl kCommSelect[] = {
    {kDropList, 50036, {7, 7, 152, 128}},  //
    {kDropList, 50037, {7, 23, 74, 137}}, {kDropList, 50038, {85, 23, 74, 113}},
    {kButton, 1, {7, 39, 74, 14}, "OK"},  {kButton, 2, {85, 39, 74, 14}, "Cancel"},
};

QWidget* makeControl(const TemplateControl& control, QWidget* parent) {
  switch (control.kind) {
    case kCaption: return new CTmMainStatic(parent, control.text);
    case kDropList: return new QComboBox(parent);
    case kButton: return new QPushButton(control.text, parent);
    case kGradButton: {
      auto* button = new CTmGradButton(parent, control.text);
      button->setAutoDefault(false);
      return button;
    }
    case kEdit:
    case kPassword: break;
  }
  auto* edit = new QLineEdit(control.text, parent);
  if (control.kind == kPassword) edit->setEchoMode(QLineEdit::Password);
  return edit;
}

}  // namespace

void buildControls(const DialogTemplate& layout, QWidget& parent) {
  for (const TemplateControl& control : layout.controls) {
    QWidget* made = makeControl(control, &parent);
    setControlId(*made, control.id);
    const QSize corner = pixelsOf({control.rect.x(), control.rect.y()});
    made->move(corner.width(), corner.height());
    made->resize(pixelsOf({control.rect.width(), control.kind == kDropList ? kButtonUnits : control.rect.height()}));
  }
}

DialogTemplate templateOf(ToolkitTemplate number) {
  switch (number) {
    case kSerialNumberTemplate: return {"Serial Number", {316, 50}, kSerialNumber};
    case kDipSwitchTemplate: return {"", {91, 31}};
    case kUnitSelectTemplate: return {"Unit", {173, 65}, kUnitSelect};
    case kSerialInfoTemplate: return {"시리얼 통신 정보 설정", {170, 71}, kSerialInfo};
    case kPasswordTemplate: return {"비밀번호 입력", {170, 68}, kPasswordInput};
    case kCommSelectTemplate: return {"Select Communication Type", {166, 60}, kCommSelect};
  }
  return {};
}

CTmDialog::CTmDialog(QWidget* parent) : QDialog(parent) { look::fillBackground(*this); }

CTmDialog::CTmDialog(const DialogTemplate& layout, QWidget* parent) : CTmDialog(parent) { build(layout, *this); }

void CTmDialog::build(const DialogTemplate& layout, QWidget& parentOfControls) {
  setWindowTitle(layout.caption);
  if (layout.size.isValid()) resize(pixelsOf(layout.size));
  buildControls(layout, parentOfControls);
  if (auto* ok = GetDlgItem<QPushButton>(kOk)) {
    ok->setDefault(true);
    connect(ok, &QPushButton::clicked, this, &QDialog::accept);
  }
  if (auto* cancel = GetDlgItem<QPushButton>(kCancel)) connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
}

int CTmDialog::DoModal() {
  initialised_ = false;
  return exec() == Accepted ? kOk : kCancel;
}

void CTmDialog::setVisible(bool visible) {
  if (visible && !std::exchange(initialised_, true)) OnInitDialog();
  QDialog::setVisible(visible);
}
