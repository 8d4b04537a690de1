#include "platform/worker.h"

#include <exception>

#include "platform/trace.h"

using Clock = std::chrono::steady_clock;

bool pause(const std::stop_token& stop, std::chrono::milliseconds time) {
  std::mutex mutex;
  std::condition_variable_any wake;
  std::unique_lock lock(mutex);
  wake.wait_for(lock, stop, time, [] { return false; });
  return !stop.stop_requested();
}

Worker::Worker() : thread_([this](const std::stop_token& end) { run(end); }) {}

Worker::~Worker() {
  thread_.request_stop();  // first: so no further job begins
  std::stop_source current;
  {
    const std::lock_guard lock(mutex_);
    jobs_.clear();
    current = job_;
  }
  current.request_stop();
}

void Worker::post(Job job) {
  {
    const std::lock_guard lock(mutex_);
    jobs_.push_back(std::move(job));
  }
  changed_.notify_all();
}

bool Worker::waitForJobs(std::chrono::milliseconds limit) {
  std::unique_lock lock(mutex_);
  const auto allDone = [this] { return jobs_.empty() && !running_; };
  if (limit != kNoLimit) return changed_.wait_for(lock, limit, allDone);
  changed_.wait(lock, allDone);
  return true;
}

bool Worker::stopJobs(std::chrono::milliseconds limit) {
  std::unique_lock lock(mutex_);
  jobs_.clear();
  const std::stop_source current = job_;
  lock.unlock();
  current.request_stop();  // without the lock: callbacks of the stop run here
  if (std::this_thread::get_id() == thread_.get_id()) return true;

  const auto end = Clock::now() + limit;
  lock.lock();
  changed_.wait(lock, [&] { return !running_ || job_ != current; });
  return limit == kNoLimit || Clock::now() <= end;
}

void Worker::run(const std::stop_token& end) {
  std::unique_lock lock(mutex_);
  while (changed_.wait(lock, end, [this] { return !jobs_.empty(); }) && !end.stop_requested()) {
    Job job = std::move(jobs_.front());
    jobs_.pop_front();
    running_ = true;
    job_ = std::stop_source();
    const auto stop = job_.get_token();
    lock.unlock();
    try {
      job(stop);
    } catch (const std::exception& error) {
      traceLine("COMMON", "SP", "ERROR", "Worker", error.what());
    } catch (...) {
      traceLine("COMMON", "SP", "ERROR", "Worker", "A job ended with an unknown exception");
    }
    job = nullptr;  // its captures go before it counts as done
    lock.lock();
    running_ = false;
    changed_.notify_all();
  }
}
