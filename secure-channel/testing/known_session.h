// For tests: keys, random bytes and time of a session whose every byte was computed apart from this code.
#pragma once

#include <algorithm>
#include <filesystem>

#include "platform/files.h"
#include "secure-channel/context.h"

namespace known {

inline void writeKeys(const std::filesystem::path& root) {
  replaceFile(root / "keys/secure-channel.ini",
              "[engine]\nversion=1.0.0\n[base keys]\n0=000102030405060708090a0b0c0d0e0f\n", 0600);
}

inline QelDevCrypto_Fresh fresh() {
  QelDevCrypto_Fresh fresh;
  for (Byte i = 0; i < 16; ++i) fresh.random[i] = 0x10 + i;
  std::ranges::copy(*bytesFromHex("20240131123456"), fresh.stamp.begin());
  return fresh;
}

}  // namespace known
