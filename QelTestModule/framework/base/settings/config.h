// The settings of the toolkit itself, section "CONFIG" of Config.ini.
#pragma once

#include <cstdint>
#include <filesystem>

struct CTmConfig {
  std::uint8_t serialNumberInput = 0;
  std::uint8_t language = 0;  // 1 Korean, 3 Chinese, 4 Russian, any other English

  bool LoadIni(const std::filesystem::path& file);        // a missing file reads as zeros
  bool SaveIni(const std::filesystem::path& file) const;  // false: the disk refused
};
