// Stands in for the FSN library, and writes down what it gets. fsn_stand_in.h tells how.
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>

#include "device-control/recycler/serials/fsn_library.h"

namespace {

std::ofstream calls() {
  return std::ofstream(std::filesystem::path(std::getenv("QEL_ROOT")) / "fsn-calls.txt", std::ios::app);
}

}  // namespace

int MakeFSNFile(const char* path, int append, const void* head, std::uint32_t count, const void* records) {
  calls() << (append ? "append " : "begin ") << count << ';';
  if (std::filesystem::remove(std::filesystem::path(std::getenv("QEL_ROOT")) / "fsn-fails")) return 1;
  std::ofstream file(path, append ? std::ios::app : std::ios::trunc);
  if (!append) file.write(static_cast<const char*>(head), 32);
  file.write(static_cast<const char*>(records), count * 1644);
  return file.flush() ? 0 : 1;
}

int GetDotMatrix(const void* fieldData, char* text, int reverse) {
  const auto* data = static_cast<const unsigned char*>(fieldData);
  std::snprintf(text, 2561, "%s%02x..%02x", reverse ? "reversed " : "", data[0], data[10'239]);
  return 0;
}

int GetDotMatrixEx(const void* fieldData, void* glyph, int) {
  std::memcpy(glyph, fieldData, 1536);
  return 0;
}

int DeleteFSNData(const char* folder, std::uint32_t days) {
  calls() << "delete " << std::filesystem::path(folder).filename().string() << ' ' << days << ';';
  return 0;
}
