// Takes answers from a device's bulk pipe, one after another. An answer may come in several transfers, and what an
// earlier exchange left in the pipe comes first.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "QelUSBDevCommDLL30/frames.h"
#include "QelUSBDevCommDLL30/waits.h"
#include "platform/usb_port.h"

class AnswerReader {
 public:
  using HeadForm = ReadHead (*)(std::span<const Byte>);

  // `headRead`: bytes of the first read of each answer.
  AnswerReader(UsbPort& port, HeadForm form, std::size_t headRead);

  // Nothing: none came in time, or it ended within its head.
  std::optional<ReadHead> next(const Deadline& end);
  // All bytes after the head. False: they broke off, or would be more than 256 MiB.
  bool takeRest(std::vector<Byte>& data, const Deadline& end);
  // Leaves out the present answer: to the end of its transfer or of its own length, whichever comes first.
  void skip(const Deadline& end);

  std::span<const Byte> firstBytes() const { return std::span(buffer_).first(came_); }
  bool timedOut() const { return last_ == Transfer::End::TimeOut; }
  int error() const;  // of the last read

 private:
  std::size_t read(std::span<Byte> room, const Deadline& end);
  bool beginsAnew(std::span<const Byte> rest);

  UsbPort& port_;
  const HeadForm form_;
  const std::size_t headRead_;
  std::array<Byte, kLongestHeadRead> buffer_{};
  std::size_t came_ = 0;
  ReadHead head_;
  Transfer::End last_ = Transfer::End::Full;
};
