#include "platform/named_lock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <condition_variable>
#include <cstdint>
#include <map>
#include <mutex>
#include <random>
#include <system_error>
#include <thread>

#include "platform/files.h"

using Clock = std::chrono::steady_clock;

namespace {

constexpr auto kPollPause = std::chrono::milliseconds(2);  // flock knows no time limit

bool lockFile(int fd, bool forEver, Clock::time_point end) {
  while (::flock(fd, LOCK_EX | (forEver ? 0 : LOCK_NB)) != 0) {
    if (errno == EINTR) continue;
    if (errno != EWOULDBLOCK || Clock::now() >= end) return false;
    std::this_thread::sleep_for(kPollPause);
  }
  return true;
}

// A number that no other process has: each holder leaves its own in the file.
std::uint64_t newMark() {
  std::random_device random;
  return std::uint64_t{random()} << 32 | random();
}

// False: it was there already.
bool leaveMark(int fd, std::uint64_t mark) {
  std::uint64_t last = 0;
  if (::pread(fd, &last, sizeof last, 0) == sizeof last && last == mark) return false;
  [[maybe_unused]] const auto written = ::pwrite(fd, &mark, sizeof mark, 0);
  return true;
}

}  // namespace

struct NamedLock::State {
  const std::uint64_t mark = newMark();
  bool changedHands = false;
  std::filesystem::path file;
  Descriptor descriptor;
  int openError = 0;  // 0: the file is open, or was never needed
  std::mutex mutex;
  std::condition_variable freed;
  std::thread::id holder;
  int depth = 0;
};

NamedLock::NamedLock(std::string_view name) {
  static std::mutex mutex;
  static std::map<std::filesystem::path, std::weak_ptr<State>> states;
  const auto file = installationRoot() / "lock" / (safeName(name) + ".lock");
  const std::lock_guard guard(mutex);
  auto& known = states[file];
  state_ = known.lock();
  if (state_) return;
  known = state_ = std::make_shared<State>();
  state_->file = file;
}

bool NamedLock::lock(std::chrono::milliseconds limit) {
  const bool forEver = limit == kForEver;
  const auto end = forEver ? Clock::time_point::max() : Clock::now() + limit;
  const auto self = std::this_thread::get_id();
  State& state = *state_;
  {
    std::unique_lock guard(state.mutex);
    const auto free = [&] { return state.depth == 0 || state.holder == self; };
    if (forEver)
      state.freed.wait(guard, free);
    else if (!state.freed.wait_until(guard, end, free))
      return false;
    state.holder = self;
    if (++state.depth > 1) return true;
  }
  // Only this thread gets here until it has unlocked, so the wait for other processes needs no mutex.
  if (!state.descriptor) {
    std::error_code ignored;
    std::filesystem::create_directories(state.file.parent_path(), ignored);
    state.descriptor = Descriptor(::open(state.file.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600));
    state.openError = state.descriptor ? 0 : errno;
  }
  if (state.descriptor && lockFile(state.descriptor.get(), forEver, end)) {
    state.changedHands = leaveMark(state.descriptor.get(), state.mark);
    return true;
  }
  unlock();
  return false;
}

bool NamedLock::changedHands() const { return state_->changedHands; }

std::string NamedLock::whyNot() const {
  if (state_->openError == 0) return "";
  std::error_code unseen;
  if (const auto root = installationRoot(); !std::filesystem::exists(root, unseen) && !unseen)
    return "there is no installation root " + root.string() + ": make it with qel-make-root, or name yours in QEL_ROOT";
  return "can't open " + state_->file.string() + ": " + std::generic_category().message(state_->openError);
}

void NamedLock::unlock() {
  State& state = *state_;
  const std::lock_guard guard(state.mutex);
  if (--state.depth > 0) return;
  if (state.descriptor) ::flock(state.descriptor.get(), LOCK_UN);
  state.holder = {};
  state.freed.notify_one();
}
