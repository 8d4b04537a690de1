#include "QelTestModule/framework/base/log.h"

#include <system_error>
#include <utility>

#include "platform/files.h"

namespace fs = std::filesystem;

CTmLog::CTmLog(const fs::path& applicationFolder, Clock clock)
    : clock_(std::move(clock)), folder_(applicationFolder / "TMLog"), begin_(clock_()) {}

bool CTmLog::Log(std::string_view text) noexcept try {
  const std::lock_guard lock(mutex_);
  const LocalTime time = clock_();
  if (!folder_.empty()) follow(time);
  if (file_.empty()) return false;
  const auto room = room_.ask(file_.parent_path(), std::time(nullptr));
  if (room == RoomForLines::kNothing) return false;
  const bool isLast = room == RoomForLines::kLastLineOnly;
  std::string line = time.text("[%04d/%02d/%02d %02d:%02d:%02d.%03d] ");
  return appendToFile(file_, (line += isLast ? RoomForLines::kLastLine : text) += "\r\n") && !isLast;
} catch (...) {
  return false;
}

void CTmLog::follow(const LocalTime& time) {
  if (time.date() != begin_.date()) {
    begin_ = time, counter_ = 0;
  } else if (!file_.empty()) {
    std::error_code missing;
    const auto size = fs::file_size(file_, missing);
    if (missing || size <= fullSize_) return;
  }
  const std::string name = prefix_ + begin_.text("_%04d%02d%02d_%02d%02d%02d_") + formatted("%03d.LOG", counter_++);
  file_ = folder_ / begin_.text("%04d/%02d/%02d") / name;
}

void CTmLog::SetLogPath(const fs::path& folder) {
  const std::lock_guard lock(mutex_);
  folder_ = folder;
}

void CTmLog::SetLogFile(const std::string& prefix) {
  const std::lock_guard lock(mutex_);
  prefix_ = prefix;
}

void CTmLog::SetLogFull(const fs::path& file) {
  const std::lock_guard lock(mutex_);
  file_ = file;
}

void CTmLog::SetMaxLogSize(std::uintmax_t bytes) {
  const std::lock_guard lock(mutex_);
  fullSize_ = bytes;
}
