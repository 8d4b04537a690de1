#include "secure-channel/context.h"

#include <openssl/crypto.h>
#include <openssl/rand.h>

#include <algorithm>
#include <cstring>
#include <ctime>
#include <limits>
#include <type_traits>

namespace {

constexpr Byte kHandshake = 1, kSealed = 2;  // kinds of messages
constexpr int kSpOut1 = 1, kEpOut1 = 2, kSpOut2 = 3;
constexpr int kCounterLimit = 1000000;
constexpr int kFailureLimit = 10;

struct SpOut1 {
  QelDevCrypto_MessageHead head;
  QelDevCrypto_HandshakeHead handshake;
  Bytes<16> hostId, hostRandom;
  QelDevCrypto_Stamp stamp;
};
struct EpOut1 {
  QelDevCrypto_MessageHead head;
  QelDevCrypto_HandshakeHead handshake;
  Bytes<16> deviceId, deviceRandom;
  Proof proof;
};
static_assert(sizeof(SpOut1) == 60 && sizeof(EpOut1) == 73 && sizeof(QelDevCrypto_Identity) == 71);

QelDevCrypto_Context& given(QelDevCrypto_Context* context) {
  static QelDevCrypto_Context ofProcess;
  return context ? *context : ofProcess;
}
const QelDevCrypto_Context& given(const QelDevCrypto_Context* context) {
  return given(const_cast<QelDevCrypto_Context*>(context));
}

Byte twoDigits(int number) { return static_cast<Byte>(number / 10 % 10 << 4 | number % 10); }

QelDevCrypto_MessageHead nextHead(QelDevCrypto_Context& context, Byte kind, std::size_t length) {
  return {kind, context.version, ++context.counter, length};
}

QelDevCrypto_HandshakeHead handshakeHead(const QelDevCrypto_Context& context, int subType, std::size_t bodyLength) {
  return {subType, context.algorithm, static_cast<Byte>(bodyLength)};
}

// 1, 0 or 2 as `recvMessage`, for a session that may receive.
int openMessage(std::span<const Byte> message, std::vector<Byte>& plain, const QelDevCrypto_Context& context) {
  QelDevCrypto_MessageHead head;
  if (message.size() <= sizeof head) return 2;
  std::memcpy(&head, message.data(), sizeof head);
  const auto body = message.subspan(sizeof head);
  if (head.kind != kSealed || head.length <= 0 || head.length % 16 != 0 || head.length > std::int64_t(body.size()))
    return 2;
  return decryptBody(body.first(head.length), context.receiveKey(), context.algorithm, plain) && !plain.empty();
}

}  // namespace

void QelDevCrypto_Context::wipe() {
  static_assert(std::is_standard_layout_v<QelDevCrypto_Context> && AUTH_NONE == 0 && kTripleDes == 0);
  OPENSSL_cleanse(this, sizeof *this);
}

CipherKey QelDevCrypto_Context::sendKey() const {
  return role == kDeviceRole ? CipherKey{keys.deviceToHostKey, keys.deviceToHostIv}
                             : CipherKey{keys.hostToDeviceKey, keys.hostToDeviceIv};
}

CipherKey QelDevCrypto_Context::receiveKey() const {
  return role == kDeviceRole ? CipherKey{keys.hostToDeviceKey, keys.hostToDeviceIv}
                             : CipherKey{keys.deviceToHostKey, keys.deviceToHostIv};
}

QelDevCrypto_Context* QelDevCrypto_initEx(QelDevCrypto_Context* context) {
  auto& c = given(context);
  c.wipe();
  c.version = engineVersion();
  return &c;
}

int QelDevCrypto_resetEx(QelDevCrypto_Context* context) {
  given(context).wipe();
  return 0;
}

int QelDevCrypto_getstateEx(const QelDevCrypto_Context* context) { return given(context).state; }

int QelDevCrypto_setSPidEx(std::span<const Byte> id, QelDevCrypto_Context* context) {
  auto& hostId = given(context).identity.hostId;
  if (id.size() > hostId.size()) return 0;
  std::ranges::copy(id, hostId.begin());
  return 1;
}

QelDevCrypto_Context* QelDevCrypto_setalgoEx(QelDevCrypto_Context* context, int algorithm) {
  auto& c = given(context);
  c.algorithm = algorithm & 0xFF;
  return &c;
}

