// For tests: the service in this process, with a simulated recycler behind it and an installation root of its own.
#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <optional>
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

// On the installation as it is, with any recycler.
class HostedService {
 public:
  static constexpr FrontWaits kShortWaits{.position = std::chrono::milliseconds(2),
                                          .skew = std::chrono::milliseconds(10)};

  explicit HostedService(const std::function<std::unique_ptr<IBillRecycler>(Host&)>& makeRecycler,
                         const FrontWaits& waits = kShortWaits)
      : device_(programs_, host_, makeRecycler(host_), waits) {
    std::string why;
    EXPECT_TRUE(programs_.start(device_, why)) << why;
  }
  ~HostedService() { programs_.stop(); }

  ServiceHost& programs() { return programs_; }

 private:
  ExtraValues extraValues_;
  CQelVornProperty options_;
  Host host_{options_, extraValues_};
  ServiceHost programs_{"Test"};
  CQelVornDev device_;
};

class HostedRecycler {
 public:
  explicit HostedRecycler(const std::vector<Setting>& settings = {}, const CMarskSimulator::Setup& setup = {},
                          const FrontWaits& waits = HostedService::kShortWaits)
      : setup_(setup), waits_(waits) {
    set({keys::kSysConfig, "dwOutterShutter", 0});
    for (const auto& setting : settings) set(setting);
    restart();
  }

  void restart() {
    const auto makeSimulator = [&](Host& host) {
      auto simulator = std::make_unique<CMarskSimulator>(host, setup_);
      recycler_ = simulator.get();
      return simulator;
    };
    service_.emplace(makeSimulator, waits_);
  }

  static void set(const Setting& setting) {
    Settings::ofInstallation().setNumber(setting.key, setting.name, setting.value);
  }
  static void setSimulator(const std::string& below, const std::string& name, std::int64_t value) {
    set({std::string(keys::kVorn) + "\\SIMULATOR\\" + below, name, value});
  }

  CMarskSimulator& recycler() { return *recycler_; }
  ServiceHost& programs() { return service_->programs(); }

 private:
  TestRoot root_;
  const CMarskSimulator::Setup setup_;
  const FrontWaits waits_;
  CMarskSimulator* recycler_ = nullptr;
  std::optional<HostedService> service_;
};
