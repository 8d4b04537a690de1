#include "QelTestModule/controls/base/application.h"

#include <QApplication>
#include <QLocale>
#include <QProxyStyle>
#include <QSocketNotifier>
#include <clocale>
#include <cstdio>
#include <cstdlib>
#include <utility>

#include "QelTestModule/controls/base/look.h"
#include "platform/message_window.h"

namespace {

// Qt aborts when it finds no display, after several lines of warnings. While this object lives, the warnings are held
// back, and the first of them becomes the reason in the program's last line.
class StartWatch {
 public:
  StartWatch(const std::string& program, int exitCode) : program_(program), exitCode_(exitCode) {
    current_ = this;
    before_ = qInstallMessageHandler(
        [](QtMsgType type, const QMessageLogContext&, const QString& text) { current_->take(type, text); });
  }
  ~StartWatch() {
    qInstallMessageHandler(before_);
    for (const QString& text : held_) qWarning("%s", qUtf8Printable(text));
  }

 private:
  void take(QtMsgType type, const QString& text) {
    held_ << text;
    if (type != QtFatalMsg) return;
    std::fprintf(stderr, "%s: no window can be opened: %s\n", program_.c_str(),
                 qUtf8Printable(held_.first().simplified()));
    std::fflush(nullptr);
    std::_Exit(exitCode_);  // Qt is half made: its destructors must not run
  }

  static inline StartWatch* current_ = nullptr;  // the handler is a plain function
  const std::string& program_;
  int exitCode_;
  QtMessageHandler before_ = nullptr;
  QStringList held_;
};

// When the display goes, Qt says so and calls `exit`. That would destroy what the toolkit's threads still use.
void endWithDisplay(int exitCode) {
  static int code;
  code = exitCode;
  static const QtMessageHandler usual =
      qInstallMessageHandler([](QtMsgType type, const QMessageLogContext& context, const QString& text) {
        usual(type, context, text);
        if (text.startsWith("The X11 connection broke")) std::_Exit(code);
      });
}

class ToolStyle : public QProxyStyle {
 public:
  ToolStyle() : QProxyStyle("Fusion") {}

  int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                QStyleHintReturn* answer) const override {
    // A list drops down below its box and scrolls; Fusion's would cover the box, and the screen with 99 ports.
    if (hint == SH_ComboBox_Popup) return 0;
    if (hint == SH_ToolTip_WakeUpDelay) return 300;  // ms
    return QProxyStyle::styleHint(hint, option, widget, answer);
  }
};

}  // namespace

ToolApplication::ToolApplication(std::string name, int exitCodeWithoutDisplay) : name_(std::move(name)) {
  QApplication::setDesktopSettingsAware(false);
  {
    const StartWatch watch(name_, exitCodeWithoutDisplay);
    application_ = std::make_unique<QApplication>(argumentCount_, arguments_);
  }
  endWithDisplay(exitCodeWithoutDisplay);
  std::setlocale(LC_ALL, "C");  // Qt has taken over the user's
  QLocale::setDefault(QLocale::c());

  QApplication::setStyle(new ToolStyle);
  QApplication::setPalette(look::palette());
  QApplication::setFont(look::font());

  auto* messages = new QSocketNotifier(message_loop::descriptor(), QSocketNotifier::Read, application_.get());
  QObject::connect(messages, &QSocketNotifier::activated, messages, [] { message_loop::handleWaiting(); });
}

ToolApplication::~ToolApplication() = default;

int ToolApplication::run() { return QApplication::exec(); }
