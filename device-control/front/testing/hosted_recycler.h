// For tests: the service in this process, with a simulated recycler behind it and an installation root of its own.
#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <vector>

#include "device-control/front/device.h"
#include "device-control/front/recycler-simulator/marsk_simulator.h"
#include "device-control/front/testing/service_client.h"
#include "device-control/support/keys.h"
#include "platform/settings.h"
#include "platform/testing/test_root.h"

struct Setting {
  std::string_view key;
  std::string name;
  std::int64_t value;
};

class HostedRecycler {
 public:
  explicit HostedRecycler(const std::vector<Setting>& settings = {}, const CMarskSimulator::Setup& setup = {},
                          const FrontWaits& waits = {.position = std::chrono::milliseconds(2),
                                                     .skew = std::chrono::milliseconds(10)}) {
    set({keys::kSysConfig, "dwOutterShutter", 0});
    for (const auto& setting : settings) set(setting);
    options_ = std::make_unique<CQelVornProperty>();
    host_ = std::make_unique<Host>(Host{*options_, extraValues_});
    auto simulator = std::make_unique<CMarskSimulator>(*host_, setup);
    recycler_ = simulator.get();
    device_ = std::make_unique<CQelVornDev>(programs_, *host_, std::move(simulator), waits);
    std::string why;
    EXPECT_TRUE(programs_.start(*device_, why)) << why;
  }
  ~HostedRecycler() { programs_.stop(); }

  static void set(const Setting& setting) {
    Settings::ofInstallation().setNumber(setting.key, setting.name, setting.value);
  }
  static void setSimulator(const std::string& below, const std::string& name, std::int64_t value) {
    set({std::string(keys::kVorn) + "\\SIMULATOR\\" + below, name, value});
  }

  CMarskSimulator& recycler() { return *recycler_; }
  ServiceHost& programs() { return programs_; }

 private:
  TestRoot root_;
  ExtraValues extraValues_;
  std::unique_ptr<CQelVornProperty> options_;
  std::unique_ptr<Host> host_;
  ServiceHost programs_{"Test"};
  CMarskSimulator* recycler_ = nullptr;
  std::unique_ptr<CQelVornDev> device_;
};
