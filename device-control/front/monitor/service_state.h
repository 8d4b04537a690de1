// Whether the two services can work, judged by their cash units.
#pragma once

#include "device-control/config/qel_vorn_property.h"
#include "device-control/recycler/data/bill_recycler.h"

ServiceState acceptorState(const OPERATIONINFO& record, const CQelVornProperty& options);
ServiceState dispenserState(const OPERATIONINFO& record, const CQelVornProperty& options);
