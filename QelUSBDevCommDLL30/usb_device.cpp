#include "QelUSBDevCommDLL30/usb_device.h"

#include <algorithm>
#include <thread>

#include "platform/text.h"

namespace {

constexpr int kControlTries = 5;
constexpr std::size_t kLongestControl = 128;

constexpr std::string_view kControl = "SendControlData";

std::string_view textAt(std::span<const Byte> bytes, std::size_t place, std::size_t size) {
  return place + size <= bytes.size() ? textOf(bytes.subspan(place, size)) : std::string_view();
}

}  // namespace

UsbDevice::UsbDevice(std::string_view name, const DeviceProfile& profile, DeviceClass deviceClass)
    : name_(name), profile_(profile), deviceClass_(deviceClass), trace_(name, classNameOf(deviceClass)) {
  if (profile.crc == DeviceProfile::Crc::UnlessUnset)
    trace_(DevCommTraceNormal, "Connect",
           ">> setting default VALUE of m_dwUseCRCCheck as [TRUE] IN case of Marsk or Hamrel.");
}

std::shared_ptr<UsbPort> UsbDevice::port() const {
  const std::lock_guard lock(portMutex_);
  return port_;
}

void UsbDevice::setPort(std::shared_ptr<UsbPort> port) {
  release();
  const std::lock_guard lock(portMutex_);
  port_ = std::move(port);
}

// Needed for the bulk pipes, and given back at the end of the call.
bool UsbDevice::claim() {
  if (port_ && !claimed_) claimed_ = port_->claim();
  return claimed_;
}

void UsbDevice::release() {
  if (claimed_) port_->release();
  claimed_ = false;
}

// The device has gone on from this process's last sequence id. Without the new one, an answer to the other process
// could pass for the answer to a command that got lost.
void UsbDevice::wasUsedElsewhere() {
  ++openings_;
  resynchronised_ = !learnsLastId();
  if (!resynchronised_) sequence_.setNext(1);  // until the device tells: the other process has gone on from the old id
}

void UsbDevice::startLog() {
  if (!log_ && deviceClass_ != DeviceClass::Usb1) log_.emplace(name_);
}

bool UsbDevice::connect() {
  settings_ = DeviceSettings::read(profile_, deviceClass_, name_);
  if (!learnsLastId()) resynchronised_ = true;
  wanted_ = true;

  std::string why;
  setPort(UsbPort::open(name_, settings_.usbIds, why));
  if (!port_) {
    if (why != tracedAbsence_)
      trace_(DevCommTraceError, "Connect", "No device: %s (%s, value UsbId)", why, deviceKey(name_));
    tracedAbsence_ = why;
    return false;
  }
  ++openings_;
  soughtInVain_ = false;
  tracedAbsence_.clear();
  if (settings_.armsReset && !pollsArmReset()) armEndpointReset();
  return true;
}

void UsbDevice::disconnect() {
  setPort(nullptr);
  wanted_ = false;
}

// Bytes 3 to 5 of the control frame.
Bytes<3> UsbDevice::controlDetail(const DEV_CMD& command, std::size_t dataSize) const {
  const auto& parameter = command.parameter;
  const Bytes<3> parameters({parameter[1], parameter[2], 0});
  const bool isShort = deviceClass_ == DeviceClass::Usb1;
  if (command.commandClass == 'C') return parameters;
  if (command.commandClass == kStop && !isShort) return parameters;
  if (command.commandClass == kSensorPoll && !isShort) {
    if (settings_.armsReset) return pollsArmReset() ? resetDetail() : Bytes<3>();
    return profile_.pollWithParameters ? parameters : Bytes<3>({0, 0, parameter[3]});
  }
  Bytes<3> length;
  if (command.bulkMi) {
    const std::size_t head = isShort ? sizeof(ShortCommandHead) : sizeof(CommandHead);
    putNumber(length, 0, 3, static_cast<std::uint32_t>(dataSize + head));
  }
  return length;
}

ControlFrame UsbDevice::controlFrame(const DEV_CMD& command, std::size_t dataSize) const {
  return {.commandClass = command.commandClass,
          .seconds = secondsOf(command.timeout),
          .detail = controlDetail(command, dataSize),
          .answerLength = lengthOr64(command.controlAnswerLength)};
}

