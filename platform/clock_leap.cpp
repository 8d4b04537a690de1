#include "platform/clock_leap.h"

#include <algorithm>

#include "platform/text.h"

namespace fs = std::filesystem;
using std::chrono::sys_days;

std::optional<sys_days> dateOf(std::string_view eightDigits) {
  if (eightDigits.size() != 8 || eightDigits.find_first_not_of("0123456789") != eightDigits.npos) return std::nullopt;
  const int number = leadingNumber(eightDigits);
  const auto month = static_cast<unsigned>(number / 100 % 100), day = static_cast<unsigned>(number % 100);
  const auto date = std::chrono::year(number / 10000) / month / day;
  return date.ok() ? std::optional<sys_days>(date) : std::nullopt;
}

bool mayHaveLeapt(const fs::path& folder, sys_days today) {
  constexpr std::chrono::days kLongestPause{7};
  std::optional<sys_days> last;
  std::error_code error;
  for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
    if (const auto date = dateOf(entry->path().stem().native()); date && *date < today)
      last = std::max(last.value_or(*date), *date);
  return last && today - *last > kLongestPause;
}
