#include "device-control/support/shared_memory_file.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cstring>

#include "platform/testing/small_disk.h"
#include "platform/testing/test_root.h"

namespace {

constexpr std::size_t kSize = 348'607;
constexpr auto kName = "VornOPERATIONINFO";

pid_t inChild(const std::function<void()>& work) {
  const pid_t child = fork();
  if (child == 0) {
    work();
    ::_exit(::testing::Test::HasFailure() ? 1 : 0);
  }
  return child;
}

int exitOf(pid_t child) {
  int status = -1;
  ::waitpid(child, &status, 0);
  return status;
}

std::string traced(const TestRoot& root) {
  return *readFile(std::filesystem::directory_iterator(root / "Oscavel/Trace")->path());
}

TEST(SharedMemoryFile, NewOnceThenKeptAndHeldByOneProcess) {
  TestRoot root;
  {
    CSharedMemoryFile file(root / "data");
    EXPECT_EQ(file.Flush(0), 0) << "nothing is open";
    const auto record = file.Open(kName, kSize, 0);
    ASSERT_EQ(record.size(), kSize);
    EXPECT_EQ(std::ranges::count(record, 0), kSize);
    EXPECT_EQ(std::filesystem::file_size(root / "data/VornOPERATIONINFO.dat"), kSize);
    EXPECT_EQ(exitOf(inChild([&] { EXPECT_TRUE(CSharedMemoryFile(root / "data").Open(kName, kSize, 0).empty()); })), 0);
    EXPECT_NE(traced(root).find("somebody else has it open"), std::string::npos);

    record.back() = 7;
    EXPECT_EQ(file.Flush(5), 0);
    EXPECT_EQ(file.Flush(2), 1);
    record.front() = 8;  // written at the end
  }
  CSharedMemoryFile file(root / "data");
  const auto record = file.Open(kName, kSize - 1, 0);
  EXPECT_EQ(record.front(), 8);
  record.back() = 9;
  EXPECT_EQ(file.Flush(0), 1);
  EXPECT_EQ(readFile(root / "data/VornOPERATIONINFO.dat")->back(), 7) << "a longer file keeps its tail";
}

TEST(SharedMemoryFile, FailuresGiveNothingOrLeaveTheOldFile) {
  TestRoot root;
  std::filesystem::create_directories(root / "VornOPERATIONINFO.dat");
  CSharedMemoryFile file(root.path());
  EXPECT_TRUE(file.Open(kName, kSize, 0).empty()) << "there, but unreadable: never zeros";

  const auto record = file.Open("BCNOTEIMAGELIST", 1000, 1);
  record[0] = 1;
  ASSERT_EQ(file.Flush(1), 1);
  const pid_t child = inChild([&] {
    ::signal(SIGXFSZ, SIG_IGN);
    const rlimit full{500, 500};
    ::setrlimit(RLIMIT_FSIZE, &full);
    record[0] = 2;
    EXPECT_EQ(file.Flush(1), 0);
  });
  EXPECT_EQ(exitOf(child), 0);
  EXPECT_EQ(readFile(root / "BCNOTEIMAGELIST.dat")->front(), 1);
}

TEST(SharedMemoryFile, ADiskThatHasFilledUpIsToldBeforeAndStillTakesWhatWasBegun) {
  TestRoot root;
  const SmallDisk disk(root / "data", 1000);
  if (!disk) GTEST_SKIP() << "needs the right to mount";
  CSharedMemoryFile file(root / "data");
  const auto record = file.Open(kName, kSize, 0);
  record[0] = 1;
  ASSERT_EQ(file.Flush(0), 1);
  EXPECT_TRUE(appendToFile(root / "data/other", std::string(200'000, 'x')));
  EXPECT_FALSE(file.rewrite(0));
  record[0] = 2;
  EXPECT_EQ(file.Flush(0), 1);
  EXPECT_EQ(readFile(root / "data/VornOPERATIONINFO.dat")->front(), 2);
}

// A process commits its record without pause: it begins with the number of the commit, whose last byte fills the rest.
TEST(SharedMemoryFile, AKillLeavesAWholeStateNoOlderThanTheLastConfirmed) {
  TestRoot root;
  auto* shared = ::mmap(nullptr, 4096, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  auto& confirmed = *new (shared) std::atomic<std::uint32_t>(0);
  for (int round = 0; round < 200; ++round) {
    const pid_t child = inChild([&] {
      CSharedMemoryFile file(root.path());
      const auto record = file.Open(kName, kSize, 0);
      for (std::uint32_t commit = confirmed + 1;; ++commit) {
        std::memset(record.data(), static_cast<Byte>(commit), record.size());
        putNumber(record, 0, 4, commit);
        if (file.Flush(0)) confirmed = commit;
      }
    });
    const auto before = confirmed.load();
    while (confirmed == before) ::usleep(100);
    ::usleep(static_cast<useconds_t>(round * 7919 % 10000));
    ::kill(child, SIGKILL);
    exitOf(child);

    CSharedMemoryFile file(root.path());
    const auto record = file.Open(kName, kSize, 0);
    const auto state = numberAt(record, 0, 4);
    ASSERT_GE(state, confirmed);
    ASSERT_TRUE(textOf(record.subspan(4)) == std::string(kSize - 4, static_cast<char>(state))) << "torn";
    confirmed = state;
  }
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(root.path()), {}), 3) << "record, lock and USB folder";
  ::munmap(shared, 4096);
}

}  // namespace
