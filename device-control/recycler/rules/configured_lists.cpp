#include "device-control/recycler/rules/configured_lists.h"

#include "device-control/support/vorn_trace.h"

namespace {

constexpr std::size_t kMost = 260;

}  // namespace

std::vector<Currency> currenciesFrom(std::string_view text) {
  std::vector<Currency> currencies;
  for (const auto& token : split(text, ","))
    if (token.size() == 3 && currencies.size() < kMost) currencies.emplace_back(token);
  return currencies;
}

std::vector<DeviceNote> rejectNotesFrom(std::string_view text) {
  std::vector<DeviceNote> notes;
  for (const auto& token : split(text, ",")) {
    const auto numbers = split(token, "/");
    if (numbers.size() != 4 || notes.size() == kMost) continue;
    const auto byte = [&](int place) { return static_cast<Byte>(leadingNumber(numbers[place])); };
    DeviceNote note;
    note.code = {{byte(0), byte(1), byte(2)}};
    note.number = byte(3);
    TraceAlways("CMarsk::CMarsk", "##RejectNote Info-NationCode:%d Series:%d Index:%d Count:%d", byte(0), byte(1),
                byte(2), byte(3));
    notes.push_back(note);
  }
  return notes;
}

bool areOtherCurrencies(const std::vector<Currency>& configured, const OPERATIONINFO& record) {
  if (configured.empty() || record.currencies != static_cast<std::int64_t>(configured.size())) return false;
  for (const auto& currency : configured)
    for (std::size_t i = 0; i + 1 < record.noteTypes.size(); ++i)
      if (record.noteTypes[i].currency == currency) {
        TraceAlways("CMarsk::IsChangedConfigedCurrency", "## Find Configed currency: %s - Last Configed currency: %s",
                    printable(currency), printable(record.noteTypes[i].currency));
        return false;
      }
  return true;
}
