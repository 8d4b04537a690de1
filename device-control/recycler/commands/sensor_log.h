// Traces what has changed between two sensor records, by the names that the sensors have in the device's manuals.
#pragma once

#include <mutex>

#include "device-control/recycler/data/host.h"
#include "device-control/recycler/data/reply_view.h"

class SensorLog {
 public:
  explicit SensorLog(Host& host) : host_(host) {}
  void note(const SensorRecord& now);  // the first one of a process is compared with zeros

 private:
  Host& host_;
  std::mutex mutex_;
  SensorRecord last_;
};
