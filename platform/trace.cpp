#include "platform/trace.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <chrono>
#include <ctime>
#include <filesystem>
#include <mutex>
#include <utility>

#include "platform/clock_leap.h"
#include "platform/disk_room.h"
#include "platform/files.h"
#include "platform/local_time.h"
#include "platform/text.h"

namespace fs = std::filesystem;

namespace {

constexpr auto kKept = std::chrono::hours(24 * 30);

fs::path folderBelow(const fs::path& root) { return root / "Oscavel/Trace"; }

// The open file of the present day, and the second that was last written out as text.
struct TraceFile {
  std::mutex mutex;
  std::string root;
  int day = -1;
  fs::path folder;
  Descriptor file;
  bool isTorn = false;
  std::time_t looked = -1;
  RoomForLines room;
  std::time_t second = -1;
  std::tm local{};
  char time[32] = "";

  void follow(const fs::path& presentRoot) {
    const int today = local.tm_year * 366 + local.tm_yday;
    if (day == today && root == presentRoot.native()) return;
    root = presentRoot.native(), day = today, looked = -1, room = {};
    folder = folderBelow(presentRoot);
    std::error_code ignored;
    fs::create_directories(folder, ignored);
    const auto name = formatted("%04d%02d%02d.log", local.tm_year + 1900, local.tm_mon + 1, local.tm_mday);
    file = Descriptor(::open((folder / name).c_str(), O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, 0640));
    if (!file) day = -1;  // try again with the next line
    removeOld();
  }

  // Once a second: it may have been deleted by somebody who needed the space.
  void lookForFile(std::time_t now) {
    struct stat status{};
    if (::fstat(file.get(), &status) != 0 || status.st_nlink == 0) {
      day = -1;
      follow(root);
    }
    looked = now;
  }

  void removeOld() const {
    if (clockMayHaveLeapt()) return;
    std::error_code ignored;
    const auto limit = fs::file_time_type::clock::now() - kKept;
    for (fs::directory_iterator entry(folder, ignored), end; !ignored && entry != end; entry.increment(ignored))
      if (std::error_code error; entry->path().extension() == ".log" && entry->last_write_time(error) < limit && !error)
        fs::remove(entry->path(), error);
  }
};

}  // namespace

bool clockMayHaveLeapt() { return mayHaveLeapt(folderBelow(installationRoot()), LocalTime::now().date()); }

void traceLine(std::string_view component, std::string_view subComponent, std::string_view level, std::string_view tag,
               std::string_view text) noexcept try {
  static auto& trace = *new TraceFile;  // outlives every static object that traces in its destructor
  timespec now{};
  ::clock_gettime(CLOCK_REALTIME, &now);

  const std::lock_guard lock(trace.mutex);
  if (now.tv_sec != trace.second) {
    trace.second = now.tv_sec;
    ::localtime_r(&now.tv_sec, &trace.local);
    std::strftime(trace.time, sizeof trace.time, "%Y-%m-%d %H:%M:%S.", &trace.local);
  }
  trace.follow(installationRoot());
  if (trace.file && trace.looked != now.tv_sec) trace.lookForFile(now.tv_sec);
  if (!trace.file) return;
  const auto room = trace.room.ask(trace.folder, now.tv_sec);
  if (room == RoomForLines::kNothing) return;
  if (room == RoomForLines::kLastLineOnly) level = "ERROR", tag = "Trace", text = RoomForLines::kLastLine;

  std::string line;
  line.reserve(64 + component.size() + subComponent.size() + level.size() + tag.size() + text.size());
  if (trace.isTorn) line += '\n';
  line += trace.time;
  for (int digit = 100'000'000; digit > 100'000; digit /= 10) line += static_cast<char>('0' + now.tv_nsec / digit % 10);
  for (const auto field : {component, subComponent, level, tag, text}) (line += '\t') += field;
  while (line.ends_with('\n') || line.ends_with('\r')) line.pop_back();
  line += '\n';
  // A full disk takes a part of a line: the next one must not go on in the middle of it.
  const ssize_t written = ::write(trace.file.get(), line.data(), line.size());
  trace.isTorn = written > 0 ? written < std::ssize(line) : trace.isTorn;
} catch (...) {
}
