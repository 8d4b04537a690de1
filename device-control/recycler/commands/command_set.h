// All commands of the recycler, and the steps that follow them, wired to each other. CMarsk owns one; an operation
// takes what it needs out of it.
#pragma once

#include "device-control/recycler/commands/account_commands.h"
#include "device-control/recycler/commands/cash_commands.h"
#include "device-control/recycler/commands/outer_shutter.h"

struct CommandSet {
  CommandSet(const Context& context, CQelDevCommWrapper& wrapper, const InfoFiles& files)
      : link(wrapper),
        collector(context, link),
        serials(context, collector),
        control(context, link),
        system(context, link),
        dispense(context, serials, collector, files),
        retract(context, control, serials, collector, files),
        cash(context, control, system, serials, collector, files),
        account(context, dispense, retract, collector),
        outer(context, link) {}

  CQelDevCommWrapper& link;
  Collector collector;
  SerialNumbers serials;
  ControlCommands control;
  SystemInfo system;
  DispenseCommands dispense;
  RetractCommands retract;
  CashCommands cash;
  AccountCommands account;
  FittedShutter outer;
};
