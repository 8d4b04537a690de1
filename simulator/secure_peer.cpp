#include "simulator/secure_peer.h"

#include <algorithm>
#include <memory>
#include <utility>

namespace {

constexpr Byte kOpening = 0xC1, kClosing = 0xC2, kSealed = 0xEE;
constexpr std::size_t kSpOut1 = PeerSession::kOpeningSize, kIdentity = 64;
constexpr const char* kWantsSecurity = "@USL00";

bool isError(char status) { return status != 'O' && status != 'D' && status != 'N'; }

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
  if (QelDevCrypto_recvMessageEx(outer.body, *plain, &session_.context) != 1) return refused(command, "@SEAL0");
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
  auto answer = own.mi == kOpening ? proveToHost(own.body) : verifyHost(own.body);
  if (!isError(answer.status)) answer.data.insert(answer.data.begin(), switches_.ownHeads, 0);
  return answer;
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

  auto proof = session_.proveToHost(opening.first(kSpOut1), {switches_.wrongBaseKey, switches_.wrongProof}, random_);
  if (!proof) return {'E', "@NOKEY"};
  MachineAnswer answer{.data = std::move(*proof)};
  if (hostIdentity_) {
    random_(hostReturns_);
    answer.data.insert(answer.data.end(), hostReturns_.begin(), hostReturns_.end());
  }
  return answer;
}

// Any sealed byte confirms the host's proof.
MachineAnswer SecurePeer::verifyHost(std::span<const Byte> closing) {
  if (!session_.verifyHost(closing)) return {'E', "@PROOF"};
  MachineAnswer answer;
  // Only its padding shows that a message is damaged. A changed last block would pass by chance, once in 256 times; a
  // bit of the block before it changes just that bit of the padding.
  const std::size_t block = session_.context.algorithm == kAes128 ? 16 : 8;
  const std::vector<Byte> confirmation(switches_.garbledConfirmation ? block + 1 : 1, 1);
  QelDevCrypto_sendMessageEx(confirmation, answer.data, &session_.context);
  if (switches_.garbledConfirmation) answer.data[answer.data.size() - block - 1] ^= 0x40;
  return answer;
}

std::vector<Byte> SecurePeer::seal(const Command& command, const MachineAnswer& answer, const Framing& framing) {
  const std::lock_guard lock(mutex_);
  const bool askedPlainly = command.mi == 'V' && !command.sealed;
  if (command.ofEnvelope || !established() || (!command.sealed && !askedPlainly))
    return framing.answer(command, answer);

  const Command outer{.mi = kSealed, .id = command.id};
  // In the clear, with all that it tells: after a jam the host books the notes from it.
  if (hostIdentity_ && isError(answer.status)) return framing.answer(outer, answer);
  MachineAnswer inner = answer;
  if (hostIdentity_ && !inner.data.empty()) {
    // An answer that is given again brings no new number: the host may drop it unopened.
    if (std::exchange(answered_, command.id) != command.id) random_(hostReturns_);
    inner.data.insert(inner.data.end(), hostReturns_.begin(), hostReturns_.end());
  }
  MachineAnswer sealed;
  QelDevCrypto_sendMessageEx(framing.answer(command, inner), sealed.data, &session_.context);
  auto frame = framing.answer(outer, sealed);
  if (askedPlainly) frame[15] = hostIdentity_;  // so another host learns the way that this device takes
  return frame;
}

void SecurePeer::restart() {
  const std::lock_guard lock(mutex_);
  session_.context.wipe();
  answered_ = 0;
}
