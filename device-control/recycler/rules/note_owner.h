// Whose the notes are that lie between the customer and the units. The sensors don't tell it, only the way by which
// they have come there.
//
// In the slot: `ownerAfter` takes the owner from one look to the next, and `CustomerPosition` of the front keeps him
// beside the operation record. In the escrow he follows from the pay-in's own list.
#pragma once

#include "device-control/recycler/data/bill_recycler.h"

enum class NoteOwner {
  Nobody,           // no note lies there
  Bank,             // notes for an operator, of a test that hasn't put them away, or of a payout found in the escrow
  PayoutCustomer,   // of the last payout; the present state says whether he could reach them
  PayInCustomer,    // of the active pay-in: refused, or not counted yet
  NextPayIn,        // put in before a pay-in has begun, or left there by a reset so that they can be counted again
  EarlierCustomer,  // given back to somebody who hasn't taken them
  Unclear,          // left by an earlier run of the service, or brought by the device itself
};

// The notes are from the cassettes: category 309 may tell of them, and no list of a pay-in does.
constexpr bool isFromCassettes(NoteOwner owner) {
  return owner == NoteOwner::PayoutCustomer || owner == NoteOwner::Bank;
}
// Of a pay-in in this state notes may still lie in the escrow.
constexpr bool isUnfinished(int cashInStatus) {
  return cashInStatus == kCashInActive || cashInStatus == kCashInUnknown;
}
// A list of a pay-in in this state may name them. One that isn't active has no part in what an earlier run has left,
// of a stored one no note is left, and of one that was given back only what its customer hasn't taken.
constexpr bool mayBePaidIn(NoteOwner owner, int cashInStatus) {
  if (owner == NoteOwner::Unclear) return cashInStatus == kCashInActive;
  if (owner == NoteOwner::NextPayIn && cashInStatus == kCashInRolledBack) return false;
  return owner == NoteOwner::Nobody || (!isFromCassettes(owner) && cashInStatus != kCashInOk);
}
constexpr bool mayBePayout(NoteOwner owner) {
  return owner == NoteOwner::PayoutCustomer || owner == NoteOwner::Unclear;
}

struct SlotStep {
  DEVICESTATUS::Position before, now;  // at the last look, and at this one
  int command = 0;                     // the XFS command that has moved notes or shutter since; 0: none
  bool leavesNotes = false;            // it was a reset, told to leave the notes in the slot
  bool payInActive = false;
  bool payoutWaits = false;    // by its present state nobody could reach the last payout
  bool customerTakes = false;  // he is at the open shutter with his payout, and may still drop a note
  bool payInGone = false;      // the last one was given back, and nothing was left behind the shut shutter since
};
NoteOwner ownerAfter(NoteOwner was, const SlotStep& step);

// Of notes that an earlier run has left, by what the record holds.
NoteOwner ownerAtStart(const OPERATIONINFO& record);

struct EscrowSigns {
  bool holdsNotes = false, payInActive = false;
  bool payInHasCounted = false;  // notes into it, told or not
};
NoteOwner ownerInEscrow(const EscrowSigns& signs);
