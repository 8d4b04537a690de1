// An operator tells the recycler what its units hold: counts and locks alone, or in an exchange, after which the units
// that were out are in service again. Operations give 0 or an XFS code.
#pragma once

#include "device-control/recycler/operations/initialise.h"

class Exchange {
 public:
  Exchange(const Context& context, CommandSet& commands, Initialiser& initialiser, UnitChecks& checks);

  // `input` is a table of that service, with the operator's changes.
  int SetCashUnitInformation(Service service, const LogicalUnits& input, bool exchange);
  bool UpdateCashUnitChangeMask(Service service, const LogicalUnits& input);  // its locks; true: the mask changed

  int StartExchange(std::span<const std::uint16_t> unitNumbers);
  int EndExchange(Service service, const LogicalUnits& input);

  // With some options a cassette that comes back needs no exchange. Only the last of these needs the gate.
  bool followsCassettes() const;
  bool isFollowingDue(const DEVICESTATUS& status) const;
  int followCassettes();

 private:
  using Units = std::bitset<kUnits>;

  bool fits(const LogicalUnits& input) const;
  SettingOptions settingOptions(Service service, bool exchange) const;
  int setCounts(Service service, const LogicalUnits& input, bool exchange);
  void addUtcResets(CountSetting& setting);
  bool setLocks(Service service, const LogicalUnits& input);
  void restartRotation();

  int end(Service service, const LogicalUnits& input);
  int noteCassetteOptions(Service service, const LogicalUnits& input);
  int takeOver(Service service, const LogicalUnits& input);
  bool releaseUnits(Service service, const LogicalUnits& input);
  Units emptyInoperativeCassettes();
  int resume();
  Units giveAnotherTry();
  void judgeTried(Units tried, bool initialised);
  void forgetErrors();

  CQelVornProperty& options_;
  const DeviceFacts& device_;
  CommandRunner& runner_;
  CashUnits& units_;
  Rotation& rotation_;
  OperationState& state_;
  ControlCommands& control_;
  UnitCommands commands_;
  FittedShutter& outer_;
  SystemInfo& system_;
  Initialiser& initialiser_;
  UnitChecks& checks_;

  bool standInNamed_ = false;  // by the start of the exchange that runs
};
