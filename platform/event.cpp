#include "platform/event.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <sys/timerfd.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdint>
#include <limits>
#include <system_error>
#include <vector>

using std::chrono::milliseconds;

namespace {

constexpr milliseconds kLongestPoll(std::numeric_limits<int>::max());

Descriptor required(int fd, const char* what) {
  if (fd < 0) throw std::system_error(errno, std::generic_category(), what);
  return Descriptor(fd);
}

}  // namespace

int waitForAny(std::span<const int> descriptors, milliseconds limit) {
  std::vector<pollfd> waits;
  for (const int descriptor : descriptors) waits.push_back({descriptor, POLLIN, 0});
  const Deadline end(limit);
  while (true) {
    // A number that `poll` can hold; negative: for ever.
    const int ready = ::poll(waits.data(), waits.size(), static_cast<int>(std::min(limit, kLongestPoll).count()));
    for (std::size_t i = 0; ready > 0 && i < waits.size(); ++i)
      if (waits[i].revents) return static_cast<int>(i);
    if (ready < 0 ? errno != EINTR : end.passed()) return -1;
    if (limit >= milliseconds(0)) limit = end.left();
  }
}

int waitForAny(std::initializer_list<int> descriptors, milliseconds limit) {
  return waitForAny(std::span(descriptors.begin(), descriptors.size()), limit);
}

Event::Event() : descriptor_(required(::eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK), "eventfd")) {}

void Event::set() {
  const std::uint64_t one = 1;
  [[maybe_unused]] const auto written = ::write(descriptor_.get(), &one, sizeof one);
}

void Event::reset() {
  std::uint64_t count = 0;
  [[maybe_unused]] const auto got = ::read(descriptor_.get(), &count, sizeof count);
}

bool Event::wait(milliseconds limit) const { return waitForAny({descriptor_.get()}, limit) == 0; }

TimerEvent::TimerEvent()
    : descriptor_(required(::timerfd_create(CLOCK_MONOTONIC, TFD_CLOEXEC | TFD_NONBLOCK), "timerfd_create")) {}

bool TimerEvent::start(milliseconds delay, bool periodic) {
  if (delay <= milliseconds(0)) return false;
  const timespec time{delay.count() / 1000, delay.count() % 1000 * 1'000'000};
  const itimerspec spec{periodic ? time : timespec{}, time};
  return ::timerfd_settime(descriptor_.get(), 0, &spec, nullptr) == 0;
}

void TimerEvent::stop() {
  const itimerspec off{};
  ::timerfd_settime(descriptor_.get(), 0, &off, nullptr);
}

bool TimerEvent::take() {
  std::uint64_t fired = 0;
  return ::read(descriptor_.get(), &fired, sizeof fired) == sizeof fired;
}

bool TimerEvent::wait(milliseconds limit) { return waitForAny({descriptor_.get()}, limit) == 0 && take(); }
