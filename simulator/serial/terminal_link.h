// Names the pseudo-terminal of a simulated serial device in the bus folder, as long as it lives: "COM1", or the next
// one that is free.
#pragma once

#include <filesystem>
#include <string>

class TerminalLink {
 public:
  // Throws when the folder can't take the link.
  TerminalLink(const std::filesystem::path& bus, const std::filesystem::path& terminal) {
    for (int number = 1;; ++number) {
      path_ = bus / ("COM" + std::to_string(number));
      // A killed program has left its link behind. Its terminal is gone, or has been given to this one.
      std::error_code error;
      if (!std::filesystem::exists(path_) || std::filesystem::read_symlink(path_, error) == terminal)
        std::filesystem::remove(path_);
      if (!std::filesystem::exists(path_)) break;
    }
    std::filesystem::create_symlink(terminal, path_);
  }
  ~TerminalLink() {
    std::error_code ignored;
    std::filesystem::remove(path_, ignored);
  }
  TerminalLink(const TerminalLink&) = delete;
  TerminalLink& operator=(const TerminalLink&) = delete;

 private:
  std::filesystem::path path_;
};
