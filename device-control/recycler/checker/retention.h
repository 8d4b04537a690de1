// Logs, pictures and lists of serial numbers are saved through here, and go by themselves when they are old: at the
// start, and with the first file of each new day. Any thread may call.
#pragma once

#include <atomic>
#include <filesystem>
#include <string_view>

#include "device-control/config/qel_vorn_property.h"
#include "device-control/support/qel_files.h"
#include "platform/worker.h"

// Deletes what has outlived the days of its tree, and moves the bill checker's files into their backup.
void CleanUpLogFolders(const CQelVornProperty& options, SystemClock::time_point now, const std::stop_token& stop = {});

// The bill checker's tree, or one of its parts: "LOG", "IMG", "P6". With a time, the folder of that day in it.
std::filesystem::path checkerFolder(const CQelVornProperty& options, std::string_view part);
std::filesystem::path checkerFolder(const CQelVornProperty& options, std::string_view part, const LocalTime& time);

// `file`, or when that exists "NAME_2.EXTENSION" and so on.
std::filesystem::path unusedName(const std::filesystem::path& file);

class Retention {
 public:
  explicit Retention(const CQelVornProperty& options) : options_(options) {}

  // Whole or absent, also after a kill; a power cut may lose it. False, with an error line under `tag`: absent.
  // The last megabytes of a disk count as taken.
  bool save(std::string_view tag, const std::filesystem::path& file, std::string_view content);
  void noteSavedFile();  // for one that was written some other way
  void cleanUpSoon();

 private:
  bool isNewDay();

  const CQelVornProperty& options_;
  std::atomic<std::chrono::sys_days> lastDay_{};
  Worker worker_;
};
