// What the recycler does by the clock, all on one thread of its own. A job that takes long delays the others, and
// one that needs the gate only tries it: whoever stops the ticker may hold it.
#pragma once

#include <chrono>
#include <functional>
#include <vector>

#include "platform/worker.h"

// Its two functions are called behind the gate.
class Ticker {
 public:
  void every(std::chrono::milliseconds period, const char* name, std::function<void()> job);  // the first time at once
  // Forgets all jobs once none runs. The name of the one that ran on beyond the limit, else null.
  const char* stop(std::chrono::milliseconds limit);

 private:
  using Clock = std::chrono::steady_clock;
  struct Job {
    std::chrono::milliseconds period;
    const char* name;
    std::function<void()> run;
    Clock::time_point due;
  };

  void tick(const std::stop_token& stop);

  std::vector<Job> jobs_;       // changed only while the worker rests
  const char* last_ = nullptr;  // the job that ran last
  Worker worker_;               // last: it uses them
};
