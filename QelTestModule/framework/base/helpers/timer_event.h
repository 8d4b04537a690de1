// A timer that threads wait for, alone or together with events and ports. For clients of the library: nothing here uses
// it.
#pragma once

#include <chrono>

#include "platform/event.h"

class CTimerEvent {
 public:
  // Milliseconds. Flag 1: again and again; 0: once.
  explicit CTimerEvent(unsigned delay = 0, unsigned flags = 0) : delay_(delay), flags_(flags) {}

  bool SetTimer() { return timer_.start(std::chrono::milliseconds(delay_), flags_ & kPeriodic); }  // false: delay 0
  void KillTimer() { timer_.stop(); }
  bool Lock(std::chrono::milliseconds limit = kNoLimit) { return timer_.wait(limit); }  // false: not in time
  bool Unlock() { return true; }  // nothing to do: the waiter has taken what fired

  unsigned GetDelay() const { return delay_; }
  void SetDelay(unsigned delay) { delay_ = delay; }  // counts from the next SetTimer on, like the flags
  unsigned GetFlag() const { return flags_; }
  void SetFlag(unsigned flags) { flags_ = flags; }

  // For waits that cover several; `take` then says whether it was this timer.
  int descriptor() const { return timer_.descriptor(); }
  bool take() { return timer_.take(); }

 private:
  static constexpr unsigned kPeriodic = 1;

  TimerEvent timer_;
  unsigned delay_;
  unsigned flags_;
};
