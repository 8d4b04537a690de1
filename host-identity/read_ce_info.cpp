#include "host-identity/read_ce_info.h"

#include <algorithm>
#include <mutex>

#include "host-identity/ce_info_reader.h"

namespace {

std::mutex mutex;  // guards the identity

// Not in the template below, which would have one for each caller.
CCEInfoReader& identity() {
  static CCEInfoReader reader;
  return reader;
}

// Lets `use` work on the identity of this process; no exception crosses the border.
template <class Use>
int withIdentity(Use use) noexcept try {
  const std::lock_guard lock(mutex);
  return use(identity());
} catch (...) {
  return 0;
}

}  // namespace

int ReadMacAddresses() {
  return withIdentity([](auto& reader) { return reader.ReadMacAddresses(); });
}

int GetMacAddress(std::size_t index, std::uint8_t address[6]) {
  return withIdentity([&](const auto& reader) {
    if (!address || index >= reader.addresses().size()) return 0;
    std::ranges::copy(reader.addresses()[index], address);
    return 1;
  });
}

int SetSuccessMacAddressIndex(std::size_t index) {
  return withIdentity([&](auto& reader) {
    if (index >= reader.addresses().size()) return 0;
    reader.SetSuccessMacAddressIndex(index);
    return 1;
  });
}

int HasDiskSerial() {
  return withIdentity([](const auto& reader) { return reader.HasDiskSerial(); });
}

int GetDiskSerial(char* text, std::size_t capacity) {
  return withIdentity([&](const auto& reader) {
    const auto& serial = reader.diskSerial();
    if (!text || serial.empty() || capacity <= serial.size()) return 0;
    *std::ranges::copy(serial, text).out = '\0';
    return 1;
  });
}
