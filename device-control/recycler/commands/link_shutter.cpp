#include "device-control/recycler/commands/link_shutter.h"

#include <algorithm>
#include <utility>

#include "device-control/support/qel_registry.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

struct LinkShutter::Row {
  OuterKind kind;
  std::string_view device;
  std::size_t openData;   // of 'O' and 'H': so many bytes of {tries}
  std::size_t closeData;  // of 'C': so many of {step, tries}
  bool checksItself;      // with 'H'; else it is opened and closed
  Byte pollMi;            // 0: the poll is a control request
  std::size_t sensorBytes;
  std::string_view stuck;  // the error code of an open that moved nothing; empty: it has none
};

namespace {

constexpr std::uint16_t kControlAnswer = 15;
constexpr std::size_t kVersionSize = 7;

std::string tagOf(std::string_view name) { return std::string("CMarsk::").append(name); }

}  // namespace

const LinkShutter::Row& LinkShutter::rowOf(OuterKind kind) {
  static constexpr Row kRows[] = {{OuterKind::Usb, CQelDevCommWrapper::kUsbShutter, 0, 0, false, 0, 2, ""},
                                  {OuterKind::Serial, CQelDevCommWrapper::kSerialShutter, 0, 1, true, 'S', 2, "5FF02"},
                                  {OuterKind::Tessly, CQelDevCommWrapper::kSecondSerialShutter, 1, 2, true, 0, 4, ""}};
  return *std::ranges::find(kRows, kind, &Row::kind);
}

LinkShutter::LinkShutter(const Context& context, CQelDevCommWrapper& link, OuterKind kind)
    : options_(context.host.options),
      runner_(context.runner),
      link_(link),
      row_(rowOf(kind)),
      resetSetting_(Qel_GetRegIntValue(CQelDevCommWrapper::keyOf(row_.device), "dwShutterEPReset", 0, false)) {}

OuterKind LinkShutter::kind() const { return row_.kind; }

LinkShutter::Reply LinkShutter::send(const Command& command) {
  Reply reply;
  reply.returned = link_.ExecuteCommand(row_.device,
                                        {.bulkMi = static_cast<Byte>(command.mi),
                                         .parameter = command.parameters,
                                         .timeout = static_cast<std::int32_t>(options_.GetTimeout(command.timeout)),
                                         .controlAnswerLength = kControlAnswer,
                                         .data = command.data},
                                        reply.response);
  return reply;
}

// The shutter's own error is final; only a command that got no answer is sent again.
int LinkShutter::move(const Command& command, int attempts, bool failureIsError) {
  lastError_.clear();
  for (int attempt = 0; attempt < attempts; ++attempt) {
    const auto reply = send(command);
    if (!reply.isGood() && !reply.isError()) {
      TraceError(tagOf(command.name), "Failed to %s with return=[%d]", command.name, reply.returned);
      continue;
    }
    failed_ = reply.isError();
    if (reply.isGood()) return 0;
    // An earlier attempt, whose answer was lost, may have moved it whatever this code says.
    if (attempt == 0) lastError_ = reply.response.errorCode;
    if (failureIsError) runner_.addStatusFlags(kCommandFailed);
    TraceError(tagOf(command.name), "Failed to %s with error=[%s]", command.name, printable(reply.response.errorCode));
    return xfs::kHardwareError;
  }
  runner_.setLinkLost(true);
  return xfs::kHardwareError;
}

int LinkShutter::moveAttempts() const {
  const auto retries = static_cast<std::int32_t>(options_.GetOutterShutterRetryCount());
  return std::clamp(retries, 0, INT32_MAX - 1) + 1;
}

int LinkShutter::open(bool failureIsError) {
  const auto tries = static_cast<Byte>(options_.GetShutterRetryCount());
  const int result = move({'O', "OpenOutterShutter", "_OpenOutterShutter", {0, tries}, {&tries, row_.openData}},
                          moveAttempts(), failureIsError);
  neverOpened_ = !row_.stuck.empty() && lastError_.starts_with(row_.stuck);
  return result;
}

int LinkShutter::close() {
  const bool afterError = !options_.GetCloseShutter4HWErrorDone();
  const auto tries = static_cast<Byte>(options_.GetShutterRetryCount());
  const auto step = static_cast<Byte>(options_.GetStepOperation4OutterShutter());
  const Byte data[] = {step, afterError ? Byte{1} : tries};
  return move({'C', "CloseOutterShutter", "_CloseOutterShutter", {0, tries, step}, {data, row_.closeData}},
              moveAttempts(), !afterError);
}

int LinkShutter::check() {
  constexpr std::string_view kTag = "CMarsk::_OpenOutterShutterCheck";
  if (!isChecked_) return 0;
  if (row_.checksItself) {
    const auto tries = static_cast<Byte>(options_.GetShutterRetryCount());
    return move({'H', "OpenShutterCheck", "_OpenOutterShutterCheck", {0, tries}, {&tries, row_.openData}}, 1, true);
  }
  if (const int result = TraceFailure(kTag, "Fail to _OpenOutterShutter with return=%d", open(true))) return result;
  return TraceFailure(kTag, "Fail to _CloseOutterShutter with return=%d", close());
}

