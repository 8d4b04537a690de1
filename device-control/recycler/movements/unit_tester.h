// Tests the cassettes of the dispenser: each gives one note, and the notes are put away.
#pragma once

#include <span>

#include "device-control/recycler/commands/dispense_commands.h"
#include "device-control/recycler/movements/recovery.h"

class UnitTester {
 public:
  UnitTester(const Context& context, DispenseCommands& commands, Recovery& recovery);

  int TestCashUnit(const RetractRequest& request, std::span<bool> tested, bool& completed);

 private:
  struct Candidate {
    std::size_t flag, place;
    std::int64_t countBefore;
  };
  std::vector<Candidate> select(std::span<bool> tested) const;
  bool judge(const std::vector<Candidate>& selected, std::span<bool> tested) const;
  bool IsTestCashToTE(std::uint16_t area) const;

  const CQelVornProperty& options_;
  const DeviceFacts& device_;
  CashUnits& units_;
  OperationState& state_;
  DispenseCommands& commands_;
  Recovery& recovery_;
};
