// A lock that processes share by name: `flock` on a file under lock/ of the installation root. It is freed when
// its holder dies. The file is never deleted: two processes would then lock two files. Only its owner may open it: who
// can read it can hold it.
#pragma once

#include <chrono>
#include <memory>
#include <string>
#include <string_view>

class NamedLock {
 public:
  static constexpr auto kForEver = std::chrono::milliseconds::max();

  explicit NamedLock(std::string_view name);

  // The thread that holds the lock may take it again; each `lock` needs its `unlock`. False: another thread or
  // process still held it at the end of the time, or the lock file can't be made.
  bool lock(std::chrono::milliseconds limit = kForEver);
  // After a `lock` that failed: why its file can't be opened. Empty: somebody held the lock.
  std::string whyNot() const;
  void unlock();
  // For the holder: another process has held it since this one did. True also for the first time.
  bool changedHands() const;

 private:
  struct State;  // one for each name in the process
  std::shared_ptr<State> state_;
};
