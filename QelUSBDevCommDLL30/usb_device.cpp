#include "QelUSBDevCommDLL30/usb_device.h"

#include <algorithm>
#include <thread>

#include "platform/text.h"

namespace {

constexpr int kControlTries = 5;
constexpr std::size_t kLongestControl = 128;
constexpr std::uint16_t kUsualLength = 64;

constexpr std::string_view kControl = "SendControlData", kBulk = "SendBulkData";

std::uint16_t lengthOr64(std::uint16_t length) { return length ? length : kUsualLength; }

std::string_view textAt(std::span<const Byte> bytes, std::size_t place, std::size_t size) {
  return place + size <= bytes.size() ? textOf(bytes.subspan(place, size)) : std::string_view();
}

}  // namespace

UsbDevice::UsbDevice(std::string_view name, const DeviceProfile& profile, DeviceClass deviceClass)
    : name_(name), profile_(profile), deviceClass_(deviceClass), trace_(name, classNameOf(deviceClass)) {}

std::shared_ptr<UsbPort> UsbDevice::port() const {
  const std::lock_guard lock(portMutex_);
  return port_;
}

void UsbDevice::setPort(std::shared_ptr<UsbPort> port) {
  release();
  const std::lock_guard lock(portMutex_);
  port_ = std::move(port);
}

void UsbDevice::release() {
  if (claimed_) port_->release();
  claimed_ = false;
}

void UsbDevice::startLog() {
  if (!log_ && deviceClass_ != DeviceClass::Usb1) log_.emplace(name_);
}

bool UsbDevice::connect() {
  settings_ = DeviceSettings::read(profile_, deviceClass_, name_);
  if (!settings_.readPrevious || !profile_.resynchronises) resynchronised_ = true;
  wanted_ = true;

  std::string why;
  setPort(UsbPort::open(name_, settings_.usbIds, why));
  if (!port_) {
    if (!absenceTraced_) trace_(DevCommTraceError, "Connect", "No device: %s (%s, value UsbId)", why, deviceKey(name_));
    absenceTraced_ = true;
    return false;
  }
  ++openings_;
  absenceTraced_ = false;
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
  dropAnswer(command, waits.uncollected);
  return false;
}

std::int32_t UsbDevice::resultOf(char status) const {
  if (deviceClass_ == DeviceClass::Usb1) return status == 'Q' ? kResultNegative : kResultSuccess;
  if (profile_.successes.find(status) != profile_.successes.npos) return kResultSuccess;
  if (status == 'N') return kResultNegative;
  if (profile_.reportsWR && status == 'W') return kResultStatusW;
  if (profile_.reportsWR && status == 'R') return kResultStatusR;
  return kResultDeviceError;
}

UsbDevice::Sent UsbDevice::send(const Exchange& exchange) {
  const auto& [command, options, response, end] = exchange;
  if (port_ && !claimed_) claimed_ = port_->claim();
  if (!claimed_) {
    trace_.retried(kBulk, "WriteFile failed. The device is absent, or another process uses it.");
    return Sent::No;
  }
  // A secure message is made last, for the very id that its head will have.
  const auto data = options.message ? options.message->bytes(sequence_.peek()) : command.data;
  if (options.message && data.empty()) return Sent::Outdated;

  const std::vector<Byte> head = commandHead(exchange, data);
  const std::size_t size = head.size() + data.size();
  trace_.data(kBulk, "=>", head, isHandshake(command.bulkMi) ? std::span<const Byte>() : data);
  const Transfer written = port_->write(head, data, end.left());
  if (written.count == size) {
    if (log_ && isHandshake(command.bulkMi)) log_->record("BULK", "SEND", head);
    if (log_ && !options.message && !options.isFirmware) log_->sent(head, data);
    return Sent::Whole;
  }
  trace_.retried(kBulk, "Failed to send whole data. BytesToWrite=%d, BytesWritten=%d", size, written.count);
  return written.end == Transfer::End::Gone || !port_->present() ? Sent::Perhaps : Sent::No;
}

