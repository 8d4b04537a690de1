#include "device-control/recycler/testing/marsk_bench.h"

#include <utility>

#include "device-control/recycler/testing/marsk_settings.h"

namespace {

std::function<void(const DEV_CMD&, DEV_RESP&)> noteCommand;

std::int32_t execute(const char* name, const DEV_CMD* command, std::int32_t timeout, DEV_RESP* response) {
  const auto returned = in_process::ExecuteCommand(name, command, timeout, response);
  noteCommand(*command, *response);
  return returned;
}

}  // namespace

MarskBench::MarskBench(int codes) : machine(codes) {
  writeMarskSettings(codes);
  noteCommand = [this](const DEV_CMD& command, DEV_RESP& response) { note(command, response); };
}

void MarskBench::note(const DEV_CMD& command, DEV_RESP& response) {
  const char mi = command.commandClass == 'P' ? 's' : static_cast<char>(command.bulkMi);
  {
    const std::lock_guard lock(mutex_);
    commands_ += mi;
  }
  afterCommand(mi, response);
}

DevCommEntries MarskBench::entries() const {
  auto entries = in_process::entries<DevCommEntries>();
  entries.ExecuteCommand = entries.SecureExecuteCommand = &execute;
  entries.ExecuteCommand2 =
      entries.SecureExecuteCommandEx = [](const char* name, const DEV_CMD* command, std::int32_t timeout, std::int32_t,
                                          DEV_RESP* response) { return execute(name, command, timeout, response); };
  return entries;
}

std::string MarskBench::takeCommands() {
  const std::lock_guard lock(mutex_);
  return std::exchange(commands_, {});
}

int MarskBench::notesIn(std::size_t unit) {
  return machine.with([&](const marsk::State& state) { return countOf(state.units.at(unit).notes); });
}
int MarskBench::booksOf(std::size_t unit) {
  return machine.with([&](const marsk::State& state) { return countOf(state.units.at(unit).books); });
}
int MarskBench::notesInSlot() {
  return machine.with([](const marsk::State& state) { return static_cast<int>(state.slot.size()); });
}
int MarskBench::notesInEscrow() {
  return machine.with([](const marsk::State& state) { return static_cast<int>(state.escrow.size()); });
}
int MarskBench::notesOnTheirWay() {
  return machine.with([](const marsk::State& state) {
    return static_cast<int>(state.slot.size() + state.escrow.size() + state.path.size() + state.rejected.size());
  });
}
bool MarskBench::isShutterOpen() {
  return machine.with([](const marsk::State& state) { return state.shutterOpen; });
}

void MarskBench::loseAnswer(char mi) {
  endpoint.fault({.kind = FaultKind::CutAnswer, .argument = 30, .times = 10, .mi = mi});
}
