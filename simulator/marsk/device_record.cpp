#include "simulator/marsk/device_record.h"

#include <algorithm>

#include "simulator/marsk/commands.h"

namespace marsk {

void DeviceRecord::set(std::span<const Byte> record) {
  std::ranges::fill(bytes_, Byte{0});
  std::copy_n(record.begin(), std::min(record.size(), bytes_.size()), bytes_.begin());
}

std::span<const Byte> DeviceRecord::noteListBytes(int unit) const {
  return std::span(bytes_).subspan(61 + listSize() * place(unit), listSize());
}

std::vector<NoteCode> DeviceRecord::noteList(int unit) const {
  const auto list = noteListBytes(unit);
  std::vector<NoteCode> codes(std::min<std::size_t>(list[0], place(codes_)));
  for (std::size_t i = 0; i < codes.size(); ++i) std::copy_n(list.begin() + 1 + 3 * i, 3, codes[i].begin());
  return codes;
}

void DeviceRecord::setNoteList(int unit, const std::vector<NoteCode>& codes) {
  const std::size_t start = 61 + listSize() * place(unit);
  const auto count = std::min(codes.size(), place(codes_));
  bytes_[start] = static_cast<Byte>(count);
  for (std::size_t i = 0; i < count; ++i) std::ranges::copy(codes[i], bytes_.begin() + start + 1 + 3 * i);
}

// [7] two bits a cassette: 1 takes nothing in, 2 gives nothing out; the modes say what it is for.
bool DeviceRecord::use(int cassette, unsigned bit) const {
  return !(inhibited(cassette) & bit) && bytes_[modes() + place(cassette)] & bit;
}

int DeviceRecord::rejectUnit() const {
  for (int cassette = 0; cassette < kCassettes; ++cassette)
    if (bytes_[12] == 2 << cassette) return cassette;
  return kRejectUnit;
}

// 27 bytes behind the modes: the area for suspect notes.
int DeviceRecord::unitForDoubted(const Note& doubted) const {
  if (doubted.level == kCounterfeitNote) return kForgeryUnit;
  return unitOfArea(numberAt(bytes_, modes() + 27, 2)).value_or(kForgeryUnit);
}

int DeviceRecord::maximum(int unit) const {
  const std::size_t at = unit < kCassettes ? 16 + 4 * place(unit) : 40 + 2 * place(unit - kCassettes);
  return static_cast<int>(numberAt(bytes_, at, 2));
}

}  // namespace marsk
