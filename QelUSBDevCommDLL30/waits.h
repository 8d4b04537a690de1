// The waits that no setting reaches. Tests shorten them.
#pragma once

#include <chrono>

#include "platform/deadline.h"

struct Waits {
  using Time = std::chrono::milliseconds;

  Time betweenTries{100};          // also between two looks for a device that left
  Time resynchronisation{10'000};  // for the device's last sequence id, before the first command
  Time uncollected{5'000};         // for an answer that still lies in the device
  Time restOfAnswer{5'000};        // once the device has ended a transfer in the middle of its answer
  Time rightAnswer{1'000};         // behind that to an earlier command, where no ids are checked
  Time driverError{5'000};         // before a recovery step, while an answer is asked for again
  Time shutterLeft{1'000};         // the shutter's endpoint resets itself
  Time shutterReset{5'000};        // on top of its reset time
  Time endpointReset{3'000};       // on top of the device's reset time
  Time endpointReturn{10'000};     // for the device to come back after it

  // The serial shutter.
  Time betweenBytes{100};      // of one frame
  Time shutterReply{2'000};    // to a frame, ACK or ENQ
  Time shutterSend{5'000};     // for a command to be acknowledged
  Time onlineTest{10'000};     // for its answer
  Time shutterAnswer{80'000};  // for all others
};
inline Waits waits;
