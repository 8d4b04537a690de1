// The settings of the installation: one readable file, settings.ini. A section is a documented key path, a line
// one value. Values have no types: a number is decimal, negative or 0x; binary values are "hex:" and digits.
// A section may stand more than once, as when a script appends to the file; the first line of a value counts.
//
// Any process may write at any time, and technicians edit the file by hand. Readers see a change at once. Only a file
// that is emptied or deleted changes nothing for whoever has read it: its values hold, and the next write brings them
// back.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <system_error>
#include <vector>

#include "platform/files.h"
#include "platform/ini_file.h"

class Settings {
 public:
  explicit Settings(std::filesystem::path file);
  // The settings under the present installation root.
  static Settings& ofInstallation();

  std::optional<std::string> text(std::string_view key, std::string_view name) const;
  std::optional<std::uint32_t> number(std::string_view key, std::string_view name) const;  // nothing for other text
  std::optional<std::vector<std::uint8_t>> binary(std::string_view key, std::string_view name) const;
  std::vector<IniFile::Entry> entries(std::string_view key) const;
  bool hasKey(std::string_view key) const;
  std::vector<std::string> keys() const;  // all of them, in file order

  std::error_code setText(std::string_view key, std::string_view name, std::string_view value);
  // All at once, or none.
  std::error_code setTexts(std::string_view key, std::span<const IniFile::Entry> values, Flush flush = Flush::Yes);
  std::error_code setNumber(std::string_view key, std::string_view name, std::int64_t value);
  std::error_code setBinary(std::string_view key, std::string_view name, std::span<const std::uint8_t> value);
  std::error_code remove(std::string_view key, std::string_view name);

  const std::filesystem::path& file() const { return file_; }

 private:
  std::shared_ptr<const IniFile> current() const;
  std::error_code update(const std::function<bool(IniFile&)>& change, Flush flush = Flush::Yes);

  const std::filesystem::path file_;
  mutable std::mutex mutex_;
  // The file that was read stays open: so its inode number can't be given to one of its successors.
  mutable Descriptor read_;
  mutable FileState state_;
  mutable std::shared_ptr<const IniFile> content_ = std::make_shared<IniFile>();
};

// The folder or file that a setting names, below the installation root unless it is absolute. Nothing for one that was
// absolute on the old system, "D:\Logs" or "\Logs": it leads nowhere here.
std::optional<std::filesystem::path> pathFromSetting(std::string_view text);
