// What the device is told about serial numbers with its configuration, and what the note types say of their releases.
#pragma once

#include "device-control/config/qel_vorn_property.h"
#include "device-control/recycler/data/initial_info.h"

InitialInfo::SerialModes GetInitialSerialNumbers(const CQelVornProperty& options);

// A release tells notes of one currency and value apart. Where there is only one, it becomes 0.
void ResetUniqueRelease(NoteTypes& types);
