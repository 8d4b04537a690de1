// For the demo and for tests of whole programs: a root as `qel-make-root --simulated` leaves it. The target `make-root`
// builds what that takes.
//
// It has the note sets of the simulated Marsk, all keys, Config, the cash-information database and the whole model
// list. All other settings are the defaults: the service expects a bill checker and an outer shutter on USB.
#pragma once

#include <stdexcept>

#include "platform/files.h"
#include "platform/testing/program.h"
#include "platform/testing/test_root.h"

struct InstalledRoot : TestRoot {
  InstalledRoot() {
    const auto bus = path() / "usb", output = path().parent_path() / (path().filename().string() + ".output");
    std::filesystem::remove(bus);  // as root it takes only an empty folder
    const int code = Program(Program::folder() / "qel-make-root", {"--simulated", path()}, output).exitCode();
    const auto said = readFile(output).value_or("");
    std::filesystem::remove(output);
    if (code != 0) throw std::runtime_error("qel-make-root has failed: " + said);
    std::filesystem::create_directory(bus);
  }
};
