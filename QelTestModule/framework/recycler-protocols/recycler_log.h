// How most recyclers are logged: Sorvel, Kintra, Lumeth, Marsk, Dranic, Pelvo and Jespar.
#pragma once

#include "QelTestModule/framework/base/protocol/device_log.h"

inline constexpr UnitLogAnswer kRecyclerUnitLogs[] = {
    {'L', 0, 'T', 36, kSizeInCommonHead},
    {'L', 1, 'S', 36, kSizeInCommonHead, true},
    {'L', 2, 'R', 36, kSizeInCommonHead},
};

constexpr LogRules recyclerLog(std::string_view model) {
  return {.model = model,
          .kinds = kCommonKinds,
          .unitLogs = kRecyclerUnitLogs,
          .declaresKinds = false,
          .passing = "G",
          .unit = "5"};
}
