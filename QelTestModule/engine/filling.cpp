#include "QelTestModule/engine/filling.h"

#include <algorithm>
#include <string>

#include "platform/local_time.h"

namespace {

std::string textFor(const Filling& filling, Byte program, std::size_t imageSize) {
  switch (filling.source) {
    using enum Filling::Source;
    case Text: return std::string(filling.text);
    case Program: return {static_cast<char>(program)};
    case ImageLength: return std::string(textOf(bytesOf(U24(imageSize + 4))));
    case EngineDigits: {
      std::string digits(kEngineVersion);
      std::erase_if(digits, [](char c) { return c < '0' || c > '9'; });
      return digits;
    }
    case EngineVersion: return std::string(kEngineVersion.substr(0, 10));
    case Time: return LocalTime::now().text("%04d%02d%02d%02d%02d%02d");
  }
  return {};
}

}  // namespace

void fill(std::span<Byte> command, std::span<const Filling> fillings, Byte program, std::size_t imageSize) {
  for (const Filling& filling : fillings) {
    const auto text = textFor(filling, program, imageSize);
    if (filling.place + text.size() <= command.size()) std::ranges::copy(text, command.begin() + filling.place);
  }
}
