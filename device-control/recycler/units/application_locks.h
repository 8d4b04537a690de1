// An application may lock a logical unit against use. The locks stand in the logical tables, and so survive a restart.
// A lock holds only while its unit keeps the type and the value that it was locked with: this class remembers those,
// also across tables that are mapped anew. The caller holds the record lock.
#pragma once

#include <array>

#include "device-control/recycler/data/bill_recycler.h"

class ApplicationLocks {
 public:
  explicit ApplicationLocks(bool inUse) : inUse_(inUse) {}  // dwUseAppLock

  void load(OPERATIONINFO& record);
  // The locks of a request, which is a table of that service. A recycling unit is locked on both sides.
  void set(Service service, const LogicalUnits& request, OPERATIONINFO& record);
  // After tables were mapped anew or their units have changed: each unit that is still the same has its lock.
  void restore(OPERATIONINFO& record);
  void clear(OPERATIONINFO& record);

 private:
  struct Lock {
    std::int64_t type = 0, value = 0;
    bool locked = false;
  };
  Lock& shadowOf(Service service, std::size_t place) { return shadow_[service == Service::Cdm][place]; }
  void put(Service service, std::size_t place, bool locked, OPERATIONINFO& record);
  void share(Service service, std::size_t place, OPERATIONINFO& record);

  const bool inUse_;
  std::array<std::array<Lock, kUnits>, 2> shadow_{};
};

// The bits of the inhibit mask that the locks of both tables ask for.
int lockedBits(const OPERATIONINFO& record);
