// Where the chapters of the demo about QelVorn play: an installation on the default settings, a simulated recycler with
// its bill checker and an outer shutter, the service, and a program of the terminal that hasn't opened it yet.
#pragma once

#include <optional>

#include "device-control/front/testing/terminal.h"
#include "device-control/recycler/testing/simulated_bus.h"
#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "installation/testing/installed_root.h"
#include "platform/testing/chapter.h"

inline std::filesystem::path fileEndingIn(const std::filesystem::path& folder, std::string_view extension) {
  for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
    if (entry.path().extension() == extension) return entry.path();
  return {};
}

struct Stage {
  // `configure` changes settings before the service starts.
  explicit Stage(void (*configure)() = [] {}) {
    configure();
    expect(bus.tell("heal") == "done",
           "a simulated recycler is on the bus, with its bill checker and an outer shutter");
    service.emplace(Program::folder() / "QelVorn", std::vector<std::string>{"SERVICE:Vorn"});
    terminal = Terminal::connected("Vorn");
  }

  void end() {
    expect(terminal.close() == 0 && service->end(SIGTERM) == 0 && std::filesystem::is_empty(root / "run"),
           "the service has ended and left nothing behind");
  }

  const InstalledRoot root;
  const SimulatedBus bus{std::vector<std::string>{"Marsk", "Shutter", "Ferow"}};
  std::optional<Program> service;
  Terminal terminal;
};
