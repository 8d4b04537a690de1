// The commands of the simulated recycler that a technician needs: levels, logs, module memory and firmware.
#include "simulator/marsk/commands.h"

using namespace marsk;

// Ten sensor groups of 64 bytes.
MachineAnswer SimulatedMarsk::tellSensorLevels(const Body& body) {
  std::vector<Byte> levels;
  for (Byte group = 0; group < 10; ++group) levels.insert(levels.end(), 64, static_cast<Byte>(0x80 + group));
  return withHead(body, levels);
}

// [5] 1: everything, 2: how long the device has lived.
MachineAnswer SimulatedMarsk::tellHistory(const Body& body) {
  return withHead(body, std::vector<Byte>(body.at(5) == 1 ? 33'748 : 84));
}

MachineAnswer SimulatedMarsk::tellLog(const Body& body) { return withHead(body, bytesOf(std::string_view(log_))); }

// [4] 'R' or 'W', [6] cassettes, [36 + 29 i] the letter of one; 8 bytes before the end: whether letters are written.
MachineAnswer SimulatedMarsk::useModuleMemory(const Body& body) {
  if (body.at(4) == 'R') return withHead(body, memory_.read(36, state_.longMemoryBlocks ? 2381 : 0));
  memory_.write(body.bytes);
  const bool writesLetters = body.bytes.size() > 8 && body.at(body.bytes.size() - 8) & 1;
  for (std::size_t i = 0; writesLetters && i < kCassettes; ++i)
    if (body.at(6) & 2u << i) state_.units[i].letter = static_cast<char>(body.at(36 + 29 * i));
  auto given = withHead(body, {});
  given.data[2] = 'F';  // nothing follows
  return given;
}

MachineAnswer SimulatedMarsk::download(const Body& body) {
  images_[body.mi].assign(body.bytes.begin(), body.bytes.end());
  MachineAnswer given;
  given.restarts = true;
  return given;
}

std::vector<Byte> SimulatedMarsk::image(Byte mi) {
  const std::lock_guard lock(mutex_);
  return images_[mi];
}
