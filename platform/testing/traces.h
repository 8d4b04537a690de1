// For tests: all that stands in the line trace of a root.
#pragma once

#include <string>

#include "platform/files.h"
#include "platform/testing/test_root.h"

inline std::string tracesOf(const TestRoot& root) {
  std::string text;
  std::error_code none;
  for (const auto& file : std::filesystem::directory_iterator(root / "Oscavel/Trace", none))
    if (file.is_regular_file()) text += readFile(file.path()).value_or("");
  return text;
}

inline int timesTraced(const TestRoot& root, std::string_view text) {
  const auto traces = tracesOf(root);
  int times = 0;
  for (auto at = traces.find(text); at != traces.npos; at = traces.find(text, at + text.size())) ++times;
  return times;
}
