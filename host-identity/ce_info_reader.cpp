#include "host-identity/ce_info_reader.h"

CCEInfoReader::CCEInfoReader(std::filesystem::path sysfs)
    : sysfs_(std::move(sysfs)), diskSerial_(identitySerial(::diskSerial(sysfs_))) {
  ReadMacAddresses();
}

bool CCEInfoReader::ReadMacAddresses() {
  if (addresses_.empty()) addresses_ = adapterAddresses(sysfs_);
  return !addresses_.empty();
}

void CCEInfoReader::SetSuccessMacAddressIndex(std::size_t index) {
  if (index < addresses_.size()) addresses_ = {addresses_[index]};
}
