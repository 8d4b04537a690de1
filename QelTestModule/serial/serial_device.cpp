#include "QelTestModule/serial/serial_device.h"

#include <cerrno>
#include <cstring>
#include <utility>

#include "QelTestModule/framework/base/data_model.h"
#include "platform/message_window.h"

namespace {

constexpr std::size_t kLongestName = 63;
constexpr Byte kNotOpenedByDevice = 0xEF;  // in place of the command byte of a sealed reply

CTmLog& toolkitLog() { return CTmDataModel::GetInstance()->log; }

// What lies between the command byte and the tail. Nothing in a frame that is too short for them.
std::span<const Byte> messageIn(std::span<const Byte> frame) {
  constexpr std::size_t kAround = kSerialHead + 1 + kSerialTail;
  return frame.size() < kAround ? std::span<const Byte>() : frame.subspan(kSerialHead + 1, frame.size() - kAround);
}

}  // namespace

void CQelSerialDataManager::Init() {
  const std::lock_guard lock(mutex_);
  records_.clear();
}

int CQelSerialDataManager::SetSerialData(const QelSERIAL_DLL_DATA* record) {
  const std::lock_guard lock(mutex_);
  if (record) records_.push_back(*record);
  return record != nullptr;
}

int CQelSerialDataManager::GetSerialData(QelSERIAL_DLL_DATA* record) {
  const std::lock_guard lock(mutex_);
  if (!record || records_.empty()) return 0;
  *record = std::move(records_.front());
  records_.pop_front();
  return 1;
}

CQelSerialDevice::CQelSerialDevice()
    : LinkExchange(
          {.link = {.knowsDle = true}, .timeOut = kUsualTimeOut, .framePlace = 819, .ackPlace = 513, .enqPlace = 540}) {
  toolkitLog().Log("#### Manager   Initialize          END");
}

std::string CQelSerialDevice::GetDeviceName() const {
  const std::lock_guard lock(queueMutex_);
  return name_;
}

void CQelSerialDevice::SetDeviceName(const std::string& name) {
  const std::scoped_lock lock(mutex_, queueMutex_);
  name_ = name.substr(0, kLongestName);
  rules_.link.unframed = name_ == "Prandel";
  rules_.link.noisyAck = name_ == "Ulmeth";
}

std::string CQelSerialDevice::GetSerialNumber() const {
  const std::lock_guard lock(queueMutex_);
  return serialNumber_;
}

void CQelSerialDevice::SetSerialNumber(const std::string& number) {
  const std::lock_guard lock(queueMutex_);
  serialNumber_ = number.substr(0, kLongestName);
}

int CQelSerialDevice::Initialize() {
  toolkitLog().Log("#### Device    Initialize            START        ");
  listen();
  toolkitLog().Log("#### Device    Initialize            END          ");
  return 1;
}

int CQelSerialDevice::Finalize() {
  toolkitLog().Log("#### Device    Finalize            START        ");
  stop();
  toolkitLog().Log("#### Device    Finalize            END          ");
  return 1;
}

int CQelSerialDevice::DeviceOpen(int port, std::uint32_t rate) {
  const int opened = port_.OpenPort("COM" + std::to_string(port), rate);
  const int error = errno;
  const std::lock_guard lock(mutex_);
  if (opened)
    push({.notifyType = NOTIFY_OPEN, .command = command_});
  else
    ErrorNotify(kSerialOpenFailed, error);
  return opened;
}

int CQelSerialDevice::DeviceClose() {
  port_.ClosePort();
  const std::lock_guard lock(mutex_);
  push({.notifyType = NOTIFY_CLOSE, .command = command_});
  return 1;
}

int CQelSerialDevice::SetWriteData(const QelSERIAL_DLL_DATA& command) {
  const std::lock_guard lock(queueMutex_);
  if (command.data.empty() || (command.command == kStatusCommand && inFlight_)) return 1;
  waiting_.push_back({command});
  wake();
  return 1;
}

int CQelSerialDevice::SerialCryptoSession() {
  if (CTmDataModel::GetInstance()->usbSettings.GetEncription(GetDeviceName()) == 0) return 0;
  const std::lock_guard lock(queueMutex_);
  waiting_.push_back({{}, true});
  wake();
  return 0;
}

int CQelSerialDevice::SetSessionStatus() {
  const std::lock_guard lock(queueMutex_);
  inFlight_ = false;
  wake();
  return 1;
}

void CQelSerialDevice::idle() {
  auto next = takeNext();
  if (!next) return;
  if (next->isHandshake)
    SetCryptoC1Data();
  else
    WriteData(std::move(next->data), next->command, next->header);
}

std::optional<CQelSerialDevice::Waiting> CQelSerialDevice::takeNext() {
  const std::lock_guard lock(queueMutex_);
  if (inFlight_ || waiting_.empty()) return std::nullopt;
  inFlight_ = true;
  auto next = std::move(waiting_.front());
  waiting_.pop_front();
  return next;
}

int CQelSerialDevice::WriteData(std::vector<Byte> frame, Byte command, const std::array<Byte, 3>& header) {
  const std::lock_guard lock(mutex_);
  command_ = command, header_ = header;
  unannounced_ = false;
  if (!fits(frame.size())) return 0;
  plain_ = std::move(frame);
  announce();
  if (auto leaving = travelsSealed() ? sealed(plain_) : plain_)
    begin(std::move(*leaving), commandIn(plain_));
  else
    ErrorNotify(kSerialNotSecure, 0);
  return 1;
}

