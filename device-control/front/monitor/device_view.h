// What the front knows of the recycler: its last status and operation record. A refresh compares them with new ones
// and raises events for what has changed. Information requests read them and wait for nothing.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <memory>
#include <mutex>

#include "device-control/front/monitor/error_reports.h"
#include "device-control/front/monitor/events.h"
#include "device-control/front/types/side.h"
#include "device-control/recycler/data/bill_recycler.h"
#include "device-control/recycler/data/host.h"

class DeviceView {
 public:
  struct Picture {
    DEVICESTATUS status;
    std::shared_ptr<const OPERATIONINFO> record;
    DEVICECAPS capabilities{};     // a maximum of 0 for a payout means that payouts are split
    std::uint16_t bundleSize = 0;  // the most notes that the slot gives out at once

    bool isOnline() const { return status.device == kDeviceOnline; }
    // Either mode blocks the commands that move cash.
    bool isAbnormal() const { return (record->abnormalMode & 3) != 0; }
    bool closesByMode() const { return (record->deviceType & 1) != 0; }
  };

  DeviceView(IBillRecycler& recycler, Host& host, EventQueue& events, ErrorReports& errors);

  // Once the device is connected, and again when it has told more about itself.
  void readCapabilities(bool comparesSignatures);
  Picture now() const;
  Picture refresh();
  // For those who only wait: the last picture, refreshed when it is older than this.
  Picture recent(std::chrono::milliseconds age);
  // Sleeps until a refresh finds another status than the one `seen`, or for so long.
  void awaitChange(const DEVICESTATUS& seen, std::chrono::milliseconds atMost) const;

  // From here on the programs are told of changes that only matter while they watch.
  void startSystemEvents() { systemEvents_ = true; }
  // A failed command has shown an error that the status doesn't tell yet.
  void setDeviceError();
  void publishErrorAgain() { publishAgain_ = true; }

  // A device that was offline must have its cash units configured before it counts as back. Until then its last
  // state stands.
  void expectConfiguration() { configuration_ = Configuration::Lost; }
  bool isConfigurationDue() const { return configuration_ == Configuration::Due; }
  void setConfigured() { configuration_ = Configuration::Good; }

 private:
  enum class Configuration { Good, Lost, Due };

  bool completeStatus(DEVICESTATUS& status, const OPERATIONINFO& record) const;
  void compareStatus(const DEVICESTATUS& before, const DEVICESTATUS& status, const OPERATIONINFO& record,
                     bool isForcedOffline);
  void tellChanges(const DEVICESTATUS& before, const DEVICESTATUS& status);
  void publishError(const DEVICESTATUS& status, int abnormalMode, bool isForcedOffline);
  void publishSensors(const DEVICESTATUS& status);
  void tellSystem(const DEVICESTATUS& before, const DEVICESTATUS& status);
  void compareUnits(const Side& side, const OPERATIONINFO& before, const OPERATIONINFO& record);
  void compareUnit(const Side& side, const LCUINFO& before, const LCUINFO& unit);

  IBillRecycler& recycler_;
  Host& host_;
  EventQueue& events_;
  ErrorReports& errors_;

  std::mutex refresh_;  // one reading after the other: an older one must not replace a newer
  const std::unique_ptr<OPERATIONINFO> reading_ = std::make_unique<OPERATIONINFO>();
  mutable std::mutex picture_;  // for copying `last_` only
  mutable std::condition_variable changed_;
  Picture last_;
  std::chrono::steady_clock::time_point taken_;  // when the device told it
  int abnormalMode_ = 0;                         // last seen by a refresh
  std::atomic<bool> systemEvents_ = false, publishAgain_ = false;
  std::atomic<Configuration> configuration_ = Configuration::Good;
};
