#include "device-control/recycler/rules/pay_in_state.h"

#include <algorithm>

namespace {

// Kind by kind. Notes that were refused because nobody knows them may come on top.
bool isGainOf(const CashInStatus& payIn, const NOTENUMBERLIST& gained) {
  const auto& listed = payIn.notes;
  const auto unlisted = gained.total() - listed.total();
  return !gained.empty() && unlisted >= 0 && unlisted <= payIn.refused &&
         unlisted == gained.countOf(0) - listed.countOf(0) && std::ranges::all_of(listed, [&](const auto& note) {
           return note.usNoteID == 0 || gained.countOf(note.usNoteID) == listed.countOf(note.usNoteID);
         });
}

// No pay-in that is over has a part in them: its own are gone, or were retracted into the escrow (dwRetractToCSM 2).
bool areNextCustomers(const PutAway& notes) {
  return notes.owner == NoteOwner::NextPayIn && (notes.isPayInGone || notes.inEscrow);
}

bool mayBeGivenBack(const PutAway& notes) {
  return notes.owner != NoteOwner::Nobody && !isFromCassettes(notes.owner) && !areNextCustomers(notes);
}

}  // namespace

// Without a list, notes in the escrow may as well be those of a payout that couldn't be put away.
bool mayFindPayIn(const CashInStatus& payIn, const PutAway& notes) {
  const bool isActive = payIn.status == kCashInActive;
  if (!notes.inSlot && notes.inEscrow) return isActive || (isUnfinished(payIn.status) && !payIn.notes.empty());
  return mayBePaidIn(notes.owner, payIn.status) && (isActive || !areNextCustomers(notes));
}

std::optional<CashInState> payInStateAfter(const CashInStatus& payIn, const PutAway& notes) {
  const int was = payIn.status;
  const bool isActive = was == kCashInActive;
  const auto when = [](bool changes, CashInState state) { return changes ? std::optional(state) : std::nullopt; };
  switch (notes.event) {
    case PutAway::Event::Due: return when(was == kCashInRolledBack && mayBeGivenBack(notes), kCashInUnknown);
    case PutAway::Event::GivenOut: return when(was == kCashInRetracted && mayBeGivenBack(notes), kCashInUnknown);
    case PutAway::Event::TakenAlong: return when(isActive, kCashInUnknown);
    // An active one is ended by the command that has asked for the retract.
    case PutAway::Event::Listed: return when(!isActive || !notes.intoUnits, kCashInRetracted);
    case PutAway::Event::RetractedByDispenser:
      if (!isActive) return {};
      break;
    case PutAway::Event::FoundNothing:  // but a forced one may have told that as retracted
      if (!isActive && notes.owner == NoteOwner::Nobody) return static_cast<CashInState>(was);
      break;
    case PutAway::Event::Retracted: break;
  }

  const bool isFound = mayFindPayIn(payIn, notes);
  // The list of an active one is made of the retract itself, any other one is that of the last count.
  if (isActive) return notes.worked && isFound ? kCashInRetracted : kCashInUnknown;
  // After a crash its notes lie in the escrow, and those that were refused in the slot.
  const bool isInterrupted = was == kCashInUnknown && notes.inEscrow && !isFromCassettes(notes.owner);
  if (!isFound && !isInterrupted) return {};
  return notes.worked && (notes.isListed || isGainOf(payIn, notes.gained)) ? kCashInRetracted : kCashInUnknown;
}
