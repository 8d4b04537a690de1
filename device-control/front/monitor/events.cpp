#include "device-control/front/monitor/events.h"

#include <algorithm>

#include "device-control/support/vorn_trace.h"

namespace {

using Way = ServiceHost::EventKind;

struct Route {
  EventCode code;
  Way way;
  bool later = false;      // only from service-version byte 16 on
  bool cashUnits = false;  // of the cash-in service, about its cash units
};

constexpr Route kRoutes[] = {
    {kSafeDoorOpened, Way::Service},
    {kSafeDoorClosed, Way::Service},
    {kUnitThreshold, Way::User},
    {kUnitChanged, Way::Service},
    {kTellerChanged, Way::Service},
    {kDelayedDispense, Way::Execute},
    {kDispenseStarted, Way::Execute},
    {kUnitFailed, Way::Execute},
    {kNotesTaken, Way::Service},
    {kPartialDispense, Way::Execute},
    {kBundleDispensed, Way::Execute},
    {kNotesPresented, Way::Service},
    {kCountsChanged, Way::Service},
    {kIncompleteDispense, Way::Execute},
    {kNoteError, Way::Execute},
    {kMediaDetected, Way::Service},
    {kSuspectNotes, Way::Execute, true},
    {kDeviceMoved, Way::Service, true},
    {kPowerSaveChanged, Way::Service, true},
    {kCimSafeDoorOpened, Way::Service},
    {kCimSafeDoorClosed, Way::Service},
    {kCimUnitThreshold, Way::User, false, true},
    {kCimUnitChanged, Way::Service, false, true},
    {kCimTellerChanged, Way::Service},
    {kCimUnitFailed, Way::Execute, false, true},
    {kCimNotesTaken, Way::Service},
    {kCimCountsChanged, Way::Service},
    {kCimInputRefused, Way::Execute},
    {kCimNotesPresented, Way::Service},
    {kCimNotesInserted, Way::Service},
    {kCimNoteError, Way::Execute},
    {kCimPartialCashIn, Way::Execute},
    {kCimMediaDetected, Way::Service},
    {kCimSuspectNotes, Way::Execute},
    {kCimItemInfoAvailable, Way::Execute, true},
    {kCimInsertNotes, Way::Execute, true},
    {kCimDeviceMoved, Way::Service, true},
    {kCimPowerSaveChanged, Way::Service, true},
    {kCimPartialReplenish, Way::Execute},
    {kCimBundleReplenished, Way::Execute},
};

}  // namespace

void EventQueue::push(Event event) {
  const std::lock_guard lock(mutex_);
  events_.push_back(std::move(event));
}

void EventQueue::attach(EventCode code, std::optional<JsonOut> data) {
  TraceInformation("CQelVornDev::AttachEvent", "EventCode=[%d]", int{code});
  push({Event::Kind::Coded, code, 0, std::move(data)});
}

void EventQueue::attachAtSlot(EventCode code) {
  if (isLaterVersion())
    attach(code, JsonOut{{"fwPosition", positions_.load()}});
  else
    attach(code);
}

void EventQueue::attachState(DeviceState state) {
  constexpr int kStateEvent = 4;
  TraceInformation("CQelVornDev::AttachEvent", "EventCode=[%d], Status=[%d]", kStateEvent, int{state});
  push({Event::Kind::State, state});
}

void EventQueue::attachSystem(SystemEventKind kind, SystemAction action, std::string text) {
  push({Event::Kind::System, kind, action, {}, std::move(text)});
}

void EventQueue::post() {
  const std::lock_guard posting(posting_);
  while (true) {
    Event event;
    {
      const std::lock_guard lock(mutex_);
      if (events_.empty()) return;
      event = std::move(events_.front());
      events_.pop_front();
    }
    handOn(event);
  }
}

void EventQueue::handOn(const Event& event) {
  switch (event.kind) {
    case Event::Kind::Coded: return handOnCoded(event);
    case Event::Kind::State: return host_.setDeviceState(shownState(static_cast<DeviceState>(event.code)));
    case Event::Kind::System: return host_.postSystemEvent(event.code, event.action, event.text);
  }
}

void EventQueue::handOnCoded(const Event& event) {
  const auto route = std::ranges::find(kRoutes, static_cast<EventCode>(event.code), &Route::code);
  if (route == std::end(kRoutes)) return;
  constexpr auto kTag = "CQelVornDev::AttemptFireEvent";
  if (route->cashUnits && dispensing_ && options_.IsDisableCimCstEvent())
    return TraceNormal(kTag, "Disable POST_SERVICE_EVENT(%d)", event.code);
  if (route->later && !isLaterVersion()) return;
  const bool execute = route->way == Way::Execute;
  TraceNormal(kTag, execute ? "####call POST_EXEE_EVENT(%d)" : "call POST_SERVICE_EVENT(%d)", event.code);
  host_.postEvent(route->way, event.code, event.data);
}

void EventQueue::beginBusy(DeviceState state) {
  busyFrom_ = state;
  attachState(state);
}

void EventQueue::endBusy(DeviceState state) {
  if (busyFrom_.exchange(kNotBusy) == state) attachState(state);
}
