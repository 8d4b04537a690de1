#include "device-control/support/des_cipher.h"

#include <openssl/evp.h>

#include <algorithm>
#include <memory>

void CDesCipher::SetKey(std::span<const Byte, 8> key) {
  for (auto place = key_.begin(); place != key_.end(); place += 8) std::ranges::copy(key, place);
}

std::vector<Byte> CDesCipher::Process(Mode mode, std::span<const Byte> input) const {
  std::vector<Byte> output(input.size() / 8 * 8);
  const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context(EVP_CIPHER_CTX_new(),
                                                                                EVP_CIPHER_CTX_free);
  int written = 0;
  const bool good =
      EVP_CipherInit_ex(context.get(), EVP_des_ede3_ecb(), nullptr, key_.data(), nullptr, mode == kEncrypt) == 1 &&
      EVP_CIPHER_CTX_set_padding(context.get(), 0) == 1 &&
      EVP_CipherUpdate(context.get(), output.data(), &written, input.data(), static_cast<int>(output.size())) == 1;
  if (!good) output.clear();
  return output;
}
