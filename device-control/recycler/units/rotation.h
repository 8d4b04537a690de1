// The priorities of the cassettes, as the setting "CstPriority" keeps them. Only operations behind the gate use them.
#pragma once

#include "device-control/config/qel_vorn_property.h"
#include "device-control/recycler/booking/cassette_priority.h"
#include "device-control/recycler/data/device_facts.h"

class Rotation {
 public:
  Rotation(const CQelVornProperty& options, const DeviceFacts& device);

  bool isForDispenses() const { return options_.IsCstRotation() && isKnownToDevice(); }
  bool isForStores() const { return options_.IsCheckInitCount() && isKnownToDevice(); }

  const Priorities& priorities() const { return priorities_; }
  void UpdateCstPriority(const Priorities& priorities);  // writes only what has changed
  Byte selectStoreCassettes(const OPERATIONINFO& record);

 private:
  bool isKnownToDevice() const { return device_.isAtLeast("010715"); }

  const CQelVornProperty& options_;
  const DeviceFacts& device_;
  std::string stored_;
  Priorities priorities_;
};
