// The settings of a device model, in section CONFIG of its file. A model lists its keys once; members bear their names:
//
//   void keys(IniKeys& ini) override { ini("TRACE_LOG", TRACE_LOG); ... }
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/ini_file.h"

// Moves one value after another between a settings object and its file.
class IniKeys {
 public:
  enum class Direction { Load, Save };

  IniKeys(IniFile& file, Direction direction) : file_(file), direction_(direction) {}

  // A number is cut to the width of its member; without its key it is `usual`, or 0. A missing text is empty.
  void operator()(std::string_view key, std::uint8_t& number, std::uint8_t usual = 0);
  void operator()(std::string_view key, std::uint16_t& number);
  void operator()(std::string_view key, std::int32_t& number);
  void operator()(std::string_view key, std::string& text);

  // A key that the installation sets: it is loaded, and saving leaves it as it is in the file.
  template <class Value, class... Usual>
  void readOnly(std::string_view key, Value& value, Usual... usual) {
    if (direction_ == Direction::Load) (*this)(key, value, usual...);
  }

  // The four keys from WORD_LOG_LOG_PATH to WORD_LOG_BACKUP_DAYS: where a unit's logs lie, and for how long.
  void logFolders(const std::string& word, std::string& path, std::string& days, std::string& backupPath,
                  std::string& backupDays);

  bool ok() const { return ok_; }

 private:
  template <class Number>
  void move(std::string_view key, Number& number, Number usual = 0);

  IniFile& file_;
  const Direction direction_;
  bool ok_ = true;
};

class ModelSettings {
 public:
  virtual ~ModelSettings() = default;
  virtual int LoadIni(const std::string& file);  // 1; a missing file or key leaves the usual values
  virtual int SaveIni(const std::string& file);  // 0 when a value could not be written; the others are

 protected:
  virtual void keys(IniKeys& ini) = 0;
};