UsbDevice::Fault UsbDevice::request(UsbPort* port, const ControlFrame& frame, std::span<Byte> answer) const {
  if (!port) return Fault::Request;
  const ControlResult result = port->control(bytesOf(frame).first<sizeof frame>(), answer);
  if (result.state != ControlResult::State::Good) return Fault::Request;
  if (result.count == 0) return Fault::NoByte;
  if (answer[0] != 0) return Fault::DriverError;
  return result.count == answer.size() ? Fault::None : Fault::Length;
}

void UsbDevice::explain(Fault fault, const ControlFrame& frame, std::span<const Byte> answer) const {
  switch (fault) {
    case Fault::None: return;
    case Fault::Request: return trace_.retried(kControl, "Control request failed.");
    case Fault::NoByte: return trace_.retried(kControl, "No byte returned.");
    case Fault::DriverError: return trace_.retried(kControl, "Driver error=0x%08X", numberAt(answer, 1, 4));
    case Fault::Length: return trace_.retried(kControl, "Invalid answer length. Expected=%d", answer.size());
    case Fault::Echo:
      return trace_.retried(kControl, "MI mismatch send=0x%02X, recv=0x%02X", int(frame.commandClass), int(answer[2]));
  }
}

bool UsbDevice::cancel(const DEV_CMD& command) const {
  const auto target = port();
  const ControlFrame frame = controlFrame(command);
  std::array<Byte, kUsualLength> answer{};
  trace_.data(kControl, "->", bytesOf(frame));
  for (int attempt = 0; target && attempt < kControlTries; ++attempt) {
    const Fault fault = request(target.get(), frame, answer);
    if (fault == Fault::None) return true;
    explain(fault, frame, answer);
    std::this_thread::sleep_for(waits.betweenTries);
  }
  return false;
}

bool UsbDevice::control(const DEV_CMD& command, const ExecOptions& options, DEV_RESP& response) {
  const bool isPoll = command.commandClass == kSensorPoll;
  const ControlFrame frame = controlFrame(command, options.sizeOf(command));
  std::array<Byte, kLongestControl> buffer{};
  const auto answer = std::span(buffer).first(frame.answerLength);

  if (!isPoll) pollTrace_ = kAll;
  if (pollTrace_ == kAll) trace_.data(kControl, "->", bytesOf(frame));
  int driverErrors = 0;
  for (int attempt = 1; attempt <= kControlTries; ++attempt) {
    Fault fault = request(port_.get(), frame, answer);
    if (fault == Fault::None && deviceClass_ != DeviceClass::Usb1 && answer[2] != Byte(frame.commandClass))
      fault = Fault::Echo;
    if (fault == Fault::None) {
      if (pollTrace_ & kAnswers) trace_.data(kControl, "<-", answer);
      if (attempt > 1) trace_.recovered(kControl, "");
      if (isPoll) pollTrace_ = kFailures;
      ladderStep_ = 0;
      if (log_ && !isPoll && !isHandshake(command.bulkMi)) {
        log_->record("CONTROL", "SEND", bytesOf(frame));
        log_->record("CONTROL", "RECV", answer);
      }
      return answered(command, answer, response);
    }
    if (pollTrace_ & kFailures) explain(fault, frame, answer);
    if (resetsLikeShutter()) {
      if (fault == Fault::DriverError && ++driverErrors > 1) break;
      repairShutter(fault);
    } else {
      repair(fault, waits.betweenTries);
    }
  }
  if (isPoll) pollTrace_ = kAnswers;
  return false;
}

// False: an earlier answer still lies in the device. It has been fetched, and the command must be announced anew.
bool UsbDevice::answered(const DEV_CMD& command, std::span<const Byte> answer, DEV_RESP& response) {
  const char status = static_cast<char>(answer[1]);
  if (command.bulkMi == 0) {
    const std::size_t cut = deviceClass_ == DeviceClass::Usb1 ? 2 * kControlHead : kControlHead;
    const std::size_t length = answer.size() - std::min(cut, answer.size());
    const auto data = answer.subspan(kControlHead, length);
    response.result = resultOf(status);
    response.errorCode = textAt(answer, kControlErrorCode, kErrorCode);
    response.data.assign(data.begin(), data.end());
    response.declaredLength = static_cast<std::uint32_t>(length);
    return true;
  }
  if (status != 'F' || !settings_.readPrevious) return true;
  if (!dropAnswer(command, waits.uncollected)) dropUnnamedAnswer(command);
  return false;
}

std::int32_t UsbDevice::resultOf(char status) const {
  if (deviceClass_ == DeviceClass::Usb1) return status == 'Q' ? kResultNegative : kResultSuccess;
  return profile_.statuses.resultOf(status);
}
