// For each value of a note, what the commands of either service have rejected and retracted since the last exchange
// (dwEnableTranInfo). The counters stand in the file transInfo_Marsk.ini, for programs of the bank to read.
//
// They are kept by value alone: notes of two currencies count together, and unknown notes under the value 0.
#pragma once

#include <cstdint>
#include <filesystem>
#include <vector>

#include "device-control/recycler/data/bill_recycler.h"

struct ValueCounters {
  std::int64_t value = 0;
  std::int64_t remain = 0, initial = 0, dispense = 0, store = 0;
  std::int64_t cdmReject = 0, cdmRetract = 0, cimReject = 0, cimRetract = 0;
  std::int64_t cassetteRetract = 0;  // by resets into the cassettes

  bool operator==(const ValueCounters&) const = default;
};

struct CounterOptions {
  std::uint32_t mapping = 0;         // dwConvPCU2LCU
  bool resetsIntoCassettes = false;  // the command was such a reset
};

// What the units hold, for each value of the record's note types in their order. Rejected and retracted notes all stand
// under the dispenser: the units don't know who has put them there.
std::vector<ValueCounters> sumByValue(const PhysicalUnits& units, const OPERATIONINFO& record,
                                      const CounterOptions& options);

// After a command of this service: from the sums before and after it, and from what the file held.
ValueCounters nextCounters(Service service, const ValueCounters& before, const ValueCounters& now,
                           const ValueCounters& file);

// After any command. One that moves no notes and sets no counts leaves the file alone.
void UpdateTranInfo(const std::filesystem::path& folder, int command, const OPERATIONINFO& before,
                    const OPERATIONINFO& now, const CounterOptions& options);
