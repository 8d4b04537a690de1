// What a device wraps around its commands and answers: the secure channel. It stands between frames and machine.
#pragma once

#include <vector>

#include "simulator/framing.h"
#include "simulator/machine.h"

class Envelope {
 public:
  virtual ~Envelope() = default;

  // The command within a frame that came; what must not reach the machine comes back with a fault.
  virtual Command open(const Command& outer, const Framing& framing) = 0;
  // Does a command that is the envelope's own.
  virtual MachineAnswer handle(const Command& own) = 0;
  // The whole answer frame, each time it is given.
  virtual std::vector<Byte> seal(const Command& command, const MachineAnswer& answer, const Framing& framing) = 0;
  virtual void restart() = 0;
};
