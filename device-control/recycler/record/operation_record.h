// The one operation record of the recycler and the file behind it. Everything that must survive a restart is in
// there; nobody keeps a copy.
//
// Whoever reads or changes the record holds an Access, and with it the record lock. It is short: no device command
// runs while it is held. A change counts from its commit on; a change that belongs together is one commit.
#pragma once

#include <filesystem>
#include <memory>
#include <mutex>

#include "device-control/recycler/data/records.h"
#include "device-control/support/shared_memory_file.h"

class OperationRecord {
 public:
  explicit OperationRecord(const std::filesystem::path& folder);

  enum class Load {
    kKept,
    kNew,          // `isNew`: the device may still have the counts of another terminal
    kDamaged,      // begun anew; the counts come back from the device
    kUnavailable,  // the file can't be used: nothing would survive
  };
  Load load();

  class Access {
   public:
    OPERATIONINFO* operator->() const { return &record_; }
    OPERATIONINFO& operator*() const { return record_; }
    // False, with a line in the trace: the file still holds the older record. Whoever is about to move notes stops
    // then; once they have moved, the record in memory is the best that is known.
    bool commit() const { return file_.Flush(0); }
    // Writes also what hasn't changed, so that a full disk shows before notes move and not after.
    [[nodiscard]] bool commitBeforeMoving() const { return file_.rewrite(0); }

   private:
    friend OperationRecord;
    Access(std::mutex& mutex, OPERATIONINFO& record, CSharedMemoryFile& file)
        : lock_(mutex), record_(record), file_(file) {}
    std::unique_lock<std::mutex> lock_;
    OPERATIONINFO& record_;
    CSharedMemoryFile& file_;
  };
  Access access() { return {mutex_, *record_, file_}; }

 private:
  std::mutex mutex_;
  const std::uintmax_t lengthFound_;  // of the file, before it was filled up
  CSharedMemoryFile file_;
  std::unique_ptr<OPERATIONINFO> memory_;  // in place of a file that can't be used
  OPERATIONINFO* record_;
};
