#include "platform/settings.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <fstream>
#include <functional>

#include "platform/local_time.h"
#include "platform/testing/test_root.h"
#include "platform/testing/traces.h"
#include "platform/text.h"
#include "platform/trace.h"

namespace {

constexpr auto kKey = "SOFTWARE\\ATM\\DevInfo\\Vorn\\COMMON";

pid_t inChild(const std::function<void()>& work) {
  const pid_t child = fork();
  if (child == 0) {
    work();
    ::_exit(0);
  }
  return child;
}

TEST(Settings, ValuesComeBack) {
  TestRoot root;
  Settings& settings = Settings::ofInstallation();
  EXPECT_FALSE(settings.number(kKey, "dwMisfeedRetry"));
  EXPECT_FALSE(settings.setNumber(kKey, "dwMisfeedRetry", -1));
  EXPECT_FALSE(settings.setText(kKey, "Quoted", "\"a\" "));
  EXPECT_FALSE(settings.setBinary(kKey, "Data", std::vector<std::uint8_t>{0, 0xFF}));
  EXPECT_EQ(settings.number("software\\atm\\devinfo\\vorn\\common", "DWMISFEEDRETRY"), 0xFFFFFFFF);
  EXPECT_EQ(settings.text(kKey, "Quoted"), "\"a\" ");
  EXPECT_EQ(settings.binary(kKey, "Data"), (std::vector<std::uint8_t>{0, 0xFF}));
  EXPECT_FALSE(settings.number(kKey, "Quoted"));
  EXPECT_EQ(std::filesystem::status(settings.file()).permissions(), std::filesystem::perms(0600));
}

TEST(Settings, AChangeByHandCountsAtOnce) {
  TestRoot root;
  Settings settings(root / "settings.ini");
  for (int i = 0; i < 50; ++i) {
    std::ofstream(root / "settings.ini") << "[K]\nvalue=" << i << "\n" << std::string(i, ';') << "\n";
    EXPECT_EQ(settings.number("k", "VALUE"), i);
  }
  for (int i = 0; i < 200; ++i) {  // replaced files get old inode numbers and equal times
    Settings(root / "settings.ini").setNumber("K", "value", i % 10);
    ASSERT_EQ(settings.number("K", "value"), i % 10);
  }
}

TEST(Settings, AFileThatIsEmptiedOrDeletedComesBack) {
  TestRoot root;
  const auto file = root / "settings.ini";
  ASSERT_FALSE(replaceFile(file, "[K]\nvalue=1\n"));
  Settings settings(file);
  for (int i = 1; i < 5; ++i) {
    EXPECT_EQ(settings.number("K", "value"), i);
    if (i % 2 == 0) std::filesystem::remove(file);
    if (i % 2 == 1) std::ofstream(file, std::ios::trunc).flush();
    EXPECT_EQ(settings.number("K", "value"), i);
    EXPECT_FALSE(settings.setNumber("K", "other", i));
    EXPECT_EQ(Settings(file).number("K", "value"), i);
    EXPECT_FALSE(settings.setNumber("K", "value", i + 1));
  }
}

TEST(Settings, ASectionMayStandAgain) {
  TestRoot root;
  const auto file = root / "settings.ini";
  ASSERT_FALSE(replaceFile(file, "first=0\n[A]\nx=1\n[B]\ny=2\n[a]\nx=3\nz=4"));
  Settings settings(file);
  EXPECT_EQ(settings.text("A", "x"), "1");
  EXPECT_EQ(settings.text("A", "z"), "4");
  EXPECT_EQ(settings.entries("A").size(), 3u);
  EXPECT_FALSE(settings.setNumber("A", "z", 5));
  EXPECT_EQ(readFile(file), "first=0\n[A]\nx=1\nx=3\nz=5\n[B]\ny=2\n");
}

TEST(Settings, ProcessesLoseNothingAndAKillLeavesAWholeFile) {
  TestRoot root;
  const auto writer = [&](const char* prefix, int count) {
    return inChild([=, &root] {
      Settings settings(root / "settings.ini");
      for (int i = 0; i < count; ++i) settings.setNumber("K", prefix + std::to_string(i), i);
    });
  };
  for (const pid_t child : {writer("a", 100), writer("b", 100)}) ::waitpid(child, nullptr, 0);
  EXPECT_EQ(Settings(root / "settings.ini").entries("K").size(), 200u);

  for (int i = 0; i < 200; ++i) {
    const pid_t child = writer("c", 1'000'000);
    ::usleep(static_cast<useconds_t>(i * 37 % 3000));
    ::kill(child, SIGKILL);
    ::waitpid(child, nullptr, 0);
    const auto entries = Settings(root / "settings.ini").entries("K");
    ASSERT_GE(entries.size(), 200u);
    for (const auto& [name, value] : entries) ASSERT_EQ(name.substr(1), value);
  }
  Settings(root / "settings.ini").setNumber("K", "last", 1);
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(root.path()), {}), 3) << "settings, lock, USB folder";
}

