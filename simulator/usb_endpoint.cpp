#include "simulator/usb_endpoint.h"

#include <algorithm>
#include <array>
#include <memory>
#include <utility>

#include "platform/simulated_usb.h"

using std::chrono::milliseconds;

namespace {

constexpr std::size_t kLongestControlAnswer = 128, kKeptRequests = 10'000, kKeptBytes = 64 << 20;
constexpr Byte kLastId = 127;
constexpr std::size_t kOverheard = 200;
constexpr Byte kAskOnly = 1;  // byte 3 of a 'B' request: the host wants the id, not the answer

Byte idBefore(Byte id) { return id > 1 ? static_cast<Byte>(id - 1) : kLastId; }

}  // namespace

// Control answer: [0] driver error, [1] status, [2] class, [3..] what the class asks for; as long as asked.
std::optional<UsbEndpoint::Reply> UsbEndpoint::control(std::span<const Byte, 8> frame) {
  const Byte controlClass = frame[1];
  const auto sensors = controlClass == 'P' ? machine_.sensors() : std::vector<Byte>();

  const std::lock_guard lock(mutex_);
  if (!presentNow()) return std::nullopt;
  record('C', frame);
  const auto strikes = [&](FaultKind kind) { return faults_.take(kind, controlClass).has_value(); };
  if (strikes(FaultKind::RefuseControl)) return Reply{simulated_usb::kRefused};
  if (strikes(FaultKind::FailControl)) return Reply{simulated_usb::kFailed};
  if (strikes(FaultKind::EmptyControl)) return Reply{};

  std::array<Byte, kLongestControlAnswer> answer{0, framing_.accepts, controlClass};
  std::copy_n(sensors.begin(), std::min(sensors.size(), answer.size() - 3), answer.begin() + 3);
  if (strikes(FaultKind::DriverError))
    answer[0] = 1;
  else if (strikes(FaultKind::WrongEcho))
    answer[2] ^= 0xFF;
  else
    setStatus(frame, answer);
  std::size_t size = std::min<std::size_t>(numberAt(frame, 6, 2), answer.size());
  if (size > 0 && strikes(FaultKind::ShortControl)) --size;
  Reply reply{simulated_usb::kGood, {answer.begin(), answer.begin() + static_cast<std::ptrdiff_t>(size)}};
  if (machine_.restartsOn(controlClass)) reply.then = restarting(controlClass);
  return reply;
}

void UsbEndpoint::setStatus(std::span<const Byte, 8> frame, std::span<Byte> answer) {
  const Byte controlClass = frame[1];
  if (controlClass == 'A') {
    announced_ = numberAt(frame, 3, 3);
    if (!framing_.keepsAnswers) return;
    if (faults_.take(FaultKind::Uncollected, controlClass) && transfers_.empty()) {
      if (last_.id == 0) last_ = {.mi = 'V', .id = kLastId}, lastAnswer_ = {};
      give(last_, lastAnswer_);
    }
    if (!transfers_.empty()) answer[1] = 'F';
  } else if (controlClass == 'B' && framing_.keepsAnswers) {
    answer[3] = last_.id;
    if (faults_.take(FaultKind::Disown, controlClass)) {
      answer[3] = idBefore(last_.id);
    } else if (faults_.take(FaultKind::Busy, controlClass) || running_ > 0) {
      answer[1] = 'B';
    } else if (last_.id != 0 && frame[3] != kAskOnly) {
      transfers_.clear();
      given_ = 0;
      answers_.reset();
      give(last_, lastAnswer_);
    }
  }
}

