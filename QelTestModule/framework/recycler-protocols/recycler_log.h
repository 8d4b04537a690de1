// How most recyclers are logged: Sorvel, Kintra, Lumeth, Marsk, Dranic, Pelvo and Jespar.
#pragma once

#include "QelTestModule/framework/base/protocol/device_log.h"

inline constexpr LogKind kRecyclerKinds[] = {
    {'C', "COM", "_Comm", "COM", "A0"},
    {'T', "TRACE", "_Trace", "TR", "B0"},
    {'S', "SENSOR", "_Sensor", "SEN", "D0"},
    {'R', "RBU", "_RBU", "RBU", "C0"},
};

// The frame's length counts from byte 7 on; 36 bytes of heads.
inline constexpr DeviceLogAnswer kRecyclerDeviceLogs[] = {
    {'L', 0, 'T', 36, 4, 3, 7},
    {'L', 1, 'S', 36, 4, 3, 7, true},
    {'L', 2, 'R', 36, 4, 3, 7},
};

constexpr LogRules recyclerLog(std::string_view model) {
  return {.model = model,
          .kinds = kRecyclerKinds,
          .deviceLogs = kRecyclerDeviceLogs,
          .declaresKinds = false,
          .passing = "G",
          .unit = "5"};
}
