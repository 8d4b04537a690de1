// A simulated device takes any image. One that begins with a line "PART=VERSION" gives that part this version.
#pragma once

#include <span>
#include <string>

#include "platform/bytes.h"

struct FirmwareLabel {
  std::string part, version;  // both empty: it has none

  static FirmwareLabel of(std::span<const Byte> image) {
    constexpr std::size_t kLongest = 32;
    const auto begin = textOf(image).substr(0, kLongest);
    const auto equals = begin.find('='), end = begin.find('\n');
    if (end == begin.npos || equals > end) return {};
    return {std::string(begin.substr(0, equals)), std::string(begin.substr(equals + 1, end - equals - 1))};
  }
};
