// The simulated outer shutter on a serial line. Of the device's troubles it plays Refusal, which says "5FF02" and runs
// nothing, and UnknownStatus.
#pragma once

#include "simulator/serial/serial_line.h"
#include "simulator/shutter/shutter.h"

class SerialShutter : public SerialLine {
 public:
  explicit SerialShutter(SimulatedShutter& machine);
};
