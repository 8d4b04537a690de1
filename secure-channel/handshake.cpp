#include "secure-channel/handshake.h"

#include <algorithm>
#include <cstring>

#include "platform/text.h"

using Trace = SecureCarrier::Trace;

namespace {

constexpr Byte kOpening = 0xC1, kClosing = 0xC2, kSealed = 0xEE;
constexpr int kRounds = 2;       // of a handshake
constexpr int kConnections = 5;  // that a command outlives before it is given up
constexpr int kAnswerTries = 5;  // for an answer that arrives damaged

constexpr int kCountedHead = 17;  // the device counts so many bytes as data that are none
constexpr Byte kLastId = 127;     // after it comes 1
constexpr std::size_t kEpOut1Size = 73;

// DEV_RESP::result
constexpr int kCommunication = 3, kNothing = 6, kAuthentication = 7, kSessionRenewed = 8;

constexpr std::string_view kC1Command = "C1 Command failed.", kVerifyFirmware = "VerifyFirmware failed.",
                           kC2Command = "C2 Command failed.", kRequestCert = "RequestCert failed.";

struct CommandHead {
  Byte id = 0;
  U24 length;  // of the frame, without its first four bytes
  Byte sequenceId = 0;
  Bytes<5> unused;
  U16 crc;  // of all that follows the head
  Bytes<4> parameters;
};
struct AnswerHead {
  Byte id = 0;
  U24 total;
  U24 count;
  Byte sequenceId = 0;
  char status = 0;
  Bytes<6> errorCode;
  Bytes<3> unused;
  U16 crc;  // of all that follows the head, 0: none
  Bytes<4> rest;
};
static_assert(sizeof(CommandHead) == 16 && sizeof(AnswerHead) == 24);

// What identifies the host, behind SP Out1.
struct HostIdentity {
  Bytes<32> adapter;
  Bytes<32> diskSerial;
};

AnswerHead headOf(std::span<const Byte> frame) {
  AnswerHead head;
  if (frame.size() >= sizeof head) std::memcpy(&head, frame.data(), sizeof head);
  return head;
}

std::span<const Byte> dataOf(std::span<const Byte> frame) {
  return frame.subspan(std::min(frame.size(), sizeof(AnswerHead)));
}

// The bytes that are no data stand in the head of an answer, or behind the data: both are common.
std::span<const Byte> countedData(std::span<const Byte> frame) {
  const auto data = dataOf(frame);
  const auto count = static_cast<std::size_t>(std::max(0, headOf(frame).count - kCountedHead));
  return data.first(std::min(count, data.size()));
}

bool isText(std::span<const Byte> bytes) {
  return std::ranges::all_of(bytes, [](Byte byte) { return byte == 0 || (byte >= 0x20 && byte < 0x7F); });
}

HostIdentity identityOf(const MacAddress& adapter, std::string_view diskSerial) {
  HostIdentity identity;
  std::ranges::copy(adapter, identity.adapter.begin());
  std::ranges::copy(diskSerial.substr(0, identity.diskSerial.size()), identity.diskSerial.begin());
  return identity;
}

std::string errorCodeOf(std::span<const Byte> frame) { return std::string(textOf(headOf(frame).errorCode)); }

SecureReply notAuthenticated(const SecureReply& answer) {
  return {kSecureNotAuthenticated, kAuthentication, errorCodeOf(answer.frame), {}, answer.messageId};
}

void append(std::vector<Byte>& bytes, std::span<const Byte> more) {
  bytes.insert(bytes.end(), more.begin(), more.end());
}

}  // namespace

class SecureSession::Run {
 public:
  Run(SecureSession& session, const SecureCommand& command, const SecureOptions& options, SecureCarrier& carrier)
      : session_(session), context_(session.context_), command_(command), options_(options), carrier_(carrier) {}

  SecureReply execute();

