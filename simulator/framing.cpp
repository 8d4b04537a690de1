#include "simulator/framing.h"

#include <algorithm>

namespace {

constexpr std::size_t kCommandHead = 16, kAnswerHead = 24;
constexpr Byte kLastId = 127;

// [0] mi, [1..3] bytes after byte 3, [4] id, [10..11] CRC-16 of the data or 0, [12..15] parameters
Command commonCommand(std::span<const Byte> frame, std::size_t announced) {
  Command command;
  if (!frame.empty()) command.mi = frame[0];
  if (frame.size() < kCommandHead || frame.size() != announced || numberAt(frame, 1, 3) + 4 != frame.size()) {
    command.fault = "LENGTH";
    return command;
  }
  command.id = frame[4];
  std::copy_n(frame.begin() + 12, 4, command.parameters.begin());
  command.body = frame.subspan(kCommandHead);
  const auto crc = numberAt(frame, 10, 2);
  if (command.id == 0 || command.id > kLastId)
    command.fault = "SEQUID";
  else if (crc != 0 && crc != crc16(command.body))
    command.fault = "CRC-16";
  return command;
}

// [0] mi, [1..3] whole length, [4..6] the same less 7, [7] id, [8] status, [9..14] error code, [18..19] CRC-16
std::vector<Byte> commonAnswer(const Command& command, const MachineAnswer& answer) {
  std::vector<Byte> frame(kAnswerHead);
  frame.reserve(kAnswerHead + answer.data.size());
  frame.insert(frame.end(), answer.data.begin(), answer.data.end());
  const auto size = static_cast<std::uint32_t>(frame.size());
  frame[0] = command.mi;
  putNumber(frame, 1, 3, size);
  putNumber(frame, 4, 3, size - 7);
  frame[7] = command.id;
  frame[8] = static_cast<Byte>(answer.status);
  std::copy_n(answer.code.begin(), std::min<std::size_t>(6, answer.code.size()), frame.begin() + 9);
  putNumber(frame, 18, 2, crc16(answer.data));
  return frame;
}

}  // namespace

const Framing kCommonFraming{&commonCommand, &commonAnswer, kAnswerHead, 4, true};
