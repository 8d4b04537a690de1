// The options of the rules, as the settings have them now.
#pragma once

#include "device-control/config/qel_vorn_property.h"
#include "device-control/recycler/booking/count_update.h"
#include "device-control/recycler/data/device_facts.h"
#include "device-control/recycler/rules/logical_units.h"
#include "device-control/recycler/rules/unit_status.h"

// Cassettes are set up by the settings of the host and not by their switches.
bool hasExtendedInput(const CQelVornProperty& options, const DeviceFacts& device, bool anyFirmware = false);

OutOfService outOfService(const CQelVornProperty& options);
PhysicalType typeOfRecyclingCassette(const CQelVornProperty& options);  // what one with that switch is used for

// The unit mode in these two is the one that the record's tables were built for.
MappingOptions mappingOptions(const CQelVornProperty& options, const DeviceFacts& device, const OPERATIONINFO& record);
StatusOptions statusOptions(const CQelVornProperty& options, const DeviceFacts& device, const OPERATIONINFO& record);
CountOptions countOptions(const CQelVornProperty& options);

// What is told of a payout when nobody knows what the customer has of it. With dwDisablePresentUnknownStatus he has it.
PresentState unclearPresent(const CQelVornProperty& options);
