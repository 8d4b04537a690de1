// What an operator's counts mean for the device and for the table of physical units.
//
// The device counts notes, it doesn't see them: a count that is set wrongly stays wrong. So a setting changes only what
// the operator has changed. Sending back a table as it was read changes no count and no note list.
#pragma once

#include <array>
#include <bitset>
#include <optional>
#include <vector>

#include "device-control/recycler/data/bill_recycler.h"
#include "device-control/recycler/data/reply_view.h"
#include "device-control/recycler/rules/unit_roles.h"

struct SettingOptions {
  Service service = Service::Cdm;
  bool exchange = false;
  bool standInNamed = false;        // by the start of that exchange
  bool standInInoperative = false;  // then it can only be emptied
  bool matchesById = false;         // cassettes tell their own unit IDs
  bool countsOperations = true;     // dwNumberOfRetractOperations
  bool clearsCounters = true;       // dwClearExtraCountIfCountZero
  bool clearsRejectCounts = true;   // dwClearRjCountOfRcIfRJCCountZero
  bool sharedNeedsBoth = false;     // dwClearRTRJ4UTCMode2
  bool binsByNoteId = false;        // dwSetCount4RJRT, and the device can
  bool cashInByNoteId = false;      // dwSetCount4DPC, and the firmware can
};

// In the order in which the device gets it.
struct CountSetting {
  struct Count {
    NoteCode code;  // zeros: notes without a code
    std::int64_t notes = 0;
  };
  struct Bin {
    std::size_t unit;
    std::vector<Count> counts;
  };
  struct Box {
    Count count;
    OperationReply::Counters counters;
  };
  using Boxes = std::array<std::optional<Box>, kRejectUnit + 1>;  // one code for each cassette and the reject unit

  std::uint16_t resets = 0, cashInResets = 0;  // areas of the device whose counts begin at zero
  std::vector<Bin> bins;
  std::vector<Boxes> records{1};  // a cassette with several codes needs one for each

  // The table once the device has taken all that.
  PhysicalUnits table;
  std::bitset<kUnits> changed;
  bool emptiesStandIn = false;
};

// The device takes 16 bits, with a sign when `negativeCounts`. A count that doesn't fit is traced.
bool countsFit(const LogicalUnits& input, bool negativeCounts);

CountSetting planSetting(const LogicalUnits& input, const OPERATIONINFO& record, const SettingOptions& options);
// Tells the device the table as it is.
CountSetting planReapply(const OPERATIONINFO& record, bool standInInoperative);

// Counts and limits only: statuses and marks may have changed since the plan was made.
void ApplyLCUToPCU(const CountSetting& setting, OPERATIONINFO& record);
