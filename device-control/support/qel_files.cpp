#include "device-control/support/qel_files.h"

#include <fcntl.h>
#include <fnmatch.h>
#include <sys/stat.h>

#include <algorithm>
#include <functional>

#include "device-control/support/qel_trace.h"
#include "platform/files.h"
#include "platform/ini_file.h"

namespace fs = std::filesystem;

namespace {

fs::path thisProgram() {
  std::error_code ignored;
  return fs::read_symlink("/proc/self/exe", ignored);
}

// The birth, where the file system knows it: the last change of a folder moves with each removal inside it.
SystemClock::time_point ageFrom(const fs::path& path) {
  struct statx status{};
  if (::statx(AT_FDCWD, path.c_str(), AT_SYMLINK_NOFOLLOW, STATX_BTIME | STATX_MTIME, &status) != 0)
    return SystemClock::now();  // gone: nothing to delete
  const auto& time = status.stx_mask & STATX_BTIME ? status.stx_btime : status.stx_mtime;
  return SystemClock::from_time_t(time.tv_sec);
}

struct Cleaning {
  enum Fate { kStays, kIsWalked, kGoes };  // a folder is walked before it goes, and stays unless it is empty

  std::function<Fate(const fs::path& path, const fs::file_status& status)> fateOf;
  bool allDeleted = true;

  // With a `backup`, files move there.
  void clean(const fs::path& folder, const fs::path& backup = {}) {
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
      const fs::path& path = entry->path();
      std::error_code failure;
      const auto status = entry->symlink_status(failure);
      const auto fate = fateOf(path, status);
      const auto target = backup.empty() ? backup : backup / path.filename();
      const bool isFolder = fs::is_directory(status);
      if (isFolder && fate != kStays) clean(path, target);
      if (fate != kGoes) continue;
      if (isFolder || target.empty())
        fs::remove(path, failure);
      else
        failure = moveFile(path, target);
      if (failure && !(isFolder && failure == std::errc::directory_not_empty)) report(path, failure);
    }
    if (error) report(folder, error);
  }

  void report(const fs::path& path, const std::error_code& error) {
    allDeleted = false;
    Qel_TraceLog(1, "COMMON", "SP", "ERROR", "Qel_DeleteOldFiles()", "Could not delete %s: %s", path.string(),
                 error.message());
  }
};

}  // namespace

fs::path Qel_MakePath(const fs::path& base, std::string_view name, std::string_view extension) {
  std::string file(name);
  if (!extension.empty() && !extension.starts_with('.')) file += '.';
  file += extension;
  return installationRoot() / base / file;
}

std::string Qel_GetPathPart(const fs::path& path, int part) {
  if (part == 1) return path.parent_path();
  if (part == 2) return path.stem();
  const std::string extension = path.extension();
  return part == 0 && !extension.empty() ? extension.substr(1) : "";
}

int Qel_MakeDirectories(const fs::path& folder) {
  std::error_code error;
  if (folder.is_absolute()) fs::create_directories(folder, error);
  return folder.is_absolute() && !error;
}

std::string Qel_GetModuleBaseName() { return thisProgram().stem(); }
std::string Qel_GetModuleFolder() { return thisProgram().parent_path(); }

int Qel_SaveToFile(const fs::path& file, std::span<const Byte> data) {
  const auto error = replaceFile(file, textOf(data));
  if (error)
    Qel_TraceLog(4, "COMMON", "SP", "INFORMATION", "Qel_SaveToFile()", "Fail to create the file.[%s][%d]",
                 file.string(), error.value());
  return !error && !data.empty();
}

int Qel_SaveDatedFile(const fs::path& base, std::string_view name, std::string_view extension,
                      std::span<const Byte> data, const LocalTime& now) {
  const std::string file = std::string(name) + now.text("_%04d%02d%02d_%02d%02d%02d");
  return Qel_SaveToFile(Qel_MakePath(base / now.text("%04d/%02d/%02d"), file, extension), data);
}

int Qel_DaysSince(SystemClock::time_point now, SystemClock::time_point then) {
  return std::max(0, static_cast<int>(std::chrono::floor<std::chrono::days>(now - then).count()));
}

int Qel_DeleteOldFiles(const fs::path& folder, const std::string& pattern, int days, SystemClock::time_point now) {
  if (!isFolderToClean(folder)) return 0;
  bool anyMatch = false;
  Cleaning cleaning{[&](const fs::path& path, const fs::file_status&) {
    if (!matchesPattern(path, pattern)) return Cleaning::kStays;
    anyMatch = true;
    return days == 0 || Qel_DaysSince(now, ageFrom(path)) > days ? Cleaning::kGoes : Cleaning::kStays;
  }};
  cleaning.clean(folder);
  return anyMatch && cleaning.allDeleted;
}

int Qel_DeleteAllFiles(const fs::path& folder) { return Qel_DeleteOldFiles(folder, "*.*", 0); }

bool isOlderThan(const fs::path& path, std::uint32_t days, SystemClock::time_point now) {
  return static_cast<std::uint32_t>(Qel_DaysSince(now, ageFrom(path))) > days;
}

void clearExpiredFiles(const fs::path& folder, const Expiry& expiry) {
  std::error_code ignored;
  if (!isFolderToClean(folder) || !fs::is_directory(folder, ignored)) return;
  Cleaning cleaning{[&](const fs::path& path, const fs::file_status& status) {
    // A part of the tree that lies on another disk: without its link, new files would fill this one.
    if (!expiry.movesTo.empty() && fs::is_symlink(status)) return Cleaning::kStays;
    if (expiry.sparesProtected) {
      if (fs::is_directory(status)) return Cleaning::kGoes;
      const bool isReadOnly = (status.permissions() & fs::perms::owner_write) == fs::perms::none;
      if (isReadOnly || path.filename().string().starts_with('.')) return Cleaning::kStays;
    }
    return isOlderThan(path, expiry.days, expiry.now) ? Cleaning::kGoes : Cleaning::kIsWalked;
  }};
  cleaning.clean(folder, expiry.movesTo);
}

std::string Qel_GetProfileString(std::string_view section, std::string_view key, std::string_view otherwise,
                                 const fs::path& file) {
  return IniFile::load(file).get(section, key, otherwise);
}

int Qel_GetProfileInt(std::string_view section, std::string_view key, int otherwise, const fs::path& file) {
  const auto text = IniFile::load(file).get(section, key);
  return text ? leadingNumber(*text) : otherwise;
}

int Qel_WriteProfileString(std::string_view section, std::string_view key, std::string_view text,
                           const fs::path& file) {
  return !IniFile::write(file, section, key, text);
}

bool isFolderToClean(const fs::path& folder) {
  const fs::path normal = folder.lexically_normal();
  return normal.is_absolute() && normal != "/";
}

bool matchesPattern(const fs::path& file, const std::string& pattern) {
  const std::string name = file.filename();
  return pattern == "*.*" || ::fnmatch(pattern.c_str(), name.c_str(), FNM_CASEFOLD) == 0;
}
