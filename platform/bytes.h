// Bytes as devices and files have them: little-endian numbers of alignment 1, checksums and hex text.
// A struct made of these fields is its own wire image.
#pragma once

#include <array>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

using Byte = std::uint8_t;

template <std::size_t size>
struct Bytes : std::array<Byte, size> {
  constexpr Bytes() : std::array<Byte, size>{} {}
  constexpr Bytes(const std::array<Byte, size>& bytes) : std::array<Byte, size>(bytes) {}
};

// Little-endian number of `size` bytes. It begins at zero and reads as a signed value that holds it,
// so that "length - 16" can't wrap.
template <std::size_t size>
class LittleEndian {
 public:
  using Value = std::conditional_t<(size < 4), int, std::int64_t>;

  constexpr LittleEndian() = default;
  template <std::integral Number>
  constexpr LittleEndian(Number number) {
    for (auto& byte : bytes_) byte = static_cast<Byte>(number), number = static_cast<Number>(number >> 8);
  }
  template <class Enum>
    requires std::is_enum_v<Enum>
  constexpr LittleEndian(Enum name) : LittleEndian(static_cast<std::underlying_type_t<Enum>>(name)) {}
  constexpr operator Value() const {
    Value value = 0;
    for (std::size_t i = size; i-- > 0;) value = value << 8 | bytes_[i];
    return value;
  }
  constexpr LittleEndian& operator+=(Value more) { return *this = *this + more; }
  constexpr LittleEndian& operator-=(Value less) { return *this = *this - less; }
  constexpr LittleEndian& operator++() { return *this += 1; }

 private:
  std::array<Byte, size> bytes_{};
};

using U16 = LittleEndian<2>;
using U24 = LittleEndian<3>;
using U32 = LittleEndian<4>;

// The number of `size` bytes (up to 4) at `place`; 0 when it doesn't lie wholly within the bytes.
std::uint32_t numberAt(std::span<const Byte> bytes, std::size_t place, std::size_t size);
void putNumber(std::span<Byte> bytes, std::size_t place, std::size_t size, std::uint32_t number);

// The bytes of a record whose fields all have alignment 1.
template <class Record>
  requires(std::is_class_v<Record> && std::is_trivially_copyable_v<Record> && alignof(Record) == 1)
std::span<const Byte> bytesOf(const Record& record) {
  return {reinterpret_cast<const Byte*>(&record), sizeof record};
}
inline std::span<const Byte> bytesOf(std::string_view text) {
  return {reinterpret_cast<const Byte*>(text.data()), text.size()};
}
inline std::string_view textOf(std::span<const Byte> bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

std::uint16_t crc16(std::span<const Byte> bytes);  // CRC-16/ARC: "123456789" gives 0xBB3D
std::uint8_t crc8(std::span<const Byte> bytes);    // CRC-8/MAXIM: "123456789" gives 0xA1

// Rows of 16 bytes, "0010h: 0A 0B ...", with CR LF after each complete row. Ends at a byte boundary when
// `capacity` characters are nearly used up.
std::string hexRows(std::span<const Byte> bytes, std::size_t capacity = SIZE_MAX);

std::string hexText(std::span<const Byte> bytes);                        // "0a0b0c"
std::optional<std::vector<Byte>> bytesFromHex(std::string_view digits);  // blanks between bytes are allowed
