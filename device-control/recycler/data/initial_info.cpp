#include "device-control/recycler/data/initial_info.h"

static_assert(sizeof(InitialInfo::Head) == 61);
static_assert(offsetof(InitialInfo::Head, inhibited) == 7 && offsetof(InitialInfo::Head, standInUnit) == 12 &&
              offsetof(InitialInfo::Head, cassetteLimits) == 16 && offsetof(InitialInfo::Head, rejectMaximum) == 40 &&
              offsetof(InitialInfo::Head, currencies) == 48);

// Places as with lists of 40 codes.
constexpr std::size_t kTail = 787;
static_assert(sizeof(InitialInfo::Tail) == 896 - kTail);
#define PLACE(field, place) static_assert(kTail + offsetof(InitialInfo::Tail, field) == (place))
PLACE(maxRejectCount, 792);
PLACE(time, 798);
PLACE(level2Position, 814);
PLACE(checkerLevels, 816);
PLACE(doubleNotes, 826);
PLACE(disablesRejectButton, 830);
PLACE(serialNumbers, 832);
PLACE(abnormalSerialPosition, 852);
PLACE(unreadSerialCharacter, 856);
#undef PLACE

std::vector<Byte> InitialInfo::encode(int codes) const {
  std::vector<Byte> record;
  const auto append = [&](std::span<const Byte> bytes) { record.insert(record.end(), bytes.begin(), bytes.end()); };
  append(bytesOf(head));
  for (const auto& list : accepted) {
    const auto count = std::min<std::size_t>(list.size(), codes);
    const auto next = record.size() + 1 + 3 * codes;
    record.push_back(static_cast<Byte>(count));
    for (std::size_t i = 0; i < count; ++i) append(list[i]);
    record.resize(next);
  }
  append(bytesOf(tail));
  return record;
}

InitialInfo InitialInfo::decode(std::span<const Byte> record, int codes) {
  InitialInfo info;
  const auto read = [&](auto& field, std::size_t place) {
    if (place + sizeof field > record.size()) return;
    std::copy_n(record.begin() + place, sizeof field, reinterpret_cast<Byte*>(&field));
  };
  read(info.head, 0);
  std::size_t place = sizeof info.head;
  for (auto& list : info.accepted) {
    list.resize(std::min<std::size_t>(numberAt(record, place, 1), codes));
    for (std::size_t i = 0; i < list.size(); ++i) read(list[i], place + 1 + 3 * i);
    place += 1 + 3 * codes;
  }
  read(info.tail, place);
  return info;
}

bool InitialInfo::sameAs(const InitialInfo& other, int codes) const {
  auto own = *this;
  own.tail.time = other.tail.time;
  return own.encode(codes) == other.encode(codes);
}
