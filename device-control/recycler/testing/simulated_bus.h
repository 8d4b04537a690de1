// The program `simulator` with a Marsk on the bus, for end-to-end tests and the demo.
#pragma once

#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <string>
#include <vector>

#include "platform/bytes.h"
#include "platform/local_socket.h"
#include "platform/testing/program.h"

class SimulatedBus {
 public:
  // "Marsk", or "Marsk-40" with shorter lists of notes.
  explicit SimulatedBus(const std::string& device = "Marsk") : SimulatedBus(std::vector{device}) {}
  explicit SimulatedBus(const std::vector<std::string>& devices) : program_(Program::folder() / "simulator", devices) {}

  // What the outside world does; docs/simulated-usb.md lists the words.
  std::string tell(const std::string& words) const { return tell("Marsk", words); }
  std::string tell(const std::string& device, const std::string& words) const {
    const auto path = std::filesystem::path(std::getenv("QEL_USB_BUS")) / ".control";
    LocalSocket socket;
    for (int i = 0; !(socket = LocalSocket::connect(path)) && i < 1000; ++i) ::usleep(10'000);
    if (!socket) return "nobody there";
    socket.write(bytesOf(std::string_view(device + " " + words + "\n")));
    std::string answer;
    for (Byte byte; socket.read({&byte, 1}, std::chrono::seconds(5)) && byte != '\n';)
      answer += static_cast<char>(byte);
    return answer;
  }

 private:
  Program program_;
};