 private:
  enum class Sealing { NotAsked, Good, Failed, Outlived /* the port was reopened since the handshake */ };
  enum class Opened { Good, Damaged, Refused };

  SecureReply shakeHands();
  bool openContext();
  SecureReply introduceHost();
  SecureReply verifyDevice(SecureReply answer);
  SecureReply confirm();
  SecureReply exchange(Byte id, std::span<const Byte> data);
  bool mayTryAgain() const { return !roundEnd_.passed() && !carrier_.isGivenUp(); }

  SecureReply sendCommand();
  std::span<const Byte> seal(Byte sequenceId);
  SecureReply openAnswer(SecureReply reply);
  SecureReply fetchAnswer();
  Opened open(std::vector<Byte>& frame);
  bool isOfThisCommand(const AnswerHead& head) const;
  void takeRandom(std::vector<Byte>& frame);

  bool isSuccess(char status) const { return options_.successes.find(status) != std::string_view::npos; }
  // A head without a status tells nothing.
  bool isDeviceError(char status) const { return !isSuccess(status) && status != 'N' && status != 0; }
  bool mayUse(Byte id) const { return !options_.namesId || !session_.usedIds_[id]; }
  // On these paths the device's random number runs on, and a lost answer comes back only under a new session.
  bool keepsRandom() const { return options_.hostIdentity || options_.alwaysRandom; }
  bool appendsRandom() const { return keepsRandom() && (options_.alwaysRandom || !command_.data.empty()); }
  bool sameConnection() const { return session_.opening_ == carrier_.openings(); }
  SecureReply failed(std::string_view step, SecureReply reply) {
    failedStep_ = step;
    return reply;
  }
  void trace(Trace kind, const std::string& text) const { carrier_.trace(kind, text); }

  SecureSession& session_;
  QelDevCrypto_Context& context_;
  const SecureCommand& command_;
  const SecureOptions& options_;
  SecureCarrier& carrier_;
  std::vector<Byte> spOut1_, spOut2_, sealed_;
  std::string_view failedStep_;
  Sealing sealing_ = Sealing::NotAsked;
  Deadline roundEnd_{kNoLimit};  // of the handshake
};

SecureReply SecureSession::execute(const SecureCommand& command, const SecureOptions& options, SecureCarrier& carrier) {
  return Run(*this, command, options, carrier).execute();
}

void SecureSession::reset() { QelDevCrypto_resetEx(&context_); }

SecureReply SecureSession::Run::execute() {
  for (int connection = 0; connection < kConnections; ++connection) {
    if (auto shaken = shakeHands(); shaken.code != kSecureDone) return shaken;
    SecureReply reply = sendCommand();
    // Outlived: nothing was written, so the command may go out again under a new session.
    if (sealing_ != Sealing::Outlived) return openAnswer(std::move(reply));
  }
  return {};
}

SecureReply SecureSession::Run::shakeHands() {
  SecureReply reply;
  reply.code = kSecureDone;
  if (session_.established() && sameConnection() && mayUse(session_.lastId_ % kLastId + 1)) return reply;
  for (int round = 1; round <= kRounds; ++round) {
    roundEnd_ = Deadline(command_.timeout);
    if (!openContext()) {
      session_.reset();
      reply.code = kSecureNoChannel;
      reply.result = options_.hostIdentity ? kAuthentication : kNothing;
      return reply;
    }
    reply = introduceHost();
    if (reply.code == kSecureDone) reply = confirm();
    if (reply.code == kSecureDone) {
      if (round > 1) trace(Trace::Always, "##iCheckLog Start CommError Recovery. SecureCommand. iCheckLog End##");
      return reply;
    }
    if (context_.state == AUTH_FAIL) trace(Trace::Step, "***** AUTH_FAIL *****");
    session_.reset();
    if (round == kRounds || !mayTryAgain()) break;
    trace(Trace::Error, formatted("##iCheckLog Start CommError Retry. %s iCheckLog End##", failedStep_));
    trace(Trace::Error, formatted("***** %s Retry *****", failedStep_));
    if (failedStep_ == kVerifyFirmware || failedStep_ == kRequestCert) carrier_.waitForRestart();
  }
  return reply;
}

