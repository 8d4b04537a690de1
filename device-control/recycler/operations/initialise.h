// Brings the recycler into service: learns what it is, updates its firmware, configures its units, moves its parts into
// place.
#pragma once

#include "device-control/recycler/firmware/update_pass.h"
#include "device-control/recycler/operations/device_status.h"
#include "device-control/recycler/operations/unit_checks.h"

class Initialiser {
 public:
  Initialiser(const Context& context, CommandSet& commands, UnitChecks& checks, DeviceStatus& status);

  int Initialize(bool update, bool toStacker);
  int ConfigureCashUnit(bool toStacker, Occasion occasion = Occasion::Usual);
  // For a status poll that has seen a cassette come back: a device that has failed stays as it is until a reset.
  int configureWithoutRecovery(Occasion occasion);
  // Only reads and configures; behind the first pass of an update only when the note types have changed.
  int ConfigureCashInit(std::uint32_t pass = 0);
  int SetVdmTestMode(bool on);  // for a technician's tests: the device may use every cassette

 private:
  int start(bool update, bool toStacker);
  int closeOuterShutter(bool goesOn);
  int updateFirmware();
  void readOuterVersion();
  void greetChecker();
  Versions versions() const;
  int readSystem(Occasion occasion = Occasion::Usual);
  int readAndConfigure(bool toStacker, Occasion occasion);
  int sendConfiguration();
  int closeAndInitialise(bool toStacker, std::string_view closeFailure);
  int initialiseDevice(bool toStacker);
  void countSwept(const PhysicalUnits& before, const NotePlaces& places);
  void lookForRecalled();
  int recoverBeforeConfiguration(bool toStacker);

  const Context& context_;
  Host& host_;
  CommandRunner& runner_;
  ControlCommands& control_;
  FittedShutter& outer_;
  SystemInfo& system_;
  UnitChecks& checks_;
  DeviceStatus& status_;
  OperationState& state_;
  Collector& collector_;
  BillChecker& checker_;
  UpdatePass pass_;
  bool configureRequired_ = false;  // a device has restarted
};
