// Old files go by the clock. A clock that is far ahead for a moment, after a flat battery or a slip of the hand, would
// make all of them old at once, so nothing goes on the first day after a pause: on the next one it still can.
#pragma once

#include <chrono>
#include <filesystem>
#include <optional>
#include <string_view>

// "20260314". Nothing for any other text, and for a day that no calendar has.
std::optional<std::chrono::sys_days> dateOf(std::string_view eightDigits);

// Whether the day before `today` that has last left something in the folder lies more than a week back. Such files and
// folders are named by their day, "20260314.log"; without one nobody can tell, and it's false.
bool mayHaveLeapt(const std::filesystem::path& folder, std::chrono::sys_days today);
