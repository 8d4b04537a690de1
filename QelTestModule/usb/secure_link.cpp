#include "QelTestModule/usb/secure_link.h"

#include <cstring>

#include "QelTestModule/framework/base/data_model.h"

namespace {

constexpr std::size_t kHead = sizeof(CommandHead), kAnswerHead = sizeof(AnswerHead);

const SecureReply kLost(kDevAnswerLost);

bool hasMessageAt(std::size_t place, std::span<const Byte> frame) {
  QelDevCrypto_MessageHead head;
  if (frame.size() < place + sizeof head) return false;
  std::memcpy(&head, frame.data() + place, sizeof head);
  const auto rest = static_cast<std::int64_t>(frame.size() - place - sizeof head);
  return (head.kind == 1 || head.kind == 2) && head.length > 0 && head.length <= rest;
}

}  // namespace

SecureReply SecureLink::exchange(const SecureMessage& message) {
  std::vector<Byte> frame(kHead + message.size);
  link_.pad(frame);
  auto control = link_.control('A', frame.size());
  if (!control) return {};
  controlAnswer_ = std::move(*control);

  const Byte id = link_.nextSequenceId();
  const auto bytes = message.bytes(id);
  if (bytes.empty()) return {};
  std::ranges::copy(bytes, frame.begin() + kHead);
  link_.rules().fill(std::span(frame).first(kHead + message.size),
                     {.code = message.id, .sequenceId = id, .useCrc = link_.useCrc()});
  frame[offsetof(CommandHead, secureFlag)] = message.hostIdentity;
  if (!link_.write(frame)) return link_.present() ? SecureReply() : kLost;  // what is left of a frame never runs
  if (message.id == kSecureMessage) sent_();
  return answer(message.id);
}

// Class 'B'. Of its control answer byte 1 is 'B' while the device is busy, byte 3 the number of the last command that
// it ran, 0 after a restart.
bool SecureLink::askForAnswer(PreviousAnswer which) {
  if (link_.stopped()) return false;
  const auto control = link_.control('B', 0, static_cast<Byte>(which));
  return control && control->size() >= 4 && (*control)[1] != 'B' && (*control)[3] != 0;
}

SecureReply SecureLink::previousAnswer(PreviousAnswer which) {
  return askForAnswer(which) ? answer(UsbLink::kAnyCode) : kLost;
}

SecureReply SecureLink::answer(Byte code) {
  auto frame = link_.read(code);
  if (!frame) return kLost;
  const auto heads = link_.rules().ownHeads;
  if (heads > kAnswerHead && !hasMessageAt(kAnswerHead, *frame) && hasMessageAt(heads, *frame)) {
    frame->erase(frame->begin() + kAnswerHead, frame->begin() + static_cast<std::ptrdiff_t>(heads));
    auto head = AnswerHead::of(*frame);
    head.total -= heads - kAnswerHead;
    head.count -= heads - kAnswerHead;
    std::memcpy(frame->data(), &head, sizeof head);
  }
  return SecureReply(std::move(*frame));
}

void SecureLink::trace(Trace kind, const std::string& text) {
  if (kind != Trace::Step) CTmDataModel::GetInstance()->log.Log(link_.device() + ": " + text);
}
