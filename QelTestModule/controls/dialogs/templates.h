// Dialogs from tables. A template lists the controls of a dialog in dialog units; `CTmDialog` builds them.
//
//   constexpr TemplateControl kControls[] = {{TemplateControl::kEdit, 1001, {7, 7, 100, 14}}, ...};
//   CTmDialog dialog({"Caption", {170, 68}, kControls}, parent);
//   if (dialog.DoModal() == CTmDialog::kOk) use(dialog.GetDlgItem<QLineEdit>(1001)->text());
#pragma once

#include <QDialog>
#include <span>

#include "QelTestModule/controls/base/control.h"

struct TemplateControl {
  enum Kind {
    kCaption,     // CTmMainStatic
    kEdit,        // QLineEdit
    kPassword,    // one that hides its text
    kDropList,    // QComboBox; it has the height of a button, whatever its rectangle says
    kButton,      // QPushButton
    kGradButton,  // CTmGradButton; it leaves Enter to the default button, also while it has the focus
  };

  Kind kind;
  int id;  // of a button: 1 is OK, and the default button; 2 is Cancel
  QRect rect;
  const char* text = "";
};

struct DialogTemplate {
  const char* caption = "";
  QSize size = {};
  std::span<const TemplateControl> controls = {};
};

constexpr QSize pixelsOf(const QSize& units) { return {units.width() * 6 / 4, units.height() * 13 / 8}; }
void buildControls(const DialogTemplate& layout, QWidget& parent);

// The toolkit's own templates.
enum ToolkitTemplate {
  kSerialNumberTemplate = 50021,
  kDipSwitchTemplate = 50024,
  kUnitSelectTemplate = 50025,
  kSerialInfoTemplate = 50028,
  kPasswordTemplate = 50033,
  kCommSelectTemplate = 50036,
};
DialogTemplate templateOf(ToolkitTemplate number);

// The base of the toolkit's dialogs, on its grey.
class CTmDialog : public QDialog {
 public:
  static constexpr int kOk = 1;
  static constexpr int kCancel = 2;  // also for Escape and the close box

  explicit CTmDialog(QWidget* parent = nullptr);
  explicit CTmDialog(const DialogTemplate& layout, QWidget* parent = nullptr);

  int DoModal();  // each time from `OnInitDialog` on

  // Null when there is no control of this type and id.
  template <class Control = QWidget>
  Control* GetDlgItem(int id) const {
    for (QWidget* child : findChildren<QWidget*>())
      if (controlId(*child) == id) return dynamic_cast<Control*>(child);
    return nullptr;
  }

  void setVisible(bool visible) override;
  void accept() override { OnOK(); }
  void reject() override { OnCancel(); }

 protected:
  void build(const DialogTemplate& layout, QWidget& parentOfControls);

  virtual void OnInitDialog() {}  // before the dialog is first shown
  virtual void OnOK() { QDialog::accept(); }
  virtual void OnCancel() { QDialog::reject(); }

 private:
  bool initialised_ = false;
};
