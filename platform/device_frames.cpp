#include "platform/device_frames.h"

#include <algorithm>
#include <cstring>

#include "platform/text.h"

namespace {

constexpr int kUncounted = 7;  // bytes of the head that its count leaves out
constexpr int kNoData = 17;    // bytes that it counts, but that are no data

std::span<const Byte> dataOf(const AnswerHead& head, std::span<const Byte> behindHead) {
  return behindHead.first(std::min<std::size_t>(behindHead.size(), std::max(0, head.count - kNoData)));
}

}  // namespace

DevResult StatusRules::resultOf(char status) const {
  if (successes.find(status) != std::string_view::npos) return kResultSuccess;
  if (status == 'N') return kResultNegative;
  if (reportsWR && status == 'W') return kResultStatusW;
  if (reportsWR && status == 'R') return kResultStatusR;
  return kResultDeviceError;
}

AnswerHead AnswerHead::of(std::span<const Byte> answer) {
  AnswerHead head;
  if (answer.size() >= sizeof head) std::memcpy(&head, answer.data(), sizeof head);
  return head;
}

std::span<const Byte> behindHead(std::span<const Byte> answer) {
  return answer.subspan(std::min(answer.size(), sizeof(AnswerHead)));
}

std::span<const Byte> dataOfAnswer(std::span<const Byte> answer) {
  return dataOf(AnswerHead::of(answer), behindHead(answer));
}

std::string whyDamaged(const AnswerHead& head, std::span<const Byte> behindHead, bool checksCrc) {
  if (head.total < int(sizeof head) || head.total > std::int64_t(sizeof head + behindHead.size()))
    return formatted("Invalid Bulk Length: %d", head.total);
  if (head.count + kUncounted > head.total) return formatted("Invalid Data Length: %d", head.count);
  if (!checksCrc || head.crc == 0 || head.count <= kNoData) return {};
  const auto crc = crc16(dataOf(head, behindHead));
  return crc == head.crc ? "" : formatted("EP CRC[0x%X] SP CRC[0x%X] mismatch error.", head.crc, crc);
}
