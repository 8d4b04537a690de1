#include "simulator/framing.h"

#include <algorithm>
#include <functional>
#include <numeric>

namespace {

constexpr std::size_t kCommandHead = 16, kAnswerHead = 24;
constexpr std::size_t kCheckerCommandHead = 8, kCheckerAnswerHead = 16, kCheckerPacket = 512;
constexpr std::size_t kLongCheckerAnswerHead = 20;
constexpr std::size_t kOstrelCommandHead = 6, kOstrelAnswerHead = 9;
constexpr std::size_t kHarluneDownloadHead = 4, kHarluneAnswerHead = 54;
constexpr std::size_t kTazelCommandHeads = 13, kTazelAnswerHead = 9, kTazelAnswerHeads = 24, kTazelFoot = 2;
constexpr Byte kLastId = 127, kStart = 0x02, kEnd = 0x03;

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

std::vector<Byte> countingBehindAnswer(const Command& command, const MachineAnswer& answer) {
  constexpr std::size_t kBehind = 17;
  auto frame = commonAnswer(command, answer);
  frame.resize(frame.size() + kBehind, 0xA5);
  const auto size = static_cast<std::uint32_t>(frame.size());
  putNumber(frame, 1, 3, size);
  putNumber(frame, 4, 3, size - kAnswerHead);
  return frame;
}

// [0] mi, [1] [2] parameters, [3..5] length. Some hosts count it from byte 6 on, others from byte 8.
Command checkerCommand(std::span<const Byte> frame, std::size_t announced) {
  Command command;
  if (!frame.empty()) command.mi = frame[0];
  const auto length = numberAt(frame, 3, 3);
  if (frame.size() < kCheckerCommandHead || frame.size() != announced ||
      (length + 6 != frame.size() && length + 8 != frame.size())) {
    command.fault = "LEN";
    return command;
  }
  std::copy_n(frame.begin() + 1, 2, command.parameters.begin() + 1);
  command.body = frame.subspan(kCheckerCommandHead);
  return command;
}

// [0] mi, [2] parameter, [3] whole length, then the same less 12, [12] status, [13..15] error code. Both lengths have
// 24 bits; 32 in the long head of pictures.
std::vector<Byte> checkerAnswer(const Command& command, const MachineAnswer& answer) {
  std::vector<Byte> frame(std::max(kCheckerPacket, kCheckerAnswerHead + answer.data.size()));
  std::ranges::copy(answer.data, frame.begin() + kCheckerAnswerHead);
  const std::size_t width = command.mi == 'F' || command.mi == 'H' ? 4 : 3;
  const auto size = static_cast<std::uint32_t>(frame.size());
  frame[0] = command.mi;
  if (width == 4) frame[2] = command.parameters[2];
  putNumber(frame, 3, width, size);
  putNumber(frame, 3 + width, width, size - 12);
  frame[12] = static_cast<Byte>(answer.status);
  std::copy_n(answer.code.begin(), std::min<std::size_t>(3, answer.code.size()), frame.begin() + 13);
  return frame;
}

// [5..8] whole length less 9, [10] status, [11..16] error code
std::vector<Byte> longCheckerAnswer(const Command&, const MachineAnswer& answer) {
  std::vector<Byte> frame(kLongCheckerAnswerHead + answer.data.size());
  std::ranges::copy(answer.data, frame.begin() + kLongCheckerAnswerHead);
  putNumber(frame, 5, 4, static_cast<std::uint32_t>(frame.size() - 9));
  frame[10] = static_cast<Byte>(answer.status);
  std::copy_n(answer.code.begin(), std::min<std::size_t>(6, answer.code.size()), frame.begin() + 11);
  return frame;
}

// [0] mi, [1] [2] parameters, [3..5] bytes that follow
Command ostrelCommand(std::span<const Byte> frame, std::size_t announced) {
  const Byte mi = frame.empty() ? Byte{0} : frame[0];
  if (frame.size() != announced || numberAt(frame, 3, 3) + kOstrelCommandHead != frame.size())
    return {.mi = mi, .fault = "LENGTH"};
  return {.mi = mi, .parameters = {0, frame[1], frame[2]}, .body = frame.subspan(kOstrelCommandHead)};
}

// [6..8] bytes that follow. Of a download: [9] 'P', or 'Q' for a refusal. Of 'C' and 'U': [9] status, [10..15] error
// code. Other answers tell no result.
std::vector<Byte> ostrelAnswer(const Command& command, const MachineAnswer& answer) {
  std::string result;
  if (command.mi == 'D') result = answer.status == 'O' ? "P" : "Q";
  if (command.mi == 'C' || command.mi == 'U') result = answer.status + answer.code.substr(0, 6);
  std::vector<Byte> frame(kOstrelAnswerHead + std::max(answer.data.size(), result.size()));
  std::ranges::copy(answer.data, frame.begin() + kOstrelAnswerHead);
  std::ranges::copy(result, frame.begin() + kOstrelAnswerHead);
  putNumber(frame, 6, 3, static_cast<std::uint32_t>(frame.size() - kOstrelAnswerHead));
  return frame;
}

// As its Ostrel's, but a download is [0] mi, [1..3] whole length, the image.
Command harluneCommand(std::span<const Byte> frame, std::size_t announced) {
  if (frame.empty() || frame[0] != 'D') return ostrelCommand(frame, announced);
  if (frame.size() != announced || numberAt(frame, 1, 3) != frame.size()) return {.mi = 'D', .fault = "LENGTH"};
  return {.mi = 'D', .body = frame.subspan(kHarluneDownloadHead)};
}

// [0] mi, [1] the first parameter, [9] status, [14..17] error code
std::vector<Byte> harluneAnswer(const Command& command, const MachineAnswer& answer) {
  std::vector<Byte> frame(kHarluneAnswerHead + answer.data.size());
  std::ranges::copy(answer.data, frame.begin() + kHarluneAnswerHead);
  frame[0] = command.mi;
  frame[1] = command.parameters[1];
  frame[9] = static_cast<Byte>(answer.status);
  std::ranges::copy(answer.code.substr(0, 4), frame.begin() + 14);
  return frame;
}

Byte checkByte(std::span<const Byte> bytes) {
  return std::accumulate(bytes.begin(), bytes.end(), Byte{0}, std::bit_xor<Byte>());
}

// [0] mi, [1..3] length of the image, the image, two bytes
Command tazelDownload(std::span<const Byte> frame, std::size_t announced) {
  if (frame.size() != announced || numberAt(frame, 1, 3) + 4 + kTazelFoot != frame.size())
    return {.mi = frame[0], .fault = "LENGTH"};
  return {.mi = frame[0], .body = frame.subspan(4, frame.size() - 4 - kTazelFoot)};
}

// [0] mi, [1] id, [3..5] bytes that follow, [6] 0x02, [7..8] whole length less 11, [10] mi, [11..12] length of the
// body, the body, 0x03, the check byte of all behind the 0x02
Command tazelCommand(std::span<const Byte> frame, std::size_t announced) {
  Command command;
  if (!frame.empty()) command.mi = frame[0];
  if (command.mi == 'D' || command.mi == 'd') return tazelDownload(frame, announced);
  const std::size_t size = frame.size(), around = kTazelCommandHeads + kTazelFoot;
  if (size < around || size != announced || numberAt(frame, 3, 3) + 6 != size || numberAt(frame, 7, 2) + 11 != size ||
      numberAt(frame, 11, 2) + around != size) {
    command.fault = "LENGTH";
    return command;
  }
  command.id = frame[1];
  command.body = frame.subspan(kTazelCommandHeads, size - around);
  if (frame[6] != kStart || frame[10] != command.mi || frame[size - 2] != kEnd)
    command.fault = "FRAME!";
  else if (frame.back() != checkByte(frame.subspan(7, size - 8)))
    command.fault = "CHECK!";
  return command;
}

// [0] mi, [6..8] bytes that follow. Then a log ('K', 'Y'), or [9] 0x02, [14] status, [15..21] error code, [22..23]
// length of the data, the data, 0x03 and a check byte.
std::vector<Byte> tazelAnswer(const Command& command, const MachineAnswer& answer) {
  const bool log = command.mi == 'K' || command.mi == 'Y';
  std::vector<Byte> frame(log ? kTazelAnswerHead : kTazelAnswerHeads);
  frame[0] = command.mi;
  frame.insert(frame.end(), answer.data.begin(), answer.data.end());
  if (!log) {
    frame[9] = kStart;
    frame[14] = static_cast<Byte>(answer.status);
    std::copy_n(answer.code.begin(), std::min<std::size_t>(7, answer.code.size()), frame.begin() + 15);
    putNumber(frame, 22, 2, static_cast<std::uint32_t>(answer.data.size()));
    frame.push_back(kEnd);
    frame.push_back(checkByte(std::span(frame).subspan(10)));
  }
  putNumber(frame, 6, 3, static_cast<std::uint32_t>(frame.size() - kTazelAnswerHead));
  return frame;
}

}  // namespace

const Framing kCommonFraming{&commonCommand, &commonAnswer, kAnswerHead, 4, true};
const Framing kCountingBehindFraming{&commonCommand, &countingBehindAnswer, kAnswerHead, 4, true};
const Framing kCheckerFraming{&checkerCommand, &checkerAnswer, kCheckerAnswerHead, 6, false, 1};
const Framing kLongCheckerFraming{&commonCommand, &longCheckerAnswer, kLongCheckerAnswerHead, 5, false};
const Framing kHarluneFraming{&harluneCommand, &harluneAnswer, kHarluneAnswerHead, 6, false, 1};
const Framing kOstrelFraming{&ostrelCommand, &ostrelAnswer, kOstrelAnswerHead, 6, false, 1, 0, 'P'};
const Framing kTazelFraming{&tazelCommand, &tazelAnswer, kTazelAnswerHeads, 6, false, 0, kTazelFoot};