std::optional<UsbEndpoint::Reply> UsbEndpoint::write(std::vector<Byte> bytes) {
  const auto announced = [&] { return std::lock_guard(mutex_), std::exchange(announced_, 0); }();
  const auto frame = std::make_shared<const std::vector<Byte>>(std::move(bytes));
  Command command = framing_.command(*frame, announced);
  if (envelope_) command = envelope_->open(command, framing_);

  const std::lock_guard lock(mutex_);
  if (!presentNow()) return std::nullopt;
  const Byte mi = command.mi;
  auto taken = frame->size();
  const auto reply = [&](Byte state) {
    Reply made{state, std::vector<Byte>(4)};
    putNumber(made.bytes, 0, 4, static_cast<std::uint32_t>(taken));
    return made;
  };
  if (const auto lost = faults_.take(FaultKind::LostWrite, mi)) {
    record('O', *frame, "lost");
    moveAway(milliseconds(lost->argument));
    return std::nullopt;
  }
  if (const auto partial = faults_.take(FaultKind::PartialWrite, mi)) {
    taken = std::min(taken, static_cast<std::size_t>(partial->argument));
    record('O', std::span(*frame).first(taken), "partly taken");
    return reply(simulated_usb::kRefused);
  }
  record('O', *frame, command.fault ? command.fault : "");
  ++running_;
  const bool isAcknowledged = !faults_.take(FaultKind::FailedWrite, mi);
  if (!isAcknowledged) taken = 0;
  auto answer = reply(isAcknowledged ? simulated_usb::kGood : simulated_usb::kFailed);
  answer.then = [this, frame, command, life = life_] { run(command, life); };  // the command's body lies in the frame
  return answer;
}

void UsbEndpoint::run(const Command& command, unsigned life) {
  const std::lock_guard turn(turn_);
  if (std::unique_lock lock(mutex_); life != life_) return;
  auto answer = execute(command);

  std::unique_lock lock(mutex_);
  if (const auto slow = faults_.take(FaultKind::Slow, command.mi))
    restarted_.wait_for(lock, milliseconds(slow->argument), [&] { return life != life_; });
  if (const auto pause = faults_.take(FaultKind::BreakOff, command.mi)) {
    auto half = framed(command, answer);
    half.resize(half.size() / 2);
    transfers_.push_back(std::move(half));
    answers_.set();
    restarted_.wait_for(lock, milliseconds(pause->argument), [&] { return life != life_; });
  }
  if (const auto away = faults_.take(FaultKind::Leave, command.mi)) moveAway(milliseconds(away->argument));
  if (const auto away = faults_.take(FaultKind::Restart, command.mi)) {
    lock.unlock();
    restart(milliseconds(away->argument));
    return;
  }
  if (life != life_) return;
  --running_;
  if (command.ofEnvelope) return give(command, answer);
  last_ = command;
  last_.body = {}, last_.plain = {};
  lastAnswer_ = std::move(answer);
  give(last_, lastAnswer_);
  const auto leaving = transfers_.empty() ? departure() : nullptr;
  lock.unlock();
  if (leaving) leaving();
}

MachineAnswer UsbEndpoint::execute(const Command& command) {
  if (command.fault) return {'E', command.fault};
  {
    const std::lock_guard lock(mutex_);
    if (const auto refused = faults_.take(FaultKind::Refuse, command.mi))
      return {refused->text.at(0), refused->text.substr(1)};
  }
  auto answer =
      command.ofEnvelope ? envelope_->handle(command) : machine_.command(command.mi, command.parameters, command.body);
  const std::lock_guard lock(mutex_);
  ++runs_[command.mi];  // whoever waits for it changes nothing that the device still has to look at
  return answer;
}

