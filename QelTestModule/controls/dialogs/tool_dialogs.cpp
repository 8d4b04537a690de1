#include "QelTestModule/controls/dialogs/tool_dialogs.h"

#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>
#include <algorithm>

#include "QelTestModule/controls/widgets/statics.h"
#include "QelTestModule/framework/base/data_model.h"
#include "QelTestModule/framework/base/helpers/files.h"
#include "QelTestModule/framework/base/settings/ini.h"

namespace {

enum ControlId {
  kSerialNumberPrompt = 50022,
  kSerialNumberEdit = 50023,
  kUnitList = 50027,
  kPortTextList = 50030,
  kBaudTextList = 50032,
  kPasswordPrompt = 50034,
  kPasswordEdit = 50035,
  kTypeList = 50036,
  kPortList = 50037,
  kBaudList = 50038,
};

constexpr int kSerialNumberLength = 10;

QComboBox& listOf(const CTmDialog& dialog, ControlId id) { return *dialog.GetDlgItem<QComboBox>(id); }
QLineEdit& editOf(const CTmDialog& dialog, ControlId id) { return *dialog.GetDlgItem<QLineEdit>(id); }

void addNumbers(QComboBox& list, const QString& before, int last) {
  for (int number = 1; number <= last; ++number) list.addItem(before + QString::number(number));
}

void offerForTyping(QLineEdit& edit, const QString& text) {
  edit.setText(text);
  edit.setFocus();
  edit.selectAll();
}

}  // namespace

CTmCommSelect::CTmCommSelect(QWidget* parent) : CTmDialog(templateOf(kCommSelectTemplate), parent) {
  setFixedSize(size());
  listOf(*this, kTypeList).addItems({"USB", "Serial"});
  addNumbers(listOf(*this, kPortList), "COM", 99);
  listOf(*this, kBaudList).addItems({"9600", "19200", "38400", "57600", "115200"});
  connect(&listOf(*this, kTypeList), &QComboBox::currentIndexChanged, this, [this] { OnSelchangeComboType(); });
}

void CTmCommSelect::OnInitDialog() {
  listOf(*this, kTypeList).setCurrentIndex(type_ == kSerial ? kSerial : kUsb);
  listOf(*this, kTypeList).setFocus();
  OnSelchangeComboType();
  listOf(*this, kPortList).setCurrentIndex(port_ == -1 ? 0 : std::max(port_, 0) - 1);
  QComboBox& bauds = listOf(*this, kBaudList);
  const int found = bauds.findText(QString::number(baud_));
  bauds.setCurrentIndex(found >= 0 ? found : bauds.count() - 1);
}

void CTmCommSelect::OnSelchangeComboType() {
  for (const auto id : {kPortList, kBaudList})
    listOf(*this, id).setVisible(listOf(*this, kTypeList).currentIndex() == kSerial);
}

void CTmCommSelect::OnOK() {
  type_ = listOf(*this, kTypeList).currentIndex();
  port_ = listOf(*this, kPortList).currentIndex() + 1;
  baud_ = listOf(*this, kBaudList).currentText().toInt();
  CTmDialog::OnOK();
}

void CTmCommSelect::OnCancel() {
  type_ = port_ = baud_ = -1;
  CTmDialog::OnCancel();
}

CTmSerialInfoSetDlg::CTmSerialInfoSetDlg(QWidget* parent) : CTmDialog(templateOf(kSerialInfoTemplate), parent) {
  setFixedSize(size());
  addNumbers(listOf(*this, kPortTextList), "", 49);
  listOf(*this, kBaudTextList)
      .addItems({"110", "300", "120", "2400", "9600", "1440", "19200", "19200", "28800", "38400", "57600", "115200"});
}

void CTmSerialInfoSetDlg::OnInitDialog() {
  listOf(*this, kPortTextList).setCurrentIndex(0);
  listOf(*this, kBaudTextList).setCurrentText("9600");
  listOf(*this, kBaudTextList).setFocus();
}

void CTmSerialInfoSetDlg::OnOK() {
  port_ = listOf(*this, kPortTextList).currentText();
  baud_ = listOf(*this, kBaudTextList).currentText();
  CTmDialog::OnOK();
}

CTmSerialNumberInputDlg::CTmSerialNumberInputDlg(QWidget* parent)
    : CTmDialog(templateOf(kSerialNumberTemplate), parent) {
  setFixedSize(size());
  editOf(*this, kSerialNumberEdit).setMaxLength(kSerialNumberLength);
}

void CTmSerialNumberInputDlg::OnInitDialog() {
  offerForTyping(editOf(*this, kSerialNumberEdit), serialNumber_);

  // Not through the data model's settings: they read a missing language as 0, which is English.
  const std::filesystem::path folder = CTmDataModel::GetInstance()->GetAppPath() / "Config";
  const std::string language = CIniFile(folder / "Config.ini").ReadString("CONFIG", "LANGUAGE", "-1");
  const std::filesystem::path database = folder / "VaskorTMCommon.mdb";
  CTmString strings;
  if (language == "-1" || !CxFile::IsFileExist(database) || !strings.LoadFile(database, leadingNumber(language)))
    return;
  const auto text = [&](const char* id) { return QString::fromStdString(strings.GetString(id)); };
  GetDlgItem<CxStatic>(kSerialNumberPrompt)->SetWindowTextW(text("STR_Harlune_Serial_Input"));
  GetDlgItem<QPushButton>(kOk)->setText(text("STR_Confirm"));
  GetDlgItem<QPushButton>(kCancel)->setText(text("STR_Cancel"));
}

