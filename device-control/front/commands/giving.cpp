#include "device-control/front/commands/giving.h"

#include "device-control/recycler/units/rule_options.h"
#include "device-control/support/xfs_codes.h"

namespace {

// What an earlier run has left may be more than the record tells, such as a later bundle.
bool isAllTold(const FrontParts& parts, NoteOwner owner, PresentState before) {
  return owner == NoteOwner::PayoutCustomer || (before == kPresented && !parts.options.GetEnableSubDispense());
}

bool refuseToOpen() {
  TraceError("CQelVornDev::Execute", "The operation record can't be written: the shutter stays closed");
  return false;
}

// Should the process end meanwhile, the record must not say that the customer has nothing of it.
bool expectPresented(const FrontParts& parts, NoteOwner owner) {
  const auto before = static_cast<PresentState>(int{parts.view.now().record->presentState});
  if ((before == kPresented && isAllTold(parts, owner, before)) ||
      parts.recycler.SetPresentStatus(unclearPresent(parts.options), false))
    return true;
  parts.recycler.SetPresentStatus(before, false);
  return refuseToOpen();
}

}  // namespace

bool expectGiven(const FrontParts& parts, NoteOwner owner) {
  if (mayBePayout(owner) && !expectPresented(parts, owner)) return false;
  const bool retractsIntoUnits = !parts.options.IsRetractToCSM() && !parts.options.IsRetractToCSMMode2();
  if (retractsIntoUnits) return true;
  const auto picture = parts.view.now();
  auto notes = parts.position.toPutAway(picture);
  notes.event = PutAway::Event::GivenOut;
  const auto state = payInStateAfter(picture.record->cashIn, notes);
  if (!state || parts.recycler.SetCashInStatus(*state, xfs::kCimRetract)) return true;
  parts.recycler.SetCashInStatus(static_cast<CashInState>(int{picture.record->cashIn.status}), xfs::kCimRetract);
  return refuseToOpen();
}

bool isTakenBack(const FrontParts& parts, int result) {
  return result != 0 && parts.options.GetAutoRetract() == 1 && isEmpty(parts.view.now().status.output);
}

void tellPresented(const FrontParts& parts, NoteOwner owner, PresentState before) {
  parts.recycler.SetPresentStatus(isAllTold(parts, owner, before) ? kPresented : unclearPresent(parts.options), false);
}

// What the customer has had within reach before, an earlier bundle or these notes, isn't denied again. Nor is what an
// earlier run has left: only a count could tell whether he has caught some.
void tellOutOfReach(const FrontParts& parts, NoteOwner owner, PresentState before) {
  if (before == kNotPresented && owner != NoteOwner::Unclear) parts.recycler.SetPresentStatus(kNotPresented, false);
}

int presentNotes(const FrontParts& parts, bool isPayout) {
  constexpr auto kTag = "CQelVornDev::OnCdmPresent";
  auto owner = parts.position.owner();
  if (isPayout && owner == NoteOwner::Nobody) owner = NoteOwner::PayoutCustomer;  // whatever the sensors show
  const auto seen = parts.view.now();
  const auto before = static_cast<PresentState>(int{seen.record->presentState});
  // Not that of `expectPutAway`: behind `expectGiven` a payout counts as reached, and its notes as perhaps a pay-in's.
  const PutAwayDue due{seen, !isPayout && mayHoldUncounted(parts, seen)};
  const bool mayTakeBack = parts.options.GetAutoRetract() == 1;
  if (!expectGiven(parts, owner)) return xfs::kInternalError;
  if (mayTakeBack) expectPutAway(parts);
  const int result = parts.recycler.Present();
  const auto picture = parts.view.refresh();
  if (mayTakeBack) settlePutAway(parts, due);
  if (isTakenBack(parts, result)) return result;  // the recycler has settled what the customer may have of a payout
  if (result == 0 || result == xfs::kPresentItemsLeft) {
    TraceNormal(kTag, "Items have been presented");
    parts.events.attach(kNotesPresented);
    // Shut in again, and the automatic retract has failed, too: it stays unclear until the notes are counted.
    const bool isLeftBehind = result != 0 && parts.options.GetAutoRetract() == 1;
    if (mayBePayout(owner) && !isLeftBehind) tellPresented(parts, owner, before);
    parts.position.presented();
    return result;
  }
  TraceError(kTag, "Failed to Present with return %d", result);
  if (picture.status.output.shutter == kShutterOpen) parts.position.watch(owner);
  const bool outOfReach = result != xfs::kPresentUnknown &&
                          (picture.status.output.shutter == kShutterClosed || result == xfs::kPresentNoItems);
  if (outOfReach) tellOutOfReach(parts, owner, before);
  return result;
}
