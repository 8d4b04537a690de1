// Brings the recycler into service: learns what it is, configures its units, moves its parts into place.
#pragma once

#include "device-control/recycler/commands/system_info.h"
#include "device-control/recycler/operations/device_status.h"
#include "device-control/recycler/operations/unit_checks.h"

class Initialiser {
 public:
  Initialiser(const Context& context, ControlCommands& control, SystemInfo& system, UnitChecks& checks,
              DeviceStatus& status, OperationState& state);

  int Initialize(bool update, bool toStacker);
  int ConfigureCashUnit(bool toStacker);

 private:
  int ConfigureCashInit();
  int readSystem();
  int sendConfiguration();
  int closeAndInitialise(bool toStacker);
  int initialiseDevice(bool toStacker);
  int recoverBeforeConfiguration(bool toStacker);

  Host& host_;
  const DeviceFacts& device_;
  CommandRunner& runner_;
  ControlCommands& control_;
  SystemInfo& system_;
  UnitChecks& checks_;
  DeviceStatus& status_;
  OperationState& state_;
};
