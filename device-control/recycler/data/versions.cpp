#include "device-control/recycler/data/versions.h"

#include <algorithm>
#include <set>

#include "platform/text.h"

namespace {

std::string nameOf(const Currency& currency, bool real) {
  return printable(currency.view()) + (real ? "-REAL" : "-TEST");
}

Versions::Databases databasesOf(const SystemReply& system, std::span<const Currency> currencies,
                                std::uint32_t checkerMode) {
  constexpr std::uint32_t kTestNotes = 2;
  const bool usesReal = checkerMode != kTestNotes, keepsTestNotes = checkerMode & kTestNotes;
  Versions::Databases databases;
  std::set<std::string> served;  // names of the databases in use
  for (const auto& told : system.databases) {
    if (told.number >= std::ssize(databases)) continue;
    auto& database = databases[static_cast<std::size_t>(told.number)];
    database.version = (told.real ? "V" : "T") + told.version;
    for (const auto& note : told.notes) {
      const bool isConfigured =
          currencies.empty() || std::find(currencies.begin(), currencies.end(), note.currency) != currencies.end();
      if (isConfigured) served.insert(database.name = nameOf(note.currency, told.real));
      if (!isConfigured || (!told.real && !keepsTestNotes)) database.isUnusable = true;
    }
  }

  // A currency without a database gets a place and the lowest version, so that its file is looked for.
  for (const auto& currency : currencies) {
    const auto free = std::ranges::find(databases, Versions::Database::kNoName, &Versions::Database::name);
    if (free == databases.end() || !served.insert(nameOf(currency, usesReal)).second) continue;
    free->name = nameOf(currency, usesReal);
    free->version = usesReal ? "V000000" : "T000000";
  }
  return databases;
}

}  // namespace

std::string CheckerModel::model() const {
  std::string padded = board;
  padded.resize(4, '0');
  return padded.substr(2);
}

Versions Versions::of(const SystemReply& system, std::span<const Currency> currencies, std::uint32_t checkerMode) {
  return {.main = system.mainVersion,
          .recyclingUnit = system.recyclingUnitVersion,
          .algorithm = system.algorithmVersion,
          .extra = system.extraVersion,
          .mainBoard = system.mainBoard,
          .recyclingUnitBoard = system.recyclingUnitBoard,
          .checker = {system.effectiveCheckerBoard(), system.checkerVersion},
          .mainCpu = system.newMainCpu,
          .recyclingCpu = system.newRecyclingCpu,
          .allowsFpgaDownload = system.allowsFpgaDownload,
          .databases = databasesOf(system, currencies, checkerMode)};
}

void Versions::takeRefusal(const SystemReply& system) {
  main = system.mainVersion;
  recyclingUnit = system.recyclingUnitVersion;
  checker.application = system.checkerVersion;
  mainCpu = system.newMainCpu;
  recyclingCpu = system.newRecyclingCpu;
  databases = {};
}
