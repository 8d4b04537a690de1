#include "platform/bytes.h"

#include <algorithm>

namespace {

constexpr char kUpperDigits[] = "0123456789ABCDEF";
constexpr char kLowerDigits[] = "0123456789abcdef";

template <class Crc>
constexpr std::array<Crc, 256> crcTable(Crc reflectedPolynomial) {
  std::array<Crc, 256> table{};
  for (unsigned i = 0; i < 256; ++i) {
    Crc crc = static_cast<Crc>(i);
    for (int bit = 0; bit < 8; ++bit) crc = static_cast<Crc>(crc >> 1 ^ (crc & 1 ? reflectedPolynomial : 0));
    table[i] = crc;
  }
  return table;
}

template <class Crc>
Crc crcOf(const std::array<Crc, 256>& table, std::span<const Byte> bytes) {
  Crc crc = 0;
  for (const Byte byte : bytes) crc = static_cast<Crc>((sizeof(Crc) > 1 ? crc >> 8 : 0) ^ table[(crc ^ byte) & 0xFF]);
  return crc;
}

int digitValue(char digit) {
  if (digit >= '0' && digit <= '9') return digit - '0';
  if (digit >= 'a' && digit <= 'f') return digit - 'a' + 10;
  if (digit >= 'A' && digit <= 'F') return digit - 'A' + 10;
  return -1;
}

}  // namespace

std::uint32_t numberAt(std::span<const Byte> bytes, std::size_t place, std::size_t size) {
  if (place > bytes.size() || size > bytes.size() - place) return 0;
  std::uint32_t number = 0;
  while (size-- > 0) number = number << 8 | bytes[place + size];
  return number;
}

void putNumber(std::span<Byte> bytes, std::size_t place, std::size_t size, std::uint32_t number) {
  for (std::size_t i = 0; i < size; ++i, number >>= 8) bytes[place + i] = static_cast<Byte>(number);
}

std::uint16_t crc16(std::span<const Byte> bytes) {
  static constexpr auto kTable = crcTable<std::uint16_t>(0xA001);
  return crcOf(kTable, bytes);
}

std::uint8_t crc8(std::span<const Byte> bytes) {
  static constexpr auto kTable = crcTable<std::uint8_t>(0x8C);
  return crcOf(kTable, bytes);
}

std::string hexRows(std::span<const Byte> bytes, std::size_t capacity) {
  constexpr std::size_t kRow = 16, kHead = 7, kByte = 3, kEnd = 2, kReserve = 16;
  std::string text;
  text.reserve(std::min(capacity, (bytes.size() / kRow + 1) * (kHead + kRow * kByte + kEnd)));
  for (std::size_t i = 0; i < bytes.size() && text.size() + kReserve < capacity; ++i) {
    if (i % kRow == 0) {
      for (int shift = i > 0xFFFF ? 28 : 12; shift >= 0; shift -= 4)
        if (shift < 16 || i >> shift) text += kLowerDigits[i >> shift & 0xF];
      text += "h: ";
    }
    const char pair[] = {kUpperDigits[bytes[i] >> 4], kUpperDigits[bytes[i] & 0xF], ' '};
    text.append(pair, sizeof pair);
    if (i % kRow == kRow - 1) text += "\r\n";
  }
  return text;
}

std::string hexText(std::span<const Byte> bytes) {
  std::string text;
  text.reserve(2 * bytes.size());
  for (const Byte byte : bytes) text += kLowerDigits[byte >> 4], text += kLowerDigits[byte & 0xF];
  return text;
}

std::optional<std::vector<Byte>> bytesFromHex(std::string_view digits) {
  std::vector<Byte> bytes;
  bytes.reserve(digits.size() / 2);
  for (std::size_t i = 0; i < digits.size(); i += 2) {
    while (i < digits.size() && digits[i] == ' ') ++i;
    if (i == digits.size()) break;
    const int high = digitValue(digits[i]);
    const int low = i + 1 < digits.size() ? digitValue(digits[i + 1]) : -1;
    if (high < 0 || low < 0) return std::nullopt;
    bytes.push_back(static_cast<Byte>(high << 4 | low));
  }
  return bytes;
}
