// The toolkit's picture in memory. It is a plain value, and needs no window library.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "platform/bytes.h"
#include "platform/picture.h"

struct RGBX {
  Byte blue = 0, green = 0, red = 0, unused = 0;

  bool operator==(const RGBX&) const = default;
};

// A colour as callers name it: 0x00BBGGRR. Red is its lowest byte, whereas a pixel begins with blue.
using ColourValue = std::uint32_t;

constexpr RGBX pixelOf(ColourValue colour) { return {Byte(colour >> 16), Byte(colour >> 8), Byte(colour)}; }
constexpr RGBX greyPixel(Byte level) { return {level, level, level}; }

// Either empty, with both sides 0, or width x height pixels, the top row first.
struct Bitmap {
  int width = 0, height = 0;
  std::vector<RGBX> pixels;

  bool empty() const { return pixels.empty(); }
  RGBX& at(int x, int y) { return pixels[static_cast<std::size_t>(y) * width + x]; }
  const RGBX& at(int x, int y) const { return pixels[static_cast<std::size_t>(y) * width + x]; }

  bool operator==(const Bitmap&) const = default;
};

inline Bitmap bitmapOf(const Picture& picture) {
  Bitmap bitmap{picture.width, picture.height, std::vector<RGBX>(picture.pixels.size() / picture.channels)};
  const Byte* from = picture.pixels.data();
  for (auto& pixel : bitmap.pixels) {
    pixel = picture.channels == 1 ? greyPixel(*from) : RGBX{from[2], from[1], from[0]};
    from += picture.channels;
  }
  return bitmap;
}
