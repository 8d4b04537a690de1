#include "device-control/recycler/operations/ticker.h"

#include <algorithm>

void Ticker::every(std::chrono::milliseconds period, const char* name, std::function<void()> job) {
  worker_.stopJobs({});  // however long that takes
  jobs_.push_back({period, name, std::move(job), Clock::now()});
  worker_.post([this](const std::stop_token& stop) { tick(stop); });
}

const char* Ticker::stop(std::chrono::milliseconds limit) {
  const bool inTime = worker_.stopJobs(limit);
  jobs_.clear();
  return inTime ? nullptr : last_;
}

void Ticker::tick(const std::stop_token& stop) {
  for (;;) {
    auto& next = *std::ranges::min_element(jobs_, {}, &Job::due);
    const auto wait = std::chrono::ceil<std::chrono::milliseconds>(next.due - Clock::now());
    if (stop.stop_requested() || (wait.count() > 0 && !pause(stop, wait))) return;
    last_ = next.name;
    next.run();
    next.due = Clock::now() + next.period;
  }
}
