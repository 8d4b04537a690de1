#include "device-control/recycler/operations/cash_in_units.h"

#include <algorithm>
#include <memory>

#include "device-control/recycler/rules/note_types.h"
#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

constexpr std::string_view kTag = "CMarsk::ConfigureCashInUnit";

struct Configuration {
  std::vector<std::size_t> cassettes;
  std::vector<int> noteIds;  // none: the mode leaves the notes as they are
  std::vector<NoteCode> codes;
};

std::optional<Configuration> configurationOf(const OPERATIONINFO& record, std::size_t logicalUnit, int mode,
                                             std::span<const std::uint16_t> wanted, std::size_t room) {
  const auto refuse = [&](std::string_view why) {
    TraceError(kTag, "Unit %d can't be configured: %s", logicalUnit, why);
    return std::nullopt;
  };
  if (logicalUnit >= record.cimUnits.units.size()) return refuse("there is no such unit");
  Configuration planned;
  planned.cassettes = cassettesOf(record.cimUnits.units[logicalUnit], record.physicalUnits);
  std::erase_if(planned.cassettes, [roles = UnitRoles(record)](auto place) { return roles.holderOf(place) != place; });
  if (planned.cassettes.empty()) return refuse("it has no cassette of its own");

  auto& ids = planned.noteIds;
  if (mode & kAllNotes) {
    for (std::size_t i = 0; i + 1 < record.noteTypes.size(); ++i) ids.push_back(record.noteTypes[i].usNoteID);
  } else if (mode == kOwnNotes) {
    for (const int id : std::span(wanted.begin(), std::ranges::find(wanted, 0)))
      if (std::ranges::count(ids, id) == 0) ids.push_back(id);
    if (ids.empty()) return refuse("no note is named");
  }
  if (ids.size() > room) {
    TraceError(kTag, "The device's lists hold %d notes: %d are left out", room, ids.size() - room);
    ids.resize(room);
  }
  for (const int id : ids) planned.codes.push_back(noteCodeOf(record.noteTypes, id));
  if (std::ranges::count(planned.codes, NoteCode()) != 0) return refuse("a note ID is unknown");
  return planned;
}

// As a new start will find the cassette, so that it doesn't count as another one then.
void configure(PCUINFO& unit, int mode, std::vector<int> noteIds, const NoteTypes& types) {
  unit.fwItemType = mode | (unit.fwItemType & kLevel2Notes);
  if (noteIds.empty()) return;
  unit.ulValues = mode & kAllNotes ? 0 : commonValue(types, noteIds);
  if (mode & kAllNotes) noteIds.push_back(0);
  setNotes(unit, noteIds);
}

// False: the record can't be written, and is as it was.
bool keep(CashUnits& units, std::size_t logicalUnit, int mode, const Configuration& planned) {
  const auto record = units.record().access();
  const auto before = std::make_unique<OPERATIONINFO>(*record);
  auto& logical = record->cimUnits.units[logicalUnit];
  for (auto& held : logical.physicalUnits) {
    const auto cassette = unitAtPosition(record->physicalUnits, held.szPositionName);
    if (!cassette || std::ranges::count(planned.cassettes, *cassette) == 0) continue;
    for (auto* unit : {&record->physicalUnits[*cassette], &held})
      configure(*unit, mode, planned.noteIds, record->noteTypes);
    logical.fwItemType = held.fwItemType;
    logical.ulValues = held.ulValues;
  }
  units.mapUnits(*record);
  if (record.commit()) return true;
  *record = *before;
  return false;
}

}  // namespace

int ConfigureCashInUnit(const Context& context, ControlCommands& control, int logicalUnit, int mode,
                        std::span<const std::uint16_t> noteIds) {
  const auto place = static_cast<std::size_t>(logicalUnit);
  const auto planned =
      configurationOf(*context.units.record().access(), place, mode, noteIds, context.facts.form().codes);
  if (!planned) return xfs::kInvalidData;

  const auto before = control.initialInfo();
  auto info = before;
  if (!planned->codes.empty())
    for (const auto cassette : planned->cassettes) info.accepted[cassette] = planned->codes;
  int result = control.setInitialInfo(info);
  if (result == 0 && !keep(context.units, place, mode, *planned)) result = xfs::kInternalError;
  // The new lists may have arrived, and the tables wouldn't count what the cassette then takes.
  if (result != 0) control.setInitialInfo(before);
  return TraceFailure(kTag, "Failed to ConfigureCashInUnit with return=%d", result);
}
