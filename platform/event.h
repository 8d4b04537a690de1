// Events and timers on descriptors, so that one wait covers several of them, sockets included.
#pragma once

#include <chrono>
#include <initializer_list>
#include <span>

#include "platform/deadline.h"
#include "platform/files.h"

// The place of the first descriptor that can be read, or -1 when the time is over.
int waitForAny(std::span<const int> descriptors, std::chrono::milliseconds limit = kNoLimit);
int waitForAny(std::initializer_list<int> descriptors, std::chrono::milliseconds limit = kNoLimit);

// Stays set until `reset`: several waits may follow one `set`.
class Event {
 public:
  Event();
  void set();
  void reset();
  bool wait(std::chrono::milliseconds limit = kNoLimit) const;  // false: not set in time
  bool isSet() const { return wait(std::chrono::milliseconds(0)); }
  int descriptor() const { return descriptor_.get(); }

 private:
  Descriptor descriptor_;
};

// Fires after `delay`, and then each `delay` again when it is periodic.
class TimerEvent {
 public:
  TimerEvent();
  bool start(std::chrono::milliseconds delay, bool periodic);  // false for a delay of 0: it would never fire
  void stop();
  bool wait(std::chrono::milliseconds limit = kNoLimit);  // takes what has fired
  bool take();                                            // the same without waiting, after a `waitForAny`
  int descriptor() const { return descriptor_.get(); }

 private:
  Descriptor descriptor_;
};
