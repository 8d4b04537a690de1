#include "device-control/front/monitor/events.h"

#include <algorithm>

#include "device-control/support/vorn_trace.h"

namespace {

using Way = ServiceHost::EventKind;

struct Route {
  int code;
  Way way;
  bool later = false;      // only from service-version byte 16 on
  bool cashUnits = false;  // of the cash-in service, about its cash units
};

constexpr Route kRoutes[] = {
    {301, Way::Service},
    {302, Way::Service},
    {303, Way::User},
    {304, Way::Service},
    {305, Way::Service},
    {306, Way::Execute},
    {307, Way::Execute},
    {308, Way::Execute},
    {309, Way::Service},
    {310, Way::Execute},
    {311, Way::Execute},
    {313, Way::Service},
    {314, Way::Service},
    {315, Way::Execute},
    {316, Way::Execute},
    {317, Way::Service},
    {318, Way::Execute, true},
    {319, Way::Service, true},
    {320, Way::Service, true},
    {1301, Way::Service},
    {1302, Way::Service},
    {1303, Way::User, false, true},
    {1304, Way::Service, false, true},
    {1305, Way::Service},
    {1306, Way::Execute, false, true},
    {1307, Way::Service},
    {1308, Way::Service},
    {1309, Way::Execute},
    {1310, Way::Service},
    {1311, Way::Service},
    {1312, Way::Execute},
    {1313, Way::Execute},
    {1314, Way::Service},
    {1315, Way::Execute},
    {1316, Way::Execute, true},
    {1317, Way::Execute, true},
    {1318, Way::Service, true},
    {1319, Way::Service, true},
    {1398, Way::Execute},
    {1399, Way::Execute},
};

}  // namespace

void EventQueue::push(Event event) {
  const std::lock_guard lock(mutex_);
  events_.push_back(std::move(event));
}

void EventQueue::attach(int code, std::optional<JsonOut> data) {
  TraceInformation("CQelVornDev::AttachEvent", "EventCode=[%d]", code);
  push({Event::Kind::Coded, code, 0, std::move(data)});
}

void EventQueue::attachAtSlot(int code) {
  if (isLaterVersion())
    attach(code, JsonOut{{"fwPosition", positions_.load()}});
  else
    attach(code);
}

void EventQueue::attachState(int state) {
  TraceInformation("CQelVornDev::AttachEvent", "EventCode=[%d], Status=[%d]", 4, state);
  push({Event::Kind::State, state});
}

void EventQueue::attachSystem(int kind, int action, std::string text) {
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
    case Event::Kind::State: return host_.setDeviceState(shownState(event.code));
    case Event::Kind::System: return host_.postSystemEvent(event.code, event.action, event.text);
  }
}

void EventQueue::handOnCoded(const Event& event) {
  const auto route = std::ranges::find(kRoutes, event.code, &Route::code);
  if (route == std::end(kRoutes)) return;
  constexpr auto kTag = "CQelVornDev::AttemptFireEvent";
  if (route->cashUnits && dispensing_ && options_.IsDisableCimCstEvent())
    return TraceNormal(kTag, "Disable POST_SERVICE_EVENT(%d)", event.code);
  if (route->later && !isLaterVersion()) return;
  const bool execute = route->way == Way::Execute;
  TraceNormal(kTag, execute ? "####call POST_EXEE_EVENT(%d)" : "call POST_SERVICE_EVENT(%d)", event.code);
  host_.postEvent(route->way, event.code, event.data);
}

void EventQueue::beginBusy(int state) {
  busyFrom_ = state;
  attachState(state);
}

void EventQueue::endBusy(int state) {
  if (busyFrom_.exchange(kNotBusy) == state) attachState(state);
}
