// The service as a process of its own.
#include "device-control/front/run_service.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <thread>

#include "device-control/front/testing/hosted_recycler.h"
#include "device-control/front/testing/terminal.h"
#include "platform/testing/traces.h"

using std::chrono::milliseconds;
using Clock = std::chrono::steady_clock;

namespace {

class Process {
 public:
  explicit Process(const std::string& commandLine) : pid_(::fork()) {
    if (pid_ == 0) ::_exit(runService(commandLine, [](Host& host) { return std::make_unique<CMarskSimulator>(host); }));
  }
  ~Process() { end(SIGKILL); }

  int exitCode() {
    int status = 0;
    if (pid_ > 0) ::waitpid(std::exchange(pid_, -1), &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
  }
  int end(int signal) {
    if (pid_ > 0) ::kill(pid_, signal);
    return exitCode();
  }

 private:
  pid_t pid_;
};

Terminal connected() {
  for (int i = 0; i < 1000; ++i, std::this_thread::sleep_for(milliseconds(5)))
    if (Terminal terminal; terminal) return terminal;
  return Terminal();
}

TEST(RunService, NeedsANameThatNobodyHas) {
  TestRoot root;
  HostedRecycler::set({keys::kSysConfig, "dwOutterShutter", 0});
  EXPECT_EQ(Process("").exitCode(), 0);
  EXPECT_EQ(Process("SERVICE:../x").exitCode(), 1);
  EXPECT_FALSE(std::filesystem::exists(root / "run"));

  Process service("SERVICE:Test");
  Terminal terminal = connected();
  EXPECT_EQ(terminal.open(), 0);
  EXPECT_EQ(Process("SERVICE:Test").exitCode(), 1);
  EXPECT_EQ(std::filesystem::status(root / "run/Test.sock").permissions(), std::filesystem::perms(0600));

  service.end(SIGKILL);  // what it leaves behind is in nobody's way
  EXPECT_TRUE(std::filesystem::exists(root / "run/Test.sock"));
  Process next("SERVICE:Test");
  terminal = connected();
  EXPECT_EQ(terminal.open(), 0);
  const auto begun = Clock::now();
  EXPECT_EQ(next.end(SIGTERM), 0);
  EXPECT_LT(Clock::now() - begun, std::chrono::seconds(2));
  EXPECT_TRUE(std::filesystem::is_empty(root / "run"));
}

TEST(RunService, NeedsSettingsThatItCanRead) {
  TestRoot root;
  std::filesystem::create_directory(root / "settings.ini");
  EXPECT_EQ(Process("SERVICE:Test").exitCode(), 1);
  std::filesystem::remove(root / "settings.ini");
  replaceFile(root / "settings.ini", std::string(100, '\0'));  // as a power cut may leave it
  EXPECT_EQ(Process("SERVICE:Test").exitCode(), 1);
  EXPECT_EQ(timesTraced(root, "settings.ini can't be read: "), 2);
}

}  // namespace
