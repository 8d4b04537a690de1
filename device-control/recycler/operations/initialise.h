// Brings the recycler into service: learns what it is, configures its units, moves its parts into place.
#pragma once

#include "device-control/recycler/commands/system_info.h"
#include "device-control/recycler/operations/device_status.h"
#include "device-control/recycler/operations/unit_checks.h"

class Initialiser {
 public:
  Initialiser(const Context& context, ControlCommands& control, FittedShutter& outer, SystemInfo& system,
              UnitChecks& checks, DeviceStatus& status);

  int Initialize(bool update, bool toStacker);
  int ConfigureCashUnit(bool toStacker, Occasion occasion = Occasion::Usual);
  int ConfigureCashInit();      // only reads and configures
  int SetVdmTestMode(bool on);  // for a technician's tests: the device may use every cassette

 private:
  int closeOuterShutter(bool goesOn);
  void readOuterVersion();
  int readSystem(Occasion occasion = Occasion::Usual);
  int sendConfiguration();
  int closeAndInitialise(bool toStacker);
  int initialiseDevice(bool toStacker);
  int recoverBeforeConfiguration(bool toStacker);

  const Context& context_;
  Host& host_;
  const DeviceFacts& device_;
  CommandRunner& runner_;
  ControlCommands& control_;
  UnitCommands unitCommands_;
  FittedShutter& outer_;
  SystemInfo& system_;
  UnitChecks& checks_;
  DeviceStatus& status_;
  OperationState& state_;
};
