// Which notes a cash-in cassette takes, as the application sets it.
#pragma once

#include "device-control/recycler/commands/control_commands.h"

// `logicalUnit`: its place in the cash-in table, from 0. `mode` is an item type: with kAllNotes its cassettes take all
// notes, with kOwnNotes those of `noteIds`, which a 0 may end. The device is told first; the tables follow in one
// commit. After a failure both are as they were.
int ConfigureCashInUnit(const Context& context, ControlCommands& control, int logicalUnit, int mode,
                        std::span<const std::uint16_t> noteIds);
