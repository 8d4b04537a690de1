// The host's side of the secure channel with one serial device: what goes into the frames 0xC1, 0xC2 and 0xEE, and
// what their replies hold. Whatever fails gives nothing and ends the channel. For one thread at a time.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "secure-channel/context.h"

constexpr Byte kOpeningCommand = 0xC1, kClosingCommand = 0xC2, kSealedCommand = 0xEE;

class CQelSerialCrypto {
 public:
  using Message = std::optional<std::vector<Byte>>;

  int Initialize(const std::string& serialNumber, const std::string& device);  // a new handshake begins
  void reset() { QelDevCrypto_resetEx(&context_); }
  bool established() const { return context_.state == AUTH_SUCCESS; }

  Message opening();
  Message closing(std::span<const Byte> answer);
  Message confirmation(std::span<const Byte> answer);  // with it the channel is established

  // Without a channel both let the bytes pass as they are.
  Message EncryptSendData(std::span<const Byte> plain);
  Message DecryptRecvData(std::span<const Byte> sealed);

 private:
  Message checked(int result, std::vector<Byte>& message);

  QelDevCrypto_Context context_;
};