// Puts an answer on the way to the host.
void UsbEndpoint::give(const Command& command, const MachineAnswer& given) {
  const auto fault = [&](FaultKind kind) { return faults_.take(kind, command.mi); };
  if (fault(FaultKind::Silent)) return;
  const Byte mi = command.sealed ? 0xEE : command.mi;  // as the host sees it
  if (fault(FaultKind::OldAnswerFirst))
    transfers_.push_back(framing_.answer({.mi = mi, .id = idBefore(command.id)}, {.data = std::vector<Byte>(80)}));
  if (fault(FaultKind::ForeignAnswerFirst)) {
    const auto foreign = static_cast<Byte>(mi ^ 1);
    transfers_.push_back(
        framing_.answer({.mi = foreign, .id = command.id}, {.data = std::vector<Byte>(3000, foreign)}));
  }
  auto answer = framed(command, given);
  if (fault(FaultKind::CountTooLarge))
    putNumber(answer, framing_.countPlace, 3, static_cast<std::uint32_t>(answer.size()));
  if (const auto flip = fault(FaultKind::FlipBit)) {
    const auto bit = static_cast<std::size_t>(flip->argument);
    if (const auto place = framing_.head + bit / 8; place < answer.size())
      answer[place] = static_cast<Byte>(answer[place] ^ 1 << bit % 8);
  }
  if (const auto cut = fault(FaultKind::CutAnswer))
    answer.resize(std::min(answer.size(), static_cast<std::size_t>(cut->argument)));
  if (const auto raw = fault(FaultKind::RawAnswer)) answer = bytesFromHex(raw->text).value_or(std::vector<Byte>());
  if (!answer.empty() && fault(FaultKind::AnswerTwice)) transfers_.push_back(answer);
  if (!answer.empty()) transfers_.push_back(std::move(answer));
  if (!transfers_.empty()) answers_.set();
}

std::vector<Byte> UsbEndpoint::framed(const Command& command, const MachineAnswer& answer) {
  const auto fault = [&](FaultKind kind) { return faults_.take(kind, command.mi); };
  const Framing& framing = fault(FaultKind::CountsBehind) ? kCountingBehindFraming : framing_;
  if (!envelope_) return framing.answer(command, answer);
  auto frame = envelope_->seal(command, answer, framing);
  if (!command.sealed) return frame;

  const Command outer{.mi = frame.front(), .id = command.id};
  const auto statusOf = [](const Fault& told) { return told.text.empty() ? 'O' : told.text.front(); };
  if (const auto clear = fault(FaultKind::InTheClear))
    return framing.answer(outer, {statusOf(*clear), answer.code, answer.data});
  overheard_.emplace_front(frame.begin() + static_cast<std::ptrdiff_t>(framing.head), frame.end());
  if (overheard_.size() > kOverheard) overheard_.pop_back();
  const auto replay = fault(FaultKind::Replay);
  const auto status = fault(FaultKind::StatusOver);
  const auto place = replay ? std::min<std::size_t>(replay->argument, overheard_.size() - 1) : 0;
  if (replay || status)
    return framing_.answer(outer, {.status = status ? statusOf(*status) : 'O', .data = overheard_[place]});
  return frame;
}

std::optional<UsbEndpoint::Reply> UsbEndpoint::read(std::size_t room) {
  const std::lock_guard lock(mutex_);
  if (transfers_.empty() || !presentNow()) return std::nullopt;
  if (faults_.take(FaultKind::Babble, last_.mi)) return Reply{simulated_usb::kGood, std::vector<Byte>(room)};
  if (Clock::now() < goesOn_) return Reply{simulated_usb::kTimeOut};
  const auto pause = given_ > 0 && !hesitates_ ? faults_.take(FaultKind::Hesitate, last_.mi) : std::nullopt;
  hesitates_ = pause.has_value();
  if (hesitates_) {
    goesOn_ = Clock::now() + milliseconds(pause->argument);
    return Reply{simulated_usb::kTimeOut};
  }
  const auto rest = std::span(transfers_.front()).subspan(given_);
  const auto piece = rest.first(std::min(room, rest.size()));
  Reply reply{piece.size() == room ? simulated_usb::kGood : simulated_usb::kEndOfTransfer,
              {piece.begin(), piece.end()}};
  given_ += piece.size();
  if (piece.size() == rest.size()) {
    given_ = 0;
    if (!faults_.take(FaultKind::AnswerAnew, last_.mi)) transfers_.pop_front();
    if (faults_.take(FaultKind::NoEmptyPacket, last_.mi)) reply.state = simulated_usb::kTimeOut;
  }
  if (transfers_.empty()) {
    answers_.reset();
    reply.then = departure();
  }
  return reply;
}

