// The options of the rules, as the settings have them now.
#pragma once

#include "device-control/config/qel_vorn_property.h"
#include "device-control/recycler/data/device_facts.h"
#include "device-control/recycler/rules/count_update.h"
#include "device-control/recycler/rules/logical_units.h"
#include "device-control/recycler/rules/unit_status.h"

// Cassettes are set up by the settings of the host and not by their switches.
bool hasExtendedInput(const CQelVornProperty& options, const DeviceFacts& device, bool anyFirmware = false);

// A setting that needs what isn't built yet, by its name; empty when all can be served. With it notes could seem to be
// where they aren't, so nothing moves.
std::string unavailableSetting(const CQelVornProperty& options);

MappingOptions mappingOptions(const CQelVornProperty& options, const DeviceFacts& device);
StatusOptions statusOptions(const CQelVornProperty& options);
CountOptions countOptions(const CQelVornProperty& options);
