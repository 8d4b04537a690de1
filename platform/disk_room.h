// The last part of a disk is left to the records on which money depends: they are written anew with each booking, and
// no note moves while they can't be. Logs and pictures stop earlier; last the trace and the toolkit's own log, which
// tell why.
#pragma once

#include <cstdint>
#include <ctime>
#include <filesystem>
#include <string_view>

constexpr std::uintmax_t kKeptFromLogs = 32 << 20, kKeptFromTrace = 16 << 20;  // bytes

// Whether so much stays free when a file of this folder, which needn't be there yet, grows by `size` bytes.
bool leavesFree(std::uintmax_t kept, const std::filesystem::path& folder, std::uintmax_t size = 0);

// For a log that gets its lines one by one.
class RoomForLines {
 public:
  static constexpr std::string_view kLastLine = "The disk is nearly full: no more lines until it has room";
  enum Answer { kLine, kLastLineOnly, kNothing };

  // Looks at the disk once a second, since that takes longer than a line.
  Answer ask(const std::filesystem::path& folder, std::time_t now);

 private:
  std::time_t measured_ = -1;
  bool hasRoom_ = true;
};
