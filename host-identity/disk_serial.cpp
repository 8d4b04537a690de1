#include "host-identity/disk_serial.h"

#include <sys/stat.h>
#include <sys/sysmacros.h>

#include <algorithm>

#include "platform/files.h"
#include "platform/text.h"

namespace fs = std::filesystem;

namespace {

constexpr std::size_t kLength = 20;

// The whole disk below "/": not its partition, and not a volume that lies on it. Empty when there is none.
fs::path systemDisk(const fs::path& sysfs) {
  struct stat root{};
  std::error_code error;
  if (::stat("/", &root) != 0) return {};
  auto device = fs::canonical(sysfs / "dev/block" / formatted("%u:%u", major(root.st_dev), minor(root.st_dev)), error);
  while (!error) {
    const fs::directory_iterator below(device / "slaves", error);
    if (error || below == fs::directory_iterator()) break;
    device = fs::canonical(below->path(), error);
  }
  return fs::exists(device / "partition", error) ? device.parent_path() : device;
}

std::string lineIn(const fs::path& file) { return std::string(trimmed(readFile(file).value_or(""))); }

// Many disks tell their number only to udev.
std::string serialFromUdev(const fs::path& sysfs, const fs::path& disk) {
  constexpr std::string_view kSerial = "\nE:ID_SERIAL_SHORT=";
  const auto data = readFile(sysfs.parent_path() / "run/udev/data" / ("b" + lineIn(disk / "dev"))).value_or("");
  const auto begin = data.find(kSerial);
  if (begin == data.npos) return {};
  const auto value = begin + kSerial.size();
  return data.substr(value, data.find('\n', value) - value);
}

// One byte of two hex digits. The first is always a decimal one, as the numbers are plain text.
char fromDigits(char high, char low) {
  const int value = low >= '0' && low <= '9' ? low - '0' : (low & 0x1F) + 9;
  return static_cast<char>((high & 0x0F) << 4 | (value & 0x0F));
}

}  // namespace

std::string diskSerial(const fs::path& sysfs) {
  const auto disk = systemDisk(sysfs);
  if (disk.empty()) return {};
  for (const char* file : {"serial", "device/serial"})
    if (auto serial = lineIn(disk / file); !serial.empty()) return serial;
  return serialFromUdev(sysfs, disk);
}

std::string identitySerial(std::string_view serial) {
  if (serial.empty()) return {};
  if (serial.size() < 2 * kLength) return (std::string(serial) + ']').substr(0, kLength);
  std::string text;
  for (std::size_t i = 0; i < 2 * kLength; i += 2) text += fromDigits(serial[i], serial[i + 1]);
  return text;
}

std::string SwapSerialNumber(std::string_view serial) {
  std::string swapped(serial);
  for (std::size_t i = 1; i < swapped.size(); i += 2) std::swap(swapped[i - 1], swapped[i]);
  return swapped;
}

std::string DecodeSwappedHexSerial(std::string_view digits) {
  std::string text;
  for (std::size_t i = 0; i + 4 <= digits.size(); i += 4)
    for (const std::size_t pair : {i + 2, i})
      if (const char c = fromDigits(digits[pair], digits[pair + 1])) text += c;
  return text;
}