void CTmSerialNumberInputDlg::OnOK() {
  serialNumber_ = editOf(*this, kSerialNumberEdit).text().rightJustified(kSerialNumberLength, '0');
  CTmDialog::OnOK();
}

CTmPasswordInputDlg::CTmPasswordInputDlg(QWidget* parent) : CTmDialog(templateOf(kPasswordTemplate), parent) {
  setFixedSize(size());
}

void CTmPasswordInputDlg::OnInitDialog() {
  const bool korean = language_ == 1;
  setWindowTitle(korean ? "비밀번호 입력" : "Input Password");
  GetDlgItem<CxStatic>(kPasswordPrompt)
      ->SetWindowTextW(korean ? "비밀번호를 입력해주세요." : "Please input the password.");
  offerForTyping(editOf(*this, kPasswordEdit), "");
}

void CTmPasswordInputDlg::OnOK() {
  password_ = editOf(*this, kPasswordEdit).text();
  CTmDialog::OnOK();
}

CTmUnitSelect::CTmUnitSelect(QWidget* parent) : CTmDialog(templateOf(kUnitSelectTemplate), parent) {
  setFixedSize(size());
}

void CTmUnitSelect::OnInitDialog() {
  QComboBox& units = listOf(*this, kUnitList);
  units.clear();
  for (const TM_UNIT_ITEM& item : CTmDataModel::GetInstance()->units.items())
    units.addItem(QString::fromStdString(item.unit));
  units.setFocus();
  for (int index = 1; index < units.count(); ++index)
    if (units.itemText(index).startsWith(unit_, Qt::CaseInsensitive)) return units.setCurrentIndex(index);
}

void CTmUnitSelect::OnOK() {
  unit_ = listOf(*this, kUnitList).currentText();
  CTmDialog::OnOK();
}

CTmDipSwitchCtrl::CTmDipSwitchCtrl(QWidget* parent) : OwnerDrawn(templateOf(kDipSwitchTemplate), parent) {
  setWindowFlags(Qt::Widget);
}

bool CTmDipSwitchCtrl::Create(int switchCount, QWidget* parent) {
  values_.assign(std::max(switchCount, 0), 0);
  setParent(parent);
  show();
  return true;
}

void CTmDipSwitchCtrl::SetData(std::span<const int> values) {
  std::ranges::copy(values.first(std::min(values.size(), values_.size())), values_.begin());
  update();
}

void CTmDipSwitchCtrl::SetEnable(bool enable) {
  enabled_ = enable;
  update();
}

namespace {

// In the usual font, or in a smaller one where `widest` wouldn't fit: texts in a row keep one size.
void drawLabel(QPainter& painter, const QRect& place, Qt::Alignment side, const QString& text, const QString& widest) {
  painter.setFont(look::font(std::min(look::fittingFont(widest, place.size()).pixelSize(), look::kUsualHeight)));
  painter.drawText(place, side | Qt::AlignVCenter, text);
}

}  // namespace

void CTmDipSwitchCtrl::DrawItem(QPainter& painter, const QRect& rect) {
  painter.fillRect(rect, look::kWhite);
  const int count = static_cast<int>(values_.size());
  const int width = rect.width() / std::max(count, 1);
  const QRect heading(rect.x() + width / 8, rect.y(), rect.width() - width / 8 * 2, rect.height() / 4);
  painter.setPen(enabled_ ? look::kBlack : look::kGreyedLabel);
  drawLabel(painter, heading, Qt::AlignLeft, "ON", "ON DIP");
  drawLabel(painter, heading, Qt::AlignRight, "DIP", "ON DIP");
  for (int index = 0; index < count; ++index)
    DrawDipSwitch(painter, {rect.x() + index * width, rect.y(), width, rect.height()}, index + 1, values_[index] != 0);
}

void CTmDipSwitchCtrl::DrawDipSwitch(QPainter& painter, const QRect& column, int number, bool on) const {
  const int margin = column.width() / 8, quarter = column.height() / 4;
  const QRect body = column.adjusted(margin, quarter, -margin, -quarter);
  look::drawFrame(painter, body, look::kBlack);

  const QRect lever = body.adjusted(1, 1 + (on ? 0 : quarter), -1, -1 - (on ? quarter : 0));
  painter.fillRect(lever, enabled_ ? look::kLever : look::kGreyedLabel);
  painter.setPen(look::kWhite);
  drawLabel(painter, lever, Qt::AlignHCenter, on ? "ON" : "OFF", "OFF");

  painter.setPen(enabled_ ? look::kBlack : look::kGreyedLabel);
  drawLabel(painter, {body.x(), look::bottomOf(body), body.width(), quarter}, Qt::AlignHCenter, QString::number(number),
            QString::number(values_.size()));
}
