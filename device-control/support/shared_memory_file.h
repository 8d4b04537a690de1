// Records of the recycler that survive restarts, kills and power cuts: one file for each of the two slots.
//
// A record is a copy in memory that its user changes freely. Flush replaces the whole file, so after a kill it holds
// the last flushed state or, when that was just being written, the one before: never a mixture.
#pragma once

#include <array>
#include <filesystem>
#include <span>
#include <string>
#include <string_view>

#include "platform/bytes.h"
#include "platform/files.h"

class CSharedMemoryFile {
 public:
  explicit CSharedMemoryFile(std::filesystem::path folder) : folder_(std::move(folder)) {}  // ConfigDir
  ~CSharedMemoryFile();
  CSharedMemoryFile(const CSharedMemoryFile&) = delete;
  CSharedMemoryFile& operator=(const CSharedMemoryFile&) = delete;

  // The record in NAME.dat, for the life of this object. Empty, with an error line, when the file can't be read or
  // made, or when somebody else has it open: two copies would overwrite each other's counts.
  // A missing file is made at once, of zeros that `begin` may fill in; a shorter one is filled up, a longer one keeps
  // its tail.
  std::span<Byte> Open(std::string_view name, std::size_t size, int slot, void (*begin)(Byte* record) = nullptr);

  // Slot 0 or 1, or 2 for both; 1 when all that is open stands on the disk. Writes nothing when nothing has changed.
  // The caller holds the lock that guards the record, else it could commit half a change.
  int Flush(int slot);
  // Slot 0 or 1, also when nothing has changed. False also when the disk has no room for one more such record.
  bool rewrite(int slot) const;

 private:
  struct Slot {
    std::filesystem::path file;  // empty: not open
    std::string content;         // the whole file, the record at its start
    Descriptor lock;
  };

  static bool isDone(const Slot& slot, const std::error_code& error);  // an error leaves a line in the trace

  const std::filesystem::path folder_;
  std::array<Slot, 2> slots_;
};
