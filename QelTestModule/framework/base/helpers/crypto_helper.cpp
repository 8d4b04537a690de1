#include "QelTestModule/framework/base/helpers/crypto_helper.h"

#include "secure-channel/context.h"

namespace {

// Both directions use the pair with which a device sends.
std::optional<CipherKey> cipherKey() {
  QelDevCrypto_Context context;
  context.role = kDeviceRole;
  BaseKey baseKey;
  if (!QelDevCrypto_makeBaseKey(baseKey, &context)) return std::nullopt;
  std::vector<Byte> input(16);
  input.insert(input.end(), baseKey.begin(), baseKey.end());
  if (!QelDevCrypto_deriveKeys(input, &context)) return std::nullopt;
  return context.sendKey();
}

}  // namespace

std::optional<std::vector<Byte>> CTmCryptoHelper::EncryptData(std::span<const Byte> plain) const {
  const auto key = cipherKey();
  std::vector<Byte> encrypted;
  if (!key || !encryptBody(plain, *key, kTripleDes, encrypted)) return std::nullopt;
  return encrypted;
}

std::optional<std::vector<Byte>> CTmCryptoHelper::DecryptData(std::span<const Byte> encrypted) const {
  const auto key = cipherKey();
  std::vector<Byte> plain;
  if (!key || !decryptBody(encrypted, *key, kTripleDes, plain)) return std::nullopt;
  return plain;
}
