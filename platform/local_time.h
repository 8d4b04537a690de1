// Local date and time, read once for each event, so that the date and the time of a line belong together.
#pragma once

#include <chrono>
#include <compare>
#include <string>
#include <string_view>

struct LocalTime {
  int year = 0;
  int month = 0;
  int day = 0;
  int hour = 0;
  int minute = 0;
  int second = 0;
  int millisecond = 0;

  static LocalTime now();
  static LocalTime of(std::chrono::system_clock::time_point time);

  std::chrono::sys_days date() const;               // for reckoning with days
  std::string text(std::string_view format) const;  // documented formats: "%04d%02d%02d", fields in the order above

  auto operator<=>(const LocalTime&) const = default;
};
