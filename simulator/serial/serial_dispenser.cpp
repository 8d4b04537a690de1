#include "simulator/serial/serial_dispenser.h"

#include <algorithm>
#include <optional>

#include "platform/text.h"
#include "simulator/devices.h"
#include "simulator/serial/terminal_link.h"

using Payload = SerialLine::Payload;
using Trouble = SerialLine::Trouble;

namespace {

constexpr Byte kOpening = 0xC1, kClosing = 0xC2, kSealed = 0xEE, kNotOpened = 0xEF;
constexpr std::size_t kHead = 3, kAround = 5, kShortest = 11;

struct AnswerSize {
  std::string_view commands;
  char subCommand;  // 0: any
  std::size_t fandor, ruskel;
};
constexpr AnswerSize kSizes[] = {
    {"BU", 0, 13, 13},  {"CDRW", 0, 63, 63}, {"IMP", 0, 11, 11},  {"S", 0, 19, 19},   {"V", 0, 24, 24},
    {"T", 'B', 26, 16}, {"T", 'D', 86, 121}, {"T", 'E', 86, 121}, {"T", 'L', 46, 46}, {"T", 'R', 2006, 2006},
};

constexpr std::pair<std::string_view, Trouble> kTroubleWords[] = {
    {"heal", Trouble::None},
    {"nak", Trouble::Nak},
    {"silent", Trouble::Silent},
    {"noise", Trouble::Noise},
    {"behind-ack", Trouble::BehindAck},
    {"bare", Trouble::Bare},
    {"at-once", Trouble::AtOnce},
    {"unasked", Trouble::Unasked},
    {"silent-after-ack", Trouble::SilentAfterAck},
    {"late", Trouble::Late},
    {"busy", Trouble::Busy},
    {"wrong-check", Trouble::WrongChecksum},
    {"two-pieces", Trouble::TwoPieces},
    {"half-frame", Trouble::HalfFrame},
    {"two-bytes", Trouble::TwoBytes},
    {"byte-too-many", Trouble::ByteTooMany},
    {"dle-first", Trouble::DleFirst},
    {"refuse", Trouble::Refusal},
    {"garble", Trouble::Garbled},
    {"not-opened", Trouble::NotOpened},
};

Payload behind(Byte code, std::span<const Byte> message) {
  Payload payload(1 + message.size(), code);
  std::ranges::copy(message, payload.begin() + 1);
  return payload;
}

// It has no USB side.
class DispenserOnLine final : public SimulatedDevice {
 public:
  explicit DispenserOnLine(const std::string& word)
      : SimulatedDevice({word}, std::make_unique<NoMachine>(), {}),
        dispenser_(word == "Fandor" ? SerialDispenser::Model::Fandor : SerialDispenser::Model::Ruskel) {}

  void plugInto(const std::filesystem::path& bus) override { link_.emplace(bus, dispenser_.line().path()); }
  void unplug() override { link_.reset(); }

  std::string tell(std::string_view text) override {
    const auto words = wordsOf(text);
    auto& line = dispenser_.line();
    if (words == Words{"requests"}) return hexText(line.received());
    if (words == Words{"forget"}) return line.forget(), "done";
    for (const auto& [word, trouble] : kTroubleWords) {
      if (words.empty() || words[0] != word) continue;
      if (words.size() == 1) return line.trouble(trouble), "done";
      if (words.size() == 2 && words[1] == "times=always") return line.trouble(trouble, SerialLine::kAlways), "done";
      if (words.size() == 2 && words[1].starts_with("times="))
        return line.trouble(trouble, leadingNumber(words[1].substr(6))), "done";
    }
    return "not understood: " + std::string(text);
  }

 private:
  struct NoMachine final : Machine {
    MachineAnswer command(Byte, std::span<const Byte, 4>, std::span<const Byte>) override { return {}; }
  };

  SerialDispenser dispenser_;
  std::optional<TerminalLink> link_;
};

}  // namespace

SerialDispenser::SerialDispenser(Model model, Byte start, Byte end)
    : model_(model), line_([this](auto command, Trouble trouble) { return answerTo(command, trouble); }, start, end) {}

void SerialDispenser::set(const PeerSession::Switches& switches) {
  const std::lock_guard lock(mutex_);
  switches_ = switches;
}

std::string SerialDispenser::hostIdentity() const {
  const std::lock_guard lock(mutex_);
  return printable(session_.context.identity.hostId);
}

Payload SerialDispenser::answerTo(std::span<const Byte> command, Trouble trouble) {
  const std::lock_guard lock(mutex_);
  const auto message = command.subspan(1);
  if (command[0] == kOpening) {
    const auto proof = session_.proveToHost(message, switches_, PeerSession::systemRandom);
    return proof ? behind(kOpening, *proof) : Payload{kNotOpened};
  }
  if (command[0] == kClosing) return session_.verifyHost(message) ? sealed(kClosing, {kClosing}) : Payload{kNotOpened};
  if (command[0] != kSealed) return plainAnswerTo(command, trouble == Trouble::Refusal);

  std::vector<Byte> frame;
  if (QelDevCrypto_recvMessageEx(message, frame, &session_.context) != 1 || frame.size() <= kAround)
    return {kNotOpened};
  const auto plain =
      plainAnswerTo(std::span(frame).subspan(kHead, frame.size() - kAround), trouble == Trouble::Refusal);
  auto answer = sealed(trouble == Trouble::NotOpened ? kNotOpened : kSealed, plain);
  if (trouble == Trouble::Garbled) answer.pop_back();
  return answer;
}

Payload SerialDispenser::plainAnswerTo(std::span<const Byte> command, bool refuses) const {
  const auto* size = std::ranges::find_if(kSizes, [&](const AnswerSize& row) {
    return row.commands.find(static_cast<char>(command[0])) != row.commands.npos &&
           (row.subCommand == 0 || row.subCommand == static_cast<char>(numberAt(command, 1, 1)));
  });
  const bool known = size != std::end(kSizes);
  Payload answer((!known ? kShortest : model_ == Model::Fandor ? size->fandor : size->ruskel) - kAround);
  std::ranges::copy(std::string_view(known && !refuses ? "O00000" : "E12345"), answer.begin());
  if (known && size->subCommand == 'L') {  // the value that the host converts, and three samples
    constexpr std::size_t kValuePlace = 16 - kHead, kSamplesPlace = 20 - kHead;
    putNumber(answer, kValuePlace, 4, 10);
    for (std::size_t i = kSamplesPlace; i < answer.size(); ++i) answer[i] = static_cast<Byte>(1 + i - kSamplesPlace);
  }
  return answer;
}

// What is sealed is a whole frame.
Payload SerialDispenser::sealed(Byte code, const Payload& answer) {
  std::vector<Byte> message;
  QelDevCrypto_sendMessageEx(SerialLine::framed(answer), message, &session_.context);
  return behind(code, message);
}

std::unique_ptr<SimulatedDevice> dispenserNamed(const std::string& word) {
  return word == "Fandor" || word == "Ruskel" ? std::make_unique<DispenserOnLine>(word) : nullptr;
}
