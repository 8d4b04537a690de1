// The folder into which an operator drops images. A file belongs to a unit when its name holds the unit's prefix and
// has its extension, without regard to case; no other file is ever touched, and no empty or hidden one.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "device-control/recycler/firmware/firmware_units.h"

// The characters before the extension, in upper case: eight of an FPGA's file, else seven.
std::string GetFileVersion(const std::filesystem::path& file);

// The unit's newest file. Its others, and those without a valid version, are deleted. With `Different` one of the
// running version is no candidate, and stays as long as there is none.
std::optional<std::filesystem::path> FindFirmwareFile(const std::filesystem::path& folder, const FirmwareUnit& unit,
                                                      DownloadOption option);

// Deletes it, or gives it the running version as its own.
void retireFile(const std::filesystem::path& file, const FirmwareUnit& unit, bool deletes);
