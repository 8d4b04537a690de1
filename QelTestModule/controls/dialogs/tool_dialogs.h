// The small dialogs that the toolkit's programs share. Make one, give it its defaults, call `DoModal`, then ask it.
#pragma once

#include <span>
#include <vector>

#include "QelTestModule/controls/dialogs/templates.h"

// USB, or a serial port with its baud rate. After Cancel all three values are -1.
class CTmCommSelect : public CTmDialog {
 public:
  static constexpr int kUsb = 0;
  static constexpr int kSerial = 1;

  explicit CTmCommSelect(QWidget* parent = nullptr);

  void SetDefaultCommType(int type) { type_ = type; }
  void SetDefaultSerialPortNumber(int port) { port_ = port; }  // outside 1 to 99 none is chosen, which reads as 0
  void SetDefaultSerialBaudrate(int baud) { baud_ = baud; }    // one that the list lacks becomes 115200
  int GetCommType() const { return type_; }
  int GetSerialPortNumber() const { return port_; }
  int GetSerialBaudrate() const { return baud_; }

 protected:
  void OnInitDialog() override;
  void OnSelchangeComboType();
  void OnOK() override;
  void OnCancel() override;

 private:
  int type_ = -1;
  int port_ = -1;
  int baud_ = -1;
};

// Port and baud rate as texts. It always opens on port 1 and 9600; what was set is the answer after Cancel.
class CTmSerialInfoSetDlg : public CTmDialog {
 public:
  explicit CTmSerialInfoSetDlg(QWidget* parent = nullptr);

  void SetPort(const QString& port) { port_ = port; }
  void SetBaud(const QString& baud) { baud_ = baud; }
  const QString& GetSelectPort() const { return port_; }
  const QString& GetSelectBaud() const { return baud_; }

 protected:
  void OnInitDialog() override;
  void OnOK() override;

 private:
  QString port_;
  QString baud_;
};

// In the language of the installation, where Config.ini names one.
class CTmSerialNumberInputDlg : public CTmDialog {
 public:
  explicit CTmSerialNumberInputDlg(QWidget* parent = nullptr);

  const QString& GetSerialNumber() const { return serialNumber_; }  // ten characters, with "0" in front

 protected:
  void OnInitDialog() override;
  void OnOK() override;

 private:
  QString serialNumber_ = "0000000000";
};

class CTmPasswordInputDlg : public CTmDialog {
 public:
  explicit CTmPasswordInputDlg(QWidget* parent = nullptr);

  void SetLanguage(int language) { language_ = language; }  // 1 Korean, any other English
  const QString& GetPassword() const { return password_; }

 protected:
  void OnInitDialog() override;
  void OnOK() override;

 private:
  QString password_;
  int language_ = 1;
};

// One of the units of the data model.
class CTmUnitSelect : public CTmDialog {
 public:
  explicit CTmUnitSelect(QWidget* parent = nullptr);

  // The beginning of a name, in any case of letters. The search starts at the second unit, so an empty text finds that.
  void SetUnit(const QString& unit) { unit_ = unit; }
  const QString& GetSelectUnit() const { return unit_; }

 protected:
  void OnInitDialog() override;
  void OnOK() override;

 private:
  QString unit_;
};

// A row of DIP switches inside another window. It only shows them.
class CTmDipSwitchCtrl : public OwnerDrawn<CTmDialog> {
 public:
  explicit CTmDipSwitchCtrl(QWidget* parent = nullptr);
  bool Create(int switchCount, QWidget* parent);  // all off

  void SetData(std::span<const int> values);  // from the first switch on; any but 0 is on
  void SetEnable(bool enable);

  void DrawItem(QPainter& painter, const QRect& rect) override;

 protected:
  void DrawDipSwitch(QPainter& painter, const QRect& column, int number, bool on) const;

 private:
  std::vector<int> values_;
  bool enabled_ = true;
};
