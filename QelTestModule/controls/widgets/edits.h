// An input for bytes, a view for traces, and the frame that groups such fields.
#pragma once

#include <QGroupBox>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <filesystem>

#include "QelTestModule/framework/base/log.h"

QString hexPairsOf(const QString& text);  // "0a:1b2" is "0A 1B 2"

// Its text is always in such pairs, however it gets there.
class CHexEdit : public QLineEdit {
 public:
  explicit CHexEdit(QWidget* parent = nullptr);

  static QString GetClipboardText();

 protected:
  void OnPaste();
  void keyPressEvent(QKeyEvent* event) override;
};

// Appends what it is told, and writes it to a log file too once it has been given one.
class CxTraceEdit : public QPlainTextEdit {
 public:
  explicit CxTraceEdit(QWidget* parent = nullptr);

  // False: the text is shown, but the log file didn't take it.
  bool AddDebugData(const QString& text) { return add(text, ""); }
  bool AddDebugLine(const QString& text) { return add(text, "\n"); }
  bool SetLogFileName(const std::filesystem::path& file);

  // Of the selection; without one, of what is added next.
  bool IsBold() const;
  void SetBold(bool bold);
  QColor GetTextColor() const;
  void SetTextColor(const QColor& colour);

 private:
  bool add(const QString& text, const char* end);

  CTmLog log_;
  bool hasLogFile_ = false;
};

class CColorGroupBox : public QGroupBox {
 public:
  explicit CColorGroupBox(QWidget* parent = nullptr, const QString& caption = {});

 protected:
  void paintEvent(QPaintEvent* event) override;
};
