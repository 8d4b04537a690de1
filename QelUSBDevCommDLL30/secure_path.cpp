#include "QelUSBDevCommDLL30/secure_path.h"

#include "QelUSBDevCommDLL30/command_driver.h"

namespace {

constexpr std::size_t kDeviceRandom = 4;  // may follow the data

// Carries the messages of one secure command.
class Carrier final : public SecureCarrier {
 public:
  Carrier(UsbDevice& device, const DEV_CMD& command, UsbDevice::Time timeout, const SecureExport& how)
      : device_(device), command_(command), timeout_(timeout), how_(how) {}

  unsigned openings() const override { return device_.openings(); }

  SecureReply exchange(const SecureMessage& message) override {
    const bool isCommand = message.id == kSecureMessage;
    const ExecOptions options{.askForAnswer = isCommand && how_.askForAnswer,
                              .isFirmware = isCommand && how_.isFirmware,
                              .message = &message};
    const DEV_CMD command = commandFor(message.id);
    DEV_RESP response;
    const auto send = options.isFirmware ? updateFirmware : executeCommand;
    const std::int32_t code = send(device_, command, timeout_, options, response);
    if (code == kDevDone && response.data.empty()) return {.code = kSecureNoVerdict, .result = kResultCommunication};
    return reply(code, std::move(response));
  }

  SecureReply previousAnswer(PreviousAnswer which) override {
    const SecureMessage message{.id = kSecureMessage, .bytes = {}};
    DEV_RESP response{.result = kResultCommunication};
    const bool came =
        device_.settings().readPrevious &&
        device_.readPrevious(commandFor(kSecureMessage), {.message = &message}, timeout_, which, response);
    return reply(came ? kDevDone : kDevAnswerLost, std::move(response));
  }

  void waitForRestart() override { device_.awaitEndpointReset(); }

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

  static SecureReply reply(std::int32_t code, DEV_RESP response) {
    return {
        .code = code, .result = response.result, .errorCode = response.errorCode, .frame = std::move(response.data)};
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
                              .successes = device.profile().successes,
                              .namesId = device.settings().checkSequenceId,
                              .alwaysRandom = device.profile().alwaysRandom,
                              .refusalIsCommunication = device.profile().refusalIsCommunication};
  SecureReply reply = session.execute({.id = command.bulkMi,
                                       .parameters = command.parameter,
                                       .data = command.data,
                                       .checkAnswer = !how.isFirmware,
                                       .timeout = timeout.count() > 0 ? timeout : device.settings().timeout},
                                      options, carrier);

  if (reply.code != kSecureDone) {
    response = {.result = reply.result, .errorCode = std::move(reply.errorCode)};
    return reply.code == kSecureNoVerdict ? kDevDone : reply.code;
  }
  const AnswerHead head = answerHead(reply.frame);
  response.result = device.resultOf(head.status);
  response.errorCode = head.errorCode;
  response.declaredLength = head.declared;
  response.data = std::move(reply.frame);
  response.data.erase(response.data.begin(), response.data.begin() + kAnswerHead);
  return kDevDone;
}
