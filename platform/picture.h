// Pictures in memory, and as the bytes of JPEG and BMP files. Nothing here touches a file or prints a word.
//
//   if (const auto picture = Picture::grey(200, 48, plane))
//     if (const auto bytes = jpegOf(*picture, 75)) error = replaceFile(file, *bytes);
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "platform/bytes.h"

// Rows run top to bottom without padding. A pixel is one byte (grey) or three (red, green, blue).
struct Picture {
  int width = 0, height = 0, channels = 1;
  std::vector<Byte> pixels;

  // Nothing when a side is below 1 or a plane has fewer than width x height bytes.
  static std::optional<Picture> grey(int width, int height, std::span<const Byte> plane);
  static std::optional<Picture> colour(int width, int height, std::span<const Byte> red, std::span<const Byte> green,
                                       std::span<const Byte> blue);

  bool operator==(const Picture&) const = default;
};

// A few bytes of a file can claim 65,000 x 65,000 pixels. Every reader asks this before it takes memory.
constexpr bool isPictureSize(std::int64_t width, std::int64_t height) {
  constexpr std::int64_t kMostPixels = 1 << 26;
  return width >= 1 && height >= 1 && width <= kMostPixels / height;
}

// Quality is 1 to 100; grey stays grey. Nothing for a side above 65,500, which JPEG can't hold, and for a picture whose
// pixels don't fit its size.
std::optional<std::string> jpegOf(const Picture& picture, int quality);

// 8 bits with a grey palette, or 24. Empty for a picture whose pixels don't fit its size; those that `grey`, `colour`
// and `pictureOf` give always do.
std::string bmpOf(const Picture& picture);

// BMP or JPEG, told by content. BMP is read uncompressed, with 1, 4, 8, 16, 24 or 32 bits; a palette of greys gives a
// grey picture. Nothing for any other form, and for a file that is damaged or cut off.
std::optional<Picture> pictureOf(std::span<const Byte> file);
