// For tests and the demo: an installation with the sample Config folder, and on its bus a Marsk with its bill checker.
#pragma once

#include <filesystem>

#include "QelTestModule/framework/base/data_model.h"
#include "platform/testing/program.h"
#include "platform/testing/test_root.h"
#include "simulator/ferow/ferow.h"
#include "simulator/marsk/marsk.h"
#include "simulator/plug.h"

struct SampleRoot : TestRoot {
  SampleRoot() {
    std::filesystem::copy(Program::folder().parent_path() / "sample-config", path(),
                          std::filesystem::copy_options::recursive);
    CTmDataModel::ReleaseInstance();
  }
  ~SampleRoot() { CTmDataModel::ReleaseInstance(); }
};

struct SimulatedUnit {
  explicit SimulatedUnit(const std::filesystem::path& bus)
      : mainPlug(main, bus, {"Marsk"}), checkerPlug(checker, bus, {"Ferow"}) {}

  SimulatedMarsk marsk;
  SimulatedFerow ferow;
  UsbEndpoint main{marsk}, checker{ferow, kCheckerFraming};
  Plug mainPlug, checkerPlug;
};
