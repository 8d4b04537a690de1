// Programs beside the running one, started and ended by it: for end-to-end tests and the demo.
#pragma once

#include <fcntl.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <string>
#include <utility>

#include "platform/bytes.h"
#include "platform/local_socket.h"

class Program {
 public:
  Program(const std::string& name, std::string argument) {
    auto path = std::filesystem::read_symlink("/proc/self/exe").replace_filename(name).string();
    char* const arguments[] = {path.data(), argument.data(), nullptr};
    posix_spawn_file_actions_t quiet;
    ::posix_spawn_file_actions_init(&quiet);
    ::posix_spawn_file_actions_addopen(&quiet, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
    if (::posix_spawn(&process_, path.c_str(), &quiet, nullptr, arguments, environ) != 0) process_ = -1;
    ::posix_spawn_file_actions_destroy(&quiet);
  }
  ~Program() { end(); }
  Program(const Program&) = delete;
  Program& operator=(const Program&) = delete;

  // Its exit code; -1 when it didn't run or didn't end by itself.
  int end(int signal = SIGTERM) {
    if (process_ <= 0) return -1;
    int status = 0;
    ::kill(process_, signal);
    ::waitpid(std::exchange(process_, -1), &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
  }

 private:
  pid_t process_ = -1;
};

// The program `simulator` with a Marsk on the bus; `tell` is the outside world (docs/simulated-usb.md).
class SimulatedBus {
 public:
  std::string tell(const std::string& words) const {
    const auto path = std::filesystem::path(std::getenv("QEL_USB_BUS")) / ".control";
    LocalSocket socket;
    for (int i = 0; !(socket = LocalSocket::connect(path)) && i < 1000; ++i) ::usleep(10'000);
    if (!socket) return "nobody there";
    socket.write(bytesOf(std::string_view("Marsk " + words + "\n")));
    std::string answer;
    for (Byte byte; socket.read({&byte, 1}, std::chrono::seconds(5)) && byte != '\n';)
      answer += static_cast<char>(byte);
    return answer;
  }

 private:
  Program program_{"simulator", "Marsk"};
};
