#include "QelTestModule/usb/usb_device.h"

#include <algorithm>
#include <utility>

#include "QelTestModule/framework/base/data_model.h"
#include "QelTestModule/usb/secure_link.h"
#include "platform/worker.h"
#include "secure-channel/base_keys.h"

using std::chrono::milliseconds;

namespace {

constexpr auto kLookAgain = milliseconds(100);    // while the device is not on the bus
constexpr auto kPresenceLook = milliseconds(20);  // while nothing runs
constexpr auto kPollByDefault = milliseconds(1000);
constexpr Byte kBulkClass = 'A', kPollClass = 'P';

const CUsbSetupData& settings() { return CTmDataModel::GetInstance()->usbSettings; }

// The key of a command, for its results.
QelUSB_DLL_DATA_EX keyOf(const QelUSB_DLL_DATA_EX& command) {
  return {.CtrlMI = command.CtrlMI, .BulkMI = command.BulkMI, .SC = command.SC, .value = command.value};
}

}  // namespace

UsbDevice::UsbDevice(long handle, const std::string& name, IQelUsbLog* log, Report report)
    : handle_(handle), report_(std::move(report)), link_(name, log) {
  polling_ = settings().GetSensorPolling(name) != 0;
  const int interval = settings().GetSensorPollingInterval(name);
  interval_ = interval > 0 ? milliseconds(interval) : kPollByDefault;
  thread_ = std::jthread([this](const std::stop_token& end) { run(end); });
}

UsbDevice::~UsbDevice() {
  thread_.request_stop();
  std::unique_lock lock(mutex_);
  auto last = givenUp_;
  lock.unlock();
  last.request_stop();
}

bool UsbDevice::write(Command&& command) {
  std::unique_lock lock(mutex_);
  if (!open_) return false;
  const auto unsent = std::exchange(next_, std::move(command));
  auto older = std::exchange(givenUp_, std::stop_source());
  lock.unlock();
  older.request_stop();
  changed_.notify_all();
  if (unsent) reportFailure(*unsent, kUsbExchangeFailed);
  return true;
}

// A unit restarts after a download, also when that has failed. So its absence must not hide why.
std::string UsbDevice::failure() {
  const std::lock_guard lock(mutex_);
  return failure_ + (failure_.empty() || absence_.empty() ? "" : "; ") + absence_;
}

void UsbDevice::setFailure(const std::string& why) {
  const std::lock_guard lock(mutex_);
  failure_ = why;
}

void UsbDevice::run(const std::stop_token& end) {
  while (!end.stop_requested()) {
    const bool found = link_.open();
    std::unique_lock lock(mutex_);
    const bool isNews = std::exchange(absence_, link_.failure()) != link_.failure();
    lock.unlock();
    if (!found && isNews)
      CTmDataModel::GetInstance()->log.Log("%s is not connected: %s", link_.device(), link_.failure());
    if (!found) {
      pause(end, kLookAgain);
      continue;
    }
    setOpen(true);
    serve(end);
    link_.close();
    setOpen(false);
  }
}

void UsbDevice::serve(const std::stop_token& end) {
  while (link_.present() && !end.stop_requested()) {
    std::unique_lock lock(mutex_);
    changed_.wait_for(lock, end, kPresenceLook, [this] { return next_.has_value(); });
    auto command = std::exchange(next_, std::nullopt);
    const auto stop = givenUp_.get_token();
    lock.unlock();
    if (command)
      exchange(std::move(*command), stop);
    else if (polling_ && Clock::now() >= polled_ + interval_.load())
      poll(stop);
  }
}

void UsbDevice::exchange(Command command, const std::stop_token& stop) {
  const Command key = keyOf(command);
  // A client that gives this one up must not be told why the last one failed. A refused channel is this one's trouble
  // too, and the client may ask for its reason only now.
  if (!channelRefused_) setFailure("");
  report(kUsbBegun, key);
  Command reply = key;
  int error = kUsbExchangeFailed;
  std::string why;
  if (link_.begin(key, stop)) {
    const bool secured = key.CtrlMI == kBulkClass && link_.rules().common && settings().GetEncription(link_.device());
    error = secured ? exchangeSecured(command, reply, why) : exchangePlain(std::move(command), reply);
    link_.end();
  }
  if (error && why.empty()) why = link_.failure();
  setFailure(why);
  channelRefused_ = error == kUsbC1Refused || error == kUsbC2Refused;
  if (error) {
    CTmDataModel::GetInstance()->log.Log("%s: command 0x%02X 0x%02X failed: %s", link_.device(), int(key.CtrlMI),
                                         int(key.BulkMI), why);
    return reportFailure(key, error);
  }
  report(kUsbReply, std::move(reply));
  report(kUsbEnded, key);
}

