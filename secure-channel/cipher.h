// Ciphers and proofs of the secure channel, on libcrypto. They keep no state: any number may run at once.
//
// An encrypted body is 16 * (n / 16 + 1) bytes for n plain ones: the last block holds the rest, 0x80 and zeros.
//   AES-128     all whole blocks in one chain; the last block is a chain of its own that begins at the IV again
//   triple-DES  one chain; the keys are the two halves of the session key and eight zero bytes
#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "platform/bytes.h"

enum QelDevCrypto_Algorithm : int { kTripleDes = 0, kAes128 = 1 };  // any other value means triple-DES, too

struct CipherKey {
  Bytes<16> key;
  Bytes<16> iv;  // of each message; triple-DES takes its first eight bytes
};

constexpr std::size_t encryptedSize(std::size_t plain) { return 16 * (plain / 16 + 1); }

// Appends the encrypted body to `out`.
bool encryptBody(std::span<const Byte> plain, const CipherKey& key, int algorithm, std::vector<Byte>& out);
// False, and `plain` empty: the length is no positive multiple of 16, or the end is no valid padding.
bool decryptBody(std::span<const Byte> body, const CipherKey& key, int algorithm, std::vector<Byte>& plain);

using Proof = Bytes<20>;
Proof hmacSha1(std::span<const Byte> key, std::span<const Byte> data);
