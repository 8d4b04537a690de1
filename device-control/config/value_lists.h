// Lists that stand in one text of the settings: "CNY/100/50,CNY/50/80".
#pragma once

#include <string>
#include <string_view>
#include <vector>

struct DispenseLimit {
  std::string currency;  // three characters
  int value = 0;
  int limit = 0;  // notes of this value in one dispense
  bool operator==(const DispenseLimit&) const = default;
};

struct NoteValue {
  std::string currency;
  int value = 0;
  bool operator==(const NoteValue&) const = default;
};

// An entry with another number of fields is skipped, a number without digits is 0, and 100 entries are the most.
std::vector<DispenseLimit> dispenseLimitsFrom(std::string_view text);
std::vector<NoteValue> noteValuesFrom(std::string_view text);
