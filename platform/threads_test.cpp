#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>

#include "platform/dynamic_library.h"
#include "platform/event.h"
#include "platform/named_lock.h"
#include "platform/testing/test_root.h"
#include "platform/worker.h"

using std::chrono::milliseconds;
using Clock = std::chrono::steady_clock;

namespace {

TEST(NamedLock, RecursiveHereExclusiveElsewhereFreeAfterAKill) {
  TestRoot root;
  int ready[2];
  ASSERT_EQ(::pipe(ready), 0);
  const pid_t child = fork();
  if (child == 0) {
    NamedLock lock("device");
    lock.lock();
    [[maybe_unused]] const auto told = ::write(ready[1], "x", 1);
    ::pause();
  }
  char byte = 0;
  ASSERT_EQ(::read(ready[0], &byte, 1), 1);
  NamedLock lock("device"), again("device");
  EXPECT_FALSE(lock.lock(milliseconds(20)));
  EXPECT_EQ(lock.whyNot(), "");
  ::kill(child, SIGKILL);
  ::waitpid(child, nullptr, 0);
  EXPECT_TRUE(lock.lock());
  EXPECT_TRUE(lock.changedHands());
  EXPECT_TRUE(again.lock());
  again.unlock();
  std::jthread([&] { EXPECT_FALSE(NamedLock("device").lock(milliseconds(20))); }).join();

  // Whoever may read the file could hold it.
  EXPECT_EQ(std::filesystem::status(root / "lock/device.lock").permissions(), std::filesystem::perms(0600));
  std::filesystem::create_directories(root / "lock/other.lock");
  NamedLock other("other");
  EXPECT_FALSE(other.lock(milliseconds(0)));
  EXPECT_EQ(other.whyNot(), "can't open " + (root / "lock/other.lock").string() + ": Is a directory");

  ::setenv("QEL_ROOT", "/dev/null/root", 1);
  NamedLock nowhere("device");
  EXPECT_FALSE(nowhere.lock(milliseconds(0)));
  EXPECT_TRUE(nowhere.whyNot().starts_with("there is no installation root /dev/null/root: ")) << nowhere.whyNot();
  lock.unlock();
  std::jthread([&] {
    EXPECT_TRUE(again.lock(milliseconds(1000)));
    EXPECT_FALSE(again.changedHands()) << "the same process";
    again.unlock();
  }).join();
}

TEST(Event, StaysSetUntilReset) {
  Event event;
  TimerEvent timer;
  EXPECT_FALSE(timer.start(milliseconds(0), false));
  EXPECT_TRUE(timer.start(milliseconds(5), false));
  EXPECT_EQ(waitForAny({event.descriptor(), timer.descriptor()}), 1);
  event.set();
  EXPECT_TRUE(event.wait());
  EXPECT_TRUE(event.isSet());
  event.reset();
  EXPECT_FALSE(event.wait(milliseconds(1)));
  std::jthread other([&] {
    std::this_thread::sleep_for(milliseconds(5));
    event.set();
  });
  EXPECT_TRUE(event.wait(milliseconds(1LL << 32))) << "longer than the system's own waits";
}

TEST(Worker, StopWaitsForTheJobAndDropsTheRest) {
  TestRoot root;  // a job that throws is traced
  Worker worker;
  std::atomic<int> ended = 0;
  Event started;
  worker.post([&](const std::stop_token&) {
    started.set();
    std::this_thread::sleep_for(milliseconds(60));  // ignores its stop
    ++ended;
  });
  worker.post([&](const std::stop_token&) { ended += 100; });
  started.wait();
  EXPECT_FALSE(worker.stopJobs(milliseconds(10)));
  EXPECT_EQ(ended, 1);

  started.reset();
  worker.post([&](const std::stop_token& stop) {
    started.set();
    pause(stop, std::chrono::hours(1));
    throw std::runtime_error("ends this job only");
  });
  started.wait();
  EXPECT_TRUE(worker.stopJobs(milliseconds(1000)));
  worker.post([&](const std::stop_token&) { worker.stopJobs(milliseconds(0)), ++ended; });
  EXPECT_TRUE(worker.waitForJobs(milliseconds(1000)));
  EXPECT_EQ(ended, 2);
}

TEST(Worker, WithoutALimitItWaitsForAllJobs) {
  Worker worker;
  std::atomic<int> ended = 0;
  for (int i = 0; i < 3; ++i) worker.post([&](const std::stop_token& stop) { pause(stop, milliseconds(10)), ++ended; });
  EXPECT_TRUE(worker.waitForJobs(kNoLimit));
  EXPECT_EQ(ended, 3);
  EXPECT_TRUE(worker.stopJobs(kNoLimit));
}

TEST(Worker, ThousandRounds) {
  for (int i = 0; i < 1000; ++i) {
    Worker worker;
    worker.post([](const std::stop_token& stop) { pause(stop, std::chrono::hours(1)); });
    worker.post([](const std::stop_token&) {});
  }
}

TEST(DynamicLibrary, AMissingOneIsAnOrdinaryCase) {
  DynamicLibrary missing("QelNothing.DLL");
  EXPECT_FALSE(missing);
  EXPECT_NE(missing.why().find("libQelNothing.so"), std::string::npos) << missing.why();
  EXPECT_EQ(missing.symbol<void()>("f"), nullptr);
}

}  // namespace
