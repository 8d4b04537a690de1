#include "QelTestModule/serial/serial_exchange.h"

#include <algorithm>
#include <utility>

namespace {

using Do = SerialStep::Do;

constexpr Byte kBusy = 0xFE;  // "wait": the device still works
constexpr int kTries = 3;

// 0: the bytes don't tell it yet.
std::size_t sizeOfFrame(std::span<const Byte> bytes) {
  return bytes.size() < kSerialHead ? 0 : kSerialHead + numberAt(bytes, 1, 2) + kSerialTail;
}

}  // namespace

SerialExchange::Steps SerialExchange::begin(bool paysOut) {
  end();
  wasSmooth_ = std::exchange(isSmooth_, true);
  paysOut_ = paysOut;
  wasAcknowledged_ = std::exchange(isAcknowledged_, false);
  hasDropped_ = hasDroppedARepeat_ = false;
  silences_ = 0;
  written_ = 1;
  incoming_.clear();  // what came before a frame can't be its answer
  awaited_ = Awaited::Ack;
  return {{.what = Do::SendFrame}};
}

void SerialExchange::end() {
  awaited_ = Awaited::Nothing;
  owed_ += std::exchange(asked_, 0);
}

SerialExchange::Steps SerialExchange::hear(const Link& link, std::span<const Byte> burst) {
  Steps steps;
  wasOwedBeforeAck_ = false;
  incoming_.insert(incoming_.end(), burst.begin(), burst.end());
  take(link, steps);
  return steps;
}

void SerialExchange::take(const Link& link, Steps& steps) {
  while (!incoming_.empty()) {
    const Byte first = incoming_[0];
    if (link.unframed) {
      steps.push_back({Do::Trace, incoming_, "RECV"});
      end();
      steps.push_back({Do::TakeReply, std::exchange(incoming_, {})});
    } else if (first == link.stx || (first == kDle && link.knowsDle && isWaiting())) {
      const auto size = sizeOfFrame(incoming_);
      if (size == 0 || incoming_.size() < size) return;  // the rest is on its way
      const auto behind = incoming_.begin() + static_cast<std::ptrdiff_t>(size);
      std::vector<Byte> frame(incoming_.begin(), behind);
      incoming_.erase(incoming_.begin(), behind);
      steps.push_back({Do::Trace, frame, "RECV"});
      if (first == link.stx) takeFrame(std::move(frame), steps);
    } else if (!isWaiting()) {
      incoming_.clear();
    } else if (first == link.ack) {
      incoming_.erase(incoming_.begin());
      takeAck(link, steps);
    } else if (first == kBusy) {
      incoming_.erase(incoming_.begin());
      steps.push_back({Do::Trace, {first}, "FE<"});
    } else {
      refuse(steps);
    }
  }
}

void SerialExchange::takeAck(const Link& link, Steps& steps) {
  steps.push_back({Do::Trace, {link.ack}, "ACK<"});
  if (std::exchange(isAcknowledged_, true)) isSmooth_ = false;
  // The device has taken the frame, and forgets what it owed. But what comes in one burst with its ACK was on its way
  // before our enquiry.
  wasOwedBeforeAck_ |= std::exchange(owed_, 0) > 0;
  if (link.noisyAck) incoming_.clear();
  enquire(steps);
}

void SerialExchange::enquire(Steps& steps) {
  ++asked_;
  awaited_ = Awaited::Reply;
  steps.push_back({.what = Do::SendEnq});
}

// A device repeats what isn't acknowledged, so also what is dropped gets its ACK.
void SerialExchange::takeFrame(std::vector<Byte> frame, Steps& steps) {
  const bool late = isLate(frame);
  lastFrame_ = frame;
  if (isWaiting() || late) steps.push_back({.what = Do::SendAck});
  if (late) hasDropped_ = true, isSmooth_ = false;
  if (!isWaiting()) return;
  if (!late) {
    asked_ = std::max(0, asked_ - 1);
    isAcknowledged_ = true;
    end();
    steps.push_back({Do::TakeReply, std::move(frame)});
  } else if (isUnclear()) {
    fail(kSerialTimeOut, steps);
  }
}

// To an earlier command.
bool SerialExchange::isLate(std::span<const Byte> frame) {
  const bool isRepeat = std::ranges::equal(frame, lastFrame_);
  if (isAcknowledged_ && isWaiting())
    return isUnclear() || wasOwedBeforeAck_ || (written_ > 1 && hasDropped_ && isRepeat);
  if (paysOut_) return !wasSmooth_ || isRepeat;
  if (owed_ > 0) return --owed_, true;
  // Some devices answer polls without an ACK, and always the same: they must be heard in the end.
  return isRepeat && (!isWaiting() || !std::exchange(hasDroppedARepeat_, true));
}

// A payout may have run, and nobody can say whose answer comes: it wasn't acknowledged, or the ACK can be that of the
// frame before.
bool SerialExchange::isUnclear() const {
  return paysOut_ && awaited_ == Awaited::Reply && !(isAcknowledged_ && wasAcknowledged_);
}

void SerialExchange::refuse(Steps& steps) {
  steps.push_back({Do::Trace, std::exchange(incoming_, {}), "BAD<"});
  const auto error = isUnclear() ? kSerialTimeOut : kSerialReadFailed;
  isAcknowledged_ = true;  // no ACK follows any more
  fail(error, steps);
}

void SerialExchange::fail(QelSerialError error, Steps& steps) {
  isSmooth_ = false;
  end();
  steps.push_back({.what = Do::Fail, .error = error});
  if (error == kSerialTimeOut) steps.push_back({.what = Do::Tell, .text = "Command timeout"});
}

SerialExchange::Steps SerialExchange::hearNothing() {
  Steps steps;
  if (!isWaiting()) return steps;
  isSmooth_ = false;
  if (!incoming_.empty()) {
    refuse(steps);
  } else if (++silences_ >= kTries) {
    fail(kSerialTimeOut, steps);
  } else if (awaited_ == Awaited::Ack && !paysOut_) {
    steps.push_back({.what = Do::Tell, .text = "[SEND] Timeout... Retry..."});
    steps.push_back({.what = Do::SendFrameAgain});
    ++written_;
  } else {
    steps.push_back({.what = Do::Tell, .text = "[ENQ>] Timeout... Retry..."});
    enquire(steps);
  }
  return steps;
}
