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
    case xfs::kCimRetract:
    case xfs::kCdmReset:
    case xfs::kCimReset:
      if (step.payInGone) return NoteOwner::Bank;
      return step.payoutOnRecord ? NoteOwner::Unclear : NoteOwner::EarlierCustomer;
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
  const auto owner = was == NoteOwner::Nobody || isPayInBack ? ownerOfNew(step) : was;
  if (step.payInActive && (owner == NoteOwner::NextPayIn || step.isLeftToCount)) return NoteOwner::PayInCustomer;
  if (owner == NoteOwner::PayInCustomer && !step.payInActive) return NoteOwner::EarlierCustomer;
  return owner;
}

NoteOwner ownerAtStart(const OPERATIONINFO& record) {
  return mayWait(record) ? NoteOwner::PayoutCustomer : NoteOwner::Unclear;
}

bool mayGather(NoteOwner inSlot, int cashInStatus, bool payInGone) {
  const bool holdsPayIn = !payInGone && cashInStatus != kCashInOk && cashInStatus != kCashInRolledBack;
  if (inSlot == NoteOwner::PayoutCustomer) return false;
  if (inSlot == NoteOwner::Bank) return !holdsPayIn;
  const bool isPaidIn = inSlot == NoteOwner::NextPayIn || inSlot == NoteOwner::PayInCustomer;
  return !isPaidIn || (holdsPayIn && isUnfinished(cashInStatus));
}

// A payout, test or reject that was cut off may have left its notes there, also during a pay-in.
NoteOwner ownerInEscrow(const EscrowSigns& signs) {
  if (!signs.holdsNotes) return NoteOwner::Nobody;
  if (!signs.payInActive) return NoteOwner::Unclear;
  return signs.payInHasCounted ? NoteOwner::PayInCustomer : NoteOwner::Bank;
}
