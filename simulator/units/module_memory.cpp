#include "simulator/units/module_memory.h"

#include <algorithm>

namespace {

constexpr std::size_t kCommandHead = 16;

struct Field {
  Byte bit;
  std::size_t place, size;
};
constexpr Field kSerialNumber{0x02, 4, 10};
constexpr Field kFields[] = {{0x01, 0, 1}, kSerialNumber, {0x04, 14, 2}, {0x08, 16, 6}, {0x10, 22, 6}};
constexpr Field kId{0x01, 28, 1};

}  // namespace

std::vector<Byte> ModuleMemory::read(std::size_t from, std::size_t step) const {
  const auto first = sheet_.read.first;
  if (step == 0) step = sheet_.read.step;
  std::vector<Byte> bytes(first - from + step * modules_.size());
  for (std::size_t i = 0; i < modules_.size(); ++i)
    std::ranges::copy(modules_[i], bytes.begin() + static_cast<std::ptrdiff_t>(first - from + step * i));
  return bytes;
}

void ModuleMemory::write(std::span<const Byte> body) {
  const auto at = [&](std::size_t place) { return static_cast<Byte>(numberAt(body, place - kCommandHead, 1)); };
  const auto idFlag = sheet_.idFlag < 0 ? kCommandHead + body.size() - static_cast<std::size_t>(-sheet_.idFlag)
                                        : static_cast<std::size_t>(sheet_.idFlag);
  for (const auto& module : sheet_.modules) {
    if (!(at(module.selection) & module.bit)) continue;
    const auto copy = [&](const Field& field) {
      for (std::size_t i = field.place; i < field.place + field.size; ++i)
        modules_[module.read][i] = at(sheet_.written.first + sheet_.written.step * module.written + i);
    };
    for (const auto& field : kFields)
      if (at(sheet_.fields) & field.bit) copy(field);
    if (idFlag >= kCommandHead && at(idFlag) & kId.bit) copy(kId);
  }
}

void ModuleMemory::setSerialNumber(std::size_t block, std::string_view text) {
  std::ranges::copy(text.substr(0, kSerialNumber.size), modules_.at(block).begin() + kSerialNumber.place);
}
