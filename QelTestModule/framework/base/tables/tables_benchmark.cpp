// Ten times the lines in a table file against the lines themselves: reading the file anew for each key would show.
#include <malloc.h>

#include "QelTestModule/framework/base/tables/commands.h"
#include "platform/files.h"
#include "platform/testing/ratio.h"
#include "platform/testing/test_root.h"
#include "platform/text.h"

int main() {
  constexpr int kLines = 500;
  // As in a program that has run for a while: else each round would hand its memory back and pay for new pages.
  ::mallopt(M_TRIM_THRESHOLD, 1 << 30);
  ::mallopt(M_MMAP_THRESHOLD, 1 << 30);
  TestRoot root;
  const auto tableOf = [&](int lines) {
    std::string text = "[Marsk]\r\n";
    for (int i = 0; i < lines; ++i) text += formatted("%d=0x41,0x%02X,0x00,Command %d\r\n", i, i % 256, i);
    const auto file = root / (std::to_string(lines) + ".ini");
    replaceFile(file, text);
    return file;
  };
  bool whole = true;
  const auto loading = [&](int lines) {
    return [&whole, lines, file = tableOf(lines)] {
      CTmCmdInfo table;
      whole = table.LoadFile(file, CTmString()) && table.GetCmd("Marsk", lines - 1) && whole;
    };
  };
  const char* what = "loading ten times the commands";
  return ratioHolds(what, 15, 40, 50, loading(10 * kLines), loading(kLines)) && wasDone(what, whole) ? 0 : 1;
}
