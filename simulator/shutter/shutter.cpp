#include "simulator/shutter/shutter.h"

void SimulatedShutter::standBefore(SimulatedMarsk& recycler) {
  const std::lock_guard lock(mutex_);
  recycler_ = &recycler;
  moveTo(open_);
}

MachineAnswer SimulatedShutter::command(Byte mi, std::span<const Byte, 4>, std::span<const Byte>) {
  const std::lock_guard lock(mutex_);
  switch (mi) {
    case 'O': return open();
    case 'C': return close();
    case 'H': return trouble_ == Trouble::Works ? MachineAnswer() : failure(trouble_ != Trouble::StaysShut);
    case 'V': return version();
    case 'S': return {.data = sensorBytes()};
    case 'D':
    case 'T': return {};
    default: return {'E', "5C0001"};
  }
}

MachineAnswer SimulatedShutter::open() {
  moveTo(trouble_ == Trouble::Works || trouble_ == Trouble::StaysOpen);
  return trouble_ == Trouble::Works ? MachineAnswer() : failure(trouble_ != Trouble::StaysShut);
}

MachineAnswer SimulatedShutter::close() {
  if (open_ && (trouble_ == Trouble::StaysOpen || hasHand())) return failure(true);
  moveTo(false);
  return {};
}

// Behind the version of the third face: [9] which motor it has, [10] 1 when it can check itself.
MachineAnswer SimulatedShutter::version() const {
  using namespace std::string_view_literals;
  const auto text = face_ == Face::Usb ? "V010203"sv : face_ == Face::Serial ? "V010111"sv : "V010001\0\0\1\1"sv;
  return {.data = {text.begin(), text.end()}};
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
