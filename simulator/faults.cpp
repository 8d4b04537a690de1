#include "simulator/faults.h"

#include <sstream>

#include "platform/bytes.h"
#include "platform/text.h"

namespace {

constexpr std::pair<std::string_view, FaultKind> kWords[] = {
    {"refuse-control", FaultKind::RefuseControl},
    {"fail-control", FaultKind::FailControl},
    {"empty-control", FaultKind::EmptyControl},
    {"short-control", FaultKind::ShortControl},
    {"wrong-echo", FaultKind::WrongEcho},
    {"driver-error", FaultKind::DriverError},
    {"uncollected", FaultKind::Uncollected},
    {"busy", FaultKind::Busy},
    {"disown", FaultKind::Disown},
    {"partial-write", FaultKind::PartialWrite},
    {"failed-write", FaultKind::FailedWrite},
    {"lost-write", FaultKind::LostWrite},
    {"refuse", FaultKind::Refuse},
    {"slow", FaultKind::Slow},
    {"break-off", FaultKind::BreakOff},
    {"leave-meanwhile", FaultKind::Leave},
    {"restart-meanwhile", FaultKind::Restart},
    {"silent", FaultKind::Silent},
    {"cut-answer", FaultKind::CutAnswer},
    {"count-too-large", FaultKind::CountTooLarge},
    {"flip-bit", FaultKind::FlipBit},
    {"raw-answer", FaultKind::RawAnswer},
    {"in-the-clear", FaultKind::InTheClear},
    {"status-over", FaultKind::StatusOver},
    {"replay", FaultKind::Replay},
    {"counts-behind", FaultKind::CountsBehind},
    {"babble", FaultKind::Babble},
    {"old-answer-first", FaultKind::OldAnswerFirst},
    {"foreign-answer-first", FaultKind::ForeignAnswerFirst},
    {"answer-twice", FaultKind::AnswerTwice},
    {"answer-anew", FaultKind::AnswerAnew},
    {"no-empty-packet", FaultKind::NoEmptyPacket},
    {"hesitate", FaultKind::Hesitate},
    {"leave-after", FaultKind::LeaveAfter},
    {"stay-away", FaultKind::StayAway},
};

}  // namespace

int miFrom(std::string_view text) {
  if (text.size() == 1) return static_cast<unsigned char>(text[0]);
  const auto number = numberFrom(text);
  return number ? static_cast<int>(*number & 0xFF) : Fault::kAny;
}

std::optional<Fault> Faults::take(FaultKind kind, int mi) {
  for (auto fault = faults_.begin(); fault != faults_.end(); ++fault) {
    if (fault->kind != kind || (fault->mi != Fault::kAny && fault->mi != mi)) continue;
    Fault taken = *fault;
    if (taken.times == 1)
      faults_.erase(fault);
    else if (taken.times != Fault::kAlways)
      --fault->times;
    return taken;
  }
  return std::nullopt;
}

std::optional<Fault> faultFrom(std::string_view line) {
  std::istringstream words{std::string(line)};
  std::string word;
  words >> word;
  std::optional<Fault> fault;
  for (const auto& [name, kind] : kWords)
    if (name == word) fault = Fault{kind};
  while (fault && words >> word) {
    const std::string_view text = word;
    if (text == "times=always")
      fault->times = Fault::kAlways;
    else if (text.starts_with("times="))
      fault->times = leadingNumber(text.substr(6));
    else if (text.starts_with("mi="))
      fault->mi = miFrom(text.substr(3));
    else if ((fault->kind == FaultKind::Refuse && text.size() == 7) ||
             ((fault->kind == FaultKind::InTheClear || fault->kind == FaultKind::StatusOver) && text.size() == 1) ||
             (fault->kind == FaultKind::RawAnswer && bytesFromHex(text)))
      fault->text = text;
    else if (const auto number = numberFrom(text))
      fault->argument = static_cast<int>(*number);
    else
      return std::nullopt;
  }
  if (fault && fault->kind == FaultKind::Refuse && fault->text.empty()) return std::nullopt;
  return fault;
}
