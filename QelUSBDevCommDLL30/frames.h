// The frames on the wire: control requests, and the heads of commands and answers on the bulk pipes.
// All numbers are little-endian.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string>

#include "QelUSBDevCommDLL30/dev_comm.h"
#include "platform/bytes.h"

constexpr std::size_t kLongestData = 14'320;          // of a command
constexpr std::size_t kLongestFirmware = 16'777'199;  // what a 24-bit length in the control frame can tell

constexpr char kAskForLastAnswer = 'B';  // command classes
constexpr char kSensorPoll = 'P';
constexpr char kStop = 'S';

// Lengths that a command leaves at 0.
constexpr std::uint16_t kUsualLength = 64;
constexpr std::uint16_t lengthOr64(std::uint16_t length) { return length ? length : kUsualLength; }

// A control request: 8 bytes out, at most 64 (128) back.
struct ControlFrame {
  Byte begin = 0xC0;
  char commandClass = 0;
  Byte seconds = 0;  // the device's own time-out
  Bytes<3> detail;   // parameters, or the length of the bulk frame that follows
  U16 answerLength;
};
static_assert(sizeof(ControlFrame) == 8);

// 255 s at most: the byte must not wrap.
Byte secondsOf(std::int64_t milliseconds);

// Its answer: driver error (0: none), device status, echo of the class, then data; the error code at 6.
constexpr std::size_t kControlHead = 3, kControlErrorCode = 6, kErrorCode = 6;

struct ShortCommandHead {  // before the data of a command to a CQelUsb1
  Byte mi = 0;
  Bytes<2> parameter;  // 1 and 2
  U24 length;
};
static_assert(sizeof(ShortCommandHead) == 6);

// The head of an answer, read from any of its forms:
//   24 bytes  MI, whole length (24 bit), count (24 bit), sequence id, status, error code (6), -, CRC-16 at 18
//    9 bytes  MI, -, -, whole length (24 bit), count (24 bit)                CQelUsb1
//   11 bytes  MI, -, -, whole length (32 bit), count (32 bit)                CQelUsb1, MI 'F' and 'H'
struct ReadHead {
  Byte mi = 0;
  std::size_t size = 0;        // of the head itself
  std::uint32_t total = 0;     // bytes of the whole answer, head included
  std::uint32_t declared = 0;  // the device's count: whole answer minus 7 (CQelUsb1: minus 12)
  Byte sequenceId = 0;
  char status = 0;
  std::string errorCode;
};
constexpr std::size_t kLongestHeadRead = 512;

ReadHead answerHead(std::span<const Byte> bytes);
ReadHead shortAnswerHead(std::span<const Byte> bytes);

class CSequenceCounter {
 public:
  Byte peek() const { return next_; }
  Byte lastSent() const { return lastSent_; }
  Byte take() {
    lastSent_ = next_;
    next_ = sequenceIdAfter(next_);
    return lastSent_;
  }
  void setNext(int id) { next_ = id < 1 || id > kLastSequenceId ? 1 : static_cast<Byte>(id); }

 private:
  Byte next_ = 1;
  Byte lastSent_ = 0;
};
