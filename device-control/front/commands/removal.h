// Notes that a command of the cash-in service puts into the slot, and its wait until somebody has taken them.
#pragma once

#include "device-control/front/commands/front_parts.h"

// Opens the slot over notes that come back, and tells so.
int handBack(const FrontParts& parts, std::string_view tag);

// A `guarded` close that fails is no hardware error yet: the customer may clear the slot. dwShutterControl4HWERR
// switches that off.
int closeSlot(const FrontParts& parts, std::uint16_t position, bool guarded);
// dwCloseShutter4ERRCount failed closes make a hardware error.
bool failsTooOften(const FrontParts& parts, int failedCloses);

struct Removal {
  std::string_view tag;
  std::uint16_t closeWith = kPlainMove;
  std::uint16_t reopenWith = kPlainMove;
  bool guarded = true;
  bool endsOnCancel = true;
  bool endsOnFailedClose = false;  // else the shutter opens and closes again
  bool checksDevice = true;        // offline after the last close is an error
};

// Notes lie at the open shutter and must be taken. 0 when they are gone and the shutter is closed; notes that stay are
// left to the monitor. The time of the command counts anew, so that a slow payer has time for what comes back.
int waitForRemoval(const FrontParts& parts, const Removal& removal);
