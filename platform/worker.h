// One thread that runs jobs one after another. Its owner stops and joins it; nothing is killed or detached.
#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <stop_token>
#include <thread>

#include "platform/deadline.h"

// Sleeps, but ends at once when a stop is asked. False: it was asked.
bool pause(const std::stop_token& stop, std::chrono::milliseconds time);

class Worker {
 public:
  using Job = std::function<void(std::stop_token)>;

  Worker();
  ~Worker();  // stops the jobs and joins

  void post(Job job);
  bool waitForJobs(std::chrono::milliseconds limit);  // true: all are done; `kNoLimit` waits until they are

  // Forgets what waits, asks what runs to stop, returns when it has ended. False: that took longer than `limit`;
  // the caller traces it. Called by one of the worker's own jobs it does not wait for itself.
  bool stopJobs(std::chrono::milliseconds limit);

 private:
  void run(const std::stop_token& end);

  std::mutex mutex_;
  std::condition_variable_any changed_;
  std::deque<Job> jobs_;
  bool running_ = false;
  std::stop_source job_;
  std::jthread thread_;  // last: it uses all the others
};
