#include "device-control/recycler/data/unknown_notes.h"

bool UnknownNotes::areDetected() const {
  const std::lock_guard lock(mutex_);
  return detected_;
}

void UnknownNotes::detect() {
  const std::lock_guard lock(mutex_);
  detected_ = true;
  ++detections_;
  options_.SetUnknownDetected(1);
}

unsigned UnknownNotes::mark() const {
  const std::lock_guard lock(mutex_);
  return detections_;
}

void UnknownNotes::forget(unsigned mark) {
  const std::lock_guard lock(mutex_);
  if (!detected_ || mark != detections_) return;
  detected_ = false;
  if (options_.GetDeviceStopIfUnknownDetected4RT() == 1) options_.SetUnknownDetected(0);
}