std::vector<Byte> UsbDevice::commandHead(const Exchange& exchange, std::span<const Byte> data) {
  const auto bytes = [](const auto& head) { return std::vector<Byte>(bytesOf(head).begin(), bytesOf(head).end()); };
  const auto& [command, options, response, end] = exchange;
  const auto& parameter = command.parameter;
  if (deviceClass_ == DeviceClass::Usb1)
    return bytes(
        ShortCommandHead{.mi = command.bulkMi, .parameter = {{parameter[1], parameter[2]}}, .length = data.size()});

  CommandHead head{.mi = command.bulkMi, .length = data.size() + 12, .sequenceId = sequence_.take()};
  head.secureFlag = options.message && options.message->hostIdentity;
  head.parameter[0] = parameter[0];
  if (!options.isFirmware) {
    head.parameter = parameter;
    if (profile_.expandByte) head.expand = expandByte_;
  }
  if (checksCrc(options)) head.crc = crc16(data);
  trace_(DevCommTraceNormal, kBulk, "Sent Seq:%d", int(head.sequenceId));
  return bytes(head);
}

bool UsbDevice::checksCrc(const ExecOptions& options) const {
  return settings_.crc && (profile_.firmwareCrc || !options.isFirmware);
}

AnswerReader UsbDevice::reader(const DEV_CMD& command) {
  return {*port_, deviceClass_ == DeviceClass::Usb1 ? shortAnswerHead : answerHead,
          lengthOr64(command.bulkHeadReadLength)};
}

BulkEnd UsbDevice::bulk(const DEV_CMD& command, const ExecOptions& options, Time timeout, DEV_RESP& response) {
  const Exchange exchange{command, options, response, Deadline(timeout.count() > 0 ? timeout : settings_.timeout)};
  switch (send(exchange)) {
    case Sent::Outdated: return BulkEnd::Outdated;
    case Sent::No:
      std::this_thread::sleep_for(waits.betweenTries);
      reconnect();
      return BulkEnd::NotSent;
    case Sent::Perhaps:
      response.result = kResultCommunication;
      awaitReturn(exchange.end);
      return BulkEnd::Lost;
    case Sent::Whole: break;
  }
  response.result = kResultCommunication;
  const bool asksAtOnce = deviceClass_ != DeviceClass::Usb1 && deviceClass_ != DeviceClass::Usb3 && !resetsItself();
  if (!options.askForAnswer || !asksAtOnce) return collect(exchange);
  std::this_thread::sleep_for(settings_.beforeAskingAgain);
  const bool came = readPrevious(command, options, timeout, PreviousAnswer::Same, response);
  return came ? BulkEnd::Answered : BulkEnd::Lost;
}

BulkEnd UsbDevice::collect(const Exchange& exchange) {
  const auto& [command, options, response, end] = exchange;
  AnswerReader answers = reader(command);
  while (const auto head = answers.next(end)) {
    const bool isAnswer = fits(*head, answers, command.bulkMi);
    // A secure device may report in a message of its own to a command that came in the clear.
    const bool isReport = !isAnswer && !options.mayAskAgain && head->mi == kSecureMessage;
    if (!isAnswer && options.mayAskAgain && asksForCommand(*head)) {
      trace_(DevCommTraceNormal, kBulk, "Re-send the command of bulk(%02x) for error recovery(%02x:%s)",
             int(command.bulkMi), int(head->mi), printable(head->errorCode.substr(0, 3)));
      answers.skip(end);
      response.result = kResultSendAgain;
      return BulkEnd::SendAgain;
    }
    if ((isAnswer || isReport) && isOfLastCommand(*head)) {
      if (isReport) trace_(DevCommTraceNormal, kBulk, "## No check MI ##");
      const Taken taken = take(answers, *head, exchange);
      if (taken == Taken::No) break;
      return taken == Taken::Yes ? BulkEnd::Answered : BulkEnd::Lost;
    }
    answers.skip(end);
    if (resetsItself()) return BulkEnd::Lost;
  }
  if (answers.timedOut()) response.result = kResultTimeOut;
  trace_(DevCommTraceError, kBulk, "Failed to receive bulk header. error=%d.", answers.error());
  awaitReturn(end);
  return BulkEnd::Lost;
}

