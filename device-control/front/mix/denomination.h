// Which notes make an amount: the application's own choice, checked, or a mix.
#pragma once

#include <cstddef>
#include <optional>
#include <vector>

#include "device-control/config/qel_vorn_property.h"
#include "device-control/front/mix/mix.h"
#include "device-control/front/types/cdm_types.h"
#include "device-control/recycler/data/bill_recycler.h"

struct PayoutRules {
  const OPERATIONINFO& record;
  ServiceState dispenser;
  std::uint32_t maximumNotes;  // 0: payouts are split, so there is none
  bool cashBox;
  const CQelVornProperty& options;
  const CSimpleMix& mix;
};

struct Denomination {
  int result = 0;
  WFSCDMDENOMINATION notes{};              // one count for each cash unit
  std::vector<std::size_t> lockedUnits{};  // wanted from, but locked by the application
};

// `checkCounts`: own counts must lie in the units. A dispense leaves that to the device.
Denomination denominate(const PayoutRules& rules, std::uint16_t mixNumber,
                        const std::optional<WFSCDMDENOMINATION>& wanted, bool checkCounts);
