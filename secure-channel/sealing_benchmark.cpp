// Sealing 1 MB against the same bytes through libcrypto alone: at most 1.1 times as long.
#include <openssl/evp.h>

#include <algorithm>
#include <chrono>
#include <cstdio>

#include "secure-channel/context.h"

namespace {

using Clock = std::chrono::steady_clock;

constexpr std::size_t kSize = 1 << 20;
constexpr double kLimit = 1.1;

std::vector<Byte> throughLibcrypto(const std::vector<Byte>& plain, const CipherKey& key, int algorithm) {
  std::vector<Byte> out(plain.size() + 16);
  Byte tripleDes[24] = {};
  std::ranges::copy(key.key, tripleDes);
  const bool aes = algorithm == kAes128;
  EVP_CIPHER_CTX* context = EVP_CIPHER_CTX_new();
  int length = 0;
  EVP_EncryptInit_ex(context, aes ? EVP_aes_128_cbc() : EVP_des_ede3_cbc(), nullptr, aes ? key.key.data() : tripleDes,
                     key.iv.data());
  EVP_EncryptUpdate(context, out.data(), &length, plain.data(), static_cast<int>(plain.size()));
  EVP_EncryptFinal_ex(context, out.data() + length, &length);
  EVP_CIPHER_CTX_free(context);
  return out;
}

template <class Work>
double seconds(Work work) {
  const auto begin = Clock::now();
  work();
  return std::chrono::duration<double>(Clock::now() - begin).count();
}

}  // namespace

int main() {
  const std::vector<Byte> plain(kSize, 0x5A);
  QelDevCrypto_Context context;
  context.state = AUTH_SUCCESS;
  context.role = kHostRole;
  bool good = true;
  for (const int algorithm : {kTripleDes, kAes128}) {
    context.algorithm = algorithm;
    double sealed = 1e9, alone = 1e9;  // the best of several rounds, taken in turn
    for (int round = 0; round < 40; ++round) {
      std::vector<Byte> out;
      sealed = std::min(sealed, seconds([&] { QelDevCrypto_sendMessageEx(plain, out, &context); }));
      alone = std::min(alone, seconds([&] { out = throughLibcrypto(plain, context.sendKey(), algorithm); }));
    }
    std::printf("%s: sealing 1 MB %.2f ms, libcrypto alone %.2f ms, ratio %.2f (at most %.2f)\n",
                algorithm == kAes128 ? "AES-128" : "triple-DES", sealed * 1e3, alone * 1e3, sealed / alone, kLimit);
    good = good && sealed / alone <= kLimit;
  }
  return good ? 0 : 1;
}
