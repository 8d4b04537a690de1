// What others than the two reset commands need of a reset.
#pragma once

#include "device-control/front/commands/front_parts.h"
#include "device-control/front/commands/reset_target.h"

TargetOptions targetOptions(const FrontParts& parts);

// That of the cash-in service without an input (dwResetControl). It isn't a command: no pay-in ends by it.
int resetAtStart(const FrontParts& parts);
