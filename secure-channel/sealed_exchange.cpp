#include <algorithm>
#include <cstring>

#include "platform/text.h"
#include "secure-channel/secure_call.h"

namespace {

constexpr int kAnswerTries = 5;  // for an answer that arrives damaged

void append(std::vector<Byte>& bytes, std::span<const Byte> more) {
  bytes.insert(bytes.end(), more.begin(), more.end());
}

bool isText(std::span<const Byte> bytes) {
  return std::ranges::all_of(bytes, [](Byte byte) { return byte == 0 || (byte >= 0x20 && byte < 0x7F); });
}

}  // namespace

std::optional<SecureReply> SecureSession::SealedExchange::run() {
  const auto plainSize = sizeof(CommandHead) + call_.command.data.size() + random().size();
  auto reply = call_.carrier.exchange({kSecureMessage, call_.options.hostIdentity, sealedSize(plainSize),
                                       [this](Byte sequenceId) { return seal(sequenceId); }, call_.command.id});
  if (sealing_ == Sealing::Outlived) return std::nullopt;
  reply = openAnswer(std::move(reply));
  reply.messageId = kSecureMessage;
  return reply;
}

std::span<const Byte> SecureSession::SealedExchange::random() const {
  const bool appended = call_.keepsRandom() && (call_.options.alwaysRandom || !call_.command.data.empty());
  return appended ? std::span<const Byte>(call_.session.deviceRandom_) : std::span<const Byte>();
}

std::span<const Byte> SecureSession::SealedExchange::seal(Byte sequenceId) {
  if (!call_.sameConnection() || !call_.mayUse(sequenceId)) {
    call_.session.reset();
    sealing_ = Sealing::Outlived;
    return {};
  }
  std::vector<Byte> plain(sizeof(CommandHead));
  plain.reserve(plain.size() + call_.command.data.size() + random().size());
  append(plain, call_.command.data);
  append(plain, random());

  CommandHead head{.mi = call_.command.id, .length = plain.size() - 4, .sequenceId = sequenceId};
  if (call_.options.useCrc) head.crc = crc16(std::span(plain).subspan(sizeof head));
  head.parameter = call_.command.parameters;
  std::memcpy(plain.data(), &head, sizeof head);

  call_.carrier.sentPlain(std::span(plain).first(plain.size() - random().size()));
  const int result = QelDevCrypto_sendMessageEx(plain, sealed_, &call_.session.context_);
  call_.trace(Trace::Step, formatted("QelDevCrypto_sendMessageEx Return=%d", result));
  sealing_ = result == 1 ? Sealing::Good : Sealing::Failed;
  call_.session.usedIds_.set(sequenceId);
  call_.session.heldIds_.set(sequenceId);
  call_.session.lastId_ = sequenceId;
  call_.session.isWritten_ = true;
  return sealed_;
}

SecureReply SecureSession::SealedExchange::openAnswer(SecureReply reply) {
  if (sealing_ == Sealing::Failed) {
    call_.session.reset();
    return SecureReply(kDevNotEncrypted, call_.options.hostIdentity ? kResultAuthentication : reply.result());
  }
  if (reply.code() == kDevAnswerLost) reply = fetchAnswer();
  for (int tries = 1; reply.hasAnswer(); ++tries) {
    const char status = reply.head().status;
    if (call_.options.hostIdentity && call_.isDeviceError(status)) {
      call_.trace(Trace::Step, formatted("No update ep random number(%c)", status));
      call_.session.reset();  // the device may have no session any more
      return reply;           // in the clear
    }
    std::vector<Byte> plain;
    const auto opened = open(reply, plain);
    if (opened == Opened::Good) return SecureReply(std::move(plain));
    if (opened == Opened::Refused || tries == kAnswerTries) {
      call_.session.reset();
      return SecureReply(kDevNotDecrypted);
    }
    reply = fetchAnswer();
  }
  if (call_.options.hostIdentity) call_.session.reset();
  return reply;
}

// The answer of a command that ran, once more.
SecureReply SecureSession::SealedExchange::fetchAnswer() {
  if (!call_.keepsRandom()) return call_.carrier.previousAnswer(PreviousAnswer::Same);
  call_.trace(Trace::Always, "## Need to reconnect the new crypto session ##");
  const SecureReply lost(kDevAnswerLost, kResultSecureRenewed);
  if (!call_.carrier.holdsAnswer()) return lost;
  call_.session.reset();
  if (call_.shakeHands()) return lost;
  auto reply = call_.carrier.previousAnswer(PreviousAnswer::NewSession);
  return reply.hasAnswer() ? reply : lost;
}

SecureSession::SealedExchange::Opened SecureSession::SealedExchange::open(const SecureReply& reply,
                                                                          std::vector<Byte>& plain) {
  const int result = QelDevCrypto_recvMessageEx(behindHead(reply.answer()), plain, &call_.session.context_);
  call_.trace(Trace::Step, formatted("QelDevCrypto_recvMessageEx Return=%d", result));
  if (result != 1) {
    call_.trace(Trace::Error, formatted("Answer not sealed for this session: status=0x%02X", int(reply.head().status)));
    return Opened::Refused;
  }
  const auto head = AnswerHead::of(plain);
  const auto damage = whyDamaged(head, behindHead(plain), call_.options.useCrc && call_.command.checkAnswer);
  if (!damage.empty()) call_.trace(Trace::Error, damage);
  if (!damage.empty() || !isOfThisCommand(head)) return Opened::Damaged;
  call_.session.heldIds_.reset();
  call_.session.heldIds_.set(call_.session.lastId_);
  if (call_.keepsRandom()) takeRandom(plain);
  call_.carrier.receivedPlain(plain);
  return Opened::Good;
}

// Nothing else keeps an answer that somebody has recorded from passing for this one. What is 0 wasn't told.
bool SecureSession::SealedExchange::isOfThisCommand(const AnswerHead& head) const {
  const auto& [session, command, options, carrier] = call_;
  if ((options.namesCode && head.mi != 0 && head.mi != command.id) ||
      (options.namesId && head.sequenceId != 0 && head.sequenceId != session.lastId_)) {
    call_.trace(Trace::Error, formatted("Answer to another command: MI=0x%02X ID=%d, sent were MI=0x%02X ID=%d",
                                        int(head.mi), int(head.sequenceId), int(command.id), int(session.lastId_)));
    return false;
  }
  // Pieces of two sealed answers open as one, but where they meet stands noise: most likely status and code.
  if (!options.namesId || call_.isDeviceError(head.status) || isText(head.errorCode)) return true;
  call_.trace(Trace::Error, "Answer with an error code that is no text");
  return false;
}

// The device's next random number ends the data, when there is any. The caller never sees it.
void SecureSession::SealedExchange::takeRandom(std::vector<Byte>& answer) {
  auto& random = call_.session.deviceRandom_;
  const auto data = dataOfAnswer(answer);
  if (data.size() <= random.size()) return;
  std::ranges::copy(data.last(random.size()), random.begin());
  const auto end = answer.begin() + static_cast<std::ptrdiff_t>(sizeof(AnswerHead) + data.size());
  answer.erase(end - static_cast<std::ptrdiff_t>(random.size()), end);

  auto head = AnswerHead::of(answer);
  head.total -= random.size();
  head.count -= random.size();
  std::memcpy(answer.data(), &head, sizeof head);
  if (head.crc != 0) putNumber(answer, offsetof(AnswerHead, crc), 2, crc16(dataOfAnswer(answer)));
}