bool SecureSession::Run::openContext() {
  trace(Trace::Step, "***** AUTH_NONE *****");
  QelDevCrypto_initEx(&context_);
  session_.usedIds_.reset();
  const auto version = context_.version;
  trace(Trace::Step, formatted("CRYPTO VERSION : V%02d.%02d.%02d", version[0], version[1], version[2]));
  const int named = QelDevCrypto_setSPidEx(bytesOf(options_.deviceName), &context_);
  trace(Trace::Step, formatted("QelDevCrypto_setSPidEx return=%d", named));
  if (named != 1) return false;
  const int opened = QelDevCrypto_SPopenWith(session_.fresh(), spOut1_, &context_);
  trace(Trace::Step, formatted("QelDevCrypto_SPopenEx Return=%d nSpOut1Msg=%d", opened, spOut1_.size()));
  return opened == 1;
}

// 0xC1. With the host identity once for each adapter, until the device knows one.
SecureReply SecureSession::Run::introduceHost() {
  trace(Trace::Step, "***** AUTH_INIT *****");
  if (!options_.hostIdentity) return verifyDevice(exchange(kOpening, spOut1_));

  auto& host = session_.identity_;
  if (!host.ReadMacAddresses()) trace(Trace::Error, "This host has no wired network adapter to identify itself by");
  if (!host.HasDiskSerial()) trace(Trace::Error, "Failed to get the system information");
  SecureReply reply = failed(kC1Command, {});
  const auto addresses = host.addresses();
  for (std::size_t i = 0; i < addresses.size(); ++i) {
    for (const auto& serial : {host.diskSerial(), SwapSerialNumber(host.diskSerial())}) {
      const auto identity = host.HasDiskSerial() ? identityOf(addresses[i], serial) : HostIdentity();
      auto message = spOut1_;
      append(message, bytesOf(identity));
      trace(Trace::Step, formatted("[%d] MacIndex(%d/%d)", message.size(), i + 1, addresses.size()));
      reply = verifyDevice(exchange(kOpening, message));
      if (reply.code == kSecureDone) return host.SetSuccessMacAddressIndex(i), reply;
      if (!mayTryAgain()) return reply;
      if (failedStep_ == kVerifyFirmware) break;  // it knows the host; another form of the number changes nothing
    }
  }
  return reply;
}

SecureReply SecureSession::Run::verifyDevice(SecureReply answer) {
  const bool refused = keepsRandom() && answer.code == kSecureDone && isDeviceError(headOf(answer.frame).status);
  if (answer.code != kSecureDone || refused) {
    if (options_.hostIdentity && options_.refusalIsCommunication) {
      if (answer.result == kNothing && !refused) return failed(kC1Command, {});
      auto code = refused ? errorCodeOf(answer.frame) : answer.errorCode;
      if (!code.starts_with('@')) code.clear();
      return failed(kC1Command, {kSecureNotAuthenticated, kCommunication, code, {}, kOpening});
    }
    return failed(kC1Command, refused ? notAuthenticated(answer) : answer);
  }

  const auto data = countedData(answer.frame);
  if (keepsRandom() && data.size() >= kEpOut1Size + session_.deviceRandom_.size())
    std::ranges::copy(data.last(session_.deviceRandom_.size()), session_.deviceRandom_.begin());
  const int result = QelDevCrypto_SPdoneEx(dataOf(answer.frame), spOut2_, &context_);
  trace(Trace::Step, formatted("QelDevCrypto_SPdoneEx Return=%d", result));
  return result == 1 ? answer : failed(kVerifyFirmware, notAuthenticated(answer));
}

