#include "QelTestModule/engine/command_sender.h"

#include <utility>

using std::chrono::milliseconds;

bool CommandSender::send(Command command) { return transmit(command, false, stops()); }

void CommandSender::post(Command command) {
  // Shared, since a job can be copied and an image should not be.
  queue_.post([this, shared = std::make_shared<Command>(std::move(command)), stops = stops()](const std::stop_token&) {
    transmit(*shared, true, stops);
  });
}

unsigned CommandSender::stops() {
  const std::lock_guard lock(mutex_);
  return stops_;
}

void CommandSender::stop(bool present) {
  {
    const std::lock_guard lock(mutex_);
    ++stops_;
    if (present && state_ == State::Waiting) state_ = State::Stopped;
  }
  changed_.notify_all();
}

void CommandSender::resume() {
  {
    const std::lock_guard lock(mutex_);
    paused_ = false;
  }
  changed_.notify_all();
}

void CommandSender::close() {
  {
    const std::lock_guard lock(mutex_);
    closed_ = true;
  }
  stop();
  const std::lock_guard everybodyLeft(sending_);
}

bool CommandSender::isLast(int number) {
  const std::lock_guard lock(mutex_);
  return number == number_;
}

// Before a download the transport may wait for an answer that the unit still owes.
void CommandSender::sent(int number) {
  const std::lock_guard lock(mutex_);
  if (number == number_) sentAt_ = std::chrono::steady_clock::now();
}

void CommandSender::ended(int number, bool answered) {
  {
    const std::lock_guard lock(mutex_);
    if (state_ != State::Waiting || number != number_) return;
    state_ = answered ? State::Answered : State::Failed;
  }
  changed_.notify_all();
}

void CommandSender::count(unsigned Presence::* what, int unit) {
  {
    const std::lock_guard lock(mutex_);
    ++(units_[static_cast<std::size_t>(unit)].*what);
  }
  changed_.notify_all();
}

bool CommandSender::transmit(Command& command, bool queued, unsigned stops) {
  const std::lock_guard one(sending_);
  std::unique_lock lock(mutex_);
  if (closed_ || (queued && stops != stops_)) return false;
  // Before the write: a fast device answers before it returns.
  command.data.value = ++number_;
  state_ = State::Waiting;
  sentAt_ = std::chrono::steady_clock::now();
  const auto before = units_;
  lock.unlock();
  const bool written = hooks_.write(command.data);
  lock.lock();
  while (written && state_ == State::Waiting && std::chrono::steady_clock::now() < sentAt_ + command.limit)
    changed_.wait_until(lock, sentAt_ + command.limit);
  const auto end = std::exchange(state_, State::Idle);
  lock.unlock();

  // A caller that waits has the result; of a queued command the client hears only through the hook.
  if ((!written && !queued) || end == State::Stopped) return false;
  if (end != State::Answered) {
    giveUp(command, queued);
    return false;
  }
  if (queued) awaitRestart(command, before, stops);
  return true;
}

void CommandSender::giveUp(const Command& command, bool queued) {
  stop();
  std::unique_lock lock(mutex_);
  paused_ = queued;
  lock.unlock();
  hooks_.unanswered(command.data.value);
  lock.lock();
  changed_.wait(lock, [this] { return !paused_ || closed_; });
}

void CommandSender::awaitRestart(const Command& command, const std::array<Presence, 3>& before, unsigned stops) {
  const auto reaches = [&](unsigned Presence::* what, int unit, milliseconds limit) {
    const auto place = static_cast<std::size_t>(unit);
    std::unique_lock lock(mutex_);
    changed_.wait_for(lock, limit, [&] { return stops_ != stops || units_[place].*what != before[place].*what; });
    return stops_ == stops && units_[place].*what != before[place].*what;
  };
  const auto returns = [&](int unit) {
    if (reaches(&Presence::closings, unit, waits_.leaving)) reaches(&Presence::openings, unit, waits_.returning);
  };
  if (command.restart.unit && hooks_.succeeded(kMainUnit, command.data)) {
    if (command.restart.opensOnly)
      reaches(&Presence::openings, kMainUnit, waits_.opening);
    else
      returns(kMainUnit);
  }
  if (command.restart.checker && hooks_.succeeded(kSubUnit, command.data)) returns(kSubUnit);
}
