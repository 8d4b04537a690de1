// Whose the notes are that lie between the customer and the units. The sensors don't tell it, only the way by which
// they have come there.
//
// In the slot: `after` takes what is known of them from one look to the next, and `CustomerPosition` of the front keeps
// it beside the operation record. In the escrow he follows from the pay-in's own list.
#pragma once

#include "device-control/recycler/data/bill_recycler.h"

enum class NoteOwner {
  Nobody,           // no note lies there
  Bank,             // notes for an operator, of a test that hasn't put them away, or of a payout found in the escrow
  PayoutCustomer,   // of the last payout; the present state says whether he could reach them
  PayInCustomer,    // of the active pay-in: refused, or not counted yet
  NextPayIn,        // put in before a pay-in has begun, or only shown for its signature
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
// A list of a pay-in in this state may name them. None has a part in what an earlier run has left, of a stored one no
// note is left, and of one that was given back only what its customer hasn't taken. While it is active, others' notes
// may lie there if the slot stood open as it began.
constexpr bool mayBePaidIn(NoteOwner owner, int cashInStatus) {
  if (owner == NoteOwner::Unclear || isFromCassettes(owner)) return false;
  if (owner == NoteOwner::EarlierCustomer && cashInStatus == kCashInActive) return false;
  if (owner == NoteOwner::NextPayIn && (cashInStatus == kCashInRolledBack || cashInStatus == kCashInActive))
    return false;
  return owner == NoteOwner::Nobody || cashInStatus != kCashInOk;
}
constexpr bool mayBePayout(NoteOwner owner) {
  return owner == NoteOwner::PayoutCustomer || owner == NoteOwner::Unclear;
}

// The last payout, by the record. That forgets one that was put away as soon as the shutter opens for other notes.
inline bool mayWait(const OPERATIONINFO& record) {
  return record.presentState == kNotPresented && record.presented.amount != 0;
}

enum class Countable { Never, OnceLeftByReset, Now };

// What is known of the notes in the slot.
struct SlotNotes {
  NoteOwner owner = NoteOwner::Nobody;
  // By the next pay-in: only what was put in for it, and what an interrupted one has left. Of an empty slot it tells
  // whether a command may bring such notes back there.
  Countable countable = Countable::Never;
  bool isPayInGone = false;     // all was seen empty since notes of the last pay-in lay there
  bool isEscrowShared = false;  // a retract or reset may have left anybody's notes in the escrow
  DEVICESTATUS::Position slot{.shutter = kShutterUnknown, .status = kSlotUnknown};  // until the first look
};

struct SlotLook {
  DEVICESTATUS::Position slot;
  bool isEscrowEmpty = true;
  bool mayHoldPayIn = false;        // the escrow: see `mayFindPayIn`
  int payIn = kCashInOk;            // its state
  int command = 0;                  // the XFS command that has moved notes or shutter since the last look; 0: none
  bool leavesThem = false;          // it is a reset, which has left them in the slot on purpose
  bool payoutOnRecord = false;      // see `mayWait`
  bool retractsIntoEscrow = false;  // dwRetractToCSM 2
  bool customerTakes = false;       // he is at the open shutter with his payout, and may still drop a note
};
SlotNotes after(const SlotNotes& was, const SlotLook& look);

// Notes of the escrow may come to those of this owner in the slot. Whoever is given a payout there would get them, too,
// and whoever has put some in would be credited with others'. Only an interrupted pay-in may be counted together with
// them, and not where a retract may have left anybody's notes in the escrow.
bool mayGather(const SlotNotes& inSlot, int cashInStatus);

struct EscrowSigns {
  bool holdsNotes = false, payInActive = false;
  bool payInHasCounted = false;  // notes into it, told or not
};
NoteOwner ownerInEscrow(const EscrowSigns& signs);
