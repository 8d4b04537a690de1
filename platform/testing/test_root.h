// For tests: an installation root and a USB bus of their own, gone afterwards.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <string>

class TestRoot {
 public:
  TestRoot() {
    std::string pattern = std::filesystem::temp_directory_path() / "qel-test-XXXXXX";
    if (!::mkdtemp(pattern.data())) throw std::runtime_error("no folder for the test");
    path_ = pattern;
    std::filesystem::create_directories(path_ / "usb");
    ::setenv("QEL_ROOT", path_.c_str(), 1);
    ::setenv("QEL_USB_BUS", (path_ / "usb").c_str(), 1);
  }
  ~TestRoot() {
    ::setenv("QEL_ROOT", "/dev/null/ended", 1);  // whoever still traces makes no new folder
    std::error_code ignored;
    std::filesystem::remove_all(path_, ignored);
  }
  TestRoot(const TestRoot&) = delete;
  TestRoot& operator=(const TestRoot&) = delete;

  const std::filesystem::path& path() const { return path_; }
  std::filesystem::path operator/(const std::filesystem::path& below) const { return path_ / below; }

 private:
  std::filesystem::path path_;
};
