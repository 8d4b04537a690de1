#include "platform/local_time.h"

#include <ctime>

#include "platform/text.h"

using std::chrono::system_clock;

LocalTime LocalTime::now() { return of(system_clock::now()); }

LocalTime LocalTime::of(system_clock::time_point time) {
  const auto whole = std::chrono::floor<std::chrono::seconds>(time);
  const std::time_t seconds = system_clock::to_time_t(whole);
  std::tm local{};
  ::localtime_r(&seconds, &local);
  const auto rest = std::chrono::duration_cast<std::chrono::milliseconds>(time - whole);
  return {local.tm_year + 1900,          local.tm_mon + 1, local.tm_mday, local.tm_hour, local.tm_min, local.tm_sec,
          static_cast<int>(rest.count())};
}

std::chrono::sys_days LocalTime::date() const { return std::chrono::year(year) / month / day; }

std::string LocalTime::text(std::string_view format) const {
  return formatted(format, year, month, day, hour, minute, second, millisecond);
}
