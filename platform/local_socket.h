// Stream sockets in the file system, for the simulated devices and for the service. A path may be longer than
// the 107 characters that a socket address holds.
#pragma once

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <span>
#include <string>

#include "platform/event.h"
#include "platform/files.h"

class LocalSocket {
 public:
  LocalSocket() = default;
  explicit LocalSocket(Descriptor connected) : descriptor_(std::move(connected)) {}

  // Both give an empty socket on failure; errno tells why. A socket file that nobody serves is replaced.
  static LocalSocket connect(const std::filesystem::path& path);
  static LocalSocket listen(const std::filesystem::path& path, mode_t mode = 0600);
  LocalSocket accept() const;  // waits; empty after `shutDown`

  explicit operator bool() const { return static_cast<bool>(descriptor_); }
  int descriptor() const { return descriptor_.get(); }

  // The whole span, or false: the other side is gone, or the time is over.
  bool write(std::span<const std::uint8_t> bytes) const;
  bool read(std::span<std::uint8_t> bytes, std::chrono::milliseconds limit = kNoLimit) const;
  void shutDown() const;  // ends the waits of other threads on this socket
  void close() { descriptor_.close(); }

 private:
  Descriptor descriptor_;
};
