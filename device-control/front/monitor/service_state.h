// Whether the two services can work, judged by their cash units: 0 yes, 1 with some of them, 2 no.
#pragma once

#include "device-control/config/qel_vorn_property.h"
#include "device-control/recycler/data/records.h"

int acceptorState(const OPERATIONINFO& record, const CQelVornProperty& options);
int dispenserState(const OPERATIONINFO& record, const CQelVornProperty& options);
