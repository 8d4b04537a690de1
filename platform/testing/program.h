// A program that a test or the demo starts, and that doesn't outlive it.
#pragma once

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>
#include <string>
#include <utility>
#include <vector>

class Program {
 public:
  // Where the running program lies: the others are beside it.
  static std::filesystem::path folder() { return std::filesystem::canonical("/proc/self/exe").parent_path(); }

  // Both of its outputs go into a file.
  Program(const std::filesystem::path& program, std::vector<std::string> arguments,
          const std::filesystem::path& output = "/dev/null") {
    arguments.insert(arguments.begin(), program);
    std::vector<char*> pointers;
    for (auto& argument : arguments) pointers.push_back(argument.data());
    pointers.push_back(nullptr);
    posix_spawn_file_actions_t actions;
    ::posix_spawn_file_actions_init(&actions);
    ::posix_spawn_file_actions_addopen(&actions, STDOUT_FILENO, output.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0600);
    ::posix_spawn_file_actions_adddup2(&actions, STDOUT_FILENO, STDERR_FILENO);
    if (::posix_spawn(&process_, program.c_str(), &actions, nullptr, pointers.data(), environ) != 0) process_ = -1;
    ::posix_spawn_file_actions_destroy(&actions);
  }
  ~Program() { end(SIGTERM); }
  Program(const Program&) = delete;
  Program& operator=(const Program&) = delete;

  pid_t id() const { return process_; }

  // Waits for its end; -1 when it didn't run, or was ended by a signal.
  int exitCode() {
    if (process_ <= 0) return -1;
    int status = 0;
    ::waitpid(std::exchange(process_, -1), &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
  }
  int end(int signal) {
    if (process_ > 0) ::kill(process_, signal);
    return exitCode();
  }

 private:
  pid_t process_ = -1;
};
