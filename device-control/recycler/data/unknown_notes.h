// Notes that a retract found and nobody could name. With dwDeviceStopIfUnknownDetected4RT they stay in the escrow and
// stop the device, also across a restart, until a status poll sees that an operator has taken them out.
//
//   const auto mark = unknownNotes.mark();
//   if (the sensors, read now, show an empty escrow) unknownNotes.forget(mark);
#pragma once

#include <mutex>

#include "device-control/config/qel_vorn_property.h"

class UnknownNotes {
 public:
  explicit UnknownNotes(CQelVornProperty& options) : options_(options), detected_(options.IsUnknownDetected()) {}

  bool areDetected() const;
  bool stopDevice() const { return areDetected() && options_.GetDeviceStopIfUnknownDetected4RT() == 1; }
  void detect();

  // Sensors that were read before the notes came say nothing about them: what is detected after the mark stays.
  unsigned mark() const;
  void forget(unsigned mark);

 private:
  CQelVornProperty& options_;
  mutable std::mutex mutex_;  // guards what follows, and keeps the setting in step with it
  bool detected_;
  unsigned detections_ = 0;
};
