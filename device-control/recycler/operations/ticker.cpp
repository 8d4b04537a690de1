#include "device-control/recycler/operations/ticker.h"

#include <algorithm>

void Ticker::every(std::chrono::milliseconds period, std::function<void()> job) {
  worker_.stopJobs({});  // however long that takes
  jobs_.push_back({period, std::move(job), Clock::now()});
  worker_.post([this](const std::stop_token& stop) { tick(stop); });
}

bool Ticker::stop(std::chrono::milliseconds limit) {
  const bool inTime = worker_.stopJobs(limit);
  jobs_.clear();
  return inTime;
}

void Ticker::tick(const std::stop_token& stop) {
  for (;;) {
    auto& next = *std::ranges::min_element(jobs_, {}, &Job::due);
    const auto wait = std::chrono::ceil<std::chrono::milliseconds>(next.due - Clock::now());
    if (stop.stop_requested() || (wait.count() > 0 && !pause(stop, wait))) return;
    next.run();
    next.due = Clock::now() + next.period;
  }
}
