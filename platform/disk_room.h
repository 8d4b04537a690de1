// The last part of a disk is left to the records on which money depends: they are written anew with each booking, and
// no note moves while they can't be. Logs and pictures stop earlier, the trace last.
#pragma once

#include <cstdint>
#include <filesystem>

constexpr std::uintmax_t kKeptFromLogs = 32 << 20, kKeptFromTrace = 16 << 20;  // bytes

// Whether so much stays free when a file of this folder, which needn't be there yet, grows by `size` bytes.
bool leavesFree(std::uintmax_t kept, const std::filesystem::path& folder, std::uintmax_t size = 0);
