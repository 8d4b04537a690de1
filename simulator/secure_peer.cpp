#include "simulator/secure_peer.h"

#include <algorithm>
#include <memory>
#include <utility>

namespace {

constexpr Byte kOpening = 0xC1, kClosing = 0xC2, kSealed = 0xEE;
constexpr std::size_t kHandshakeHead = 21, kSpOut1 = 60, kIdentity = 64, kSpOut2 = 53;
constexpr const char* kWantsSecurity = "@USL00";
constexpr std::string_view kDeviceId = "EP-SIMULATOR-001";

// SP Out1: [16] algorithm, [21] host id, [37] host random, [53] date and time
void readOpening(std::span<const Byte> message, QelDevCrypto_Context& context) {
  context.algorithm = message[16];
  std::copy_n(message.begin() + kHandshakeHead, 16, context.identity.hostId.begin());
  std::copy_n(message.begin() + 37, 16, context.identity.hostRandom.begin());
  std::copy_n(message.begin() + 53, 7, context.identity.stamp.begin());
}

// EP Out1: the heads, device id, device random, proof
std::vector<Byte> epOut1(const QelDevCrypto_Context& context, const Proof& proof) {
  std::vector<Byte> message{1,
                            context.version[0],
                            context.version[1],
                            context.version[2],
                            1,
                            0,
                            0,
                            0,
                            61,
                            0,
                            0,
                            0,
                            2,
                            0,
                            0,
                            0,
                            static_cast<Byte>(context.algorithm),
                            0,
                            0,
                            0,
                            52};
  const auto append = [&](const auto& part) { message.insert(message.end(), part.begin(), part.end()); };
  append(context.identity.deviceId);
  append(context.identity.deviceRandom);
  append(proof);
  return message;
}

bool isError(char status) { return status != 'O' && status != 'D'; }

Command refused(Command command, const char* fault) {
  command.fault = fault;
  return command;
}

}  // namespace

void SecurePeer::set(const Switches& switches) {
  const std::lock_guard lock(mutex_);
  switches_ = switches;
}

Command SecurePeer::open(const Command& outer, const Framing& framing) {
  const std::lock_guard lock(mutex_);
  Command command = outer;
  if (outer.fault) return command;
  if (outer.mi == kOpening || outer.mi == kClosing) {
    command.ofEnvelope = true;
    return command;
  }
  if (outer.mi == 'V') return command;  // tells a host what this device wants
  if (outer.mi != kSealed) return refused(command, kWantsSecurity);
  if (!established()) return refused(command, "@NOKEY");

  auto plain = std::make_shared<std::vector<Byte>>();
  if (QelDevCrypto_recvMessageEx(outer.body, *plain, &context_) != 1) return refused(command, "@SEAL0");
  command = framing.command(*plain, plain->size());
  command.plain = plain;
  command.sealed = true;
  if (command.fault) return command;
  if (command.id != outer.id) return refused(command, "@SEQID");
  if (hostIdentity_ && !command.body.empty()) {
    const auto size = hostReturns_.size();
    if (command.body.size() < size || !std::ranges::equal(command.body.last(size), hostReturns_))
      return refused(command, "@EPRN0");
    command.body = command.body.first(command.body.size() - size);
  }
  return command;
}

MachineAnswer SecurePeer::handle(const Command& own) {
  const std::lock_guard lock(mutex_);
  return own.mi == kOpening ? proveToHost(own.body) : verifyHost(own.body);
}

MachineAnswer SecurePeer::proveToHost(std::span<const Byte> opening) {
  if (opening.size() != kSpOut1 && opening.size() != kSpOut1 + kIdentity) return {'E', "@SPOUT"};
  hostIdentity_ = opening.size() > kSpOut1;
  if (hostIdentity_) {
    const auto adapter = opening.subspan(kSpOut1, 6);
    const auto serial = textOf(opening.subspan(kSpOut1 + 32, 20));
    if (switches_.knownAdapter && !std::ranges::equal(adapter, *switches_.knownAdapter)) return {'E', "@HOST1"};
    if (switches_.knownDiskSerial && serial != *switches_.knownDiskSerial) return {'E', "@HOST2"};
  }

  QelDevCrypto_initEx(&context_);
  context_.role = kDeviceRole;
  readOpening(opening, context_);
  std::ranges::copy(kDeviceId, context_.identity.deviceId.begin());
  random_(context_.identity.deviceRandom);
  auto key = baseKey(context_.version[2]);
  if (!key) return {'E', "@NOKEY"};
  if (switches_.wrongBaseKey) key->front() ^= 1;
  const auto input = bytesOf(context_.identity);
  context_.keys = QelDevCrypto_keysFrom(*key, input);
  auto proof = hmacSha1(context_.keys.deviceProof, input);
  if (switches_.wrongProof) proof.back() ^= 1;
  context_.counter = 1;
  context_.state = AUTH_INIT;

  MachineAnswer answer{.data = epOut1(context_, proof)};
  if (hostIdentity_) {
    random_(hostReturns_);
    answer.data.insert(answer.data.end(), hostReturns_.begin(), hostReturns_.end());
  }
  return answer;
}

// SP Out2 holds the host's proof as an encrypted body. Any sealed byte confirms it.
MachineAnswer SecurePeer::verifyHost(std::span<const Byte> closing) {
  std::vector<Byte> proof;
  const bool expected = context_.state == AUTH_INIT && closing.size() == kSpOut2;
  context_.state = AUTH_FAIL;
  if (!expected || !QelDevCrypto_decrypt(closing.subspan(kHandshakeHead), proof, &context_) ||
      !std::ranges::equal(proof, hmacSha1(context_.keys.hostProof, bytesOf(context_.identity))))
    return {'E', "@PROOF"};
  context_.state = AUTH_SUCCESS;
  MachineAnswer answer;
  const Byte confirmation = 1;
  QelDevCrypto_sendMessageEx({&confirmation, 1}, answer.data, &context_);
  if (switches_.garbledConfirmation) answer.data.back() ^= 1;
  return answer;
}

std::vector<Byte> SecurePeer::seal(const Command& command, const MachineAnswer& answer, const Framing& framing) {
  const std::lock_guard lock(mutex_);
  const bool askedPlainly = command.mi == 'V' && !command.sealed;
  if (command.ofEnvelope || !established() || (!command.sealed && !askedPlainly))
    return framing.answer(command, answer);

  const Command outer{.mi = kSealed, .id = command.id};
  if (hostIdentity_ && isError(answer.status)) return framing.answer(outer, {answer.status, answer.code});
  MachineAnswer inner = answer;
  if (hostIdentity_ && !inner.data.empty()) {
    // An answer that is given again brings no new number: the host may drop it unopened.
    if (std::exchange(answered_, command.id) != command.id) random_(hostReturns_);
    inner.data.insert(inner.data.end(), hostReturns_.begin(), hostReturns_.end());
  }
  MachineAnswer sealed;
  QelDevCrypto_sendMessageEx(framing.answer(command, inner), sealed.data, &context_);
  auto frame = framing.answer(outer, sealed);
  if (askedPlainly) frame[15] = hostIdentity_;  // so another host learns the way that this device takes
  return frame;
}

void SecurePeer::restart() {
  const std::lock_guard lock(mutex_);
  context_.wipe();
  answered_ = 0;
}
