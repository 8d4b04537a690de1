// What a simulated device does with a command, apart from frames, sequence ids and checksums: those are the
// endpoint's.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

struct MachineAnswer {
  char status = 'O';            // 'O' success, 'N' refused, 'E' device error
  std::string code = "000000";  // six characters
  std::vector<std::uint8_t> data = {};
  bool restarts = false;  // leaves the bus after this answer, and comes back as after power on
};

// `sensors` may be asked while a command runs.
class Machine {
 public:
  virtual ~Machine() = default;

  // `parameters` are bytes 12 to 15 of the command's head, `body` is what follows it.
  virtual MachineAnswer command(std::uint8_t mi, std::span<const std::uint8_t, 4> parameters,
                                std::span<const std::uint8_t> body) = 0;
  // Answer to a sensor poll, from byte 3 of the control answer on.
  virtual std::vector<std::uint8_t> sensors() { return {}; }
  // Whether a control request of this class restarts the device.
  virtual bool restartsOn(std::uint8_t /*controlClass*/) { return false; }
};
