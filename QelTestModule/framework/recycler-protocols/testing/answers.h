// For tests: answers made by hand.
#pragma once

#include <initializer_list>
#include <utility>
#include <vector>

#include "QelTestModule/framework/testing/model_checks.h"

// Zeros, but for some bytes at their places.
inline std::vector<Byte> frameOf(std::size_t size, std::initializer_list<std::pair<std::size_t, Byte>> bytes = {}) {
  std::vector<Byte> frame(size);
  for (const auto& [place, value] : bytes) frame.at(place) = value;
  return frame;
}