SecureReply SecureSession::Run::confirm() {
  trace(Trace::Step, "***** AUTH_DONE *****");
  auto answer = exchange(kClosing, spOut2_);
  if (answer.code != kSecureDone) return failed(kC2Command, answer);
  if (keepsRandom() && isDeviceError(headOf(answer.frame).status)) return failed(kC2Command, notAuthenticated(answer));
  std::vector<Byte> plain;
  const int result = QelDevCrypto_recvMessageEx(dataOf(answer.frame), plain, &context_);
  trace(Trace::Step, formatted("QelDevCrypto_recvMessageEx Return=%d", result));
  if (result != 1) return failed(kRequestCert, notAuthenticated(answer));
  trace(Trace::Step, "***** AUTH_SUCCESS *****");
  return answer;
}

SecureReply SecureSession::Run::exchange(Byte id, std::span<const Byte> data) {
  auto reply = carrier_.exchange({id, options_.hostIdentity, data.size(), [&](Byte) {
                                    if (id == kOpening) session_.opening_ = carrier_.openings();
                                    return sameConnection() ? data : std::span<const Byte>();
                                  }});
  reply.messageId = id;
  return reply;
}

SecureReply SecureSession::Run::sendCommand() {
  const auto plainSize =
      sizeof(CommandHead) + command_.data.size() + (appendsRandom() ? session_.deviceRandom_.size() : 0);
  sealing_ = Sealing::NotAsked;
  auto reply = carrier_.exchange(
      {kSealed, options_.hostIdentity, sealedSize(plainSize), [this](Byte sequenceId) { return seal(sequenceId); }});
  reply.messageId = kSealed;
  return reply;
}

std::span<const Byte> SecureSession::Run::seal(Byte sequenceId) {
  if (!sameConnection() || !mayUse(sequenceId)) {
    session_.reset();
    return sealing_ = Sealing::Outlived, std::span<const Byte>();
  }
  const auto random = appendsRandom() ? std::span<const Byte>(session_.deviceRandom_) : std::span<const Byte>();
  std::vector<Byte> plain(sizeof(CommandHead));
  plain.reserve(plain.size() + command_.data.size() + random.size());
  append(plain, command_.data);
  append(plain, random);

  CommandHead head;
  head.id = command_.id;
  head.length = plain.size() - 4;
  head.sequenceId = sequenceId;
  if (options_.useCrc) head.crc = crc16(std::span(plain).subspan(sizeof head));
  head.parameters = command_.parameters;
  std::memcpy(plain.data(), &head, sizeof head);

  carrier_.sentPlain(std::span(plain).first(plain.size() - random.size()));
  const int result = QelDevCrypto_sendMessageEx(plain, sealed_, &context_);
  trace(Trace::Step, formatted("QelDevCrypto_sendMessageEx Return=%d", result));
  sealing_ = result == 1 ? Sealing::Good : Sealing::Failed;
  session_.usedIds_.set(session_.lastId_ = sequenceId);
  return sealed_;
}

SecureReply SecureSession::Run::openAnswer(SecureReply reply) {
  if (sealing_ == Sealing::Failed) {
    session_.reset();
    return {kSecureNotEncrypted, options_.hostIdentity ? kAuthentication : reply.result, {}, {}, kSealed};
  }
  if (reply.code == kSecureAnswerLost) reply = fetchAnswer();
  for (int tries = 1; reply.code == kSecureDone; ++tries) {
    const char status = headOf(reply.frame).status;
    if (options_.hostIdentity && isDeviceError(status)) {
      trace(Trace::Step, formatted("No update ep random number(%c)", status));
      session_.reset();  // the device may have no session any more
      return reply;      // in the clear
    }
    const auto opened = open(reply.frame);
    if (opened == Opened::Good) return reply;
    if (opened == Opened::Refused || tries == kAnswerTries) {
      session_.reset();
      return {kSecureNotDecrypted, kCommunication, {}, {}, kSealed};
    }
    reply = fetchAnswer();
  }
  if (options_.hostIdentity) session_.reset();
  return reply;
}

