#include "device-control/recycler/testing/marsk_bench.h"

#include <utility>

#include "device-control/recycler/testing/marsk_settings.h"
#include "simulator/in_process.h"
#include "simulator/marsk/marsk.h"

struct MarskBench::Device {
  explicit Device(int codes) : machine(codes) {}
  SimulatedMarsk machine;
  UsbEndpoint endpoint{machine};
  InProcessDevice inProcess{"qel GVorn", endpoint};
  std::mutex mutex;
  std::string commands;
};

namespace {

MarskBench* current = nullptr;
std::function<void(const DEV_CMD&)> noteCommand;

std::int32_t execute(const char* name, const DEV_CMD* command, std::int32_t timeout, DEV_RESP* response) {
  const auto returned = in_process::ExecuteCommand(name, command, timeout, response);
  noteCommand(*command);
  return returned;
}

}  // namespace

MarskBench::MarskBench(int codes) : device_(std::make_unique<Device>(codes)) {
  writeMarskSettings(codes);
  current = this;
  noteCommand = [](const DEV_CMD& command) {
    const char mi = command.commandClass == 'P' ? 's' : static_cast<char>(command.bulkMi);
    {
      const std::lock_guard lock(current->device_->mutex);
      current->device_->commands += mi;
    }
    current->afterCommand(mi);
  };
}
MarskBench::~MarskBench() { current = nullptr; }

DevCommEntries MarskBench::entries() const {
  auto entries = in_process::entries<DevCommEntries>();
  entries.ExecuteCommand = entries.SecureExecuteCommand = &execute;
  entries.ExecuteCommand2 =
      entries.SecureExecuteCommandEx = [](const char* name, const DEV_CMD* command, std::int32_t timeout, std::int32_t,
                                          DEV_RESP* response) { return execute(name, command, timeout, response); };
  return entries;
}

std::string MarskBench::takeCommands() {
  const std::lock_guard lock(device_->mutex);
  return std::exchange(device_->commands, {});
}

int MarskBench::notesIn(std::size_t unit) const {
  return device_->machine.with([&](const MarskState& state) { return countOf(state.units.at(unit).notes); });
}
int MarskBench::notesInSlot() const {
  return device_->machine.with([](const MarskState& state) { return static_cast<int>(state.slot.size()); });
}
bool MarskBench::isShutterOpen() const {
  return device_->machine.with([](const MarskState& state) { return state.shutterOpen; });
}
int MarskBench::takeNotes() { return device_->machine.takeNotes(); }
void MarskBench::rejectNext(int notes) { device_->machine.rejectNext(notes); }
void MarskBench::jamAfter(int notes, const std::string& code) { device_->machine.jamAfter(notes, code); }
void MarskBench::failNext(char mi, const std::string& code) { device_->machine.failNext(static_cast<Byte>(mi), code); }
void MarskBench::setShutter(Shutter shutter) {
  device_->machine.setShutter(static_cast<SimulatedMarsk::Shutter>(shutter));
}
void MarskBench::fill(std::size_t unit, int notes) { device_->machine.fill(static_cast<int>(unit), notes); }
void MarskBench::swapCassette(std::size_t cassette, const std::string& serial) {
  device_->machine.swapCassette(static_cast<int>(cassette), serial);
}

void MarskBench::loseAnswer(char mi) {
  device_->endpoint.fault({.kind = FaultKind::CutAnswer, .argument = 30, .times = 10, .mi = mi});
}
void MarskBench::delay(char mi, int ms) {
  device_->endpoint.fault({.kind = FaultKind::Slow, .argument = ms, .mi = mi});
}
void MarskBench::clearFaults() { device_->endpoint.clearFaults(); }
void MarskBench::unplug(bool away) { away ? device_->endpoint.leave() : device_->endpoint.comeBack(); }