void CQelSerialDevice::announce() {
  PrintLog(plain_, "SEND");
  push({.notifyType = NOTIFY_SESSION_START});
  if (log_ && command_ != kStatusCommand)
    log_->LogSend(command_, header_.data(), plain_.data(), static_cast<int>(plain_.size()));
}

// Status, firmware and version need no channel.
bool CQelSerialDevice::travelsSealed() const {
  return secured_ && command_ != kStatusCommand && command_ != 'U' && command_ != 'V';
}

std::optional<std::vector<Byte>> CQelSerialDevice::sealed(std::span<const Byte> plain) {
  if (!crypto_.established() || sealedSize(plain.size()) > kLongestSerialData) return std::nullopt;
  const auto message = crypto_.EncryptSendData(plain);
  return message ? std::optional(serialFrame(kSealedCommand, *message)) : std::nullopt;
}

void CQelSerialDevice::again() {
  unannounced_ = false;
  announce();
}

void CQelSerialDevice::written() {
  if (!std::exchange(unannounced_, false)) push(ofExchange(NOTIFY_SEND, frame()));
}

void CQelSerialDevice::replied(std::vector<Byte> reply) {
  if (command_ == kOpeningCommand) return SetCryptoC2Data(reply);
  if (command_ == kClosingCommand) return SetCryptoAuth(reply);
  if (travelsSealed()) {
    auto plain = crypto_.established() ? crypto_.DecryptRecvData(messageIn(reply)) : std::nullopt;
    if (!plain || reply[kSerialHead] == kNotOpenedByDevice) return ErrorNotify(kSerialNotSecure, 0);
    reply = std::move(*plain);
  }
  if (log_ && command_ != kStatusCommand && command_ != kSealedCommand)
    log_->LogRecv(command_, header_.data(), reply.data(), static_cast<int>(reply.size()));
  push(ofExchange(NOTIFY_RECV, std::move(reply)));
  push(ofExchange(NOTIFY_SESSION_END));
}

void CQelSerialDevice::failed(QelSerialError error, int systemError) {
  if (std::exchange(unannounced_, false)) return giveUpHandshake(std::strerror(systemError));
  ErrorNotify(error, systemError);
  if (error == kSerialTimeOut) push(ofExchange(NOTIFY_SESSION_END));
}

void CQelSerialDevice::ErrorNotify(int code, int value) {
  const std::lock_guard lock(mutex_);
  const auto name = GetDeviceName();
  toolkitLog().Log("#### Device    Error               START               (%10s)", name);
  auto record =
      code == kSerialOpenFailed ? QelSERIAL_DLL_DATA{.notifyType = NOTIFY_MESSAGE} : ofExchange(NOTIFY_MESSAGE);
  record.errorCode = code, record.value = value;
  push(std::move(record));
  toolkitLog().Log("#### Device    Error               INFO                (%10s): Notify Type: %d", name,
                   int{NOTIFY_MESSAGE});
  toolkitLog().Log("#### Device    Error               END                 (%10s)", name);
}

int CQelSerialDevice::InitializeCrypto() {
  const std::lock_guard lock(mutex_);
  return crypto_.Initialize(GetSerialNumber(), GetDeviceName());
}

int CQelSerialDevice::FinalizeCrypto() {
  const std::lock_guard lock(mutex_);
  crypto_.reset();
  return 1;
}

// Both steps and the confirmation count as one exchange.
void CQelSerialDevice::SetCryptoC1Data() {
  if (crypto_.established()) {
    SetSessionStatus();
    return;
  }
  secured_ = true;
  InitializeCrypto();
  const auto opening = crypto_.opening();
  beginHandshakeStep(kOpeningCommand, opening, opening ? "" : whyNoBaseKey());
}

void CQelSerialDevice::SetCryptoC2Data(std::span<const Byte> reply) {
  beginHandshakeStep(kClosingCommand, crypto_.closing(messageIn(reply)), "the device has not proved itself");
}

void CQelSerialDevice::SetCryptoAuth(std::span<const Byte> reply) {
  auto plain = crypto_.confirmation(messageIn(reply));
  if (!plain) return giveUpHandshake("the device has not confirmed the channel");
  if (plain->size() > kSerialHead) (*plain)[kSerialHead] = 'O';
  push({.notifyType = NOTIFY_RECV, .command = kClosingCommand, .header = {kClosingCommand}, .data = std::move(*plain)});
}

void CQelSerialDevice::beginHandshakeStep(Byte command, const CQelSerialCrypto::Message& message,
                                          const std::string& whyNot) {
  if (!message) return giveUpHandshake(whyNot);
  command_ = command, header_ = {};
  plain_ = serialFrame(command, *message);
  unannounced_ = true;
  begin(plain_, command);
}

// No record tells it, so no client would ever release the queue.
void CQelSerialDevice::giveUpHandshake(const std::string& why) {
  toolkitLog().Log("%s: no secure channel: %s", GetDeviceName(), why);
  crypto_.reset();
  SetSessionStatus();
}

QelSERIAL_DLL_DATA CQelSerialDevice::ofExchange(QelSerialNotify type, std::vector<Byte> data) const {
  return {.notifyType = type, .command = command_, .header = header_, .data = std::move(data)};
}

void CQelSerialDevice::push(QelSERIAL_DLL_DATA record) {
  record.handle = handle_;
  results.SetSerialData(&record);
  MessageWindow::post(window_, {WM_SERIAL_NOTIFY, static_cast<std::uint64_t>(record.handle)});
}
