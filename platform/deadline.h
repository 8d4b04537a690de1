// A time limit that several steps share.
#pragma once

#include <algorithm>
#include <chrono>

constexpr auto kNoLimit = std::chrono::milliseconds(-1);

class Deadline {
 public:
  using Time = std::chrono::milliseconds;

  explicit Deadline(Time limit) : end_(limit < Time(0) ? Clock::time_point::max() : Clock::now() + limit) {}
  bool passed() const { return Clock::now() >= end_; }
  // At least 1 ms, since 0 means "no limit" to a USB port. Without a limit some centuries.
  Time left() const { return std::max(Time(1), std::chrono::ceil<Time>(end_ - Clock::now())); }

 private:
  using Clock = std::chrono::steady_clock;
  Clock::time_point end_;
};
