// For tests: answers made by hand, handed to a store.
#pragma once

#include <initializer_list>
#include <utility>
#include <vector>

#include "QelTestModule/framework/base/protocol/command_store.h"

// Zeros, but for some bytes at their places.
inline std::vector<Byte> frameOf(std::size_t size, std::initializer_list<std::pair<std::size_t, Byte>> bytes = {}) {
  std::vector<Byte> frame(size);
  for (const auto& [place, value] : bytes) frame.at(place) = value;
  return frame;
}

// How many bytes of a class 'A' answer the store takes; -1: it refuses it.
inline int answerTaken(CommandStore& store, Byte code, const std::vector<Byte>& frame, Byte type = 0) {
  CDeSerializer from(frame.data(), static_cast<int>(frame.size()));
  return store.Parse_Recv(&from, 'A', code, type) ? from.GetDeSerializedBytes() : -1;
}
