#include "QelUSBDevCommDLL30/frames.h"

#include <algorithm>

Byte secondsOf(std::int64_t milliseconds) {
  return static_cast<Byte>(std::clamp<std::int64_t>(milliseconds / 1000, 0, 255));
}

ReadHead answerHead(std::span<const Byte> bytes) {
  const auto head = AnswerHead::of(bytes);
  return {.mi = head.mi,
          .size = sizeof head,
          .total = static_cast<std::uint32_t>(head.total),
          .declared = static_cast<std::uint32_t>(head.count),
          .sequenceId = head.sequenceId,
          .status = head.status,
          .errorCode = std::string(head.errorCode.begin(), head.errorCode.end())};
}

ReadHead shortAnswerHead(std::span<const Byte> bytes) {
  const bool isLong = bytes[0] == 'F' || bytes[0] == 'H';
  const std::size_t width = isLong ? 4 : 3;
  return {.mi = bytes[0],
          .size = 3 + 2 * width,
          .total = numberAt(bytes, 3, width),
          .declared = numberAt(bytes, 3 + width, width),
          .status = 'O',
          .errorCode = "000000"};
}
