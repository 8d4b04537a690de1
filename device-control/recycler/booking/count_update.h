// Books an operation reply: the contents that the device reports become the counts of the physical units.
#pragma once

#include "device-control/recycler/booking/stand_in_cassette.h"
#include "device-control/recycler/data/reply_view.h"

// What bookings remember between each other, as long as the process lives.
struct BookingState {
  StandInCassette standIn;
  bool lastWasReject = false;  // then what comes into a shared reject unit doesn't count as retracted
};

// Cassettes take the device's figures as they are. The other units keep running counters, so for them the growth
// since the last booking counts. Missing units stay as they were.
void bookCounts(OPERATIONINFO& record, const OperationReply& reply, const Movement& movement,
                const CountOptions& options, BookingState& state);
