#include "QelUSBDevCommDLL30/frames.h"

#include <algorithm>

Byte secondsOf(std::int64_t milliseconds) {
  return static_cast<Byte>(std::clamp<std::int64_t>(milliseconds / 1000, 0, 255));
}

AnswerHead answerHead(std::span<const Byte> bytes) {
  const auto code = bytes.subspan(9, kErrorCode);
  return {.mi = bytes[0],
          .size = kAnswerHead,
          .total = numberAt(bytes, 1, 3),
          .declared = numberAt(bytes, 4, 3),
          .sequenceId = bytes[7],
          .status = static_cast<char>(bytes[8]),
          .errorCode = std::string(code.begin(), code.end()),
          .crc = static_cast<std::uint16_t>(numberAt(bytes, 18, 2))};
}

AnswerHead shortAnswerHead(std::span<const Byte> bytes) {
  const bool isLong = bytes[0] == 'F' || bytes[0] == 'H';
  const std::size_t width = isLong ? 4 : 3;
  return {.mi = bytes[0],
          .size = 3 + 2 * width,
          .total = numberAt(bytes, 3, width),
          .declared = numberAt(bytes, 3 + width, width),
          .status = 'O',
          .errorCode = "000000"};
}

Byte CSequenceCounter::take() {
  lastSent_ = next_;
  setNext(next_ + 1);
  return lastSent_;
}
