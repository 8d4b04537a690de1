#include "QelTestModule/usb/frame_rules.h"

#include <algorithm>

#include "platform/serial_frame.h"

namespace {

// Frames shorter than their head stay as they are.
void put(std::span<Byte> frame, std::size_t place, std::size_t size, std::size_t number) {
  if (place + size <= frame.size()) putNumber(frame, place, size, static_cast<std::uint32_t>(number));
}

template <std::size_t lengthPlace, std::size_t lengthLess>
void fillCodeAndLength(std::span<Byte> frame, const FrameHead& head) {
  put(frame, 0, 1, head.code);
  put(frame, lengthPlace, 3, frame.size() - lengthLess);
}

void fillCommon(std::span<Byte> frame, const FrameHead& head) {
  constexpr std::size_t kHead = 16;
  fillCodeAndLength<1, 4>(frame, head);
  put(frame, 4, 1, head.sequenceId);
  if (head.useCrc && frame.size() >= kHead) put(frame, 10, 2, crc16(frame.subspan(kHead)));
}

// Bytes 1 and 2 are the sub-code. A download comes with its length, which stands there.
void fillHarlune(std::span<Byte> frame, const FrameHead& head) {
  if (head.code == 'D') return put(frame, 0, 1, head.code);
  fillCodeAndLength<3, 6>(frame, head);
}

// A frame in a frame: 6 bytes head, then 0x02, lengths and code, the body, 0x03 and the XOR of all from behind the
// 0x02. Downloads have the code and the length of their data only.
void fillTazel(std::span<Byte> frame, const FrameHead& head) {
  const std::size_t size = frame.size();
  put(frame, 0, 1, head.code);
  if (head.code == 'D' || head.code == 'd') return put(frame, 1, 3, size - std::min<std::size_t>(size, 6));
  if (size < 15) return;
  put(frame, 1, 1, head.sequenceId);
  put(frame, 2, 1, 1);
  put(frame, 3, 3, size - 6);
  put(frame, 6, 1, 0x02);
  put(frame, 7, 2, size - 11);
  put(frame, 9, 1, 1);
  put(frame, 10, 1, head.code);
  put(frame, 11, 2, size - 15);
  put(frame, size - 2, 1, 0x03);
  frame.back() = xorOf(frame.subspan(7, size - 8));
}

// Checkers that take the common head of commands, but whose answers tell neither id nor code.
constexpr FrameRules longChecker(std::string_view device) {
  return {.device = device, .fill = fillCommon, .common = true, .lengthPlace = 5, .lengthWidth = 4, .lengthLess = 9};
}
constexpr FrameRules lengthlessChecker(std::string_view device) {
  return {.device = device, .fill = fillCommon, .common = true, .head = 20};
}

constexpr FrameRules commonHeads(std::string_view device) {
  return {.device = device,
          .fill = fillCommon,
          .common = true,
          .numbersAnswers = true,
          .namesCode = true,
          .lengthPlace = 4,
          .lengthLess = 7};
}

constexpr FrameRules dispenser(std::string_view device, std::size_t ownHeads) {
  FrameRules rules = commonHeads(device);
  rules.ownHeads = ownHeads;
  rules.sealedAlsoWith = 0xFE;
  return rules;
}

constexpr FrameRules hestle() {
  FrameRules rules = lengthlessChecker("Hestle");
  rules.logLengthPlace = 24;
  return rules;
}

constexpr FrameRules obrix() {
  FrameRules rules = commonHeads("Obrix");
  rules.numbersAnswers = false;
  return rules;
}

constexpr FrameRules drosk() {
  FrameRules rules = commonHeads("Drosk");
  rules.outgrowsLength = true;
  return rules;
}

constexpr FrameRules kRules[] = {
    longChecker("Gorvix"),
    longChecker("Kintra_Ferow"),
    longChecker("Tolvar"),
    hestle(),
    lengthlessChecker("Yandro"),
    {.device = "Ferow", .fill = fillCodeAndLength<3, 8>, .namesCode = true, .lengthPlace = 3},
    {.device = "Nadrin", .fill = fillCodeAndLength<3, 8>, .lengthPlace = 3},
    {.device = "Bazlet", .fill = fillCodeAndLength<3, 8>, .lengthPlace = 3},
    {.device = "Ostrel", .fill = fillCodeAndLength<3, 6>, .lengthPlace = 6, .lengthLess = 9},
    {.device = "Harlune", .fill = fillHarlune, .head = 54},
    {.device = "Tazel", .fill = fillTazel, .downloads = "Dd", .lengthPlace = 6, .lengthLess = 9},
    dispenser("Trilsa", 184),
    dispenser("Zendar", 100),
    obrix(),
    drosk(),
    commonHeads(""),
};

}  // namespace

// A short packet ends it, and so does its own length; but where the room has ended with it, an empty packet may follow.
// More bytes only fill up a packet. Then, as where it tells no length or has outgrown it, silence shows the end: within
// a picture the unit may pause.
bool FrameRules::isWhole(std::span<const Byte> answer, Transfer::End last, std::chrono::milliseconds quiet,
                         Byte code) const {
  constexpr std::chrono::milliseconds kLongestPause(1'000);
  if (last == Transfer::End::OfTransfer) return true;
  const std::size_t told = toldLength(answer, code);
  if (answer.size() < told) return false;  // it only pauses
  const bool tellsNoEnd = lengthPlace == 0 || (outgrowsLength && answer.size() > told);
  if (tellsNoEnd) return quiet >= kLongestPause;
  const bool isExact = answer.size() == told && !outgrowsLength && last != Transfer::End::Full;
  return isExact || quiet >= kEmptyPipe;
}

std::size_t FrameRules::secondBegin(std::span<const Byte> answers) const {
  const std::size_t end = toldLength(answers);
  const bool follows = lengthPlace > 0 && end < answers.size() &&
                       numberAt(answers.subspan(end), lengthPlace, lengthWidth) != 0;  // else it only fills up a packet
  return follows ? end : 0;
}

const FrameRules& frameRulesOf(std::string_view device) {
  return *std::ranges::find_if(kRules,
                               [&](const FrameRules& row) { return row.device == device || row.device.empty(); });
}
