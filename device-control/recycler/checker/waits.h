// The fixed waits around the bill checker. Tests shorten them.
#pragma once

#include <chrono>

struct CheckerWaits {
  std::chrono::milliseconds betweenVersionTries{1'000};
  std::chrono::milliseconds afterFailedReboot{10'000};  // it may have restarted all the same
  std::chrono::milliseconds forUnknownNotes{420'000};   // at most
};

inline CheckerWaits checkerWaits;
