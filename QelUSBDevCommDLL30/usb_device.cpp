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
    : connection_(name, profile, deviceClass) {
  if (profile.crc == DeviceProfile::Crc::UnlessUnset)
    trace_(DevCommTraceNormal, "Connect",
           ">> setting default VALUE of m_dwUseCRCCheck as [TRUE] IN case of Marsk or Hamrel.");
}

// The device has gone on from this process's last sequence id. Without the new one, an answer to the other process
// could pass for the answer to a command that got lost.
void UsbDevice::wasUsedElsewhere() {
  connection_.noteUseElsewhere();
  ledger_.opened();
  resynchronised_ = false;
  if (learnsLastId()) sequence_.setNext(1);  // until the device tells: the other process has gone on from the old id
}

void UsbDevice::startLog() {
  if (!log_ && deviceClass_ != DeviceClass::Usb1) log_.emplace(name());
}

bool UsbDevice::connect() {
  wanted_ = true;
  return connection_.open();
}

void UsbDevice::disconnect() {
  connection_.close();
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
    if (settings_.armsReset) return connection_.pollsArmReset() ? connection_.resetDetail() : Bytes<3>();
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

bool UsbDevice::cancel(const DEV_CMD& command) const {
  const auto port = connection_.port();
  const ControlFrame frame = controlFrame(command);
  std::array<Byte, kUsualLength> answer{};
  trace_.data(kControl, "->", bytesOf(frame));
  for (int attempt = 0; port && attempt < kControlTries; ++attempt) {
    const Fault fault = UsbConnection::request(port.get(), frame, answer);
    if (fault == Fault::None) return true;
    connection_.explain(fault, frame, answer);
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
    Fault fault = connection_.request(frame, answer);
    if (fault == Fault::None && deviceClass_ != DeviceClass::Usb1 && answer[2] != Byte(frame.commandClass))
      fault = Fault::Echo;
    if (fault == Fault::None) {
      if (pollTrace_ & kAnswers) trace_.data(kControl, "<-", answer);
      if (attempt > 1) trace_.recovered(kControl, "");
      if (isPoll) pollTrace_ = kFailures;
      connection_.noteGoodAnswer();
      if (log_ && !isPoll && !isHandshake(command.bulkMi)) {
        log_->record("CONTROL", "SEND", bytesOf(frame));
        log_->record("CONTROL", "RECV", answer);
      }
      return answered(command, answer, response);
    }
    if (pollTrace_ & kFailures) connection_.explain(fault, frame, answer);
    if (connection_.resetsLikeShutter()) {
      if (fault == Fault::DriverError && ++driverErrors > 1) break;
      connection_.repairShutter(fault);
    } else {
      connection_.repair(fault, waits.betweenTries);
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
  if (status != 'F') return true;
  if (!settings_.readPrevious) return dropStrayAnswers(command, false), true;
  if (!dropAnswer(command, waits.uncollected)) dropUnnamedAnswer(command);
  return false;
}

std::int32_t UsbDevice::resultOf(char status) const {
  if (deviceClass_ == DeviceClass::Usb1) return status == 'Q' ? kResultNegative : kResultSuccess;
  return profile_.statuses.resultOf(status);
}
