// simulator NAME...: serves these devices in the folder QEL_USB_BUS until it is ended.
//
// There it also listens at ".control": a line "DEVICE WORD ARGUMENTS" sets a fault, moves a hand or asks a question,
// and one line comes back. docs/simulated-usb.md lists the words.
#include <fmt/core.h>

#include <algorithm>
#include <csignal>
#include <cstdlib>
#include <exception>
#include <filesystem>
#include <thread>

#include "simulator/devices.h"
#include "simulator/units/unit_sheet.h"

namespace {

// One may restart another, so none ends while any is on the bus.
struct Devices : std::vector<std::unique_ptr<SimulatedDevice>> {
  ~Devices() {
    for (const auto& device : *this) device->unplug();
  }
};

bool isOption(const char* argument) { return argument[0] == '-'; }

std::string wordsOfSheets() {
  std::string words;
  for (const UnitSheet* sheet : unitSheets()) words.append(" ").append(sheet->word);
  return words;
}

// Names hold blanks, so the one that the line begins with counts.
std::string tellOneOf(const Devices& devices, std::string_view line) {
  for (const auto& device : devices)
    for (const auto& name : device->names())
      if (line.starts_with(name + " ")) {
        try {
          return device->tell(line.substr(name.size() + 1));
        } catch (const std::exception& error) {
          return error.what();
        }
      }
  return "no such device";
}

void serveControl(const LocalSocket& listener, const Devices& devices) {
  while (const auto operation = listener.accept()) {
    std::string line;
    for (Byte byte = 0; operation.read({&byte, 1}, std::chrono::seconds(5)) && byte != '\n';)
      line += static_cast<char>(byte);
    operation.write(bytesOf(std::string_view(tellOneOf(devices, line) + "\n")));
  }
}

}  // namespace

int main(int count, char** arguments) {
  const char* folder = std::getenv("QEL_USB_BUS");
  if (count < 2 || std::any_of(arguments + 1, arguments + count, isOption) || !folder || !*folder) {
    fmt::print(stderr,
               "simulator NAME...: plays these devices in the folder QEL_USB_BUS\n"
               "Whole machines: Marsk Marsk-40 Marsk-secure Ferow Shutter SerialShutter Tessly\n"
               "Dispensers on a serial line: Fandor Ruskel\n"
               "Versions, firmware, databases and module memory:{}\n"
               "Any other name answers what it is told.\n",
               wordsOfSheets());
    return 2;
  }
  // Before any thread starts: only `sigwait` takes these.
  sigset_t ends;
  sigemptyset(&ends);
  for (const int signal : {SIGINT, SIGTERM, SIGHUP}) sigaddset(&ends, signal);
  pthread_sigmask(SIG_BLOCK, &ends, nullptr);
  try {
    const std::filesystem::path bus(folder), control = bus / ".control";
    std::filesystem::create_directories(bus);
    Devices devices;
    for (int i = 1; i < count; ++i) devices.push_back(SimulatedDevice::named(arguments[i]));
    for (const auto& device : devices)
      for (const auto& other : devices) device->takeAlong(*other);
    for (const auto& device : devices) device->plugInto(bus);
    const auto listener = LocalSocket::listen(control);
    if (!listener) throw std::system_error(errno, std::generic_category(), control.string());
    std::jthread operations([&] { serveControl(listener, devices); });
    fmt::print("{} simulated devices in {}\n", devices.size(), folder);
    std::fflush(stdout);

    int signal = 0;
    sigwait(&ends, &signal);
    listener.shutDown();
    operations.join();
    std::filesystem::remove(control);
    return 0;
  } catch (const std::exception& error) {
    fmt::print(stderr, "simulator: {}\n", error.what());
    return 1;
  }
}
