#include "QelTestModule/controls/widgets/edits.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QStyleOptionGroupBox>
#include <QStylePainter>
#include <QValidator>

#include "QelTestModule/controls/base/look.h"

QString hexPairsOf(const QString& text) {
  QString pairs;
  for (const QChar character : text) {
    if (!QStringView(u"0123456789ABCDEFabcdef").contains(character)) continue;
    if (pairs.size() % 3 == 2) pairs += ' ';
    pairs += character.toUpper();
  }
  return pairs;
}

namespace {

// Every change of the text passes here.
class HexPairs : public QValidator {
 public:
  using QValidator::QValidator;

  State validate(QString& text, int& caret) const override {
    const QString pairs = hexPairsOf(text);
    if (pairs != text && caret > 1 && caret % 3 == 0) ++caret;  // past the blank that comes in before it
    text = pairs;
    return Acceptable;
  }
};

}  // namespace

CHexEdit::CHexEdit(QWidget* parent) : QLineEdit(parent) { setValidator(new HexPairs(this)); }

QString CHexEdit::GetClipboardText() { return QGuiApplication::clipboard()->text(); }

void CHexEdit::OnPaste() {
  const QString pasted = GetClipboardText();
  if (pasted.isEmpty() || isReadOnly()) return;
  const int start = hasSelectedText() ? selectionStart() : cursorPosition();
  insert(hexPairsOf(pasted));
  setCursorPosition(start);
}

void CHexEdit::keyPressEvent(QKeyEvent* event) {
  if (event->matches(QKeySequence::Paste)) return OnPaste();
  // A wrong letter must not even replace the selection.
  const QString typed = event->text();
  const bool isLetter = !typed.isEmpty() && typed.front().isPrint() && !(event->modifiers() & Qt::ControlModifier);
  if (!isLetter || !hexPairsOf(typed).isEmpty()) QLineEdit::keyPressEvent(event);
}

CxTraceEdit::CxTraceEdit(QWidget* parent) : QPlainTextEdit(parent) {
  setFont(look::fixedFont());
  setUndoRedoEnabled(false);
}

bool CxTraceEdit::add(const QString& text, const char* end) {
  // Moving the cursor would forget the weight and colour that were set for this text.
  if (!textCursor().atEnd() || textCursor().hasSelection()) moveCursor(QTextCursor::End);
  insertPlainText(text + end);
  ensureCursorVisible();
  return !hasLogFile_ || log_.Log(text.toStdString());
}

bool CxTraceEdit::SetLogFileName(const std::filesystem::path& file) {
  log_.SetLogFull(file);
  hasLogFile_ = !file.empty();
  return true;
}

bool CxTraceEdit::IsBold() const { return currentCharFormat().fontWeight() >= QFont::Bold; }

void CxTraceEdit::SetBold(bool bold) {
  QTextCharFormat format;
  format.setFontWeight(bold ? QFont::Bold : QFont::Normal);
  mergeCurrentCharFormat(format);
}

QColor CxTraceEdit::GetTextColor() const { return currentCharFormat().foreground().color(); }

void CxTraceEdit::SetTextColor(const QColor& colour) {
  QTextCharFormat format;
  format.setForeground(colour);
  mergeCurrentCharFormat(format);
}

CColorGroupBox::CColorGroupBox(QWidget* parent, const QString& caption) : QGroupBox(caption, parent) {
  look::fillBackground(*this);
}

void CColorGroupBox::paintEvent(QPaintEvent*) {
  // Not through the widget's palette: the controls inside would inherit the colour.
  QStyleOptionGroupBox box;
  initStyleOption(&box);
  box.textColor = look::kCaption;
  box.palette.setColor(QPalette::WindowText, look::kCaption);
  QStylePainter(this).drawComplexControl(QStyle::CC_GroupBox, box);
}