// How the device leaves once its last answer is read; empty when it stays.
std::function<void()> UsbEndpoint::departure() {
  if (std::exchange(lastAnswer_.restarts, false)) return restarting(last_.mi);
  if (const auto away = faults_.take(FaultKind::LeaveAfter, last_.mi))
    return [this, time = milliseconds(away->argument)] { leave(time); };
  return nullptr;
}

std::function<void()> UsbEndpoint::restarting(int mi) {
  const auto away = faults_.take(FaultKind::StayAway, mi) ? milliseconds(0) : restartTime;
  return [this, away] { restart(away); };
}

std::optional<UsbEndpoint::Reply> UsbEndpoint::recover(Byte step) {
  const std::lock_guard lock(mutex_);
  if (!presentNow()) return std::nullopt;
  record('R', {&step, 1});
  return Reply{};
}

void UsbEndpoint::leave(milliseconds away) {
  const std::lock_guard lock(mutex_);
  moveAway(away);
}

void UsbEndpoint::restart(milliseconds away) {
  if (inside_) inside_->restart(away);
  const std::lock_guard lock(mutex_);
  ++life_;
  restarted_.notify_all();
  running_ = 0;
  last_ = {};
  lastAnswer_ = {};
  if (envelope_) envelope_->restart();
  transfers_.clear();
  given_ = 0;
  answers_.reset();
  moveAway(away);
}

void UsbEndpoint::comeBack() {
  if (inside_) inside_->comeBack();
  const std::lock_guard lock(mutex_);
  if (!presentNow()) moved_.set();
  away_ = false;
}

void UsbEndpoint::moveAway(milliseconds away) {
  away_ = true;
  returns_.reset();
  if (away > milliseconds(0)) returns_ = Clock::now() + away;
  if (cut_) cut_();
  moved_.set();
}

void UsbEndpoint::whenLeaving(std::function<void()> cut) {
  const std::lock_guard lock(mutex_);
  cut_ = std::move(cut);
}

bool UsbEndpoint::present() const {
  const std::lock_guard lock(mutex_);
  return presentNow();
}

milliseconds UsbEndpoint::away() const {
  const std::lock_guard lock(mutex_);
  if (presentNow() || !returns_) return kNoLimit;
  return std::max(std::chrono::ceil<milliseconds>(*returns_ - Clock::now()), milliseconds(0));
}

void UsbEndpoint::fault(Fault fault) {
  const std::lock_guard lock(mutex_);
  faults_.add(std::move(fault));
}

void UsbEndpoint::clearFaults() {
  const std::lock_guard lock(mutex_);
  faults_.clear();
}

void UsbEndpoint::record(char pipe, std::span<const Byte> bytes, const char* fault) {
  requests_.push_back({pipe, {bytes.begin(), bytes.end()}, fault});
  recorded_ += bytes.size();
  while (requests_.size() > kKeptRequests || (recorded_ > kKeptBytes && requests_.size() > 1)) {
    recorded_ -= requests_.front().bytes.size();
    requests_.pop_front();
  }
}

std::vector<UsbRequest> UsbEndpoint::requests() const {
  const std::lock_guard lock(mutex_);
  return {requests_.begin(), requests_.end()};
}

int UsbEndpoint::runs(Byte mi) const {
  const std::lock_guard lock(mutex_);
  const auto found = runs_.find(mi);
  return found == runs_.end() ? 0 : found->second;
}

void UsbEndpoint::forgetRequests() {
  const std::lock_guard lock(mutex_);
  requests_.clear();
  recorded_ = 0;
  runs_.clear();
}
