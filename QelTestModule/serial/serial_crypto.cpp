#include "QelTestModule/serial/serial_crypto.h"

#include <algorithm>

#include "QelTestModule/framework/base/helpers/functions.h"

int CQelSerialCrypto::Initialize(const std::string& serialNumber, const std::string& device) {
  Bytes<16> identity;
  const auto text = CxFunc::ConvertUnicodeToMultibyte(serialNumber + "_" + device);
  std::copy_n(text.begin(), std::min(text.size(), identity.size() - 1), identity.begin());
  QelDevCrypto_initEx(&context_);
  return QelDevCrypto_setSPidEx(identity, &context_);
}

CQelSerialCrypto::Message CQelSerialCrypto::opening() {
  std::vector<Byte> message;
  return checked(QelDevCrypto_SPopenEx(message, &context_), message);
}

CQelSerialCrypto::Message CQelSerialCrypto::closing(std::span<const Byte> answer) {
  std::vector<Byte> message;
  return checked(QelDevCrypto_SPdoneEx(answer, message, &context_), message);
}

CQelSerialCrypto::Message CQelSerialCrypto::confirmation(std::span<const Byte> answer) {
  std::vector<Byte> plain;
  return checked(QelDevCrypto_recvMessageEx(answer, plain, &context_), plain);
}

CQelSerialCrypto::Message CQelSerialCrypto::EncryptSendData(std::span<const Byte> plain) {
  if (!established()) return std::vector(plain.begin(), plain.end());
  std::vector<Byte> sealed;
  return checked(QelDevCrypto_sendMessageEx(plain, sealed, &context_), sealed);
}

CQelSerialCrypto::Message CQelSerialCrypto::DecryptRecvData(std::span<const Byte> sealed) {
  return established() ? confirmation(sealed) : std::vector(sealed.begin(), sealed.end());
}

CQelSerialCrypto::Message CQelSerialCrypto::checked(int result, std::vector<Byte>& message) {
  if (result == 1) return std::move(message);
  reset();
  return std::nullopt;
}