// The answer of a command that ran, once more.
SecureReply SecureSession::Run::fetchAnswer() {
  if (!keepsRandom()) return carrier_.previousAnswer(PreviousAnswer::Same);
  trace(Trace::Always, "## Need to reconnect the new crypto session ##");
  SecureReply lost{kSecureAnswerLost, kSessionRenewed, {}, {}, kSealed};
  if (carrier_.previousAnswer(PreviousAnswer::Ask).code != kSecureDone) return lost;
  session_.reset();
  if (shakeHands().code != kSecureDone) return lost;
  session_.usedIds_.set(session_.lastId_);
  auto reply = carrier_.previousAnswer(PreviousAnswer::NewSession);
  return reply.code == kSecureDone ? reply : lost;
}

// Turns the sealed answer into the plain one.
SecureSession::Run::Opened SecureSession::Run::open(std::vector<Byte>& frame) {
  std::vector<Byte> plain;
  const int result = QelDevCrypto_recvMessageEx(dataOf(frame), plain, &context_);
  trace(Trace::Step, formatted("QelDevCrypto_recvMessageEx Return=%d", result));
  if (result != 1) {
    trace(Trace::Error, formatted("Answer not sealed for this session: status=0x%02X", int(headOf(frame).status)));
    return Opened::Refused;
  }

  const auto head = headOf(plain);
  const auto size = static_cast<std::int64_t>(plain.size());
  if (size < std::int64_t(sizeof head) || head.total > size || head.count + 7 > head.total) {
    trace(Trace::Error, formatted("Invalid Bulk Length: %d", int(head.total)));
    return Opened::Damaged;
  }
  if (!isOfThisCommand(head)) return Opened::Damaged;
  const auto crc = crc16(countedData(plain));
  if (options_.useCrc && command_.checkAnswer && head.count > kCountedHead && head.crc != 0 && head.crc != crc) {
    trace(Trace::Error, formatted("EP CRC[0x%X] SP CRC[0x%X] mismatch error.", int(head.crc), crc));
    return Opened::Damaged;
  }
  if (keepsRandom()) takeRandom(plain);
  frame = std::move(plain);
  carrier_.receivedPlain(frame);
  return Opened::Good;
}

// Nothing else keeps an answer that somebody has recorded from passing for this one. What is 0 wasn't told.
bool SecureSession::Run::isOfThisCommand(const AnswerHead& head) const {
  if ((options_.namesCode && head.id != 0 && head.id != command_.id) ||
      (options_.namesId && head.sequenceId != 0 && head.sequenceId != session_.lastId_)) {
    trace(Trace::Error, formatted("Answer to another command: MI=0x%02X ID=%d, sent were MI=0x%02X ID=%d", int(head.id),
                                  int(head.sequenceId), int(command_.id), int(session_.lastId_)));
    return false;
  }
  // Pieces of two sealed answers open as one, but where they meet stands noise: most likely status and code.
  if (!options_.namesId || isDeviceError(head.status) || isText(head.errorCode)) return true;
  trace(Trace::Error, "Answer with an error code that is no text");
  return false;
}

// The device's next random number ends the data, when there is any. The caller never sees it.
void SecureSession::Run::takeRandom(std::vector<Byte>& frame) {
  auto& random = session_.deviceRandom_;
  const auto data = countedData(frame);
  if (data.size() <= random.size()) return;
  const auto begin = frame.begin() + static_cast<std::ptrdiff_t>(sizeof(AnswerHead) + data.size() - random.size());
  std::copy_n(begin, random.size(), random.begin());
  frame.erase(begin, begin + static_cast<std::ptrdiff_t>(random.size()));
  auto head = headOf(frame);
  head.total -= random.size();
  head.count -= random.size();
  if (head.crc != 0) head.crc = crc16(countedData(frame));
  std::memcpy(frame.data(), &head, sizeof head);
}
