// What the process gives to the recycler.
#pragma once

#include "device-control/config/qel_vorn_property.h"
#include "device-control/support/error_codes.h"
#include "platform/extra_values.h"

struct Host {
  CQelVornProperty& options;
  ExtraValues& extraValues;
  ErrorCodes errors{options.GetCDM(), options.GetCIM(), extraValues};
};
