// For tests: answers made by hand.
#pragma once

#include <algorithm>
#include <initializer_list>
#include <string_view>
#include <vector>

#include "platform/bytes.h"

using Frame = std::vector<Byte>;

// A number or a text at its place.
struct Mark {
  constexpr Mark(std::size_t at, std::size_t bytes, std::uint32_t value) : place(at), width(bytes), number(value) {}
  constexpr Mark(std::size_t at, std::string_view characters) : place(at), text(characters) {}

  std::size_t place, width = 0;
  std::uint32_t number = 0;
  std::string_view text;
};

inline Frame marked(Frame frame, std::initializer_list<Mark> marks) {
  for (const Mark& mark : marks) {
    if (mark.width > 0) putNumber(frame, mark.place, mark.width, mark.number);
    std::ranges::copy(mark.text, frame.begin() + static_cast<std::ptrdiff_t>(mark.place));
  }
  return frame;
}
inline Frame zeros(std::size_t size, std::initializer_list<Mark> marks = {}) { return marked(Frame(size), marks); }

// A Drosk's answer to a scan start of 864 x 1920: a small picture of 20 x 10 x 2, and four smooth planes that differ.
inline Frame droskScan() {
  constexpr std::size_t kFixed = 511, kInfo = 53, kWidth = 864, kHeight = 1920, kPlanes = 4 * kWidth * kHeight;
  Frame frame = zeros(kFixed + kPlanes + 400, {{0, "5"},
                                               {8, "O"},
                                               {20, "C\1"},
                                               {kInfo + 64, 2, 12},
                                               {kInfo + 93, 4, kWidth},
                                               {kInfo + 97, 4, kHeight},
                                               {kInfo + 103, 2, 20},
                                               {kInfo + 105, 2, 10},
                                               {kInfo + 107, 2, 2},
                                               {kInfo + 309, "B"},
                                               {kFixed + kPlanes, "small"}});
  Byte* pixel = &frame[kFixed];
  for (std::size_t row = 0; row < 4 * kHeight; ++row)
    for (std::size_t x = 0; x < kWidth; ++x) *pixel++ = static_cast<Byte>(row / 48 + x / 16);
  return frame;
}
