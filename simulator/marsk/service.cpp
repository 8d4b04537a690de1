// The commands of the simulated recycler that a technician needs: levels, logs, module memory and firmware.
#include "platform/text.h"
#include "simulator/firmware_label.h"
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

// [4] kind, [5] 1 for all of it.
MachineAnswer SimulatedMarsk::tellLog(const Body& body) {
  const auto log = formatted("Marsk log %d, full %d, after %s\r\n", body.at(4), body.at(5), lastCommands_);
  return withHead(body, bytesOf(std::string_view(log)));
}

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
  const auto label = FirmwareLabel::of(body.bytes);
  if (body.mi == 'D' && label.part == "main") state_.versions.main = label.version;
  if (body.mi == 'd' && label.part == "rbu") state_.versions.recyclingUnit = label.version;
  state_.initialised = false;
  MachineAnswer given;
  given.restarts = true;
  return given;
}

std::vector<Byte> SimulatedMarsk::image(Byte mi) {
  const std::lock_guard lock(mutex_);
  return images_[mi];
}

void SimulatedMarsk::holdChecker(SimulatedFerow& checker) {
  const std::lock_guard lock(mutex_);
  checker_ = &checker;
}

void SimulatedMarsk::askChecker() {
  if (!checker_) return;
  checker_->with([&](const SimulatedFerow::State& checker) {
    state_.versions.checker = checker.application;
    state_.versions.checkerBoard = checker.board;
    state_.databases = checker.databases;
  });
}

void SimulatedMarsk::showChecker() const {
  if (!checker_) return;
  std::vector<SimulatedFerow::Note> notes;
  for (const auto& note : lastNotes_) notes.push_back({note.serial, note.rejectCode != 0});
  checker_->see(std::move(notes));
}
