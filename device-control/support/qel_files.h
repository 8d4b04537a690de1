// Files, folders and INI profiles for the service-provider programs. Operations that return int give 1 for success
// and 0 for failure.
//
// QelVorn itself uses only `Qel_MakePath`, `Qel_MakeDirectories`, `Qel_DeleteOldFiles` and `Qel_DeleteAllFiles`.
//
// What deletes takes only an absolute folder below "/", and a link goes without what it points to.
#pragma once

#include <chrono>
#include <filesystem>
#include <span>
#include <string>
#include <string_view>

#include "platform/bytes.h"
#include "platform/local_time.h"
#include "platform/named_lock.h"
#include "platform/text.h"

// BASE/NAME.EXTENSION; the extension may have its dot or be empty. A relative base hangs under the installation root.
std::filesystem::path Qel_MakePath(const std::filesystem::path& base, std::string_view name,
                                   std::string_view extension);
std::string Qel_GetPathPart(const std::filesystem::path& path, int part);  // 0 extension, 1 folder, 2 name
int Qel_MakeDirectories(const std::filesystem::path& folder);              // refuses a relative one
std::string Qel_GetModuleBaseName();                                       // of the running program
std::string Qel_GetModuleFolder();

int Qel_SaveToFile(const std::filesystem::path& file, std::span<const Byte> data);  // 0 also when there is no data
// BASE/2026/03/14/NAME_20260314_081500.EXTENSION
int Qel_SaveDatedFile(const std::filesystem::path& base, std::string_view name, std::string_view extension,
                      std::span<const Byte> data, const LocalTime& now = LocalTime::now());

using SystemClock = std::chrono::system_clock;
int Qel_DaysSince(SystemClock::time_point now, SystemClock::time_point then);  // whole days, 0 for the future
// Deletes what matches and is more than `days` whole days old, with 0 days all of it. A sub-folder that matches and
// is old enough is cleaned the same way and goes when it is empty. The age counts from the birth of a file.
// 0 when nothing matches, or when something could not be deleted; the rest goes all the same.
int Qel_DeleteOldFiles(const std::filesystem::path& folder, const std::string& pattern, int days,
                       SystemClock::time_point now = SystemClock::now());
int Qel_DeleteAllFiles(const std::filesystem::path& folder);

// The stricter rule for what is kept on purpose: only a file whose age is above the days goes, so 0 keeps today's and
// the largest number all. Every sub-folder is walked, and goes when it is empty and as old.
struct Expiry {
  std::uint32_t days;
  SystemClock::time_point now;
  bool sparesProtected = false;        // read-only and hidden files stay; an empty folder goes at any age
  std::filesystem::path movesTo = {};  // files aren't deleted, but get the same place in this tree
};
bool isOlderThan(const std::filesystem::path& path, std::uint32_t days, SystemClock::time_point now);
// What can't be done leaves an error line, and the rest goes all the same. A missing folder is none.
void clearExpiredFiles(const std::filesystem::path& folder, const Expiry& expiry);

std::string Qel_GetProfileString(std::string_view section, std::string_view key, std::string_view otherwise,
                                 const std::filesystem::path& file);
int Qel_GetProfileInt(std::string_view section, std::string_view key, int otherwise, const std::filesystem::path& file);
int Qel_WriteProfileString(std::string_view section, std::string_view key, std::string_view text,
                           const std::filesystem::path& file);
inline int Qel_WriteProfileInt(std::string_view section, std::string_view key, int number,
                               const std::filesystem::path& file) {
  return Qel_WriteProfileString(section, key, std::to_string(number), file);
}
template <class... Arguments>
int Qel_WriteProfileFormat(std::string_view section, std::string_view key, const std::filesystem::path& file,
                           std::string_view format, const Arguments&... arguments) {
  return Qel_WriteProfileString(section, key, formatted(format, arguments...), file);
}

// A lock that all processes share; it is made by whoever comes first.
inline NamedLock Qel_CreateGlobalMutex(std::string_view name) { return NamedLock("Global\\" + std::string(name)); }
inline NamedLock Qel_OpenGlobalMutex(std::string_view name) { return Qel_CreateGlobalMutex(name); }

// For operations that delete by pattern: whether the folder may be cleaned, and whether a file matches.
bool isFolderToClean(const std::filesystem::path& folder);
bool matchesPattern(const std::filesystem::path& file, const std::string& pattern);  // "*.*" matches every name
