#include "device-control/recycler/movements/retracted_deposit.h"

#include "device-control/recycler/booking/cash_in_rules.h"
#include "device-control/support/vorn_trace.h"

RetractedDeposit::RetractedDeposit(const Context& context, bool intoUnits, bool ofPayIn)
    : context_(context), intoUnits_(intoUnits), ofPayIn_(ofPayIn) {
  constexpr std::uint32_t kListsEveryRetract = 0x4;  // of dwCompoundOptions
  const bool active =
      escrowOwner(context) != NoteOwner::Bank && context.units.record().access()->cashIn.status == kCashInActive;
  listsGain_ = active ? ofPayIn : (context.host.options.GetCompoundOptions() & kListsEveryRetract) != 0;
  if (!ofPayIn) abandon(context);
  const auto record = context.units.record().access();
  before_ = record->physicalUnits;
  if (active) doubtedInEscrow_ = context.state.levels.copy().doubted;
}

void RetractedDeposit::end(int result, const std::optional<NOTENUMBERLIST>& seen) {
  if (intoUnits_ ? !listsGain_ : !ofPayIn_) return;
  const auto places = context_.runner.notePlaces();
  if (result != 0 && (places.escrow == Notes::Some || places.path == Notes::Some)) return;
  // On their way into the retract box notes mostly don't pass the bill checker again: the counts knew them.
  auto doubted = context_.state.levels.copy().doubted;
  doubted.merge(notesLess(doubtedInEscrow_, doubted));

  const auto& options = context_.host.options;
  const auto record = context_.units.record().access();
  const bool isActive = record->cashIn.status == kCashInActive, listsSeen = !intoUnits_ && seen;
  const auto found = listsSeen ? *seen : notesGained(*record, before_);
  const bool isWhole = notesLess(record->cashIn.notes, found).empty();
  // Somebody has taken notes out of the escrow before: the list stays as the proof of what was given.
  if (found.empty() && intoUnits_ && !isWhole) return;  // whoever has asked for the retract sees that by the units
  if ((found.empty() && !intoUnits_) || (isActive && !isWhole)) {
    if (isActive) {
      record->cashIn.status = kCashInUnknown;
      record.commit();
    }
    return;
  }
  // So does the list of a pay-in that is over when others' notes are among these, and that of an unclear one when some
  // of its own are missing.
  if (!intoUnits_ && !isActive) {
    const auto others = notesLess(found, record->cashIn.notes);
    if (others.total() != others.countOf(0) || (record->cashIn.status == kCashInUnknown && !isWhole)) return;
  }
  UpdateCashInNotesFromUnits(*record, before_, doubted,
                             {.showsDoubted = options.GetCashInStatusWithP6() != 0,
                              .unknownAreRefused = options.IsUpdateUnknownNoteToRefused()});
  if (listsSeen) {
    TraceAlways(context_.facts.form().codes == 128 ? "CMarsk::_RetractFromCSMex" : "CMarsk::_RetractFromCSM",
                ">>>>>> Update Cash In Status <<<<<<");
    record->cashIn.notes = *seen;
  }
  const PutAway notes{.event = PutAway::Event::Listed, .intoUnits = !listsSeen};
  if (const auto state = payInStateAfter(record->cashIn, notes); state && result == 0) record->cashIn.status = *state;
  record.commit();
}

NoteOwner RetractedDeposit::escrowOwner(const Context& context) {
  const auto& escrow = context.state.cashIn;
  return ownerInEscrow({.holdsNotes = context.runner.notePlaces().escrow == Notes::Some,
                        .payInActive = context.units.record().access()->cashIn.status == kCashInActive,
                        .payInHasCounted = !escrow.accepted.empty() || escrow.hasUntold});
}

void RetractedDeposit::abandon(const Context& context) {
  const auto record = context.units.record().access();
  const auto& escrow = context.state.cashIn;
  const auto state = payInStateAfter(record->cashIn, {.event = PutAway::Event::TakenAlong});
  if (!state || (escrow.accepted.empty() && !escrow.hasUntold)) return;
  TraceError("CMarsk::Reject", "The notes of the active cash-in leave the escrow: its state is unknown");
  record->cashIn.status = *state;
  context.state.cashInOpen = false;
  record.commit();
}
