// A worker for jobs that talk to the bill checker. An exchange with a checker that has left the bus lasts minutes, and
// no note may wait for that: a job that doesn't stop in time is left behind, and nobody waits here until it has ended.
// All calls come from one thread at a time.
#pragma once

#include <atomic>

#include "platform/worker.h"

class CheckerWorker {
 public:
  ~CheckerWorker() { wanted_.request_stop(); }

  void post(Worker::Job job) {
    worker_.post([job = std::move(job), stop = wanted_.get_token()](const std::stop_token&) {
      if (!stop.stop_requested()) job(stop);
    });
  }

  bool waitForJobs(std::chrono::milliseconds limit) { return !isHeldUp() && worker_.waitForJobs(limit); }

  // False: one is left behind, now or from before.
  bool stopJobs(std::chrono::milliseconds limit) {
    askToStop();
    if (isHeldUp()) return false;
    if (worker_.waitForJobs(limit)) return true;
    ++leftBehind_;
    worker_.post([this](const std::stop_token&) { --leftBehind_; });
    return false;
  }
  // Waits also for that one: an exchange ends by its own time-out.
  void endJobs() {
    askToStop();
    worker_.waitForJobs(kNoLimit);
  }

 private:
  bool isHeldUp() const { return leftBehind_ > 0; }
  void askToStop() {
    wanted_.request_stop();
    wanted_ = {};
  }

  std::stop_source wanted_;  // of the jobs since the last stop
  std::atomic<int> leftBehind_ = 0;
  Worker worker_;
};
