// The serial number of the system disk, in the forms in which devices have learnt to know a host.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>

#include "host-identity/adapters.h"

// As the disk tells it; empty when it can't be read.
std::string diskSerial(const std::filesystem::path& sysfs = sysfsRoot());

// What a device gets: 20 characters. A shorter number keeps the closing bracket that once surrounded it,
// "WD-12345]", since devices have stored it so. One of 40 characters or more is hex digits of the text.
std::string identitySerial(std::string_view serial);

// Each pair of characters the other way round: some hosts once read it so.
std::string SwapSerialNumber(std::string_view serial);

// Hex digits in groups of four, second pair first; zero bytes are left out.
std::string DecodeSwappedHexSerial(std::string_view digits);
