#include "device-control/config/value_lists.h"

#include "platform/text.h"

namespace {

constexpr std::size_t kMostEntries = 100;

std::string currencyFrom(std::string field) {
  std::erase_if(field, [](char c) { return c == ' ' || c == '\t'; });
  return field.substr(0, 3);
}

// Makes an entry of each part that has `fieldCount` fields.
template <class Entry, class Make>
std::vector<Entry> entriesFrom(std::string_view text, std::size_t fieldCount, Make make) {
  std::vector<Entry> entries;
  for (const std::string& entry : split(text, ",")) {
    const auto fields = split(entry, "/");
    if (fields.size() == fieldCount && entries.size() < kMostEntries) entries.push_back(make(fields));
  }
  return entries;
}

}  // namespace

std::vector<DispenseLimit> dispenseLimitsFrom(std::string_view text) {
  return entriesFrom<DispenseLimit>(text, 3, [](const auto& fields) {
    return DispenseLimit{currencyFrom(fields[0]), leadingNumber(fields[1]), leadingNumber(fields[2])};
  });
}

std::vector<NoteValue> noteValuesFrom(std::string_view text) {
  return entriesFrom<NoteValue>(
      text, 2, [](const auto& fields) { return NoteValue{currencyFrom(fields[0]), leadingNumber(fields[1])}; });
}
