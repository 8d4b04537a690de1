#include "device-control/recycler/testing/marsk_bench.h"

#include <cctype>
#include <utility>

#include "device-control/recycler/checker/waits.h"
#include "device-control/recycler/testing/marsk_settings.h"
#include "device-control/support/keys.h"
#include "device-control/support/qel_registry.h"
#include "platform/text.h"

namespace {

std::function<void()> announceCommand;
std::function<void(std::string_view, const DEV_CMD&, DEV_RESP&)> noteCommand;

std::int32_t execute(const char* name, const DEV_CMD* command, std::int32_t timeout, DEV_RESP* response) {
  announceCommand();
  const auto returned = in_process::ExecuteCommand(name, command, timeout, response);
  noteCommand(name, *command, *response);
  return returned;
}

std::int32_t update(const char* name, const DEV_CMD* command, std::int32_t timeout, DEV_RESP* response) {
  const auto returned = in_process::UpdateFirmware(name, command, timeout, response);
  noteCommand(name, *command, *response);
  return returned;
}

constexpr std::chrono::milliseconds kMoment(1);

}  // namespace

MarskBench::MarskBench(int codes) : machine(codes) {
  writeMarskSettings(codes);
  machine.holdChecker(checker);
  endpoint.restartTime = checkerEndpoint.restartTime = kMoment;
  checkerWaits.betweenVersionTries = checkerWaits.afterFailedReboot = kMoment;
  announceCommand = [this] { beforeCommand(); };
  noteCommand = [this](std::string_view device, const DEV_CMD& command, DEV_RESP& response) {
    note(device, command, response);
  };
}

void MarskBench::fit(OuterKind kind) {
  using Face = SimulatedShutter::Face;
  if (kind == OuterKind::Usb) outer.emplace(Face::Usb, CQelDevCommWrapper::kUsbShutter);
  if (kind == OuterKind::Serial) outer.emplace(Face::Serial, CQelDevCommWrapper::kSerialShutter);
  if (kind == OuterKind::Tessly) outer.emplace(Face::Tessly, CQelDevCommWrapper::kSecondSerialShutter);
  outer->machine.standBefore(machine);
  outer->endpoint.restartTime = kMoment;
  Qel_SetRegIntValue(keys::kSysConfig, "dwOutterShutter", static_cast<int>(kind));
}

void MarskBench::note(std::string_view device, const DEV_CMD& command, DEV_RESP& response) {
  if (device == CQelDevCommWrapper::kBillChecker) return noteOfChecker(command, response);
  const bool ofOuter = device != CQelDevCommWrapper::kMainUnit;
  const bool poll = command.commandClass == 'P';
  const char mi = static_cast<char>(ofOuter ? std::tolower(poll ? 'P' : command.bulkMi) : poll ? 's' : command.bulkMi);
  {
    const std::lock_guard lock(mutex_);
    commands_ += mi;
    sent_[mi] = {command, {command.data.begin(), command.data.end()}};
    sent_[mi].command.data = {};
  }
  afterCommand(mi, response);
}

void MarskBench::noteOfChecker(const DEV_CMD& command, DEV_RESP& response) {
  {
    const std::lock_guard lock(mutex_);
    const auto &first = command.parameter[1], &second = command.parameter[2];
    checkerCommands_ += command.bulkMi != 0 ? static_cast<char>(command.bulkMi) : command.commandClass;
    checkerCommands_ += first != 0 || second != 0 ? formatted("%d.%d ", first, second) : " ";
  }
  afterCheckerCommand(command, response);
}

std::string MarskBench::takeCheckerCommands() {
  const std::lock_guard lock(mutex_);
  return std::exchange(checkerCommands_, {});
}

DevCommEntries MarskBench::entries() const {
  auto entries = in_process::entries<DevCommEntries>();
  entries.ExecuteCommand = entries.SecureExecuteCommand = &execute;
  entries.ExecuteCommand2 =
      entries.SecureExecuteCommandEx = [](const char* name, const DEV_CMD* command, std::int32_t timeout, std::int32_t,
                                          DEV_RESP* response) { return execute(name, command, timeout, response); };
  entries.UpdateFirmware = entries.SecureUpdateFirmware = &update;
  entries.SecureUpdateFirmwareEx = [](const char* name, const DEV_CMD* command, std::int32_t timeout, std::int32_t,
                                      DEV_RESP* response) { return update(name, command, timeout, response); };
  return entries;
}

std::string MarskBench::takeCommands() {
  const std::lock_guard lock(mutex_);
  return std::exchange(commands_, {});
}

MarskBench::Sent MarskBench::lastSent(char letter) {
  const std::lock_guard lock(mutex_);
  return sent_[letter];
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

bool MarskBench::isOuter(char letter) const {
  return outer && std::string_view("ochvdtp").find(letter) != std::string_view::npos;
}

void MarskBench::loseAnswer(char letter) {
  Fault cut{.kind = FaultKind::CutAnswer, .argument = 30, .times = 10, .mi = letter};
  if (!isOuter(letter)) return endpoint.fault(cut);
  cut.argument = 10;  // its answers are no more than their head
  cut.mi = std::toupper(letter);
  outer->endpoint.fault(cut);
}

void MarskBench::failNext(char letter) {
  if (isOuter(letter))
    outer->endpoint.fault({.kind = FaultKind::Refuse, .mi = std::toupper(letter), .text = "E123456"});
  else
    machine.failNext(static_cast<Byte>(letter), "123456");
}

void MarskBench::heal() {
  endpoint.clearFaults();
  if (outer) outer->endpoint.clearFaults();
}

void MarskBench::unplug(bool away) {
  for (auto* device : {&endpoint, outer ? &outer->endpoint : nullptr})
    if (device) away ? device->leave() : device->comeBack();
}