std::optional<QelDevCrypto_Fresh> QelDevCrypto_fresh() {
  QelDevCrypto_Fresh fresh;
  if (QelDevCrypto_random(fresh.random) == 0) return std::nullopt;
  const std::time_t now = std::time(nullptr);
  std::tm local{};
  ::localtime_r(&now, &local);
  const int year = local.tm_year + 1900;
  const int parts[] = {year / 100, year, local.tm_mon + 1, local.tm_mday, local.tm_hour, local.tm_min, local.tm_sec};
  std::ranges::transform(parts, fresh.stamp.begin(), twoDigits);
  return fresh;
}

int QelDevCrypto_SPopenEx(std::vector<Byte>& spOut1, QelDevCrypto_Context* context) {
  return QelDevCrypto_SPopenWith(QelDevCrypto_fresh(), spOut1, context);
}

int QelDevCrypto_SPopenWith(const std::optional<QelDevCrypto_Fresh>& fresh, std::vector<Byte>& spOut1,
                            QelDevCrypto_Context* context) {
  auto& c = given(context);
  spOut1.clear();
  c.state = AUTH_FAIL;
  c.role = kHostRole;
  c.variant = c.version[2];
  if (!fresh || !baseKey(c.variant)) return 0;  // better now than after the device has been asked
  c.identity.hostRandom = fresh->random;
  c.identity.stamp = fresh->stamp;

  SpOut1 message;
  message.head = nextHead(c, kHandshake, sizeof message - sizeof message.head);
  message.handshake = handshakeHead(c, kSpOut1, sizeof message - offsetof(SpOut1, hostId));
  message.hostId = c.identity.hostId;
  message.hostRandom = c.identity.hostRandom;
  message.stamp = c.identity.stamp;
  const auto bytes = bytesOf(message);
  spOut1.assign(bytes.begin(), bytes.end());
  c.state = AUTH_INIT;
  return 1;
}

int QelDevCrypto_SPdoneEx(std::span<const Byte> epOut1, std::vector<Byte>& spOut2, QelDevCrypto_Context* context) {
  auto& c = given(context);
  spOut2.clear();
  c.state = AUTH_FAIL;
  EpOut1 answer;
  if (epOut1.size() < sizeof answer) return 2;
  std::memcpy(&answer, epOut1.data(), sizeof answer);
  if (answer.head.kind != kHandshake || answer.handshake.subType % 256 != kEpOut1) return 2;

  c.variant = c.version[2];
  c.identity.deviceId = answer.deviceId;
  c.identity.deviceRandom = answer.deviceRandom;
  const auto input = bytesOf(c.identity);
  if (!QelDevCrypto_deriveKeys(input, &c)) return 0;
  if (CRYPTO_memcmp(hmacSha1(c.keys.deviceProof, input).data(), answer.proof.data(), answer.proof.size()) != 0) {
    OPENSSL_cleanse(&c.keys, sizeof c.keys);
    return 0;
  }

  const auto hostProof = hmacSha1(c.keys.hostProof, input);
  const auto bodySize = encryptedSize(hostProof.size());
  const auto head = nextHead(c, kHandshake, sizeof(QelDevCrypto_HandshakeHead) + bodySize);
  const auto handshake = handshakeHead(c, kSpOut2, bodySize);
  for (const auto part : {bytesOf(head), bytesOf(handshake)}) spOut2.insert(spOut2.end(), part.begin(), part.end());
  if (!QelDevCrypto_encrypt(hostProof, spOut2, &c)) {
    spOut2.clear();
    return 0;
  }
  c.state = AUTH_DONE;
  return 1;
}

int QelDevCrypto_sendMessageEx(std::span<const Byte> plain, std::vector<Byte>& out, QelDevCrypto_Context* context) {
  auto& c = given(context);
  out.clear();
  if (c.state != AUTH_SUCCESS) return 0;
  if (c.counter > kCounterLimit) c.counter = 0;
  const auto head = nextHead(c, kSealed, encryptedSize(plain.size()));
  const auto bytes = bytesOf(head);
  out.reserve(sizeof head + encryptedSize(plain.size()));
  out.assign(bytes.begin(), bytes.end());
  if (QelDevCrypto_encrypt(plain, out, &c)) return 1;
  out.clear();
  return 0;
}

