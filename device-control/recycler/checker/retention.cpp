#include "device-control/recycler/checker/retention.h"

#include <algorithm>

#include "device-control/recycler/checker/job_texts.h"
#include "platform/clock_leap.h"
#include "platform/disk_room.h"
#include "platform/files.h"
#include "platform/trace.h"

namespace fs = std::filesystem;

namespace {

struct Tree {
  enum Rule {
    kByAge,
    kSparesProtected,  // the bank's own files lie there, too
    kDatedFolders,     // only the pictures in "YYYYMMDD" go
    kIntoBackup,
  };

  fs::path folder;
  std::uint32_t days;
  Rule rule = kByAge;
};

fs::path backupOf(const CQelVornProperty& options) { return options.GetBackUpPath() / "Tibrant"; }

// A move within one disk keeps the age of a file, so the backup has the same days as the tree itself.
std::vector<Tree> treesOf(const CQelVornProperty& options) {
  constexpr std::uint32_t kNoBackup = 0xFFFFFFFF;
  const auto checkerDays = options.GetBCDaysToLeft(), serialDays = options.GetSerialNumberDaysToLeft();
  std::vector<Tree> trees{{options.GetLogDir() / "Vorn/LOG", options.GetDaysToLeft()},
                          {options.GetSPSerialNoDir() / "Image", serialDays},
                          {options.GetSPSerialNoDir() / "Data", serialDays, Tree::kSparesProtected}};
  const auto addCheckerTree = [&](const fs::path& top) {
    trees.insert(trees.end(), {{top / "LOG", checkerDays},
                               {top / "IMG", checkerDays},
                               {top / "SERIALNUMBERS", serialDays},
                               {top / "P6", options.GetP6DaysToLeft()}});
  };
  addCheckerTree(checkerFolder(options, ""));
  if (options.GetSaveUKNoteImage() == 1) trees.push_back({options.GetUKImageDir(), checkerDays, Tree::kDatedFolders});
  if (options.GetSaveP6NoteSerialImage() == 1)
    trees.push_back({options.GetP6ImageDir(), checkerDays, Tree::kDatedFolders});
  if (options.GetDaysToBackUp() != kNoBackup) {
    trees.push_back({checkerFolder(options, ""), options.GetDaysToBackUp(), Tree::kIntoBackup});
    addCheckerTree(backupOf(options));
  }
  return trees;
}

// Both the age of a folder and its name must say that it is old.
void cleanDatedFolders(const Tree& tree, SystemClock::time_point now) {
  if (!isFolderToClean(tree.folder)) return;
  std::error_code error;
  for (fs::directory_iterator entry(tree.folder, error), end; !error && entry != end; entry.increment(error)) {
    const auto date = dateOf(entry->path().filename().native());
    std::error_code ignored;
    if (!date || *date > LocalTime::of(now - std::chrono::days(tree.days + 1)).date() ||
        !fs::is_directory(entry->symlink_status(ignored)) || !isOlderThan(*entry, tree.days, now))
      continue;
    Qel_DeleteOldFiles(*entry, "*.jpg", 0);
    fs::remove(*entry, ignored);  // it stays with any other file
  }
}

std::error_code write(const fs::path& file, std::string_view content) {
  constexpr mode_t kMode = 0640;
  if (!leavesFree(kKeptFromLogs, file.parent_path(), content.size()))
    return std::make_error_code(std::errc::no_space_on_device);
  const auto error = replaceFile(file, content, kMode, Flush::No);
  // The clean-up may have taken an old, empty folder from under it.
  return error == std::errc::no_such_file_or_directory ? replaceFile(file, content, kMode, Flush::No) : error;
}

}  // namespace

void CleanUpLogFolders(const CQelVornProperty& options, SystemClock::time_point now, const std::stop_token& stop) {
  Qel_MakeDirectories(options.GetLogDir());
  for (const auto& tree : treesOf(options)) {
    if (stop.stop_requested()) return;
    if (tree.rule == Tree::kDatedFolders)
      cleanDatedFolders(tree, now);
    else
      clearExpiredFiles(tree.folder, {.days = tree.days,
                                      .now = now,
                                      .sparesProtected = tree.rule == Tree::kSparesProtected,
                                      .movesTo = tree.rule == Tree::kIntoBackup ? backupOf(options) : fs::path()});
  }
}

fs::path checkerFolder(const CQelVornProperty& options, std::string_view part) {
  return options.GetLogDir() / "Tibrant" / part;
}

fs::path checkerFolder(const CQelVornProperty& options, std::string_view part, const LocalTime& time) {
  return checkerFolder(options, part) / time.text("%04d/%02d/%02d");
}

fs::path unusedName(const fs::path& file) {
  fs::path name = file;
  std::error_code ignored;
  for (int number = 2; fs::exists(name, ignored); ++number)
    name.replace_filename(formatted("%s_%d%s", file.stem().string(), number, file.extension().string()));
  return name;
}

bool Retention::save(std::string_view tag, const fs::path& file, std::string_view content) {
  const auto error = write(file, content);
  if (error) TraceError(tag, "Could not write %s: %s", file.string(), error.message());
  noteSavedFile();  // also after a failure: a full disk needs the clean-up most
  return !error;
}

void Retention::noteSavedFile() {
  if (isNewDay()) cleanUpSoon();
}

void Retention::cleanUpSoon() {
  isNewDay();
  worker_.post([this](const std::stop_token& stop) {
    const JobTrace trace(jobs::kCleanUp);
    if (!clockMayHaveLeapt()) CleanUpLogFolders(options_, SystemClock::now(), stop);
  });
}

bool Retention::isNewDay() {
  const auto today = LocalTime::now().date();
  return lastDay_.exchange(today) != today;
}
