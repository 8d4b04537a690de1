// For tests: an outer shutter with a library of its own. shutter_stand_in.cpp is that library, and tells its troubles.
#pragma once

#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "platform/files.h"
#include "platform/testing/test_root.h"

class ShutterStandIn {
 public:
  explicit ShutterStandIn(const TestRoot& root) : root_(root) {
    Qel_SetRegIntValue(keys::kSysConfig, "dwOutterShutter", 4);
    Qel_SetRegStringValue(keys::kSysConfig, "szShutterDLLName", "ShutterStandIn.dll");
  }

  void play(std::string_view trouble) const { replaceFile(root_ / "shutter-trouble", trouble); }
  std::string takeCalls() const {
    const auto calls = readFile(root_ / "shutter-calls").value_or("");
    std::filesystem::remove(root_ / "shutter-calls");
    return calls;
  }

 private:
  const TestRoot& root_;
};
