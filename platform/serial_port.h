// A serial line in raw mode: eight-bit characters as they come, no flow control, no echo. Several processes may open
// one line, and then who talks to a device holds its lock; or one has it alone.
#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <span>
#include <string_view>

#include "platform/event.h"
#include "platform/files.h"

class SerialPort {
 public:
  // The numbers of parity and stop bits are those that settings hold.
  struct Line {
    enum Parity { kNone = 0, kOdd = 1, kEven = 2 };
    enum StopBits { kOne = 0, kTwo = 2 };

    int baud = 9600;
    int dataBits = 8;
    int parity = kNone;
    int stopBits = kOne;
  };

  // "COM3" is the third port, /dev/ttyS2; a name that begins with '/' is a path. While QEL_USB_BUS is set, it is
  // the entry of that name in that folder.
  static std::filesystem::path pathOf(std::string_view name);

  // False: errno tells why, EINVAL for line settings that don't exist, EBUSY when another has the line alone.
  enum class Sharing { Shared, Alone };
  bool open(std::string_view name, const Line& line, Sharing sharing = Sharing::Shared);
  void close() { descriptor_.close(); }
  bool isOpen() const { return static_cast<bool>(descriptor_); }
  int descriptor() const { return descriptor_.get(); }

  // The whole span, or false: errno is 0 when the time is over, ECANCELED when `stop` was set.
  bool write(std::span<const std::uint8_t> bytes, std::chrono::milliseconds limit, const Event* stop = nullptr);
  // Waits for the first byte and takes what is there then. 0: none came in time (errno is 0), or the line failed.
  std::size_t read(std::span<std::uint8_t> room, std::chrono::milliseconds limit);
  void dropInput();
  void dropOutput();

 private:
  Descriptor descriptor_;
};
