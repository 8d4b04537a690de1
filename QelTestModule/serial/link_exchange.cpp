#include "QelTestModule/serial/link_exchange.h"

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <utility>

#include "platform/text.h"

namespace {

// Of the dispensers: dispense, in its two forms, and test dispense.
bool paysOut(Byte command) { return command == 'C' || command == 'D' || command == 'R'; }

}  // namespace

IQelSerialLog* LinkExchange::GetLog() const {
  const std::lock_guard lock(mutex_);
  return log_;
}

void LinkExchange::SetCallbackLog(TraceCallback callback, std::uint32_t user) {
  const std::lock_guard lock(mutex_);
  callback_ = callback, user_ = user;
}

int LinkExchange::SendACK() {
  const std::lock_guard lock(mutex_);
  if (!writeOnce({&rules_.link.ack, 1}, kSerialAckFailed, rules_.ackPlace)) return 0;
  PrintLog({&rules_.link.ack, 1}, "ACK>");
  return 1;
}

int LinkExchange::SendENQ() {
  const std::lock_guard lock(mutex_);
  if (!writeOnce({&rules_.link.enq, 1}, kSerialEnqFailed, rules_.enqPlace)) return 0;
  PrintLog({&rules_.link.enq, 1}, "ENQ>");
  return 1;
}

void LinkExchange::PrintLog(std::span<const Byte> bytes, std::string_view tag) const {
  const std::lock_guard lock(mutex_);
  if (!callback_ || bytes.empty()) return;
  std::string digits(3 * bytes.size() - 1, ' ');
  for (std::size_t i = 0; i < bytes.size(); ++i) CONV_H_A(&bytes[i], &digits[3 * i], 1);
  trace(formatted("[%s] : %s", tag, digits));
}

void LinkExchange::CONV_H_A(const Byte* bytes, char* text, int count) {
  constexpr char kDigits[] = "0123456789ABCDEF";
  for (int i = 0; i < count; ++i) *text++ = kDigits[bytes[i] >> 4], *text++ = kDigits[bytes[i] & 0x0F];
}

void LinkExchange::CONV_A_H(const char* text, Byte* bytes, int count) {
  const auto valueOf = [](const char& digit) {
    int value = 0;
    std::from_chars(&digit, &digit + 1, value, 16);
    return value;
  };
  for (int i = 0; i < count; ++i) bytes[i] = static_cast<Byte>(valueOf(text[2 * i]) << 4 | valueOf(text[2 * i + 1]));
}

void LinkExchange::listen() {
  if (thread_.joinable()) return;
  stop_.reset();
  thread_ = std::jthread([this] { run(); });
}

void LinkExchange::stop() {
  stop_.set();
  port_.ClosePort();
  if (thread_.joinable()) thread_.join();
}

// The stop comes first, so that endless noise can't hold it up; bytes come before the timer that they restart.
void LinkExchange::run() {
  enum { kStop, kArrived, kBurstEnded, kTimer, kWake };
  for (;;) {
    const int ready = waitForAny({stop_.descriptor(), port_.arrived.descriptor(), port_.burstEnded.descriptor(),
                                  timer_.descriptor(), wake_.descriptor()});
    if (ready == kStop) return;
    const std::lock_guard lock(mutex_);
    switch (ready) {
      case kArrived:
        port_.arrived.reset();
        exchange_.stir();
        follow({});
        break;
      case kBurstEnded:
        port_.burstEnded.reset();
        takeBurst();
        break;
      case kTimer:
        if (timer_.take()) follow(exchange_.hearNothing());
        break;
      default: wake_.reset(); break;
    }
    if (!exchange_.isWaiting()) idle();
  }
}

bool LinkExchange::fits(std::size_t size) {
  if (size <= CQueue::kRoom) return true;
  failed(kSerialTooLong, 0);
  trace(formatted("Buffer overflow: Buffer size (%d), Data size (%d)", CQueue::kRoom, size));
  return false;
}

void LinkExchange::begin(std::vector<Byte> frame, Byte command) {
  frame_ = std::move(frame);
  port_.ring.Clear();
  follow(exchange_.begin(paysOut(command)));
}

void LinkExchange::takeBurst() {
  std::vector<Byte> burst(static_cast<std::size_t>(port_.ring.GetSize()));
  burst.resize(static_cast<std::size_t>(port_.ring.GetByte(burst.data(), static_cast<int>(burst.size()))));
  follow(exchange_.hear(rules_.link, burst));
}

// A report in between may begin the next exchange. The wait that follows counts from here.
void LinkExchange::follow(SerialExchange::Steps steps) {
  if (!std::ranges::all_of(steps, [this](SerialStep& step) { return does(step); })) exchange_.breakOff();
  if (exchange_.isWaiting())
    timer_.start(std::chrono::milliseconds(std::max(rules_.timeOut, 1u)), false);
  else
    timer_.stop();
}

// False: the exchange can't go on.
bool LinkExchange::does(SerialStep& step) {
  switch (step.what) {
    case SerialStep::Do::SendFrame: return writeFrame();
    case SerialStep::Do::SendFrameAgain: return again(), writeFrame();
    case SerialStep::Do::SendEnq: return SendENQ() == 1;
    case SerialStep::Do::SendAck: SendACK(); break;
    case SerialStep::Do::TakeReply: replied(std::move(step.bytes)); break;
    case SerialStep::Do::Fail: failed(step.error, 0); break;
    case SerialStep::Do::Trace: PrintLog(step.bytes, step.text); break;
    case SerialStep::Do::Tell: trace(std::string(step.text)); break;
  }
  return true;
}

bool LinkExchange::writeFrame() {
  if (!writeOnce(frame_, kSerialWriteFailed, rules_.framePlace)) return false;
  written();
  return true;
}

bool LinkExchange::writeOnce(std::span<const Byte> bytes, QelSerialError failure, int place) {
  if (port_.WriteComm(bytes) == std::ssize(bytes)) return true;
  failed(failure, failure == kSerialWriteFailed ? errno : 0);
  trace(formatted("Serial communication failure: (%d)", place));
  return false;
}

void LinkExchange::trace(const std::string& line) const {
  if (callback_) callback_(line.c_str(), user_);
}
