// The one place where a program of the toolkit starts the window library. Make it before the first widget, on the
// thread that owns the windows, and let it outlive the last one:
//
//   ToolApplication application("UnitLoader", 5);
//   MainDialog dialog;
//   dialog.show();
//   application.run();
//
// Messages for this thread's `MessageWindow`s arrive whenever events are served, also inside a modal dialog. All
// widgets get the toolkit's look, whatever the desktop's is. The locale stays "C".
#pragma once

#include <memory>
#include <string>

class QApplication;

class ToolApplication {
 public:
  // Without a display this doesn't return: the program ends with that exit code and one line on standard error. So it
  // does later, when the display goes.
  ToolApplication(std::string name, int exitCodeWithoutDisplay);
  ~ToolApplication();

  int run();  // until the last window is closed

 private:
  // Qt keeps referring to these.
  std::string name_;
  int argumentCount_ = 1;
  char* arguments_[2] = {name_.data(), nullptr};

  std::unique_ptr<QApplication> application_;
};
