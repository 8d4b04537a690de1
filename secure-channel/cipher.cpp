#include "secure-channel/cipher.h"

#include <openssl/evp.h>
#include <openssl/hmac.h>

#include <algorithm>
#include <memory>

namespace {

constexpr std::size_t kBlock = 16;

// One chain of whole blocks, or several pieces of it.
class Chain {
 public:
  Chain(const CipherKey& key, int algorithm, bool encrypt) : context_(EVP_CIPHER_CTX_new(), EVP_CIPHER_CTX_free) {
    std::array<Byte, 24> tripleDes{};  // the third key stays zero
    std::ranges::copy(key.key, tripleDes.begin());
    const bool aes = algorithm == kAes128;
    good_ = context_ &&
            EVP_CipherInit_ex(context_.get(), aes ? EVP_aes_128_cbc() : EVP_des_ede3_cbc(), nullptr,
                              aes ? key.key.data() : tripleDes.data(), key.iv.data(), encrypt) == 1 &&
            EVP_CIPHER_CTX_set_padding(context_.get(), 0) == 1;
    OPENSSL_cleanse(tripleDes.data(), tripleDes.size());
  }
  bool run(std::span<const Byte> in, Byte* out) {
    int length = 0;
    return good_ && EVP_CipherUpdate(context_.get(), out, &length, in.data(), static_cast<int>(in.size())) == 1;
  }

 private:
  std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> context_;
  bool good_ = false;
};

// All but the last block, then the last one: in the same chain, or for AES in one of its own.
bool runBody(std::span<const Byte> whole, std::span<const Byte> last, const CipherKey& key, int algorithm, bool encrypt,
             Byte* out) {
  Chain chain(key, algorithm, encrypt);
  if (!whole.empty() && !chain.run(whole, out)) return false;
  if (algorithm == kAes128) chain = Chain(key, algorithm, encrypt);
  return chain.run(last, out + whole.size());
}

}  // namespace

bool encryptBody(std::span<const Byte> plain, const CipherKey& key, int algorithm, std::vector<Byte>& out) {
  const auto whole = plain.first(plain.size() / kBlock * kBlock);
  const auto rest = plain.subspan(whole.size());
  std::array<Byte, kBlock> last{};
  std::ranges::copy(rest, last.begin());
  last[rest.size()] = 0x80;

  const std::size_t start = out.size();
  out.resize(start + whole.size() + kBlock);
  return runBody(whole, last, key, algorithm, true, out.data() + start);
}

bool decryptBody(std::span<const Byte> body, const CipherKey& key, int algorithm, std::vector<Byte>& plain) {
  plain.clear();
  if (body.empty() || body.size() % kBlock != 0) return false;
  plain.resize(body.size());
  const bool good = runBody(body.first(body.size() - kBlock), body.last(kBlock), key, algorithm, false, plain.data());

  const auto lastBlock = std::span(plain).last(kBlock);
  const auto mark = std::find_if(lastBlock.rbegin(), lastBlock.rend(), [](Byte byte) { return byte != 0; });
  const bool padded = good && mark != lastBlock.rend() && *mark == 0x80;
  plain.resize(padded ? plain.size() - static_cast<std::size_t>(mark - lastBlock.rbegin()) - 1 : 0);
  return padded;
}

Proof hmacSha1(std::span<const Byte> key, std::span<const Byte> data) {
  Proof proof;
  HMAC(EVP_sha1(), key.data(), static_cast<int>(key.size()), data.data(), data.size(), proof.data(), nullptr);
  return proof;
}
