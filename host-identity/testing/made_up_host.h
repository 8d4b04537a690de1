// For tests: a host with adapters and a system disk of its own, which QEL_SYSFS names.
#pragma once

#include <sys/stat.h>
#include <sys/sysmacros.h>

#include <cstdlib>
#include <filesystem>
#include <string>

#include "platform/files.h"

class MadeUpHost {
 public:
  // `root` is a folder of the test; below it lie "sys" and "run".
  explicit MadeUpHost(const std::filesystem::path& root) : root_(root), disk_(sysfs() / "devices/sda") {
    struct stat system{};
    ::stat("/", &system);
    std::filesystem::create_directories(disk_ / "sda2");
    std::filesystem::create_directories(sysfs() / "dev/block");
    replaceFile(disk_ / "dev", "8:0\n");
    replaceFile(disk_ / "sda2/partition", "2\n");
    const auto number = std::to_string(major(system.st_dev)) + ":" + std::to_string(minor(system.st_dev));
    std::filesystem::create_directory_symlink(disk_ / "sda2", sysfs() / "dev/block" / number);
    ::setenv("QEL_SYSFS", sysfs().c_str(), 1);
  }
  ~MadeUpHost() { ::unsetenv("QEL_SYSFS"); }
  MadeUpHost(const MadeUpHost&) = delete;
  MadeUpHost& operator=(const MadeUpHost&) = delete;

  std::filesystem::path sysfs() const { return root_ / "sys"; }

  // All that a host identifies itself by. The machine that runs the test may have none of it.
  void giveIdentity() {
    addAdapter("02:00:00:00:00:01");
    setDiskSerial("SIMDISK0000000000001");
  }
  // Each new adapter has the next index; its type is 1 for Ethernet.
  std::filesystem::path addAdapter(const std::string& address, int type = 1) {
    const auto adapter = sysfs() / "class/net" / ("net" + std::to_string(99 - adapters_));  // names sort backwards
    replaceFile(adapter / "address", address + "\n");
    replaceFile(adapter / "type", std::to_string(type) + "\n");
    replaceFile(adapter / "ifindex", std::to_string(++adapters_) + "\n");
    return adapter;
  }
  void setDiskSerial(const std::string& serial) { replaceFile(disk_ / "device/serial", serial + "\n"); }
  void setDiskSerialInUdev(const std::string& serial) {
    replaceFile(root_ / "run/udev/data/b8:0", "S:disk\nE:ID_SERIAL_SHORT=" + serial + "\nE:ID_BUS=ata\n");
  }

 private:
  const std::filesystem::path root_, disk_;
  int adapters_ = 0;
};
