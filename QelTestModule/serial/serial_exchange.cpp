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
  if (isWaiting()) end();
  paysOut_ = paysOut;
  isAcknowledged_ = isDoubtful_ = hasDropped_ = false;
  silences_ = 0;
  frames_ = 1;
  enquiries_ = 0;
  incoming_.clear();  // what came before a frame can't be its answer
  awaited_ = Awaited::Ack;
  return {{.what = Do::SendFrame}};
}

void SerialExchange::end() {
  owesAck_ |= frames_ > 0;
  owesReply_ |= isAcknowledged_ || awaited_ == Awaited::Reply;
  awaited_ = Awaited::Nothing;
}

SerialExchange::Steps SerialExchange::hear(const Link& link, std::span<const Byte> burst) {
  Steps steps;
  incoming_.insert(incoming_.end(), burst.begin(), burst.end());
  if (!take(link, steps) || !isWaiting()) return steps;
  // One came with the ACK, so the device waits for no enquiry. Behind a payout's a silence would settle nothing: the
  // device may still be paying.
  if ((isDoubtful_ && !paysOut_) || !incoming_.empty())
    awaited_ = Awaited::Reply;
  else
    enquire(steps);
  return steps;
}

// Whether there was an ACK.
bool SerialExchange::take(const Link& link, Steps& steps) {
  bool hadAck = false, mayBeCheckByte = false;
  while (!incoming_.empty()) {
    const Byte first = incoming_[0];
    if (link.unframed) {
      steps.push_back({Do::Trace, incoming_, "RECV"});
      end();
      steps.push_back({Do::TakeReply, std::exchange(incoming_, {})});
    } else if (first == link.stx || (first == kDle && link.knowsDle && isWaiting())) {
      const auto size = sizeOfFrame(incoming_);
      if (size == 0 || incoming_.size() < size) break;  // the rest is on its way
      const auto behind = incoming_.begin() + static_cast<std::ptrdiff_t>(size);
      std::vector<Byte> frame(incoming_.begin(), behind);
      incoming_.erase(incoming_.begin(), behind);
      steps.push_back({Do::Trace, frame, "RECV"});
      mayBeCheckByte = frame.back() == link.ack || xorOf(std::span(frame).subspan(1)) != 0;
      // Behind one ACK, a single byte that looks like another may be the check byte, come twice.
      const std::size_t atLeast = isAcknowledged_ ? 2 : 1;
      const bool isBeforeAck = awaited_ == Awaited::Ack && incoming_.size() >= atLeast && incoming_[0] == link.ack;
      if (first == link.stx) takeFrame(std::move(frame), isBeforeAck, steps);
    } else if (!isWaiting()) {
      incoming_.clear();
    } else if (first == link.ack) {
      incoming_.erase(incoming_.begin());
      steps.push_back({Do::Trace, {first}, "ACK<"});
      hadAck = true;
      --frames_;
      // From a device that was believed to send none, it may be an earlier frame's; and behind an answer that has grown
      // on its way, the check byte of that.
      isAcknowledged_ |= !owesAck_ && !skipsAcks_ && !mayBeCheckByte;
      if (isAcknowledged_) owesReply_ = false;  // earlier ones came before it
      isDoubtful_ = skipsAcks_ = false;
      if (link.noisyAck) incoming_.clear();
    } else if (first == kBusy) {
      incoming_.erase(incoming_.begin());
      steps.push_back({Do::Trace, {first}, "FE<"});
    } else {
      if (first == kNak && awaited_ == Awaited::Ack) --frames_;  // no ACK follows
      refuse(steps);
    }
  }
  return hadAck;
}

void SerialExchange::enquire(Steps& steps) {
  isDoubtful_ = false;
  ++enquiries_;
  awaited_ = Awaited::Reply;
  steps.push_back({.what = Do::SendEnq});
}

// A device repeats what isn't acknowledged, so also what is dropped gets its ACK.
void SerialExchange::takeFrame(std::vector<Byte> frame, bool isBeforeAck, Steps& steps) {
  const bool late = isBeforeAck || isLate(frame == lastFrame_);
  lastFrame_ = std::move(frame);
  steps.push_back({.what = Do::SendAck});
  if (!isWaiting())
    owesReply_ = true;
  else if (late)
    isDoubtful_ = hasDropped_ = true;
  else
    succeed(steps);
}

// It may be an earlier command's. Or the frame was lost, and the device tells what its sensors see: to an enquiry, or
// to the frame's length, which it takes for one when the STX is lost. So a payout needs the frame's own ACK, and others
// that or an enquiry. Only a device that sends no ACKs is believed without, and nothing else may be due then.
bool SerialExchange::isLate(bool isRepeat) const {
  if (owesReply_ || (isRepeat && hasDropped_ && frames_ > 0)) return true;
  if (isAcknowledged_) return false;
  if (enquiries_ > 0) return paysOut_;
  return !skipsAcks_ || owesAck_ || isRepeat || (paysOut_ && isDoubtful_);
}

void SerialExchange::succeed(Steps& steps) {
  if (awaited_ == Awaited::Reply)
    frames_ = 0;  // the device took all of them before the enquiry
  else if (!isAcknowledged_)
    --frames_;
  owesAck_ = false;
  end();
  // Each enquiry may have its own reply; and a garbled one may look otherwise when it comes again.
  owesReply_ = enquiries_ > 1 || xorOf(std::span(lastFrame_).subspan(1)) != 0;
  steps.push_back({Do::TakeReply, lastFrame_});
}

void SerialExchange::refuse(Steps& steps) {
  steps.push_back({Do::Trace, std::exchange(incoming_, {}), "BAD<"});
  const bool isUnclear = paysOut_ && awaited_ == Awaited::Reply && !isAcknowledged_;
  fail(isUnclear ? kSerialTimeOut : kSerialReadFailed, steps);
}

void SerialExchange::fail(QelSerialError error, Steps& steps) {
  end();
  steps.push_back({.what = Do::Fail, .error = error});
  if (error == kSerialTimeOut) steps.push_back({.what = Do::Tell, .text = "Command timeout"});
}

SerialExchange::Steps SerialExchange::hearNothing() {
  Steps steps;
  if (!isWaiting()) return steps;
  if (!incoming_.empty()) {
    refuse(steps);
  } else if (isDoubtful_ && awaited_ == Awaited::Reply) {
    settle();
    paysOut_ ? fail(kSerialTimeOut, steps) : succeed(steps);
  } else if (++silences_ >= kTries) {
    owesReply_ |= paysOut_;  // also one that wasn't asked
    fail(kSerialTimeOut, steps);
  } else if (awaited_ == Awaited::Ack && !paysOut_) {
    if (isDoubtful_) settle(), skipsAcks_ = true, lastFrame_.clear();  // such devices may always say the same
    steps.push_back({.what = Do::Tell, .text = "[SEND] Timeout... Retry..."});
    steps.push_back({.what = Do::SendFrameAgain});
    ++frames_;
  } else if (!skipsAcks_) {  // else it may still be paying, and answers unasked
    steps.push_back({.what = Do::Tell, .text = "[ENQ>] Timeout... Retry..."});
    enquire(steps);
  }
  return steps;
}

// The device has answered something, and then nothing more has come.
void SerialExchange::settle() {
  frames_ = enquiries_ = 0;
  owesAck_ = owesReply_ = isDoubtful_ = false;
}
