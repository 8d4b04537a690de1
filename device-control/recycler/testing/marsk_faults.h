// The fault table. Each exchange of an operation fails once in each way: the answer is lost, the link goes down, the
// device reports an error, the host is killed. No fault may repeat a payout or a store, let the operation answer 0
// without having done its work, or leave tables that differ from the device's contents after a new start. A reset then
// leaves no note between the units and the customer.
//
//   const FaultedOperation kOperations[] = {{.name = "Present", .exchanges = "sEs", ...}};
//   INSTANTIATE_TEST_SUITE_P(Payout, MarskFaults, MarskFaults::over(kOperations), MarskFaults::nameOf);
#pragma once

#include <span>

#include "device-control/recycler/testing/marsk_rig.h"

struct FaultedOperation {
  const char* name;
  const char* exchanges;       // as they are without faults
  void (*prepare)(MarskRig&);  // starts the recycler and brings it to where the operation begins
  int (*run)(MarskRig&);
  bool (*isDone)(MarskRig&) = [](MarskRig&) { return true; };  // what must be true of the device after a result of 0

  friend void PrintTo(const FaultedOperation& operation, std::ostream* out) { *out << operation.name; }
};

class MarskFaults : public testing::TestWithParam<std::tuple<int, FaultedOperation>>, public MarskRig {
 public:
  static auto over(std::span<const FaultedOperation> operations) {
    return testing::Combine(testing::Values(40, 128), testing::ValuesIn(operations.begin(), operations.end()));
  }
  static std::string nameOf(const testing::TestParamInfo<ParamType>& each) {
    return std::get<1>(each.param).name + std::to_string(std::get<0>(each.param));
  }

 protected:
  enum Fault { kAnswerLost, kLinkDown, kDeviceError, kKilled };

  MarskFaults() : MarskRig(std::get<0>(GetParam())), operation(std::get<1>(GetParam())) {}

  // Runs the operation into the fault. Gives the record as a killed host leaves it.
  std::string strike(Fault fault, std::size_t exchange);

  const FaultedOperation operation;
};
