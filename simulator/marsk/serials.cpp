// The serial numbers of the notes in the simulated recycler, and those that it is to watch for.
#include "platform/text.h"
#include "simulator/marsk/commands.h"

using namespace marsk;

namespace {

void append(std::vector<Byte>& bytes, std::span<const Byte> more) {
  bytes.insert(bytes.end(), more.begin(), more.end());
}

}  // namespace

void SimulatedMarsk::giveSerials(const std::vector<std::string>& serials) {
  const std::lock_guard lock(mutex_);
  givenSerials_.assign(serials.begin(), serials.end());
}

std::string SimulatedMarsk::nextSerial() {
  if (givenSerials_.empty()) return formatted("AB%08d", ++serialsMade_);
  const auto serial = givenSerials_.front();
  givenSerials_.pop_front();
  return serial;
}

// How many notes; for each its position, and twice the length and the characters of its number.
MachineAnswer SimulatedMarsk::tellSerials(const Body& body) {
  const auto notes = std::min<std::size_t>(lastNotes_.size(), 300);
  std::vector<Byte> list;
  append(list, bytesOf(U16(notes)));
  for (std::size_t i = 0; i < notes; ++i) {
    const std::string_view serial = lastNotes_[i].serial;
    append(list, bytesOf(U16(i + 1)));
    for (int reading = 0; reading < 2; ++reading) {
      list.push_back(static_cast<Byte>(serial.size()));
      append(list, bytesOf(serial));
    }
  }
  return withHead(body, list);
}

// [4] mode, [5] how many, from [7] on for each a length, two attributes and its characters; then their sum.
MachineAnswer SimulatedMarsk::registerSerials(const Body& body) {
  std::vector<std::string> serials;
  std::size_t place = 7;
  for (auto left = body.at(5, 2); left > 0; --left) {
    const std::size_t length = body.at(place);
    if (length < 2 || place + 1 + length > body.bytes.size()) return {'E', "5C0002"};
    serials.emplace_back(textOf(body.bytes.subspan(place + 3, length - 2)));
    place += 1 + length;
  }
  if (place + 2 > body.bytes.size()) return {'E', "5C0002"};
  state_.registered = serials;
  state_.registerSum = static_cast<std::uint16_t>(body.at(place, 2));
  return withHead(body, body.bytes.first(place + 2).subspan(5));
}
