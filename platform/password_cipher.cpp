// The newer calls for a hash first start all of libcrypto: a short program takes less for all the rest.
#define OPENSSL_SUPPRESS_DEPRECATED
#include "platform/password_cipher.h"

#include <openssl/sha.h>

#include <array>
#include <numeric>
#include <utility>

#include "platform/bytes.h"
#include "platform/text.h"

std::string withPassword(std::string_view content, std::string_view password) {
  constexpr std::size_t kKeySize = 16;
  // As many bytes as the password has characters, but of its UTF-16 form.
  const std::string wide = converted(password, "UTF-8", "UTF-16LE");
  std::array<Byte, SHA_DIGEST_LENGTH> hash{};
  SHA_CTX context;
  ::SHA1_Init(&context);
  ::SHA1_Update(&context, wide.data(), wide.size() / 2);
  ::SHA1_Final(hash.data(), &context);
  return withRc4(content, std::span(hash).first(kKeySize));
}

// libcrypto has it only where its legacy provider is installed.
std::string withRc4(std::string_view content, std::span<const Byte> key) {
  std::array<Byte, 256> state{};
  std::iota(state.begin(), state.end(), Byte(0));
  for (std::size_t i = 0, j = 0; i < state.size(); ++i) {
    j = (j + state[i] + key[i % key.size()]) % state.size();
    std::swap(state[i], state[j]);
  }

  std::string result(content);
  Byte i = 0, j = 0;
  for (char& c : result) {
    j = static_cast<Byte>(j + state[++i]);
    std::swap(state[i], state[j]);
    c = static_cast<char>(c ^ state[static_cast<Byte>(state[i] + state[j])]);
  }
  return result;
}
