#include "simulator/shutter/shutter.h"

#include <numeric>

#include "simulator/firmware_label.h"

SimulatedShutter::SimulatedShutter(Face face)
    : face_(face),
      version_(face == Face::Usb      ? "V010203"
               : face == Face::Serial ? "V010111"
                                      : "V010001") {}

void SimulatedShutter::standBefore(SimulatedMarsk& recycler) {
  const std::lock_guard lock(mutex_);
  recycler_ = &recycler;
  moveTo(open_);
}

MachineAnswer SimulatedShutter::command(Byte mi, std::span<const Byte, 4> parameters, std::span<const Byte> body) {
  const std::lock_guard lock(mutex_);
  switch (mi) {
    case 'O': return open();
    case 'C': return close();
    case 'H': return trouble_ == Trouble::Works ? MachineAnswer() : failure(trouble_ != Trouble::StaysShut);
    case 'V': return version();
    case 'S': return {.data = sensorBytes()};
    case 'D': return face_ == Face::Usb ? takeBlock(parameters, body) : MachineAnswer();  // else the motor's duties
    case 'U': return face_ == Face::Tessly ? install(body) : MachineAnswer{'E', "5C0001"};
    case 'T': return {};
    default: return {'E', "5C0001"};
  }
}

MachineAnswer SimulatedShutter::open() {
  moveTo(trouble_ == Trouble::Works || trouble_ == Trouble::StaysOpen);
  if (recycler_ && trouble_ != Trouble::StaysShut) recycler_->openForAMoment();
  return trouble_ == Trouble::Works ? MachineAnswer() : failure(trouble_ != Trouble::StaysShut);
}

MachineAnswer SimulatedShutter::close() {
  if (open_ && (trouble_ == Trouble::StaysOpen || hasHand())) return failure(true);
  moveTo(false);
  return {};
}

// Behind the version of the third face: [9] which motor it has, [10] 1 when it can check itself.
MachineAnswer SimulatedShutter::version() const {
  std::vector<Byte> data(version_.begin(), version_.end());
  if (face_ == Face::Tessly) data.insert(data.end(), {0, 0, 1, 1});
  return {.data = data};
}

// The first parameter says what comes: 0 the size, 1 the block that the third one numbers, 2 the sum.
MachineAnswer SimulatedShutter::takeBlock(std::span<const Byte, 4> parameters, std::span<const Byte> body) {
  constexpr std::size_t kBlockSize = 4096;
  if (parameters[0] == 0) {
    announced_ = numberAt(body, 0, 3);
    blocks_.clear();
    if (parameters[1] == (announced_ + kBlockSize - 1) / kBlockSize) return {};
  } else if (parameters[0] == 1 && blocks_.size() + kBlockSize == parameters[2] * kBlockSize) {
    blocks_.insert(blocks_.end(), body.begin(), body.end());
    return {};
  } else if (parameters[0] == 2 && blocks_.size() == announced_ &&
             numberAt(body, 0, 2) == std::accumulate(blocks_.begin(), blocks_.end(), 0u) % 0x10000) {
    return install(blocks_);
  }
  return {'E', "FF0D00"};
}

MachineAnswer SimulatedShutter::install(std::span<const Byte> image) {
  image_.assign(image.begin(), image.end());
  if (const auto label = FirmwareLabel::of(image); label.part == "shutter") version_ = label.version;
  return {.restarts = true};
}

std::vector<Byte> SimulatedShutter::image() const {
  const std::lock_guard lock(mutex_);
  return image_;
}

// On the line a code has five characters.
MachineAnswer SimulatedShutter::failure(bool moved) const {
  if (face_ == Face::Serial) return {'E', moved ? "5FF03" : "5FF02"};
  return {'E', moved ? "FF0300" : "FF0200"};
}

std::vector<Byte> SimulatedShutter::sensors() {
  const std::lock_guard lock(mutex_);
  return sensorBytes();
}

std::vector<Byte> SimulatedShutter::sensorBytes() const {
  const auto bits = [](bool set, Byte value) { return set ? value : Byte{0}; };
  if (face_ == Face::Usb) return {bits(open_, 0x03), bits(hasHand(), 0x07)};
  if (face_ == Face::Serial) return {bits(open_, 0x01), 0};
  return {static_cast<Byte>(bits(!open_, 0x02) | bits(hasHand(), 0xF0)), 0, 0, 0};
}

bool SimulatedShutter::hasHand() const {
  return open_ && recycler_ && recycler_->with([](const marsk::State& state) { return state.handInSlot; });
}

void SimulatedShutter::moveTo(bool open) {
  open_ = open;
  if (recycler_) recycler_->with([&](marsk::State& state) { state.outerShutterShut = !open; });
}

void SimulatedShutter::setTrouble(Trouble trouble) {
  const std::lock_guard lock(mutex_);
  trouble_ = trouble;
}

void SimulatedShutter::forceOpen() {
  const std::lock_guard lock(mutex_);
  moveTo(true);
}

bool SimulatedShutter::isOpen() const {
  const std::lock_guard lock(mutex_);
  return open_;
}
