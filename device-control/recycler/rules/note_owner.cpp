#include "device-control/recycler/rules/note_owner.h"

#include "device-control/support/xfs_codes.h"

namespace {

constexpr int kCimCreateSignature = 1316;

// Of notes that lie where none were at the last look. What no command has brought there somebody has put in, if he
// could.
NoteOwner ownerOfNew(const SlotNotes& was, const SlotLook& look) {
  switch (look.command) {
    case xfs::kCdmDispense: return NoteOwner::PayoutCustomer;
    case xfs::kCimCashIn: return NoteOwner::PayInCustomer;
    case xfs::kCdmTestCashUnits:
    case xfs::kCimReplenish: return NoteOwner::Bank;
    case xfs::kCdmRetract:
    case xfs::kCimRetract:
    case xfs::kCdmReset:
    case xfs::kCimReset:
      if (was.isEscrowShared) return NoteOwner::Unclear;
      if (was.isPayInGone) return NoteOwner::Bank;
      return look.payoutOnRecord ? NoteOwner::Unclear : NoteOwner::EarlierCustomer;
    case xfs::kCimRollBack: return NoteOwner::EarlierCustomer;
    case kCimCreateSignature: return NoteOwner::NextPayIn;
    default: break;
  }
  const bool wasWithinReach = was.slot.shutter != kShutterClosed || look.slot.shutter != kShutterClosed;
  return wasWithinReach ? NoteOwner::NextPayIn : NoteOwner::Unclear;
}

NoteOwner ownerAfter(const SlotNotes& was, const SlotLook& look) {
  if (isEmpty(look.slot)) return look.customerTakes ? NoteOwner::PayoutCustomer : NoteOwner::Nobody;
  // An earlier run has left them.
  if (was.slot.status == kSlotUnknown) return look.payoutOnRecord ? NoteOwner::PayoutCustomer : NoteOwner::Unclear;
  // A payout's customer may still stand there: what comes into the empty slot is his who has paid it in.
  const bool isPayInBack = look.command == xfs::kCimRollBack && isEmpty(was.slot);
  const bool isNew = was.owner == NoteOwner::Nobody || isPayInBack;
  const auto owner = isNew ? ownerOfNew(was, look) : was.owner;
  const bool payInActive = look.payIn == kCashInActive;
  if (payInActive && (isNew ? owner == NoteOwner::NextPayIn : was.countable == Countable::Now))
    return NoteOwner::PayInCustomer;
  if (owner == NoteOwner::PayInCustomer && !payInActive) return NoteOwner::EarlierCustomer;
  return owner;
}

Countable countableAfter(const SlotNotes& was, const SlotLook& look, NoteOwner owner) {
  if (isEmpty(look.slot)) return look.mayHoldPayIn ? Countable::OnceLeftByReset : Countable::Never;
  if (owner == NoteOwner::NextPayIn) {  // but for a note that somebody has only shown
    const bool wasShown = was.owner == NoteOwner::NextPayIn && was.countable == Countable::Never;
    return wasShown || look.command == kCimCreateSignature ? Countable::Never : Countable::Now;
  }
  if (owner == NoteOwner::PayInCustomer) return Countable::OnceLeftByReset;
  const bool wasInterrupted = look.payIn == kCashInUnknown || look.payIn == kCashInReset;
  const bool wasRead = look.command == kCimCreateSignature;  // with them, perhaps, a note that was only shown
  if (owner != NoteOwner::EarlierCustomer || !wasInterrupted || wasRead) return Countable::Never;
  if (!look.leavesThem || was.countable == Countable::Never) return was.countable;
  return look.payoutOnRecord ? Countable::Never : Countable::Now;  // it may have come along
}

}  // namespace

SlotNotes after(const SlotNotes& was, const SlotLook& look) {
  if (look.slot.status == kSlotUnknown) return was;
  const auto owner = ownerAfter(was, look);
  const bool isAllEmpty = isEmpty(look.slot) && look.slot.shutter == kShutterClosed && look.isEscrowEmpty &&
                          look.slot.transportStatus == kPathEmpty;
  const bool mayBePayIns =
      owner == NoteOwner::PayInCustomer || owner == NoteOwner::EarlierCustomer || owner == NoteOwner::Unclear;
  const bool isFirst = was.slot.status == kSlotUnknown;  // an earlier run may have retracted some
  const bool takesBack =
      look.command == xfs::kCdmRetract || look.command == xfs::kCimRetract || look.command == xfs::kCimReset;
  // One that was refused has left the pay-in active, and its notes where they were.
  const bool areLaidThere = takesBack && !isEmpty(was.slot) && look.payIn != kCashInActive;
  const bool mayShareEscrow = was.isEscrowShared || isFirst || areLaidThere || look.payIn == kCashInRetracted;
  return {.owner = owner,
          .countable = countableAfter(was, look, owner),
          .isPayInGone = isAllEmpty || (was.isPayInGone && !mayBePayIns),
          .isEscrowShared = look.retractsIntoEscrow && !look.isEscrowEmpty && mayShareEscrow,
          .slot = look.slot};
}

bool mayGather(const SlotNotes& inSlot, int cashInStatus) {
  const auto owner = inSlot.owner;
  const bool holdsPayIn = !inSlot.isPayInGone && cashInStatus != kCashInOk && cashInStatus != kCashInRolledBack;
  if (owner == NoteOwner::PayoutCustomer) return false;
  if (owner == NoteOwner::Bank) return !holdsPayIn;
  const bool isPaidIn = owner == NoteOwner::NextPayIn || owner == NoteOwner::PayInCustomer;
  return !isPaidIn || (holdsPayIn && isUnfinished(cashInStatus) && !inSlot.isEscrowShared);
}

// A payout, test or reject that was cut off may have left its notes there, also during a pay-in.
NoteOwner ownerInEscrow(const EscrowSigns& signs) {
  if (!signs.holdsNotes) return NoteOwner::Nobody;
  if (!signs.payInActive) return NoteOwner::Unclear;
  return signs.payInHasCounted ? NoteOwner::PayInCustomer : NoteOwner::Bank;
}
