// The identity that this host offers in a handshake: one of its adapter addresses and the system disk's number.
// After a handshake that succeeded only the address that the device knows remains.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "host-identity/adapters.h"
#include "host-identity/disk_serial.h"

class CCEInfoReader {
 public:
  explicit CCEInfoReader(std::filesystem::path sysfs = sysfsRoot());

  // True: there is at least one address. What was read once is kept.
  bool ReadMacAddresses();
  const std::vector<MacAddress>& addresses() const { return addresses_; }
  void SetSuccessMacAddressIndex(std::size_t index);

  bool HasDiskSerial() const { return !diskSerial_.empty(); }
  const std::string& diskSerial() const { return diskSerial_; }  // 20 characters at most

 private:
  const std::filesystem::path sysfs_;
  std::string diskSerial_;
  std::vector<MacAddress> addresses_;
};