int UsbDevice::exchangePlain(Command command, Command& reply) {
  auto& frame = command.bulkData;
  if (command.CtrlMI != kBulkClass) {
    frame.clear();
  } else {
    link_.rules().fill(frame, {.code = command.BulkMI, .sequenceId = link_.nextSequenceId(), .useCrc = link_.useCrc()});
    link_.pad(frame);
  }
  auto control = link_.control(command.CtrlMI, frame.size());
  if (!control) return kUsbExchangeFailed;
  reply.controlData = std::move(*control);

  const bool written = frame.empty() || link_.write(frame);
  if (written) report(kUsbSent, keyOf(command));
  if (frame.empty()) return 0;
  link_.log(&IQelUsbLog::LogSendBulk, frame);  // an image takes a while, and so does the device
  if (!written) return kUsbExchangeFailed;
  auto answer = link_.read(command.BulkMI);
  if (!answer) return kUsbExchangeFailed;
  link_.log(&IQelUsbLog::LogRecvBulk, *answer);
  reply.bulkData = std::move(*answer);
  return 0;
}

// The whole plain frame travels sealed; its head is made anew inside.
int UsbDevice::exchangeSecured(const Command& command, Command& reply, std::string& why) {
  constexpr std::size_t kHead = sizeof(CommandHead);
  const std::span<const Byte> frame = command.bulkData;
  SecureCommand inner{
      .id = command.BulkMI, .data = frame.subspan(std::min(frame.size(), kHead)), .timeout = UsbLink::kAnswerLimit};
  if (frame.size() >= kHead)
    std::ranges::copy(frame.subspan(offsetof(CommandHead, parameter), inner.parameters.size()),
                      inner.parameters.begin());
  const SecureOptions options{.deviceName = link_.device(),
                              .hostIdentity = settings().GetEncriptionCE(link_.device()) != 0,
                              .useCrc = link_.useCrc(),
                              .namesId = link_.rules().numbersAnswers,
                              .namesCode = link_.rules().namesCode};

  SecureLink carrier(link_, [&] { report(kUsbSent, keyOf(command)); });
  auto answer = session_.execute(inner, options, carrier);
  if (!answer.hasAnswer()) {
    if (answer.messageId == kSecureMessage) {
      if (link_.failure().empty()) why = "the secure channel could not carry it";
      return kUsbExchangeFailed;
    }
    why = whyNoBaseKey();
    if (why.empty() && link_.failure().empty()) why = "the unit refused the secure channel";
    return answer.messageId == kHandshake2 ? kUsbC2Refused : kUsbC1Refused;
  }
  reply.controlData = carrier.controlAnswer();
  reply.bulkData = answer.takeAnswer();
  return 0;
}

// Only the answer is reported: who isn't interested in sensors sees nothing else.
void UsbDevice::poll(const std::stop_token& stop) {
  polled_ = Clock::now();
  Command reply{.CtrlMI = kPollClass};
  if (!link_.begin(reply, stop)) return;
  auto answer = link_.control(kPollClass, 0);
  link_.end();
  if (!answer) return;
  reply.controlData = std::move(*answer);
  report(kUsbReply, std::move(reply));
}

void UsbDevice::setOpen(bool open) {
  std::unique_lock lock(mutex_);
  open_ = open;
  const auto unsent = std::exchange(next_, std::nullopt);
  lock.unlock();
  if (unsent) reportFailure(*unsent, kUsbExchangeFailed);
  report(open ? kUsbOpened : kUsbClosed, {});
}

void UsbDevice::report(QelUsbNotify kind, Command record) {
  record.handle = handle_;
  record.notifyType = kind;
  report_(std::move(record));
}

void UsbDevice::reportFailure(const Command& command, int error) {
  auto message = keyOf(command);
  message.errorCode = error;
  report(kUsbMessage, std::move(message));
}
