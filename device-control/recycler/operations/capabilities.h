// What the recycler can do, as its settings and its kind of device allow.
#pragma once

#include "device-control/recycler/data/bill_recycler.h"
#include "device-control/recycler/link/context.h"

// `deviceType` as the operation record has it.
DEVICECAPS capabilitiesBy(const CQelVornProperty& options, std::uint32_t deviceType);

class Capabilities {
 public:
  explicit Capabilities(const Context& context) : host_(context.host), units_(context.units) {}

  DEVICECAPS read() const;

 private:
  void publishSettings() const;

  Host& host_;
  CashUnits& units_;
};
