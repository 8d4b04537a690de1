#include "QelTestModule/serial/link_exchange.h"

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <utility>

#include "platform/text.h"

namespace {

constexpr Byte kBusy = 0xFE;  // "wait": the device still works
constexpr int kTries = 3;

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
  if (!writeOnce({&rules_.ack, 1}, kSerialAckFailed, rules_.ackPlace)) return 0;
  PrintLog({&rules_.ack, 1}, "ACK>");
  return 1;
}

int LinkExchange::SendENQ() {
  const std::lock_guard lock(mutex_);
  if (!writeOnce({&rules_.enq, 1}, kSerialEnqFailed, rules_.enqPlace)) return 0;
  PrintLog({&rules_.enq, 1}, "ENQ>");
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
        silences_ = 0;
        await(awaited_);
        break;
      case kBurstEnded:
        port_.burstEnded.reset();
        takeBurst();
        break;
      case kTimer:
        if (timer_.take()) timeIsOver();
        break;
      default: wake_.reset(); break;
    }
    if (awaited_ == Awaited::Nothing) idle();
  }
}

void LinkExchange::await(Awaited what) {
  awaited_ = what;
  if (what == Awaited::Nothing)
    timer_.stop();
  else
    timer_.start(std::chrono::milliseconds(std::max(rules_.timeOut, 1u)), false);
}

bool LinkExchange::fits(std::size_t size) {
  if (size <= CQueue::kRoom) return true;
  failed(kSerialTooLong, 0);
  trace(formatted("Buffer overflow: Buffer size (%d), Data size (%d)", CQueue::kRoom, size));
  return false;
}

void LinkExchange::begin(std::vector<Byte> frame) {
  frame_ = std::move(frame);
  silences_ = 0;
  incoming_.clear();
  port_.ring.Clear();  // what came before a frame can't be its answer
  writeFrame();
}

void LinkExchange::writeFrame() {
  await(Awaited::Nothing);
  if (!writeOnce(frame_, kSerialWriteFailed, rules_.framePlace)) return;
  await(Awaited::Ack);
  written();
}

void LinkExchange::enquire() {
  const bool sent = SendENQ() == 1;
  if (sent) ++unanswered_;
  await(sent ? Awaited::Reply : Awaited::Nothing);
}

bool LinkExchange::writeOnce(std::span<const Byte> bytes, QelSerialError failure, int place) {
  if (port_.WriteComm(bytes) == std::ssize(bytes)) return true;
  failed(failure, failure == kSerialWriteFailed ? errno : 0);
  trace(formatted("Serial communication failure: (%d)", place));
  return false;
}

void LinkExchange::takeBurst() {
  for (Byte first = 0; takeRestOfFrame();) {
    if (awaited_ == Awaited::Nothing && !rules_.unframed) return port_.ring.Clear();
    if (!port_.ring.GetByte(&first)) return;
    take(first);
  }
}

void LinkExchange::take(Byte first) {
  if (rules_.unframed) {
    auto reply = withRestOfRing(first);
    PrintLog(reply, "RECV");
    await(Awaited::Nothing);
    replied(std::move(reply));
  } else if (first == rules_.ack) {
    PrintLog({&first, 1}, "ACK<");
    silences_ = 0;
    if (awaited_ == Awaited::Ack) unanswered_ = 0;
    if (rules_.noisyAck) port_.ring.Clear();
    enquire();
  } else if (first == rules_.stx) {
    incoming_ = {first};
  } else if (first == kDle && rules_.knowsDle) {
    PrintLog({&first, 1}, "DLE<");
    incoming_ = {first};
  } else if (first == kBusy) {
    PrintLog({&first, 1}, "FE<");
  } else {
    refuse(withRestOfRing(first));
  }
}

// False: a frame has begun, and its end is still on the way.
bool LinkExchange::takeRestOfFrame() {
  if (incoming_.empty()) return true;
  const auto fillsUpTo = [&](std::size_t size) {
    const std::size_t had = incoming_.size();
    if (had >= size) return true;
    incoming_.resize(size);
    incoming_.resize(had + port_.ring.GetByte(&incoming_[had], static_cast<int>(size - had)));
    return incoming_.size() == size;
  };
  if (!fillsUpTo(kSerialHead) || !fillsUpTo(kSerialHead + numberAt(incoming_, 1, 2) + kSerialTail)) return false;

  auto whole = std::exchange(incoming_, {});
  PrintLog(whole, "RECV");
  if (whole.front() != rules_.stx) return true;
  if (unanswered_ > 0 && awaited_ == Awaited::Ack) return --unanswered_, true;  // to an earlier command
  unanswered_ = std::max(0, unanswered_ - 1);
  await(Awaited::Nothing);
  SendACK();
  replied(std::move(whole));
  return true;
}

std::vector<Byte> LinkExchange::withRestOfRing(Byte first) {
  std::vector<Byte> bytes(1 + port_.ring.GetSize(), first);
  port_.ring.GetByte(bytes.data() + 1, static_cast<int>(bytes.size()) - 1);
  return bytes;
}

void LinkExchange::refuse(const std::vector<Byte>& bytes) {
  PrintLog(bytes, "BAD<");
  await(Awaited::Nothing);
  port_.ring.Clear();
  failed(kSerialReadFailed, 0);
}

void LinkExchange::timeIsOver() {
  if (!incoming_.empty()) return refuse(std::exchange(incoming_, {}));
  if (++silences_ >= kTries) {
    await(Awaited::Nothing);
    failed(kSerialTimeOut, 0);
    trace("Command timeout");
  } else if (awaited_ == Awaited::Ack) {
    trace("[SEND] Timeout... Retry...");
    again();
    writeFrame();
  } else {
    trace("[ENQ>] Timeout... Retry...");
    enquire();
  }
}

void LinkExchange::trace(const std::string& line) const {
  if (callback_) callback_(line.c_str(), user_);
}
