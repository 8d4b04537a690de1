// For tests and the demo: an installation with the sample Config folder, and on its bus a unit with its bill checker.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "QelTestModule/engine/unit_table.h"
#include "QelTestModule/framework/base/data_model.h"
#include "platform/testing/program.h"
#include "platform/testing/test_root.h"
#include "simulator/ferow/ferow.h"
#include "simulator/marsk/marsk.h"
#include "simulator/plug.h"
#include "simulator/units/unit_machine.h"

struct SampleRoot : TestRoot {
  SampleRoot() {
    std::filesystem::copy(Program::folder().parent_path() / "sample-config", path(),
                          std::filesystem::copy_options::recursive);
    CTmDataModel::ReleaseInstance();
  }
  ~SampleRoot() { CTmDataModel::ReleaseInstance(); }
};

// Marsk and Ferow are played by their own machines, all other words from their sheets. A word without either stays off
// the bus.
struct SimulatedUnit {
  explicit SimulatedUnit(const std::filesystem::path& bus, std::string_view word = "Marsk",
                         Envelope* envelope = nullptr)
      : checkerWord(unitRowOf(word)->checker),
        mainSheet(sheetOf(word)),
        checkerSheet(sheetOf(checkerWord)),
        main(mainSheet ? mainMachine.emplace(*mainSheet) : static_cast<Machine&>(marsk), mainFraming(), envelope),
        checker(checkerSheet ? checkerMachine.emplace(*checkerSheet) : static_cast<Machine&>(ferow), checkerFraming()) {
    if (checkerSheet && mainSheet && mainSheet->restartsToo == checkerWord) main.powers(checker);
    if (mainSheet || word == "Marsk") mainPlug.emplace(main, bus, namesOf(mainSheet, word));
    if (checkerSheet || checkerWord == "Ferow") checkerPlug.emplace(checker, bus, namesOf(checkerSheet, checkerWord));
  }

  const Framing& mainFraming() const { return mainSheet ? *mainSheet->framing : kCommonFraming; }
  const Framing& checkerFraming() const { return checkerSheet ? *checkerSheet->framing : kCheckerFraming; }

  const std::string_view checkerWord;
  const UnitSheet *const mainSheet, *const checkerSheet;
  SimulatedMarsk marsk;
  SimulatedFerow ferow;
  std::optional<UnitMachine> mainMachine, checkerMachine;
  UsbEndpoint main, checker;
  std::optional<Plug> mainPlug, checkerPlug;

 private:
  static std::vector<std::string> namesOf(const UnitSheet* sheet, std::string_view word) {
    return {std::string(sheet ? sheet->nameOnBus() : word)};
  }
};
