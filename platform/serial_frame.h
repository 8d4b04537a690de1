// The frame of devices on a serial line, in both directions:
//
//   STX   length (16 bits)   command   data   ETX   check byte
//
// The length counts command and data. The check byte is the XOR of all between STX and itself.
#pragma once

#include <cstddef>
#include <functional>
#include <numeric>
#include <span>
#include <vector>

#include "platform/bytes.h"

constexpr Byte kStx = 0x02, kEtx = 0x03, kEnq = 0x05, kAck = 0x06, kDle = 0x10, kNak = 0x15;
constexpr std::size_t kSerialHead = 3, kSerialTail = 2;
constexpr std::size_t kLongestSerialData = 0xFFFF - 1;

inline Byte xorOf(std::span<const Byte> bytes) {
  return std::accumulate(bytes.begin(), bytes.end(), Byte{0}, std::bit_xor<Byte>());
}

// 0 when the frame is too short for one.
inline Byte commandIn(std::span<const Byte> frame) { return frame.size() > kSerialHead ? frame[kSerialHead] : Byte{0}; }

// `data` has at most kLongestSerialData bytes.
inline std::vector<Byte> serialFrame(Byte command, std::span<const Byte> data) {
  const std::size_t length = 1 + data.size();
  std::vector<Byte> frame{kStx, static_cast<Byte>(length), static_cast<Byte>(length >> 8), command};
  frame.insert(frame.end(), data.begin(), data.end());
  frame.push_back(kEtx);
  frame.push_back(xorOf(std::span(frame).subspan(1)));
  return frame;
}
