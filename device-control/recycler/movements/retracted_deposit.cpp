#include "device-control/recycler/movements/retracted_deposit.h"

#include "device-control/recycler/booking/cash_in_rules.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

RetractedDeposit::RetractedDeposit(const Context& context, bool intoUnits) : context_(context), intoUnits_(intoUnits) {
  constexpr std::uint32_t kListsEveryRetract = 0x4;  // of dwCompoundOptions
  const auto& options = context.host.options;
  const auto command = options.GetCurrentCommand();
  // These leave a pay-in active: the bank's notes in its list would be credited to the customer.
  const bool ownNotes =
      command == xfs::kCdmDispense || command == xfs::kCdmPresent || command == xfs::kCdmTestCashUnits;
  const bool othersNotes = findsOthersNotes(context);
  const bool active = !othersNotes && context.units.record().access()->cashIn.status == kCashInActive;
  listsGain_ = active ? !ownNotes : (options.GetCompoundOptions() & kListsEveryRetract) != 0;
  if (ownNotes) abandon(context);
  const auto record = context.units.record().access();
  before_ = record->physicalUnits;
  if (active) doubtedInEscrow_ = context.state.levels.copy().doubted;
}

void RetractedDeposit::end(int result, const std::optional<NOTENUMBERLIST>& seen) {
  const auto places = context_.runner.notePlaces();
  const bool leftInside = places.escrow == Notes::Some || places.path == Notes::Some;
  if ((intoUnits_ && !listsGain_) || (result != 0 && leftInside)) return;
  // On their way into the retract box notes mostly don't pass the bill checker again: the counts knew them.
  auto doubted = context_.state.levels.copy().doubted;
  doubted.merge(notesLess(doubtedInEscrow_, doubted));

  const auto& options = context_.host.options;
  const auto record = context_.units.record().access();
  // Somebody has emptied the escrow before: the list stays as the proof of what was given.
  if (intoUnits_ && !record->cashIn.notes.empty() && notesGained(*record, before_).empty()) return;
  UpdateCashInNotesFromUnits(*record, before_, doubted,
                             {.showsDoubted = options.GetCashInStatusWithP6() != 0,
                              .unknownAreRefused = options.IsUpdateUnknownNoteToRefused()});
  if (!intoUnits_ && seen) {
    TraceAlways(context_.facts.form().codes == 128 ? "CMarsk::_RetractFromCSMex" : "CMarsk::_RetractFromCSM",
                ">>>>>> Update Cash In Status <<<<<<");
    record->cashIn.notes = *seen;
    if (result == 0) record->cashIn.status = kCashInRetracted;
  }
  record.commit();
}

bool RetractedDeposit::findsOthersNotes(const Context& context) {
  const auto& escrow = context.state.cashIn;
  return context.runner.notePlaces().escrow == Notes::Some && escrow.accepted.empty() && !escrow.hasUntold &&
         context.units.record().access()->cashIn.status == kCashInActive;
}

void RetractedDeposit::abandon(const Context& context) {
  const auto record = context.units.record().access();
  const auto& escrow = context.state.cashIn;
  if (record->cashIn.status != kCashInActive || (escrow.accepted.empty() && !escrow.hasUntold)) return;
  TraceError("CMarsk::Reject", "The notes of the active cash-in leave the escrow: its state is unknown");
  record->cashIn.status = kCashInUnknown;
  context.state.cashInOpen = false;
  record.commit();
}
