// A time limit that several steps share.
#pragma once

#include <algorithm>
#include <chrono>

constexpr auto kNoLimit = std::chrono::milliseconds(-1);

class Deadline {
 public:
  using Time = std::chrono::milliseconds;

  explicit Deadline(Time limit) : end_(Clock::now() + (limit < Time(0) ? kForEver : std::min(limit, kForEver))) {}
  bool passed() const { return Clock::now() >= end_; }
  // At least 1 ms, since 0 means "no limit" to a USB port.
  Time left() const { return std::max(Time(1), std::chrono::ceil<Time>(end_ - Clock::now())); }

 private:
  using Clock = std::chrono::steady_clock;
  static constexpr Time kForEver = std::chrono::years(100);

  Clock::time_point end_;
};
