// For tests and the demo: files for the download folder that a simulated device understands.
#pragma once

#include <filesystem>
#include <random>
#include <string>

#include "device-control/support/qel_registry.h"
#include "platform/files.h"

// A simulated device is back from its restart after 200 ms, and not after ten seconds.
inline void shortenDownloadWaits() {
  for (const std::string device : {"qel GVorn", "qel Pindrel", "qel Shutter"})
    Qel_SetRegIntValue("SOFTWARE\\ATM\\SPConfig\\DEVCOMM\\" + device, "dwWaitTime4DownloadEP", 300);
}

// `label` is "main=D011113" or the like: the part that gets this version. Gives the image, `size` bytes if that is
// more.
inline std::string dropImage(const std::filesystem::path& file, const std::string& label, std::size_t size = 0) {
  std::string image = label + '\n';
  for (std::minstd_rand noise; image.size() < size;) image += static_cast<char>(noise());
  std::filesystem::create_directories(file.parent_path());
  if (const auto error = replaceFile(file, image)) throw std::system_error(error, file.string());
  return image;
}
