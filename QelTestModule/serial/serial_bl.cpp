#include "QelTestModule/serial/serial_bl.h"

#include <algorithm>

#include "QelTestModule/serial/serial_crypto.h"
#include "platform/message_window.h"

CQelSerial_BL::CQelSerial_BL(int owner)
    : LinkExchange({.link = {.stx = 0x82}, .timeOut = 1000, .framePlace = 413, .ackPlace = 269, .enqPlace = 290}),
      owner_(owner) {
  listen();
}

int CQelSerial_BL::OpenPort(int number) {
  const int opened = port_.OpenPort("COM" + std::to_string(number), 115'200);
  tell(opened ? kOpened : kNotOpen);
  return opened;
}

int CQelSerial_BL::ClosePort() {
  port_.ClosePort();
  tell(kNotOpen);
  return 1;
}

int CQelSerial_BL::SendSTX(std::span<const Byte> frame) {
  const std::lock_guard lock(mutex_);
  if (!fits(frame.size())) return 0;
  PrintLog(frame, "SEND");
  reply_.clear();  // it must not pass for this command's
  begin({frame.begin(), frame.end()}, commandIn(frame));
  return 1;
}

int CQelSerial_BL::SendSTX(std::span<const Byte> frame, Byte command, const Header& header) {
  const std::lock_guard lock(mutex_);
  command_ = command, header_ = header;
  return SendSTX(frame);
}

int CQelSerial_BL::SendData(std::span<const Byte> bytes) {
  constexpr int kPlace = 332;
  const std::lock_guard lock(mutex_);
  if (!fits(bytes.size())) return 0;
  PrintLog(bytes, "SEND");
  if (!writeOnce(bytes, kSerialWriteFailed, kPlace)) return 0;
  logSent(bytes);
  return 1;
}

int CQelSerial_BL::RecvData(std::span<Byte> room) const {
  const std::lock_guard lock(mutex_);
  if (room.size() < reply_.size()) return -1;
  std::ranges::copy(reply_, room.begin());
  return static_cast<int>(reply_.size());
}

int CQelSerial_BL::RecvData(std::span<Byte> room, Byte& command, Header& header) const {
  const std::lock_guard lock(mutex_);
  command = command_, header = header_;
  return RecvData(room);
}

void CQelSerial_BL::written() {
  tell(kWritten);
  logSent(frame());
}

void CQelSerial_BL::replied(std::vector<Byte> reply) {
  reply_ = std::move(reply);
  if (log_ && command_ != kStatusCommand && command_ != kOpeningCommand && command_ != kClosingCommand)
    log_->LogRecv(command_, header_.data(), reply_.data(), static_cast<int>(reply_.size()));
  tell(kReplied);
}

void CQelSerial_BL::logSent(std::span<const Byte> bytes) {
  if (log_ && command_ != kStatusCommand)
    log_->LogSend(command_, header_.data(), bytes.data(), static_cast<int>(bytes.size()));
}

void CQelSerial_BL::tell(Message message) const { MessageWindow::post(owner_, {message}); }
