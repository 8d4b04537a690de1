// Whose the notes in the slot are. The sensors don't tell it, only the way by which they have come there: so the owner
// is kept beside the operation record, and this rule takes him from one look at the slot to the next.
#pragma once

#include "device-control/recycler/data/bill_recycler.h"

enum class NoteOwner {
  Nobody,           // it is empty
  Bank,             // notes for an operator, or of a test that hasn't put them away
  PayoutCustomer,   // of the last payout; the present state says whether he could reach them
  PayInCustomer,    // of the active pay-in: refused, or not counted yet
  NextPayIn,        // put in before a pay-in has begun, or left there by a reset so that they can be counted again
  EarlierCustomer,  // given back to somebody who hasn't taken them
  Unclear,          // left by an earlier run of the service, or brought by the device itself
};

struct SlotStep {
  DEVICESTATUS::Position before, now;  // at the last look, and at this one
  int command = 0;                     // the XFS command that has moved notes or shutter since; 0: none
  bool leavesNotes = false;            // it was a reset, told to leave the notes in the slot
  bool payInActive = false;
  bool payoutWaits = false;    // by its present state nobody could reach the last payout
  bool customerTakes = false;  // he is at the open shutter with his payout, and may still drop a note
};
NoteOwner ownerAfter(NoteOwner was, const SlotStep& step);

// Of notes that an earlier run has left, by what the record holds.
NoteOwner ownerAtStart(const OPERATIONINFO& record);
