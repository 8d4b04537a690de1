#include "QelUSBDevCommDLL30/secure_path.h"

#include "QelUSBDevCommDLL30/command_driver.h"

namespace {

constexpr std::size_t kDeviceRandom = 4;  // may follow the data

// Carries the messages of one secure command.
class Carrier final : public SecureCarrier {
 public:
  Carrier(UsbDevice& device, const DEV_CMD& command, UsbDevice::Time timeout, const SecureExport& how)
      : device_(device), command_(command), timeout_(timeout), how_(how) {}

  unsigned openings() const override { return device_.connection().openings(); }

  SecureReply exchange(const SecureMessage& message) override {
    const bool isCommand = message.id == kSecureMessage;
    const ExecOptions options{.askForAnswer = isCommand && how_.askForAnswer,
                              .isFirmware = isCommand && how_.isFirmware,
                              .message = &message};
    const DEV_CMD command = commandFor(message.id);
    DEV_RESP response;
    const auto send = options.isFirmware ? updateFirmware : executeCommand;
    const auto code = static_cast<DevReturn>(send(device_, command, timeout_, options, response));
    if (code == kDevDone && !response.data.empty()) return SecureReply(std::move(response.data));
    return SecureReply(code, static_cast<DevResult>(response.result), response.errorCode);
  }

  bool holdsAnswer() override { return previous(PreviousAnswer::Ask).has_value(); }
  SecureReply previousAnswer(PreviousAnswer which) override {
    auto response = previous(which);
    return response ? SecureReply(std::move(response->data)) : SecureReply(kDevAnswerLost);
  }

  void waitForRestart() override { device_.connection().awaitEndpointReset(); }

  void trace(Trace kind, const std::string& text) override {
    const auto& writer = kind == Trace::Error    ? DevCommTraceError
                         : kind == Trace::Always ? DevCommTraceAlways
                                                 : DevCommTraceNormal;
    device_.trace()(writer, "SetupCryptoSession", "%s", text);
  }
  void sentPlain(std::span<const Byte> frame) override {
    if (auto* log = device_.log()) log->sent(frame, {}, true);
  }
  void receivedPlain(std::span<const Byte> frame) override {
    if (auto* log = device_.log()) log->received(frame, {});
  }

 private:
  DEV_CMD commandFor(Byte mi) const {
    DEV_CMD command = mi == kSecureMessage ? command_ : DEV_CMD{};
    command.bulkMi = mi;
    command.timeout = command_.timeout;
    command.controlAnswerLength = command_.controlAnswerLength;
    command.bulkHeadReadLength = command_.bulkHeadReadLength;
    command.data = {};
    return command;
  }

  std::optional<DEV_RESP> previous(PreviousAnswer which) {
    const SecureMessage message{.id = kSecureMessage, .bytes = {}};
    DEV_RESP response;
    const bool came =
        device_.settings().readPrevious &&
        device_.readPrevious(commandFor(kSecureMessage), {.message = &message}, timeout_, which, response);
    return came ? std::optional(std::move(response)) : std::nullopt;
  }

  UsbDevice& device_;
  const DEV_CMD& command_;
  const UsbDevice::Time timeout_;
  const SecureExport& how_;
};

// Firmware isn't logged, in whatever way the call ends.
class LogPause {
 public:
  explicit LogPause(CommLog* log) : log_(log) {
    if (log_) log_->suspend(true);
  }
  ~LogPause() {
    if (log_) log_->suspend(false);
  }
  LogPause(const LogPause&) = delete;
  LogPause& operator=(const LogPause&) = delete;

 private:
  CommLog* const log_;
};

}  // namespace

std::int32_t executeSecurely(UsbDevice& device, SecureSession& session, const DEV_CMD& command, UsbDevice::Time timeout,
                             const SecureExport& how, DEV_RESP& response) {
  const std::size_t size = sealedSize(sizeof(CommandHead) + command.data.size() + kDeviceRandom);
  if (size > (how.isFirmware ? kLongestFirmware : kLongestData)) {
    device.trace()(DevCommTraceError, "SetupCryptoSession", "Invalid data size=%d", command.data.size());
    return kDevDataTooLong;
  }
  const LogPause pause(how.isFirmware ? device.log() : nullptr);
  Carrier carrier(device, command, timeout, how);
  const SecureOptions options{.deviceName = device.name(),
                              .hostIdentity = how.hostIdentity,
                              .useCrc = device.settings().crc,
                              .statuses = device.profile().statuses,
                              .namesId = device.settings().checkSequenceId,
                              .alwaysRandom = device.profile().alwaysRandom,
                              .refusalIsCommunication = device.profile().refusalIsCommunication};
  SecureReply reply = session.execute({.id = command.bulkMi,
                                       .parameters = command.parameter,
                                       .data = command.data,
                                       .checkAnswer = !how.isFirmware,
                                       .timeout = timeout.count() > 0 ? timeout : device.settings().timeout},
                                      options, carrier);
  if (!reply.hasAnswer()) {
    response = {.result = reply.result(), .errorCode = reply.errorCode()};
    return reply.code();
  }
  const AnswerHead head = reply.head();
  response = {.result = device.resultOf(head.status),
              .errorCode = std::string(textOf(head.errorCode)),
              .data = reply.takeAnswer(),
              .declaredLength = static_cast<std::uint32_t>(head.count)};
  response.data.erase(response.data.begin(), response.data.begin() + sizeof head);
  return kDevDone;
}
