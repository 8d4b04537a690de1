#include "simulator/shutter/serial_shutter.h"

#include <array>

namespace {

using Trouble = SerialLine::Trouble;

// A version as it stands; else 'O' or 'F', five characters of error code, and the state byte.
std::string answerOf(SimulatedShutter& machine, std::span<const Byte> command, Trouble trouble) {
  const auto answer = trouble == Trouble::Refusal
                          ? MachineAnswer{'E', "5FF02"}
                          : machine.command(command[0], std::array<Byte, 4>{}, command.subspan(1));
  if (trouble == Trouble::UnknownStatus) return "X12345\x01";
  if (answer.status == 'O' && command[0] == 'V') return {answer.data.begin(), answer.data.end()};
  return (answer.status == 'O' ? 'O' : 'F') + answer.code.substr(0, 5) + static_cast<char>(machine.sensors()[0]);
}

}  // namespace

SerialShutter::SerialShutter(SimulatedShutter& machine)
    : SerialLine([&machine](std::span<const Byte> command, Trouble trouble) {
        const auto answer = answerOf(machine, command, trouble);
        return Payload(answer.begin(), answer.end());
      }) {}
