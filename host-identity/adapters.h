// The network adapters by which this host identifies itself.
#pragma once

#include <filesystem>
#include <vector>

#include "platform/bytes.h"

using MacAddress = Bytes<6>;

constexpr std::size_t kMostAdapters = 20;

// QEL_SYSFS, else /sys: simulated hosts bring their own.
std::filesystem::path sysfsRoot();

// Addresses of the wired Ethernet adapters in the system's order. Those drawn at random come last: virtual adapters
// have them, and may have others after the next boot.
std::vector<MacAddress> adapterAddresses(const std::filesystem::path& sysfs = sysfsRoot());
