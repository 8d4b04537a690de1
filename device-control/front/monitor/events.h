// Events on their way to the programs of the terminal. All of them pass one queue, so they arrive in the order of
// their causes, whichever thread hands them on.
#pragma once

#include <atomic>
#include <cstdint>
#include <deque>
#include <mutex>
#include <optional>
#include <string>

#include "device-control/config/qel_vorn_property.h"
#include "device-control/front/host/json_fields.h"
#include "device-control/front/host/service_host.h"
#include "device-control/front/types/event_codes.h"
#include "device-control/recycler/data/bill_recycler.h"

class EventQueue {
 public:
  EventQueue(ServiceHost& host, const CQelVornProperty& options) : host_(host), options_(options) {}

  void attach(EventCode code, std::optional<JsonOut> data = {});
  // About notes in the slot. Later service versions tell the positions of the device with it.
  void attachAtSlot(EventCode code);
  bool isLaterVersion() const { return (options_.GetServiceVersion() & 0xFF) >= 16; }
  void setPositions(std::uint16_t positions) { positions_ = positions; }
  void attachState(DeviceState state);
  void attachSystem(SystemEventKind kind, SystemAction action, std::string text);
  void post();  // returns when everything queued before is with the host

  // With dwDisableCimCstEvent the cash-in service hears nothing of cash units while a payout runs.
  void setDispensing(bool dispensing) { dispensing_ = dispensing; }

  // A command makes the device busy (dwUseDeviceStatusBusy) as long as its state stays what it was before.
  void beginBusy(DeviceState state);
  void endBusy(DeviceState state);
  DeviceState shownState(DeviceState state) const { return busyFrom_ == state ? kDeviceBusy : state; }

 private:
  static constexpr int kNotBusy = -1;

  struct Event {
    enum class Kind { Coded, State, System } kind = Kind::Coded;
    int code = 0;  // or the state, or the kind of system event
    int action = 0;
    std::optional<JsonOut> data{};
    std::string text{};
  };
  void push(Event event);
  void handOn(const Event& event);
  void handOnCoded(const Event& event);

  ServiceHost& host_;
  const CQelVornProperty& options_;
  std::atomic<std::uint16_t> positions_ = 0;
  std::atomic<bool> dispensing_ = false;
  std::atomic<int> busyFrom_ = kNotBusy;

  std::mutex posting_;  // held while events are handed on; `mutex_` only guards the queue
  std::mutex mutex_;
  std::deque<Event> events_;
};
