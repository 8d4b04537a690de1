// For tests of the recycler's operations: a `CMarsk` in front of the simulated device, which can be started again and
// again on the same installation.
#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "device-control/recycler/marsk.h"
#include "device-control/recycler/testing/marsk_bench.h"
#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "platform/ini_file.h"
#include "platform/text.h"

struct MarskRig {
  explicit MarskRig(int codes) : bench(codes) {}

  // A new process, as far as the recycler can tell.
  CMarsk& start() {
    recycler.reset();
    options = std::make_unique<CQelVornProperty>();
    recycler = std::make_unique<CMarsk>(*options, extraValues, bench.entries());
    EXPECT_EQ(recycler->ConnectDevice(), 0);
    return *recycler;
  }
  CMarsk& startReady() {
    EXPECT_EQ(start().Initialize(true, false), 0);
    bench.takeCommands();
    return *recycler;
  }
  // As the dispenser's reset does it without an input.
  int reset() { return recycler->Reset(kResetByDispenser | kResetDispenserDefault, 1, {.area = kToRetractUnit}); }

  std::unique_ptr<OPERATIONINFO> record() {
    auto record = std::make_unique<OPERATIONINFO>();
    recycler->GetOperationInfo(*record);
    return record;
  }
  std::filesystem::path file() const { return options->GetConfigDir() / "VornOPERATIONINFO.dat"; }
  DEVICESTATUS status() {
    DEVICESTATUS status;
    recycler->GetDeviceStatus(status);
    return status;
  }
  static std::string setting(std::string_view name) { return Qel_GetRegStringValue(keys::kVorn, name, "", false); }
  // The totals are written behind, so this ends the recycler.
  std::string dispenseInfoAtTheEnd(std::string_view key) {
    recycler.reset();
    return IniFile::load(options->GetDispInfoDir() / "Dispinfo_Marsk.ini").get("DISPENSED_NOTES", key, "none");
  }
  // The contents as the record has them differ from the device's: by unit, empty for none.
  std::string differences() {
    std::string text;
    const auto now = record();
    for (const std::size_t unit : {0, 1, 2, 3, 4, 5})
      if (now->physicalUnits[unit].ulCount != bench.notesIn(unit))
        text += formatted("%s %d, not %d; ", now->physicalUnits[unit].szPositionName.view(),
                          now->physicalUnits[unit].ulCount, bench.notesIn(unit));
    for (const std::size_t unit : {kRetractUnit, kForgeryUnit})  // their ulCount may count operations
      if (const int notes = now->physicalUnits[unit].ulInterCashInCount; notes != bench.notesIn(unit))
        text +=
            formatted("%s %d, not %d; ", now->physicalUnits[unit].szPositionName.view(), notes, bench.notesIn(unit));
    return text;
  }

  MarskBench bench;
  ExtraValues extraValues;
  std::unique_ptr<CQelVornProperty> options;
  std::unique_ptr<CMarsk> recycler;
  Delivered delivered;
};
