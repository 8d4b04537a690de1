// Encrypts what devices and the toolkit keep from other eyes, such as uploaded note tables, under the first base key
// of keys/secure-channel.ini. Equal inputs give equal outputs. Any thread may call it at any time.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "platform/bytes.h"

class CTmCryptoHelper {
 public:
  // 16 * (n / 16 + 1) bytes; nothing without a key.
  std::optional<std::vector<Byte>> EncryptData(std::span<const Byte> plain) const;
  // Nothing for damaged input, another key's, or a length that is no positive multiple of 16.
  std::optional<std::vector<Byte>> DecryptData(std::span<const Byte> encrypted) const;
};
