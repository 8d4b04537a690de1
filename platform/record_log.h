// The log of the frames that are exchanged with a device; docs/record-log.md shows its files.
//
// A log is a set of files that begin with its name. Each type of record has a file there; types may share one.
#pragma once

#include <cstddef>
#include <filesystem>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <thread>

#include "platform/bytes.h"
#include "platform/local_time.h"

class RecordLog {
 public:
  static constexpr int kWithoutLimit = -1;

  struct Rules {
    std::string set;  // "Marsk"
    std::filesystem::path folder;
    int daysKept = kWithoutLimit;
    int fullSize = kWithoutLimit;   // MiB; a larger file is put aside and a new one begins
    int fullFiles = kWithoutLimit;  // how many of those are kept
    bool sealed = false;            // bytes only enciphered, under keys/record-log.key
    std::filesystem::path backupFolder{};
    int backupDays = 0;  // from 1 on, old files go there for so many days more
  };
  struct Type {
    char letter = 'C';
    std::string file;
    std::string tag;        // tells the types in one file apart
    std::string extension;  // other than "log": pictures and the like, one file for each record
  };
  struct Record {
    char type = 'C';
    std::string_view transfer{};   // "CONTROL", "BULK"
    std::string_view direction{};  // "SEND", "RECEIVE"
    std::span<const Byte> bytes;
    std::size_t headSize = 0;  // the part of them that a picture doesn't have
    std::string_view name{};
  };
  using Clock = std::function<LocalTime()>;

  explicit RecordLog(Rules rules, Clock clock = LocalTime::now);

  void define(Type type);  // a letter defined before gets the new meaning
  bool defines(char letter) const;

  // One write on a file opened for append, so that processes share it without torn records. False: the type isn't
  // defined, or the disk refused.
  bool write(const Record& record) noexcept;

 private:
  std::optional<Type> typeOf(char letter) const;
  void followDay(std::chrono::sys_days today);

  Rules rules_;
  const Clock clock_;
  const std::optional<std::string> key_;

  mutable std::mutex mutex_;
  std::map<char, Type> types_;
  std::chrono::sys_days day_;
  std::jthread cleaner_;  // removes old files, so that no caller waits for it
};
