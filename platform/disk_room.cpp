#include "platform/disk_room.h"

#include <utility>

namespace fs = std::filesystem;

bool leavesFree(std::uintmax_t kept, const fs::path& folder, std::uintmax_t size) {
  for (auto there = folder; there.has_relative_path(); there = there.parent_path()) {
    std::error_code missing;
    const auto disk = fs::space(there, missing);
    if (!missing) return disk.capacity == 0 || disk.available >= kept + size;  // some tell no sizes
  }
  return true;
}

RoomForLines::Answer RoomForLines::ask(const fs::path& folder, std::time_t now) {
  const bool hadRoom = hasRoom_;
  if (std::exchange(measured_, now) != now) hasRoom_ = leavesFree(kKeptFromTrace, folder);
  return hasRoom_ ? kLine : hadRoom ? kLastLineOnly : kNothing;
}
