// The text log of the whole toolkit: one file a day, a further one when it grows too large. Lines of all threads and
// processes stay whole. No file stays open between lines, so other programs can read it at any time.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <mutex>
#include <string>
#include <string_view>

#include "platform/disk_room.h"
#include "platform/local_time.h"
#include "platform/text.h"

class CTmLog {
 public:
  using Clock = std::function<LocalTime()>;

  // TMLog/2026/03/14/TMLOG_20260314_081502_000.LOG below the folder. Nothing is made before the first line.
  explicit CTmLog(const std::filesystem::path& applicationFolder, Clock clock = LocalTime::now);
  // Writes to the file of SetLogFull and never changes it.
  CTmLog() = default;

  // printf-style; a text without arguments is written as it stands. False: the line is lost.
  bool Log(std::string_view text) noexcept;
  template <class... Arguments>
  bool Log(std::string_view format, const Arguments&... arguments) noexcept {
    return Log(std::string_view(formatted(format, arguments...)));
  }
  template <class... Arguments>
  bool LogD(std::string_view, const Arguments&...) noexcept {
    return true;  // lines for developers are not kept
  }

  void SetLogPath(const std::filesystem::path& folder);  // this and the prefix count from the next file on
  void SetLogFile(const std::string& prefix);
  void SetLogFull(const std::filesystem::path& file);  // until the next change of file
  void SetMaxLogSize(std::uintmax_t bytes);

 private:
  void follow(const LocalTime& time);

  Clock clock_ = LocalTime::now;
  std::mutex mutex_;
  std::filesystem::path folder_;
  std::string prefix_ = "TMLOG";
  std::filesystem::path file_;
  LocalTime begin_;  // of the day's first file; names all of them
  int counter_ = 0;
  RoomForLines room_;
  std::uintmax_t fullSize_ = 10 * 1024 * 1024;
};
