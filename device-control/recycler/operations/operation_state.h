// What the operations of the recycler remember between each other. Status requests read along, so all is atomic but
// for what only operations behind the gate touch.
#pragma once

#include <atomic>

#include "device-control/recycler/record/info_files.h"

struct OperationState {
  // Bits of `recovery`.
  static constexpr unsigned kConfigured = 0x02;     // after an initialise or exchange
  static constexpr unsigned kOutOfPosition = 0x08;  // the device stands outside its housing

  std::atomic<unsigned> recovery = 0;
  std::atomic<bool> initialiseRequired = true;
  std::atomic<bool> fullInitialise = false;  // the next initialise also looks for forgeries
  std::atomic<bool> dispensing = false;      // until the next Ready or command of the dispenser
  std::atomic<bool> opensShutter = false;    // an open that the terminal asked for, or one that succeeded

  // Behind the gate.
  bool dispensePrepared = false;
  InfoFiles::Counts lastDispensed{};  // not presented yet
};