int QelDevCrypto_recvMessageEx(std::span<const Byte> message, std::vector<Byte>& plain, QelDevCrypto_Context* context) {
  auto& c = given(context);
  plain.clear();
  if (c.state != AUTH_DONE && c.state != AUTH_SUCCESS) return 0;
  const int result = openMessage(message, plain, c);
  if (result == 1) {
    c.state = AUTH_SUCCESS;
    c.failures = 0;
  } else if (c.failures < kFailureLimit) {
    ++c.failures;
  } else {
    c.state = AUTH_FAIL;
  }
  return result;
}

int QelDevCrypto_makeBaseKey(BaseKey& key, const QelDevCrypto_Context* context) {
  const auto found = baseKey(given(context).variant);
  key = found.value_or(BaseKey{});
  return found.has_value();
}

int QelDevCrypto_deriveKeys(std::span<const Byte> input, QelDevCrypto_Context* context) {
  auto& c = given(context);
  BaseKey key;
  if (!QelDevCrypto_makeBaseKey(key, &c)) return 0;
  c.keys = QelDevCrypto_keysFrom(key, input);
  OPENSSL_cleanse(key.data(), key.size());
  return 1;
}

// A = HMAC(base key, input), then five times T = HMAC(base key, the T before, first A, and the input).
QelDevCrypto_Keys QelDevCrypto_keysFrom(const BaseKey& baseKey, std::span<const Byte> input) {
  constexpr std::size_t kProofSize = sizeof(Proof), kRounds = 5;
  std::vector<Byte> block(kProofSize + input.size());
  std::ranges::copy(input, block.begin() + kProofSize);
  std::ranges::copy(hmacSha1(baseKey, input), block.begin());
  std::array<Byte, kRounds * kProofSize> derived{};
  for (std::size_t round = 0; round < kRounds; ++round) {
    const auto output = hmacSha1(baseKey, block);
    std::ranges::copy(output, block.begin());
    std::ranges::copy(output, derived.begin() + round * kProofSize);
  }
  QelDevCrypto_Keys keys;
  static_assert(sizeof keys <= sizeof derived);
  std::memcpy(&keys, derived.data(), sizeof keys);
  OPENSSL_cleanse(derived.data(), derived.size());
  OPENSSL_cleanse(block.data(), block.size());
  return keys;
}

int QelDevCrypto_encrypt(std::span<const Byte> plain, std::vector<Byte>& out, const QelDevCrypto_Context* context) {
  const auto& c = given(context);
  return encryptBody(plain, c.sendKey(), c.algorithm, out);
}

int QelDevCrypto_decrypt(std::span<const Byte> body, std::vector<Byte>& plain, const QelDevCrypto_Context* context) {
  const auto& c = given(context);
  return decryptBody(body, c.receiveKey(), c.algorithm, plain);
}

Bytes<3> QelDevCrypto_getversion() { return engineVersion(); }

int QelDevCrypto_random(std::span<Byte> bytes) {
  return RAND_bytes(bytes.data(), static_cast<int>(bytes.size())) == 1 ? static_cast<int>(bytes.size()) : 0;
}

QelDevCrypto_Context* QelDevCrypto_init() { return QelDevCrypto_initEx(nullptr); }
int QelDevCrypto_reset() { return QelDevCrypto_resetEx(nullptr); }
int QelDevCrypto_getstate() { return QelDevCrypto_getstateEx(nullptr); }
int QelDevCrypto_setSPid(std::span<const Byte> id) { return QelDevCrypto_setSPidEx(id, nullptr); }
QelDevCrypto_Context* QelDevCrypto_setalgo(int algorithm) { return QelDevCrypto_setalgoEx(nullptr, algorithm); }
int QelDevCrypto_SPopen(std::vector<Byte>& spOut1) { return QelDevCrypto_SPopenEx(spOut1, nullptr); }
int QelDevCrypto_SPdone(std::span<const Byte> epOut1, std::vector<Byte>& spOut2) {
  return QelDevCrypto_SPdoneEx(epOut1, spOut2, nullptr);
}
int QelDevCrypto_sendMessage(std::span<const Byte> plain, std::vector<Byte>& out) {
  return QelDevCrypto_sendMessageEx(plain, out, nullptr);
}
int QelDevCrypto_recvMessage(std::span<const Byte> message, std::vector<Byte>& plain) {
  return QelDevCrypto_recvMessageEx(message, plain, nullptr);
}
