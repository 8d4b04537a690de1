#include "QelTestModule/framework/base/helpers/process_runner.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <fstream>

#include "platform/files.h"
#include "platform/message_window.h"
#include "platform/testing/test_root.h"

namespace fs = std::filesystem;

namespace {

struct ProcessRunner : testing::Test {
  using Numbers = std::vector<std::uint32_t>;
  static constexpr auto kNoteWords = R"(printf '[%s]' "$@")";

  TestRoot root;
  Numbers numbers;
  MessageWindow window{[this](const Message& message) { return numbers.push_back(message.number), 0; }};

  // What it prints goes to the notes.
  fs::path script(const fs::path& name, const std::string& lines, mode_t mode = 0700) {
    replaceFile(root / name, "#!/bin/sh\nexec >>\"$QEL_ROOT/notes\"\n" + lines + "\n", mode, Flush::No);
    return root / name;
  }
  std::string notes() const { return readFile(root / "notes").value_or(""); }
  Numbers messages() {
    message_loop::handleWaiting();
    return std::exchange(numbers, {});
  }
};

TEST_F(ProcessRunner, QueuedProgramsRunInTurnEachInItsFolder) {
  ASSERT_EQ(::mkfifo((root / "gate").c_str(), 0600), 0);
  const auto first = script("a/tool", "read line <../gate; echo ${PWD##*/}");
  const auto second = script("b/tool", "echo ${PWD##*/}"), third = script("c/tool", "echo ${PWD##*/}");
  {
    CProcessor runner;
    runner.SetNotifyWnd(window.id());
    for (std::uint32_t number = 0; const auto& program : {first, second, third}) {
      runner.SetCmd(program);
      runner.SetNotifyMsg(++number);
      EXPECT_TRUE(runner.RunAsync());
    }
    std::ofstream gate(root / "gate");  // opens when the first program does, which waits until it is closed

    runner.StopThread();
    runner.SetNotifyMsg(4);
    EXPECT_FALSE(runner.RunAsync());
    EXPECT_EQ(notes(), "");

    runner.SetCmd(second);
    runner.SetNotifyMsg(5);
    EXPECT_TRUE(runner.Run());
    EXPECT_TRUE(runner.IsRunning()) << "the first one still is";
  }
  EXPECT_EQ(notes(), "b\na\nb\nc\n");
  EXPECT_EQ(messages(), (Numbers{4, 5, 1, 2, 3}));
}

TEST_F(ProcessRunner, WhatCannotBeStartedFailsAndIsToldToo) {
  for (const auto& program : {root / "missing", script("locked", "echo ran", 0600), root.path(), fs::path()}) {
    CProcessor runner(program, "", window.id(), 7);
    EXPECT_FALSE(runner.Run()) << program;
    EXPECT_FALSE(runner.IsRunning());
    EXPECT_EQ(messages(), Numbers{7}) << program;
  }
  EXPECT_EQ(notes(), "");
}

TEST_F(ProcessRunner, ParametersAreWordsAndNeverACommand) {
  const auto program = script("my tool", kNoteWords + std::string("; exit 127"));
  EXPECT_TRUE(CProcessor(program, R"( a "b c"  $(touch x) "" -o="d e"f)", 0, 0).Run());
  EXPECT_EQ(notes(), "[a][b c][$(touch][x)][][-o=d ef]");
  EXPECT_FALSE(fs::exists(root / "x"));
}

TEST_F(ProcessRunner, AnAdministratorsProgramGoesThroughPkexec) {
  const std::string path = std::getenv("PATH");
  ::setenv("PATH", (root / "bin").c_str(), 1);
  const auto program = script("tool", "echo ran without it");
  CProcessor runner(program, R"(a "b c")", window.id(), 7);
  runner.SetAdministratorMode(true);
  EXPECT_FALSE(runner.Run()) << "there is none";
  script("bin/pkexec", "exit 126");
  EXPECT_FALSE(runner.Run()) << "the user said no";
  script("bin/pkexec", kNoteWords);
  EXPECT_TRUE(runner.Run());
  EXPECT_EQ(notes(), "[--keep-cwd][" + program.native() + "][a][b c]");
  EXPECT_EQ(messages(), (Numbers{7, 7, 7}));
  ::setenv("PATH", path.c_str(), 1);
}

}  // namespace
