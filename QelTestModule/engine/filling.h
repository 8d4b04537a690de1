// What the engine writes into a command before it goes out. Places count from the command's first byte.
#pragma once

#include <span>
#include <string_view>

#include "platform/bytes.h"

// Bytes that go into a command that was cleared.
struct Filling {
  enum class Source : Byte {
    Text,           // `text` as it stands
    Program,        // program code of a download
    ImageLength,    // of the image, and 4 more; 24 bits
    EngineDigits,   // "01000010"
    EngineVersion,  // "V01.00.00."
    Time,           // "20260314081502"
  };
  std::size_t place;
  Source source;
  std::string_view text = {};
};

constexpr std::string_view kEngineVersion = "V01.00.00.10";

// What lies behind the end of `command` is left out.
void fill(std::span<Byte> command, std::span<const Filling> fillings, Byte program = 0, std::size_t imageSize = 0);
