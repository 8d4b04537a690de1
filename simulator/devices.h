// The devices that the program `simulator` can play, by the names that hosts look for, and what an operator can tell
// them: faults, hands, questions.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "simulator/usb_endpoint.h"

struct SimulatedDevice {
  std::vector<std::string> names;  // the first is its socket's
  std::unique_ptr<Machine> machine;
  std::unique_ptr<UsbEndpoint> endpoint;
  // A word of this machine and its arguments. The answer, or nothing for a word that it doesn't know.
  std::function<std::optional<std::string>(std::string_view word, const std::vector<std::string>& arguments)> hand;
};

SimulatedDevice deviceNamed(const std::string& name);
// "WORD ARGUMENTS"; the answer is one line.
std::string tell(SimulatedDevice& device, std::string_view line);