std::optional<OuterSensors> LinkShutter::sensors() {
  constexpr std::size_t kAtLeast = 2;  // zeros in their place would say: closed
  Reply reply{};
  link_.ExecuteCommand(row_.device, {.commandClass = 'P', .bulkMi = row_.pollMi, .controlAnswerLength = kControlAnswer},
                       reply.response);
  const auto& data = reply.response.data;
  if ((!reply.isGood() && !reply.isError()) || data.size() < kAtLeast) return std::nullopt;
  OuterSensors sensors{};
  std::copy_n(data.begin(), std::min(data.size(), row_.sensorBytes), sensors.begin());
  noteChanges(sensors);
  return sensors;
}

void LinkShutter::noteChanges(const OuterSensors& sensors) {
  constexpr std::pair<int, std::string_view> kNames[] = {{0, "MS1"},  {1, "MS2"},  {8, "HS1"},  {9, "HS2"},
                                                         {10, "HS3"}, {11, "HS4"}, {5, "SHS3"}, {6, "SHS4"}};
  const std::uint32_t now = numberAt(sensors, 0, 2);
  const std::lock_guard lock(mutex_);
  const auto before = std::exchange(lastSensors_, now).value_or(now);
  for (const auto& [bit, name] : kNames)
    if ((before ^ now) >> bit & 1)
      TraceAlways("CMarsk::_OutterShutterSensor", "%s changed(%d -> %d)", name, before >> bit & 1, now >> bit & 1);
}

// A shutter works without it, so a failure is a line in the trace and no more.
int LinkShutter::reset(bool enable) {
  constexpr std::string_view kTag = "CMarsk::_OutterShutterReset";
  const auto time = static_cast<Byte>(enable ? options_.GetOutterShutterUSBResetTime() : 0);
  const auto reply = send({'T', "OutterShutterReset", "_OutterShutterReset", {1, time}});
  if (reply.isGood())
    TraceInformation(kTag, enable ? "Enable outter shutter reset" : "Disable outter shutter reset");
  else
    TraceError(kTag, "Failed to _OutterShutterReset with error=[%s]", printable(reply.response.errorCode));
  return 0;
}

int LinkShutter::readVersion() {
  constexpr std::string_view kTag = "CMarsk::_OutterShutterVersion";
  const auto reply = send({'V', "ShutterVersion", "_OutterShutterVersion"});
  if (reply.isError()) {
    runner_.addStatusFlags(kCommandFailed);
    TraceError(kTag, "Failed to _OutterShutterVersion with error=[%s]", printable(reply.response.errorCode));
    return xfs::kHardwareError;
  }
  if (!reply.isGood()) {
    TraceInformation(kTag, "Failed to _OutterShutterVersion with return=[%d]", reply.returned);
    runner_.setLinkLost(true);
    return xfs::kHardwareError;
  }
  const std::span answer(reply.response.data);
  if (answer.size() < kVersionSize) return 0;
  const auto version = printable(textOf(answer.first(kVersionSize)));
  {
    const std::lock_guard lock(mutex_);
    version_ = version;
  }
  storeShutterVersion(spacedVersion(version));
  followVersion(version, answer);
  return 0;
}

// What a firmware can do: take the duties of its motor, and check itself.
void LinkShutter::followVersion(std::string_view version, std::span<const Byte> answer) {
  const bool wanted = options_.IsShutterOpenCheck();
  if (row_.kind == OuterKind::Usb) {
    isChecked_ = wanted;
  } else if (row_.kind == OuterKind::Serial) {
    const auto read = sensors();
    if (!read) return;
    if (!((*read)[0] & 0x01) && isVersionAtLeast(version, "010109")) setDuties(0);
    isChecked_ = wanted && isVersionAtLeast(version, "010111");
  } else if (isVersionAtLeast(version, "010001")) {
    setDuties(numberAt(answer, 9, 1) == 1 ? 1 : 2);
    isChecked_ = wanted && numberAt(answer, 10, 1) & 0x01;
  }
}

// The mode chooses what stands in for a setting that is out of range.
void LinkShutter::setDuties(int mode) {
  constexpr std::string_view kTag = "CMarsk::_OutterShutterSetOpenDuty";
  constexpr Byte kMostDuty = 15, kFirstClose = 72;
  const auto duty = [&](std::uint32_t setting, Byte otherwise) {
    const auto value = static_cast<Byte>(setting);
    return value >= 1 && value <= kMostDuty ? value : otherwise;
  };
  const auto firstClose = static_cast<Byte>(options_.GetFirstCloseDuty());
  const Byte data[] = {duty(options_.GetOpenDuty(), mode == 2 ? 6 : 7),
                       duty(options_.GetCloseDuty(), mode == 2 ? 7 : 6),
                       firstClose == 0 && mode != 0 ? kFirstClose : firstClose};
  const auto reply = send({'D', "ShutterOpenDuty", "_OutterShutterSetOpenDuty", {}, data});
  if (reply.isGood())
    TraceInformation(kTag, "Set duty to OpenDuty(%d) CloseDuty(%d) FirstClose(%d)", data[0], data[1], data[2]);
  else
    TraceError(kTag, "Failed to _OutterShutterSetOpenDuty with error=[%s]", printable(reply.response.errorCode));
}

std::string LinkShutter::version() const {
  const std::lock_guard lock(mutex_);
  return version_;
}
