#include "device-control/support/qel_versions.h"

#include <algorithm>
#include <vector>

#include "device-control/support/qel_files.h"
#include "device-control/support/qel_registry.h"

namespace fs = std::filesystem;

namespace {

// The version characters, or an empty text.
std::string_view versionIn(std::string_view name, bool longForm) {
  const std::size_t size = longForm ? 8 : 7;
  name = name.substr(0, name.rfind('.'));
  if (name.size() < size) return {};
  const auto version = name.substr(name.size() - size);
  const bool letter = longForm || std::string_view("TVDv").find(version[0]) != std::string_view::npos;
  return letter && version.find_first_not_of("0123456789", 1) == version.npos ? version : std::string_view();
}

std::vector<fs::path> versionFiles(const fs::path& folder, std::string_view pattern, std::string_view extension,
                                   bool longForm) {
  std::vector<fs::path> files;
  const std::string names = Qel_MakePath(folder, pattern, extension).filename();
  std::error_code error;
  for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
    if (std::error_code ignored; entry->is_regular_file(ignored) && matchesPattern(*entry, names) &&
                                 Qel_IsVersionFileName(entry->path().filename().string(), longForm))
      files.push_back(*entry);
  return files;
}

bool removeFile(const fs::path& file) {
  std::error_code error;
  return fs::remove(file, error);
}

}  // namespace

bool Qel_IsVersionFileName(std::string_view name, bool longForm) { return !versionIn(name, longForm).empty(); }

bool Qel_IsNewerVersion(std::string_view fileName, std::string_view version, bool longForm) {
  const auto mine = versionIn(fileName, longForm), other = versionIn(version, longForm);
  return !mine.empty() && !other.empty() && mine > other;
}

bool Qel_IsSameVersion(std::string_view fileName, std::string_view version, bool longForm) {
  const auto mine = versionIn(fileName, longForm);
  return !mine.empty() && mine == versionIn(version, longForm);
}

bool Qel_IsNewerVersionFile(std::string_view fileName, std::string_view other, bool longForm) {
  return Qel_IsNewerVersion(fileName, other, longForm);
}

fs::path Qel_FindNewestVersionFile(const fs::path& folder, std::string_view pattern, std::string_view extension,
                                   bool deleteOthers, bool longForm) {
  const auto files = versionFiles(folder, pattern, extension, longForm);
  const auto newest = std::ranges::max_element(
      files, {}, [&](const fs::path& file) { return std::string(versionIn(file.filename().string(), longForm)); });
  if (newest == files.end()) return {};
  if (deleteOthers && isFolderToClean(folder))
    for (const fs::path& file : files)
      if (file != *newest) removeFile(file);
  return *newest;
}

int Qel_DeleteVersionFiles(const fs::path& folder, std::string_view pattern, std::string_view extension,
                           bool longForm) {
  if (!isFolderToClean(folder)) return 0;
  int all = 1;
  for (const fs::path& file : versionFiles(folder, pattern, extension, longForm)) all &= removeFile(file);
  return all;
}

void Qel_SetVersionInfo(std::string_view name, std::string_view spVersion, std::string_view epVersion,
                        std::source_location caller) {
  Qel_SetRegStringValue("SOFTWARE\\ATM\\SP_Version", name, spVersion, caller);
  Qel_SetRegStringValue("SOFTWARE\\ATM\\EP_Version", name, epVersion, caller);
}

std::string Qel_FormatVersion(std::string_view version) {
  std::string v(version.substr(0, 7));
  v.resize(7, ' ');
  return formatted("%c %c%c.%c%c.%c%c", v[0], v[1], v[2], v[3], v[4], v[5], v[6]);
}
