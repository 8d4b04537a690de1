#include "device-control/recycler/data/system_reply.h"

#include "device-control/recycler/data/device_facts.h"
#include "platform/text.h"

namespace {

class Reader {
 public:
  Reader(std::span<const Byte> bytes, std::size_t place) : bytes_(bytes), place_(place) {}

  std::span<const Byte> take(std::size_t count) {
    const auto from = std::min(place_, bytes_.size());
    place_ += count;
    return bytes_.subspan(from, std::min(count, bytes_.size() - from));
  }
  template <class Field>
  void read(Field& field) {
    const auto part = take(sizeof field);
    std::copy(part.begin(), part.end(), reinterpret_cast<Byte*>(&field));
  }
  std::string text(std::size_t count) { return printable(take(count)); }
  Byte byte() {
    Byte value = 0;
    read(value);
    return value;
  }
  bool atEnd() const { return place_ >= bytes_.size(); }

 private:
  std::span<const Byte> bytes_;
  std::size_t place_;
};

CassetteBlock cassetteFrom(Reader reader, int codes) {
  CassetteBlock cassette;
  cassette.nation = reader.byte();
  reader.take(2);
  cassette.dip = reader.byte();
  cassette.serialNumber = reader.text(10);
  cassette.idLetter = static_cast<char>(reader.byte());
  cassette.codes.resize(codes);
  for (auto& code : cassette.codes) reader.read(code);
  cassette.codes.erase(std::ranges::find(cassette.codes, NoteCode()), cassette.codes.end());
  for (int i = 0; i < 6 * codes; ++i)
    cassette.counts.push_back(static_cast<std::uint16_t>(numberAt(reader.take(2), 0, 2)));
  return cassette;
}

NoteDatabase databaseFrom(Reader& reader) {
  struct {
    U16 id, length;
  } head;
  reader.read(head);
  Reader record(reader.take(head.length), 0);
  NoteDatabase database;
  database.id = head.id;
  database.length = head.length;
  database.number = std::max(head.id / 256 - 1, 0);
  database.version = record.text(6);
  database.real = record.byte() != 0;
  record.take(9);
  for (int i = 0; i < (head.length - 16) / 24; ++i) {
    DeviceNote note;
    record.read(note);
    if (note.code == NoteCode()) break;
    database.notes.push_back(note);
  }
  return database;
}

}  // namespace

Text<6> CassetteBlock::type() const {
  const auto digit = [&](int bit) { return dip & bit ? 1 : 0; };
  return Text<6>(formatted("%d%d%d%d%d", digit(0x10), digit(0x01), digit(0x02), digit(0x04), digit(0x08)));
}

std::size_t SystemReply::cassettesFitted() const {
  if (dipSwitches[0] & 0x01) return 3;
  return dipSwitches[0] & 0x04 ? 4 : 5;
}

SystemReply::SystemReply(std::span<const Byte> answer) {
  Reader head(answer, 12);
  mainVersion = head.text(7);
  recyclingUnitVersion = head.text(7);
  checkerVersion = head.text(7);
  algorithmVersion = head.text(7);
  Bytes<7> extra;
  head.read(extra);
  extraVersion = printable(extra);
  setsCountsByNoteId = extra[4] & 0x01;
  testsToTransport = extra[4] & 0x04;
  checksShutterForCount = extra[4] & 0x10;
  newMainCpu = extra[5];
  newRecyclingCpu = extra[6];
  mainBoard = head.text(8);
  recyclingUnitBoard = head.text(8);
  checkerBoard = head.text(8);
  needsInitialise = head.byte() == 0;
  extendedClose = head.byte() != 0;
  codes = head.byte() != 0 ? 128 : 40;
  crypto = head.byte();

  constexpr std::size_t kBlocks = 76;
  const std::size_t blockSize = 43 + 17 * codes;
  for (std::size_t i = 0; i < kCassettes; ++i)
    cassettes[i] = cassetteFrom(Reader(answer, kBlocks + i * blockSize), codes);

  Reader tail(answer, kBlocks + kCassettes * blockSize);
  tail.read(dipSwitches);
  tail.read(resetInformation);
  tail.read(sensors);
  for (int count = tail.byte(); count > 0 && !tail.atEnd(); --count) databases.push_back(databaseFrom(tail));
  if (!isVersionAtLeast(mainVersion, "010301")) return;
  tail.read(checkerBoot);
  tail.read(checkerAlgorithm);
  readsSerialNumbers = tail.byte() != 0;
  checksRegister = tail.byte();
  tail.read(registeredSerials);
  tail.read(registerChecksum);
  allowsFpgaDownload = tail.byte() != 0;
  referenceBoard = tail.text(8);
}
