// The entry of libUserInterface.so.
#include <algorithm>

#include "QelTestModule/controls/base/application.h"
#include "QelTestModule/unit-loader/arguments.h"
#include "QelTestModule/unit-loader/window/main_dialog.h"

[[gnu::visibility("default")]] int runUserInterface(const char* const* models, int count) noexcept {
  ToolApplication application(kToolName, kArgLoadingFail);
  CQelTestModuleDlg window({models, models + count});
  window.show();
  application.run();
  return std::min(window.session().result(), kLargestExitCode);
}
