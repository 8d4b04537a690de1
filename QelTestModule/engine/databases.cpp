#include "QelTestModule/engine/databases.h"

#include <algorithm>
#include <mutex>

#include "QelTestModule/engine/test_module.h"
#include "QelTestModule/framework/base/data_model.h"
#include "platform/text.h"

namespace {

constexpr Byte kDownloadCode = 'D', kDelete = 8;

const CTmNoteData& notes() { return CTmDataModel::GetInstance()->notes; }

}  // namespace

std::optional<NoteDatabase> databaseAt(const DatabaseRules& rules, std::span<const Byte> answer, int row) {
  const auto at = [&](const DatabaseRules::Column& column) {
    return static_cast<Byte>(numberAt(answer, column.place + column.step * static_cast<std::size_t>(row), 1));
  };
  const int rows = rules.count != 0 ? static_cast<int>(numberAt(answer, rules.count, 1)) : rules.rows;
  if (row < 0 || row >= rows) return std::nullopt;
  if (rules.present.place != 0 && (rules.filled ? at(rules.present) != rules.filled : at(rules.present) == 0))
    return std::nullopt;
  const auto version = rules.version.place + rules.version.step * static_cast<std::size_t>(row);
  return NoteDatabase{.number = rules.number.place != 0 ? at(rules.number) : row + 1,
                      .version = filledIn({"##.##.##", version}, answer),
                      .real = rules.real.place == 0 || at(rules.real) != 0,
                      .country = at(rules.country)};
}

std::optional<NoteDatabase> CQelTestModule_BL::databaseOfChecker(int row) const {
  const auto* answer = versionAnswerOf(checker_);
  return answer ? databaseAt(checker_.row->databases, answer->bytes(), row) : std::nullopt;
}

int CQelTestModule_BL::GetStatusDBonBC(int row, int& database, std::string& nation, std::string& version,
                                       std::string& type, std::string& currency) const {
  const std::shared_lock inUse(life_);
  const auto found = databaseOfChecker(row);
  if (!found) return 0;
  database = found->number;
  nation = notes().GetNationName(found->country);
  if (nation.empty()) nation = formatted("Unknown (%d)", int(found->country));
  version = found->version;
  type = found->real ? "REAL" : "TEST";
  currency = notes().GetCurrency(found->country);
  return 1;
}

int CQelTestModule_BL::CanDeleteDBonBC() const {
  const std::shared_lock inUse(life_);
  return checker_.row && checker_.row->databases.deletion != 0;
}

int CQelTestModule_BL::DeleteDBonBC(Byte database) {
  constexpr Byte kLast = 10;
  const std::shared_lock inUse(life_);
  const auto place = checker_.store ? checker_.row->databases.deletion : 0;
  if (place == 0 || database > kLast) return 0;
  const auto* command = checker_.store->findCommand('A', kDownloadCode, kDelete);
  if (!command) return 0;
  std::unique_lock filling(filling_);
  command->record->clear();
  putNumber(command->bytes(), place, 1, kDelete);
  putNumber(command->bytes(), place + 1, 1, database);
  return send(kSubUnit, {'A', kDownloadCode, kDelete, database}, std::move(filling));
}

// "USD REAL", also as part of a file's name: the database of the first currency that it holds.
std::string CQelTestModule_BL::databaseVersion(std::string_view name) const {
  if (!checker_.row->databases.named) return {};
  const auto holds = [&](std::string_view part) { return name.find(part) != name.npos; };
  const auto currencies = notes().GetCurrencyList();
  const auto currency = std::ranges::find_if(currencies, holds);
  if (currency == currencies.end()) return {};
  for (int row = 0; row < checker_.row->databases.rows; ++row)
    if (const auto found = databaseOfChecker(row);
        found && found->real == holds("REAL") && notes().GetCurrency(found->country) == *currency)
      return (found->real ? "V" : "T") + found->version;
  return {};
}

int CQelTestModule_BL::GetCountryNameByArray(std::vector<std::string>& countries) const {
  countries = notes().GetCountries();
  return static_cast<int>(countries.size());
}

std::string CQelTestModule_BL::GetNationNameByCurrency(const std::string& currency) const {
  return notes().GetCurrency2NationName(currency);
}
