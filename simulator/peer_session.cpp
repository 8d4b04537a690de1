#include "simulator/peer_session.h"

#include <algorithm>
#include <string_view>

namespace {

constexpr std::size_t kHandshakeHead = 21, kClosingSize = 53;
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

}  // namespace

std::optional<std::vector<Byte>> PeerSession::proveToHost(std::span<const Byte> opening, const Switches& switches,
                                                          const Random& random) {
  if (opening.size() != kOpeningSize) return std::nullopt;
  QelDevCrypto_initEx(&context);
  context.role = kDeviceRole;
  readOpening(opening, context);
  std::ranges::copy(kDeviceId, context.identity.deviceId.begin());
  random(context.identity.deviceRandom);
  auto key = baseKey(context.version[2]);
  if (!key) return std::nullopt;
  if (switches.wrongBaseKey) key->front() ^= 1;
  const auto input = bytesOf(context.identity);
  context.keys = QelDevCrypto_keysFrom(*key, input);
  auto proof = hmacSha1(context.keys.deviceProof, input);
  if (switches.wrongProof) proof.back() ^= 1;
  context.counter = 1;
  context.state = AUTH_INIT;
  return epOut1(context, proof);
}

// SP Out2 holds the host's proof as an encrypted body.
bool PeerSession::verifyHost(std::span<const Byte> closing) {
  std::vector<Byte> proof;
  const bool expected = context.state == AUTH_INIT && closing.size() == kClosingSize;
  context.state = AUTH_FAIL;
  if (!expected || !QelDevCrypto_decrypt(closing.subspan(kHandshakeHead), proof, &context) ||
      !std::ranges::equal(proof, hmacSha1(context.keys.hostProof, bytesOf(context.identity))))
    return false;
  context.state = AUTH_SUCCESS;
  return true;
}
