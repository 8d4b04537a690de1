// The head of a BMP file. The palette follows it, four bytes a colour (blue, green, red, 0), then the rows.
#pragma once

#include <cstdint>
#include <cstring>
#include <optional>
#include <span>

#include "platform/bytes.h"

// Also the head of each bitmap in an icon file. Later forms are longer and begin the same.
struct BmpInfo {
  U32 size = 40;
  U32 width, height;  // signed; the last row comes first, unless the height is negative
  U16 planes = 1, bits;
  U32 compression, pixelBytes, resolutionAcross, resolutionDown;
  U32 colours, importantColours;

  // Without a number of colours the palette has all that the bits can tell.
  std::int64_t paletteBytes() const { return 4 * (colours == 0 && bits <= 8 ? std::int64_t{1} << bits : +colours); }
  std::int64_t rowBytes() const { return (width * bits + 31) / 32 * 4; }  // rows are padded to 4 bytes
};

struct BmpHead {
  static constexpr int kMark = 'B' | 'M' << 8;

  U16 mark = kMark;
  U32 fileSize, reserved, pixelsAt;
  BmpInfo info;

  std::int64_t paletteAt() const { return std::int64_t{sizeof(BmpHead) - sizeof(BmpInfo)} + info.size; }
};
static_assert(sizeof(BmpHead) == 54);

// The head that the bytes begin with; nothing when they are fewer.
template <class Head>
std::optional<Head> leadingHead(std::span<const Byte> bytes) {
  if (bytes.size() < sizeof(Head)) return std::nullopt;
  Head head;
  std::memcpy(&head, bytes.data(), sizeof head);
  return head;
}
