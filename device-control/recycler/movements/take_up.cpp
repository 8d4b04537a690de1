#include "device-control/recycler/movements/take_up.h"

#include "device-control/recycler/data/record_trace.h"
#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

TakeUp::TakeUp(const Context& context, AccountCommands& commands, Recovery& recovery)
    : options_(context.host.options),
      units_(context.units),
      state_(context.state),
      commands_(commands),
      recovery_(recovery) {}

int TakeUp::Takeup(NoteCounts& requested, NoteCounts& taken, TakenNotes& notes, bool continuation) {
  constexpr std::string_view kTag = "CMarsk::Takeup";
  state_.recovery &= OperationState::kOutOfPosition;
  state_.lastFailures = 0;
  state_.dispensing = true;
  TraceULongArray(kTag, "## Denomi ReqCount:", requested);
  const DispenseOrder order{
      .notes = spread(requested), .continuation = continuation, .prepared = state_.dispensePrepared};
  if (order.notes == NoteCounts()) return xfs::kNotDispensable;
  TraceULongArray("CMarsk::Dispense", "## PCU ReqCount:", order.notes);

  const auto outcome = commands_.takeUp(order, notes);
  if (outcome.leftByError) recovery_.rejectAfterFailure(RecoveryOptions::of(options_));
  TraceNoteNumberList("CQelVornDev::Takeup", "## DISPENSED NOTE", notes.notes);
  addTaken(outcome.fromCassettes, taken);
  if (outcome.code != 0) state_.lastFailures |= OperationState::kDispenseFailed;
  return TraceFailure("CMarsk::_Dispense", "Fail to _Dispense with return=%d", outcome.code);
}

NoteCounts TakeUp::spread(NoteCounts& requested) const {
  const auto record = units_.record().access();
  const UnitRoles roles(*record);
  NoteCounts notes{};
  for (std::size_t i = 0; i < record->cimUnits.units.size(); ++i) {
    for (const auto place : cassettesOf(record->cimUnits.units[i], record->physicalUnits)) {
      const auto& unit = record->physicalUnits[place];
      if (unit.usPStatus >= kUnitEmpty || !roles.isCounted(place)) continue;
      notes[place] = static_cast<std::uint32_t>(std::clamp<std::int64_t>(counted(unit.ulCount), 0, requested[i]));
      requested[i] -= notes[place];
    }
  }
  return notes;
}

void TakeUp::addTaken(const NoteCounts& fromCassettes, NoteCounts& taken) const {
  const auto record = units_.record().access();
  for (std::size_t i = 0; i < record->cimUnits.units.size(); ++i)
    for (const auto place : cassettesOf(record->cimUnits.units[i], record->physicalUnits))
      taken[i] += fromCassettes[place];
}
