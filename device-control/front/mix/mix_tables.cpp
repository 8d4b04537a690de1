#include "device-control/front/mix/mix_tables.h"

#include <algorithm>
#include <set>

#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"
#include "platform/files.h"

namespace fs = std::filesystem;

namespace {

constexpr auto kLoadTag = "CSimpleMix::LoadMixTableInfo", kSetTag = "CSimpleMix::SetMixTable",
               kSaveTag = "CSimpleMix::SaveMixTable";
constexpr std::string_view kMagic = "MX";

bool IsValidMixTable(const WFSCDMMIXTABLE& table) {
  const auto& header = table.lpulMixHeader;
  if (header.empty() || table.lppMixRows.empty() || table.lpszName.empty() || table.lpszName.starts_with('0'))
    return false;
  return std::ranges::all_of(table.lppMixRows, [&](const WFSCDMMIXROW& row) {
    if (row.lpusMixture.size() != header.size()) return false;
    std::uint64_t amount = 0;
    for (std::size_t i = 0; i < header.size() && amount <= row.ulAmount; ++i)
      amount += std::uint64_t{row.lpusMixture[i]} * header[i];
    return amount == row.ulAmount;
  });
}

std::string fileNameOf(const WFSCDMMIXTABLE& table) {
  constexpr std::size_t kMostOfName = 200;  // bytes: a file's name has 255
  return formatted("%d_%s.mix", table.usMixNumber, safeName(table.lpszName).substr(0, kMostOfName));
}

}  // namespace

MixTables::MixTables(fs::path folder, std::size_t algorithms) : folder_(std::move(folder)), algorithms_(algorithms) {
  TraceNormal(kLoadTag, "LoadMixTableInfo(%s)", (folder_ / "*.mix").string());
  std::set<fs::path> files;
  std::error_code error, ignored;
  for (fs::directory_iterator entry(folder_, error); !error && entry != fs::directory_iterator();
       entry.increment(error))
    if (sameText(entry->path().extension().string(), ".mix") && entry->is_regular_file(ignored))
      files.insert(entry->path());
  for (const auto& file : files) load(file);
  TraceNormal(kLoadTag, "size of Mix table: %d", entries_.size());
}

void MixTables::load(const fs::path& file) {
  const auto name = file.filename().string();
  TraceNormal(kLoadTag, "mix file={%s}", name);
  const auto content = readFile(file).value_or("");
  const auto packed = std::string_view(content).substr(std::min(kMagic.size(), content.size()));
  WFSCDMMIXTABLE table;
  if (!readJson(JsonIn::parse(packed, nullptr, false), table).empty())
    return TraceError(kLoadTag, "Failed to UnPack %s", name);
  TraceNormal(kLoadTag, "lpszName={%s}", printable(table.lpszName));
  if (isReserved(table.usMixNumber) || !IsValidMixTable(table))
    return TraceError(kLoadTag, "Invalid mix table file! %s", name);
  entries_.push_back({std::make_shared<const WFSCDMMIXTABLE>(std::move(table)), file});
}

std::vector<MixTables::Table> MixTables::all() const {
  const std::lock_guard lock(mutex_);
  std::vector<Table> tables;
  for (const auto& entry : entries_) tables.push_back(entry.table);
  return tables;
}

MixTables::Table MixTables::find(std::uint16_t number) const {
  const std::lock_guard lock(mutex_);
  for (const auto& entry : entries_)
    if (entry.table->usMixNumber == number) return entry.table;
  return nullptr;
}

// The old file gets the new content first and the new name then, so that the number has exactly one at all times.
int MixTables::set(WFSCDMMIXTABLE table) {
  const auto number = table.usMixNumber;
  if (isReserved(number)) {
    TraceWarning(kSetTag, "MixNumber(%d) reserved for a predefined mix algorithm", number);
    return xfs::kInvalidMixNumber;
  }
  if (!IsValidMixTable(table)) {
    TraceWarning(kSetTag, "Invalid mix table");
    return xfs::kInvalidMixTable;
  }
  if (!removeHidden(number)) return xfs::kInternalError;
  const auto old = std::ranges::find(entries_, number, [](const Entry& entry) { return entry.table->usMixNumber; });
  const auto named = folder_ / fileNameOf(table);
  auto file = old == entries_.end() ? named : old->file;
  removeLeftovers(file);
  if (const auto error = replaceFile(file, std::string(kMagic) + lineOf(toJson(table)))) {
    TraceError(kSaveTag, "Failed to open file with error=%d: %s", error.value(), file.string());
    return xfs::kInternalError;
  }
  if (file != named && !moveFile(file, named)) file = named;  // under its old name it loads as well

  Entry entry{std::make_shared<const WFSCDMMIXTABLE>(std::move(table)), file};
  const std::lock_guard lock(mutex_);
  if (old == entries_.end())
    entries_.push_back(std::move(entry));
  else
    *old = std::move(entry);
  return 0;
}

// Somebody may have copied in further files with this number. Under a new name the first would no longer hide them.
bool MixTables::removeHidden(std::uint16_t number) {
  const auto first = find(number);
  for (auto entry = entries_.begin(); entry != entries_.end();) {
    if (entry->table->usMixNumber != number || entry->table == first) {
      ++entry;
      continue;
    }
    std::error_code error;
    fs::remove(entry->file, error);
    if (error) {
      TraceError(kSaveTag, "Failed to remove %s: %s", entry->file.string(), error.message());
      return false;
    }
    const std::lock_guard lock(mutex_);
    entry = entries_.erase(entry);
  }
  return true;
}