TEST(Settings, OthersCanNeitherReadThemNorStopAWriter) {
  namespace fs = std::filesystem;
  TestRoot root;
  std::ofstream(root / "settings.ini") << "[K]\n";
  fs::permissions(root / "settings.ini", fs::perms(0644));
  const Descriptor folder(::open(root.path().c_str(), O_RDONLY));
  ASSERT_EQ(::flock(folder.get(), LOCK_EX), 0);  // as anybody may who can read it

  EXPECT_FALSE(Settings(root / "settings.ini").setText("K", "KeyManagement", "secret"));
  for (const char* name : {"settings.ini", "settings.ini.lock"})
    EXPECT_EQ(fs::status(root / name).permissions(), fs::perms(0600)) << name;
}

TEST(Trace, OneLineWithSixFieldsAndNoHarmWithoutAFolder) {
  TestRoot root;
  traceLine("COMMON", "SP", "NORMAL", "Tag", "text");
  const auto folder = root / "Oscavel/Trace";
  ASSERT_EQ(std::distance(std::filesystem::directory_iterator(folder), {}), 1);
  const auto line = *readFile(std::filesystem::directory_iterator(folder)->path());
  EXPECT_EQ(line.substr(line.find('\t')), "\tCOMMON\tSP\tNORMAL\tTag\ttext\n");
  EXPECT_EQ(line.find('\t'), std::string("2026-03-14 08:15:02.123").size());

  TestRoot other;
  std::ofstream(other / "Oscavel") << "a file in the folder's place";
  traceLine("COMMON", "SP", "NORMAL", "Tag", "lost");
}

TEST(Trace, OldFilesGoUnlessTheClockMayHaveLeapt) {
  using namespace std::chrono_literals;
  for (const bool ranYesterday : {false, true}) {
    TestRoot root;
    const auto folder = root / "Oscavel/Trace", old = folder / "20200101.log";
    ASSERT_FALSE(replaceFile(old, "a line"));
    std::filesystem::last_write_time(old, std::filesystem::file_time_type::clock::now() - 31 * 24h);
    const auto yesterday = LocalTime::of(std::chrono::system_clock::now() - 24h).text("%04d%02d%02d.log");
    if (ranYesterday) replaceFile(folder / yesterday, "a line");
    traceLine("COMMON", "SP", "NORMAL", "Tag", "text");
    EXPECT_EQ(std::filesystem::exists(old), !ranYesterday);
  }
}

TEST(Trace, GoesOnAfterAFullDiskAndWhenItsFileIsDeleted) {
  TestRoot root;
  const auto limitFiles = [](rlim_t bytes) {
    const rlimit limit{bytes, RLIM_INFINITY};
    ::setrlimit(RLIMIT_FSIZE, &limit);
  };
  const pid_t child = inChild([&] {
    std::signal(SIGXFSZ, SIG_IGN);
    traceLine("COMMON", "SP", "NORMAL", "Tag", "deleted");
    std::filesystem::remove_all(root / "Oscavel/Trace");
    while (tracesOf(root).empty()) traceLine("COMMON", "SP", "NORMAL", "Tag", "first");
    limitFiles(70);  // amid the next line
    traceLine("COMMON", "SP", "NORMAL", "Tag", "lost");
    limitFiles(RLIM_INFINITY);
    traceLine("COMMON", "SP", "NORMAL", "Tag", "last");
  });
  ::waitpid(child, nullptr, 0);
  const auto lines = split(tracesOf(root), "\n");
  ASSERT_EQ(lines.size(), 4u);
  EXPECT_TRUE(lines[0].ends_with("\tfirst"));
  EXPECT_EQ(lines[1].find("lost"), std::string::npos) << "the disk took only its beginning";
  EXPECT_TRUE(lines[2].ends_with("\tlast"));
}

}  // namespace
