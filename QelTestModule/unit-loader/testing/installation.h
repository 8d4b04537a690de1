// For tests and the demo: an installation that may load one unit, which is on its bus, with a file to load.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "QelTestModule/engine/testing/simulated_unit.h"
#include "QelTestModule/unit-loader/model_list.h"
#include "installation/testing/installed_root.h"
#include "platform/files.h"

struct Installation {
  static constexpr char kFirmware[] = "Marsk_Gaddow_MAIN_EPAP_V010203.bin";

  explicit Installation(const std::string& word = "Marsk") : unit(root / "usb", word) {
    CTmDataModel::ReleaseInstance();
    replaceFile(root / "UnitLoader.ini", "[MODEL]\nCOUNT=1\n0=" + word + "\n");
    EncryptModelFile();
    replaceFile(root / kFirmware, "FIRMWARE");
    unit.marsk.with([](auto& state) { state.versions.main = "V011112"; });
  }
  ~Installation() { CTmDataModel::ReleaseInstance(); }

  // Programs find the installation that was made last.
  void start(std::vector<std::string> arguments, const std::filesystem::path& folder = Program::folder()) {
    program.emplace(folder / "UnitLoader", std::move(arguments), root / "output");
  }
  int run(std::vector<std::string> arguments) {
    start(std::move(arguments));
    return program->exitCode();
  }
  std::string output() const { return readFile(root / "output").value_or(""); }

  // A folder with the program and all its libraries but one.
  std::filesystem::path programsWithout(const std::string& library) const {
    const auto folder = root / ("without-" + library);
    std::filesystem::create_directory(folder);
    std::filesystem::copy(Program::folder() / "UnitLoader", folder);
    for (const auto& file : std::filesystem::directory_iterator(Program::folder()))
      if (file.path().extension() == ".so" && file.path().filename() != library)
        std::filesystem::create_symlink(file, folder / file.path().filename());
    return folder;
  }

  const InstalledRoot root;
  SimulatedUnit unit;
  std::optional<Program> program;
};
