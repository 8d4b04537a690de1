// An INI file by its path, read afresh with each call. Who reads many values takes an `IniFile` of the platform.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

class CIniFile {
 public:
  explicit CIniFile(std::filesystem::path file) : file_(std::move(file)) {}

  std::string ReadString(std::string_view section, std::string_view key, std::string_view otherwise) const;
  // Missing file, section and key are made. False: the disk refused, or the name can't stand in such a file.
  bool WriteString(std::string_view section, std::string_view key, std::string_view value) const;

  // Names in file order, a section's keys without their values. False: there are none.
  bool ReadSections(std::vector<std::string>& names) const;
  bool ReadSection(std::string_view section, std::vector<std::string>& keys) const;

 private:
  std::filesystem::path file_;
};
