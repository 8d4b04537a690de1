#include "simulator/ferow/ferow.h"

#include <algorithm>

#include "platform/password_cipher.h"
#include "simulator/firmware_label.h"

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

// A head with the orientation, planes of 396 x 224 in which plane k has the grey 16 k + position, and a tail.
std::vector<Byte> planesOfNote(std::size_t planes, Byte position) {
  constexpr std::size_t kNoteHead = 136'072, kOrientation = 121'646, kPlane = 396 * 224;
  std::vector<Byte> note(kNoteHead + planes * kPlane + (planes == 4 || planes == 8 ? 120 : 376));
  note[kOrientation] = 2;
  for (std::size_t k = 0; k < planes; ++k)
    std::fill_n(&note[kNoteHead + k * kPlane], kPlane, static_cast<Byte>(16 * k + position));
  return note;
}

// [0] key, with the record's length at 6, [14] and [122] an image each: present, width, height, [+7] bits; [23] length
// and [24] characters of the serial number, [233] enciphered, [254] fill character. The first image grows brighter
// downwards, the second darker. The field data begin with the serial number.
void putSerialRecord(std::span<Byte> record, const std::string& serial, const SimulatedFerow::State& state) {
  constexpr std::size_t kFirstArea = 256, kSecondArea = 20'736, kFieldData = 30'976, kKeySize = 14;
  const auto put = [&](std::size_t place, std::string_view text) { std::ranges::copy(text, &record[place]); };
  putNumber(record, 6, 4, static_cast<std::uint32_t>(record.size()));
  for (const std::size_t image : {14, 122}) {
    record[image] = 1;
    putNumber(record, image + 2, 2, state.imageWidth);
    putNumber(record, image + 4, 2, state.imageHeight);
    record[image + 7] = state.colour ? 24 : 8;
  }
  auto text = serial.substr(0, 32);
  record[23] = static_cast<Byte>(text.size());
  put(kFieldData, text);
  text.resize(32);
  put(24, withRc4(text, record.first(kKeySize)));
  record[233] = 1;
  record[254] = '?';
  const std::size_t width = state.imageWidth;
  for (std::size_t y = 0; y < state.imageHeight && kSecondArea + (y + 1) * width <= kFieldData; ++y) {
    std::fill_n(&record[kFirstArea + y * width], width, static_cast<Byte>(20 + 4 * y));
    std::fill_n(&record[kSecondArea + y * width], width, static_cast<Byte>(235 - 4 * y));
  }
}

// It replaces the one of its currency, or takes the first free place.
void loadDatabase(HeldDatabases& databases, const FirmwareLabel& label) {
  auto place = std::ranges::find_if(databases, [&](auto& held) { return held.present && held.currency == label.part; });
  if (place == databases.end()) place = std::ranges::find(databases, false, &HeldDatabase::present);
  if (place == databases.end() || label.part.size() != 3 || label.version.empty()) return;
  *place = {true, label.version.substr(1), label.version[0] != 'T', 2, label.part};
}

}  // namespace

void SimulatedFerow::see(std::vector<Note> notes) {
  const std::lock_guard lock(mutex_);
  state_.pictures = static_cast<std::uint16_t>(notes.size());
  state_.notes = std::move(notes);
}

MachineAnswer SimulatedFerow::command(Byte mi, std::span<const Byte, 4> parameters, std::span<const Byte> body) {
  const std::lock_guard lock(mutex_);
  switch (mi) {
    case 'J': return {.data = versions()};
    case 'D': return download(parameters[1], parameters[2], body);
    case 'F': return picture(parameters[1], parameters[2]);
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

// [16] application, [23] board, [31] number of databases, [32 + 10 i] the databases, [132] boot, [139] algorithm,
// [155] pre-loader, [162] it can reset its USB side, [163] and tell its serial number.
std::vector<Byte> SimulatedFerow::versions() const {
  std::vector<Byte> data(kFirstPacket - kHead);
  putText(data, 16, 7, state_.application);
  putText(data, 23, 8, state_.board);
  listDatabases(kDatabases, state_.databases, data, kHead);
  putText(data, 132, 7, state_.boot);
  putText(data, 139, 7, state_.algorithm);
  putText(data, 155, 7, state_.preLoader);
  data[162 - kHead] = data[163 - kHead] = 1;
  return data;
}

// The program code is 0 for firmware and 0x80 for a database. 8 deletes a database.
MachineAnswer SimulatedFerow::download(Byte program, Byte database, std::span<const Byte> image) {
  if (program == kDeletesDatabase) return deleteDatabase(state_.databases, database);
  state_.images[program].assign(image.begin(), image.end());
  const auto label = FirmwareLabel::of(image);
  if (program != 0) loadDatabase(state_.databases, label);
  for (const auto& [part, version] : {std::pair{"application", &state_.application},
                                      {"board", &state_.board},
                                      {"boot", &state_.boot},
                                      {"preloader", &state_.preLoader}})
    if (program == 0 && label.part == part) *version = label.version;
  return {};
}

// Kinds: 1 and 7 tell how many there are, 4 serial numbers, 5 the picture that they are read from, others a note.
MachineAnswer SimulatedFerow::picture(Byte kind, Byte position) const {
  std::vector<Byte> data(kFirstPacket - kHead);
  std::vector<Byte> image;
  const auto notes = state_.notes.value_or(std::vector<Note>());
  if (kind == 1 || kind == 7) {
    const auto rejected = static_cast<std::uint32_t>(std::ranges::count(notes, true, &Note::isRejected));
    putNumber(data, 0, 2, state_.pictures);
    putNumber(data, 2, 2, state_.pictures - rejected);
    putNumber(data, 4, 2, rejected);
  } else if (kind == 4) {
    constexpr std::size_t kRecord = 41'216;
    image.resize(kRecord * state_.pictures);
    for (std::size_t i = 0; i < std::min<std::size_t>(notes.size(), state_.pictures); ++i)
      putSerialRecord(std::span(image).subspan(kRecord * i, kRecord), notes[i].serial, state_);
  } else if (kind == 5) {
    image.resize(845'704);
  } else {
    image = state_.notes ? planesOfNote(state_.planes, position) : notePicture();
  }
  putNumber(data, 22 - kHead, 4, static_cast<std::uint32_t>(image.size()));
  data.insert(data.end(), image.begin(), image.end());
  return {.data = std::move(data)};
}