// Whether the head belongs to an answer to `mi` (0: to any) and its length can be true.
bool UsbDevice::fits(const AnswerHead& head, const AnswerReader& answers, Byte mi) const {
  if (mi && head.mi != mi) {
    trace_(DevCommTraceError, kBulk, "Invalid MI (send=0x%02X, recv=0x%02X)", int(mi), int(head.mi));
    return false;
  }
  const bool isLength = head.total >= head.size && head.total >= answers.firstBytes().size();
  trace_(isLength ? DevCommTraceNormal : DevCommTraceError, kBulk,
         isLength ? "Bulk Length: %d" : "Invalid Bulk Length: %d", head.total);
  return isLength;
}

bool UsbDevice::isOfLastCommand(const AnswerHead& head) const {
  if (!settings_.checkSequenceId || head.sequenceId == sequence_.lastSent()) return true;
  trace_(DevCommTraceError, kBulk, "Invalid Sequnce ID(send=0x%02X, recv=0x%02X)", int(sequence_.lastSent()),
         int(head.sequenceId));
  return false;
}

bool UsbDevice::asksForCommand(const AnswerHead& head) const {
  const std::string_view code = profile_.sendAgainCode;
  return !code.empty() && head.status == 'F' && sameText(head.errorCode.substr(0, code.size()), code);
}

UsbDevice::Taken UsbDevice::take(AnswerReader& answers, const AnswerHead& head, const Exchange& exchange) {
  const auto& [command, options, response, end] = exchange;
  trace_(DevCommTraceNormal, kBulk, "Data Length: %d", head.declared);
  const bool isWhole = answers.takeRest(response.data, end);
  const auto first = answers.firstBytes(), headBytes = first.first(head.size);
  if (isHandshake(head.mi)) {
    trace_.data(kBulk, "<=", headBytes);
  } else {
    trace_.data(kBulk, "<=", first);
    if (head.total > first.size())
      trace_.data(kBulk, "<==", std::span(response.data).subspan(first.size() - head.size));
  }
  if (!isWhole || !isIntact(head, response.data, checksCrc(options))) {
    response = {.result = kResultCommunication};
    return isWhole ? Taken::Damaged : Taken::No;
  }
  response.result = resultOf(head.status);
  response.errorCode = head.errorCode;
  response.declaredLength = head.declared;
  logAnswer(headBytes, exchange);
  // Messages of the secure channel are handed over whole.
  if (options.message || head.mi != command.bulkMi)
    response.data.insert(response.data.begin(), headBytes.begin(), headBytes.end());
  return Taken::Yes;
}

// What came sealed is logged once it is open; of a handshake only the heads are.
void UsbDevice::logAnswer(std::span<const Byte> head, const Exchange& exchange) {
  if (!log_ || exchange.options.isFirmware || exchange.command.bulkMi == 0) return;
  if (isHandshake(exchange.command.bulkMi)) log_->record("BULK", "RECV", head);
  if (!exchange.options.message) log_->received(head, exchange.response.data);
}

bool UsbDevice::isIntact(const AnswerHead& head, std::span<const Byte> data, bool checksCrc) const {
  if (head.size != kAnswerHead) return true;
  if (head.declared + kUncounted > head.total) {
    trace_.retried(kBulk, "Invalid Data Length: %d", head.declared);
    return false;
  }
  if (!checksCrc || head.crc == 0 || head.declared <= kCountedHead) return true;
  const std::uint16_t crc = crc16(data.first(std::min<std::size_t>(data.size(), head.declared - kCountedHead)));
  if (crc == head.crc) {
    trace_(DevCommTraceNormal, kBulk, "CRC16 [0x%X] Result Ok.", crc);
    return true;
  }
  trace_.retried(kBulk, "EP CRC[0x%X] SP CRC[0x%X] mismatch error.", head.crc, crc);
  return false;
}
