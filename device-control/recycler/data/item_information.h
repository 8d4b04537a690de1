// The notes of the last operation with their serial numbers. Each operation that moves notes empties it first; whoever
// reads the serial numbers fills it. Any thread may ask.
#pragma once

#include <mutex>
#include <string>

#include "device-control/recycler/data/level_lists.h"

class ItemInformation {
 public:
  struct Item {
    int noteId;
    std::string serialNumber;  // empty: it wasn't read
  };
  using Items = ByLevel<Item>;

  void set(Items items) {
    const std::lock_guard lock(mutex_);
    items_ = std::move(items);
  }
  void clear() { set({}); }
  Items copy() const {
    const std::lock_guard lock(mutex_);
    return items_;
  }

 private:
  mutable std::mutex mutex_;
  Items items_;
};
