#include "device-control/recycler/rules/note_owner.h"

#include "device-control/support/xfs_codes.h"

namespace {

constexpr int kCimCreateSignature = 1316;

// Of notes that lie where none were at the last look. What no command has brought there somebody has put in, if he
// could.
NoteOwner ownerOfNew(const SlotStep& step) {
  switch (step.command) {
    case xfs::kCdmDispense: return NoteOwner::PayoutCustomer;
    case xfs::kCimCashIn: return NoteOwner::PayInCustomer;
    case xfs::kCdmTestCashUnits:
    case xfs::kCimReplenish: return NoteOwner::Bank;
    case xfs::kCdmRetract:
    case xfs::kCimRetract: return step.payInGone ? NoteOwner::Bank : NoteOwner::EarlierCustomer;
    case xfs::kCimRollBack:
    case kCimCreateSignature: return NoteOwner::EarlierCustomer;
    default: break;
  }
  const bool wasWithinReach = step.before.shutter != kShutterClosed || step.now.shutter != kShutterClosed;
  return wasWithinReach ? NoteOwner::NextPayIn : NoteOwner::Unclear;
}

}  // namespace

NoteOwner ownerAfter(NoteOwner was, const SlotStep& step) {
  if (step.now.status == kSlotUnknown) return was;
  if (isEmpty(step.now)) return step.customerTakes ? NoteOwner::PayoutCustomer : NoteOwner::Nobody;
  // A payout's customer may still stand there: what comes into the empty slot is his who has paid it in.
  const bool isPayInBack = step.command == xfs::kCimRollBack && isEmpty(step.before);
  auto owner = was == NoteOwner::Nobody || isPayInBack ? ownerOfNew(step) : was;
  if (step.leavesNotes && !(owner == NoteOwner::PayoutCustomer && step.payoutWaits)) owner = NoteOwner::NextPayIn;
  if (owner == NoteOwner::NextPayIn && step.payInActive) return NoteOwner::PayInCustomer;
  if (owner == NoteOwner::PayInCustomer && !step.payInActive) return NoteOwner::EarlierCustomer;
  return owner;
}

// The record forgets a payout that was put away as soon as the shutter opens for other notes.
NoteOwner ownerAtStart(const OPERATIONINFO& record) {
  const bool payoutWaits = record.presentState == kNotPresented && record.presented.amount != 0;
  return payoutWaits ? NoteOwner::PayoutCustomer : NoteOwner::Unclear;
}

// A payout, test or reject that was cut off may have left its notes there, also during a pay-in.
NoteOwner ownerInEscrow(const EscrowSigns& signs) {
  if (!signs.holdsNotes) return NoteOwner::Nobody;
  if (!signs.payInActive) return NoteOwner::Unclear;
  return signs.payInHasCounted ? NoteOwner::PayInCustomer : NoteOwner::Bank;
}
