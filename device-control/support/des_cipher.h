// DES in codebook mode without padding, as the readers of the enciphered serial-number files expect it.
#pragma once

#include <array>
#include <span>
#include <vector>

#include "platform/bytes.h"

class CDesCipher {
 public:
  enum Mode { kEncrypt = 0, kDecrypt = 1 };

  void SetKey(std::span<const Byte, 8> key);
  // Whole blocks of 8 bytes; what is left behind them is dropped.
  std::vector<Byte> Process(Mode mode, std::span<const Byte> input) const;

 private:
  std::array<Byte, 24> key_{};  // three times the same: triple DES with it is single DES
};
