#include "device-control/front/customer_position.h"

#include <thread>

#include "device-control/support/vorn_trace.h"

using Clock = std::chrono::steady_clock;

namespace {

constexpr auto kTag = "CQelVornDev::Run";
constexpr int kMostFailedCloses = 3;  // then the notes count as taken: nothing lies in the slot

}  // namespace

void CustomerPosition::takeOver() {
  output_ = false;
  host_.options.SetCloseShutterPending(false);
}

bool CustomerPosition::look() { return output_ && lookAtOutput(); }

bool CustomerPosition::hasSkewedNote() const {
  const auto end = Clock::now() + std::chrono::milliseconds(host_.options.GetSleep4CashInIfAutoShutter());
  while (!recycler_.CashInSkewNote(1)) {
    if (Clock::now() >= end) return false;
    std::this_thread::sleep_for(waits_.position);
  }
  return true;
}

bool CustomerPosition::close(const DeviceView::Picture& picture) {
  const bool outer = host_.options.GetSysConfigValue("OutterShutter", 1) != 0;
  const int result = recycler_.CloseShutter(outer ? 4 : 0, picture.closesByMode(), false);
  if (result == 0) {
    failedCloses_ = 0;
  } else {
    TraceError(kTag, "Failed to CloseShutter with return %d", result);
    ++failedCloses_;
  }
  return result == 0;
}

bool CustomerPosition::lookAtOutput() {
  auto picture = view_.now();
  if (picture.status.output.status != 0 || picture.status.input.hand) {
    failedCloses_ = 0;
    return false;
  }
  // A shutter that a failed open left open closes in any case.
  if (hasSkewedNote() && !host_.options.GetCloseShutterPending()) return false;
  host_.options.SetCloseShutterPending(false);
  TraceNormal(kTag, "Items have been removed");
  const bool closed = close(picture);
  picture = view_.refresh();
  const auto& slot = picture.status.output;
  if (slot.status != 0 || (slot.shutter != kShutterClosed && failedCloses_ < kMostFailedCloses)) {
    TraceNormal(kTag, "Customer dropped items");
    if (slot.shutter == kShutterOpen)
      TraceNormal(kTag, "Shutter already opened!");
    else
      failedCloses_ = 0;
    recycler_.OpenShutter(0, false);
    return false;
  }
  events_.attach(309, JsonOut{{"fwPosition", 0}});
  if (host_.options.GetSystemEvent() & 1) events_.attachState(picture.status.device);
  events_.setDispensing(false);
  output_ = false;
  failedCloses_ = 0;
  if (closed) recycler_.Ready();
  view_.refresh();
  return true;
}
