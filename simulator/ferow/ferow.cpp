#include "simulator/ferow/ferow.h"

#include <algorithm>

namespace {

// Places are counted from the first byte of the answer frame, whose head the endpoint writes.
constexpr std::size_t kHead = 16, kFirstPacket = 512;
constexpr DatabaseSheet kDatabases = tenDatabasesFrom(32, true);

void putText(std::vector<Byte>& data, std::size_t place, std::size_t size, std::string_view text) {
  std::copy_n(text.begin(), std::min(size, text.size()), data.begin() + static_cast<std::ptrdiff_t>(place - kHead));
}

// 100 x 40 grey pixels with a brighter frame, behind a header of 131,072 bytes: [304] width, height, number of images.
std::vector<Byte> notePicture() {
  constexpr std::size_t kPictureHead = 131'072, kWidth = 100, kHeight = 40;
  std::vector<Byte> picture(kPictureHead + kWidth * kHeight);
  putNumber(picture, 304, 2, kWidth);
  putNumber(picture, 306, 2, kHeight);
  putNumber(picture, 308, 2, 1);
  for (std::size_t y = 0; y < kHeight; ++y)
    for (std::size_t x = 0; x < kWidth; ++x) {
      const bool edge = x < 2 || y < 2 || x >= kWidth - 2 || y >= kHeight - 2;
      picture[kPictureHead + y * kWidth + x] = edge ? 0xF0 : static_cast<Byte>(40 + x + 2 * y);
    }
  return picture;
}

}  // namespace

MachineAnswer SimulatedFerow::command(Byte mi, std::span<const Byte, 4> parameters, std::span<const Byte> body) {
  const std::lock_guard lock(mutex_);
  switch (mi) {
    case 'J': return {.data = versions()};
    case 'D': return download(parameters[1], parameters[2], body);
    case 'F': return picture(parameters[1]);
    case 'L': {
      MachineAnswer answer{.data = std::vector<Byte>(kFirstPacket - kHead)};
      const auto log = "Ferow log " + std::to_string(parameters[1]) + "\r\n";
      answer.data.insert(answer.data.end(), log.begin(), log.end());
      return answer;
    }
    case 'W': return {};  // sets the endpoint reset
    case 'U': return {.data = {'F', 'E', 'R', 'O', 'W', '0', '0', '0', '0', '1'}};
    default: return {'E', "C01"};
  }
}

// [16] application, [23] board, [31] number of databases, [32 + 10 i] the databases, [132] boot, [139] algorithm.
std::vector<Byte> SimulatedFerow::versions() const {
  std::vector<Byte> data(kFirstPacket - kHead);
  putText(data, 16, 7, state_.application);
  putText(data, 23, 8, state_.board);
  listDatabases(kDatabases, state_.databases, data, kHead);
  putText(data, 132, 7, state_.boot);
  putText(data, 139, 7, state_.algorithm);
  putText(data, 155, 7, state_.boot);
  return data;
}

// The program code is 0 for firmware and 0x80 for a database. 8 deletes a database.
MachineAnswer SimulatedFerow::download(Byte program, Byte database, std::span<const Byte> image) {
  if (program == kDeletesDatabase) return deleteDatabase(state_.databases, database);
  state_.images[program].assign(image.begin(), image.end());
  return {};
}

// Kinds: 1 and 7 tell how many there are, 4 serial numbers, 5 the picture that they are read from, others a note.
MachineAnswer SimulatedFerow::picture(Byte kind) const {
  std::vector<Byte> data(kFirstPacket - kHead);
  std::vector<Byte> image;
  if (kind == 1 || kind == 7)
    putNumber(data, 0, 2, state_.pictures), putNumber(data, 2, 2, state_.pictures);
  else if (kind == 4)
    image.resize(41'216u * state_.pictures);
  else if (kind == 5)
    image.resize(845'704);
  else
    image = notePicture();
  putNumber(data, 22 - kHead, 4, static_cast<std::uint32_t>(image.size()));
  data.insert(data.end(), image.begin(), image.end());
  return {.data = std::move(data)};
}
