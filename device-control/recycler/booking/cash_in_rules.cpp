#include "device-control/recycler/booking/cash_in_rules.h"

#include <algorithm>

#include "device-control/recycler/data/initial_info.h"
#include "device-control/recycler/rules/note_types.h"
#include "device-control/recycler/rules/unit_lookup.h"
#include "device-control/recycler/rules/unit_roles.h"
#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

namespace {

struct Sensor {
  std::size_t byte;
  int bit;
};

// A note covers two sensors that lie side by side.
constexpr std::pair<Sensor, Sensor> kSlotPairs[] = {
    {{5, 0}, {7, 0}}, {{5, 2}, {7, 0}}, {{5, 2}, {7, 1}}, {{5, 1}, {7, 1}}, {{3, 6}, {3, 7}}, {{2, 3}, {2, 4}},
    {{3, 0}, {3, 6}}, {{3, 1}, {3, 7}}, {{3, 6}, {7, 0}}, {{3, 7}, {7, 1}}, {{2, 3}, {2, 5}}, {{2, 4}, {2, 7}},
    {{2, 5}, {2, 6}}, {{2, 6}, {2, 7}}, {{3, 0}, {2, 5}}, {{3, 1}, {2, 7}}, {{2, 0}, {2, 3}}, {{2, 1}, {2, 3}},
    {{2, 2}, {2, 3}}, {{2, 0}, {2, 4}}, {{2, 1}, {2, 4}}, {{2, 2}, {2, 4}}};

// The units whose lists name each note once. A mirror shows the notes of its cassette, and outside P6 mode the retract
// unit's list names those of the forgery unit.
std::vector<std::size_t> eachOnce(const OPERATIONINFO& record, bool withForgeryUnit) {
  const UnitRoles roles(record);
  std::vector<std::size_t> shown{0, 1, 2, 3, 4, kRetractUnit};
  if (!roles.mirrored()) shown.push_back(kRejectUnit);
  if (roles.p6() && withForgeryUnit) shown.push_back(kForgeryUnit);
  return shown;
}

// By note ID, over these units together: the modes move notes between the lists of units that share a box.
NOTENUMBERLIST gainOf(const std::vector<std::size_t>& places, const PhysicalUnits& before, const PhysicalUnits& now) {
  NOTENUMBERLIST had, have;
  for (const auto place : places) {
    had.merge(before[place].noteNumbers);
    have.merge(now[place].noteNumbers);
  }
  return notesLess(have, had);
}

}  // namespace

bool setsCashInStatus(int stored, CashInState status, int command, bool byRollBackToo) {
  return stored == kCashInActive || status == kCashInActive || command == xfs::kCimRetract ||
         command == xfs::kCimReset || (command == xfs::kCimRollBack && byRollBackToo);
}

std::int64_t GetCashInNoteTotal(const OPERATIONINFO& record) {
  return record.cashIn.status == kCashInActive ? record.cashIn.notes.total() : 0;
}

CashInLimit limitOf(int type, const Currency& currency, std::uint32_t value, const NoteTypes& types) {
  // The device numbers these two the other way round.
  if (type == 2) return {3, {}};
  if (type == 3) return {2, {}};
  for (const auto& each : types)
    if (type == 1 && each.currency == currency && each.ulValues == value && each.configured)
      return {CashInLimit::kOneNote, each.device.code};
  return {};
}

bool IsAcceptableNoteID(const OPERATIONINFO& record, int noteId, const Acceptance& acceptance) {
  const auto mirrored = UnitRoles(record).mirrored();  // it takes rejected notes only
  const auto& units = record.physicalUnits;
  for (std::size_t i = 0; i <= kRejectUnit && i < units.size(); ++i) {
    const bool takesDeposits =
        i == kRejectUnit ? acceptance.intoRejectUnit
                         : units[i].fwType & kTakesCashIn && i != mirrored && !(acceptance.lockedBits & depositBit(i));
    if (takesDeposits && isUsable(units[i].usPStatus) && units[i].noteNumbers.find(noteId)) return true;
  }
  return false;
}

std::vector<NoteCode> refusedCodes(const OPERATIONINFO& record, const Acceptance& acceptance) {
  std::vector<NoteCode> codes;
  for (std::size_t i = 0; i + 1 < record.noteTypes.size(); ++i) {
    const auto& type = record.noteTypes[i];
    if (type.configured && IsAcceptableNoteID(record, type.usNoteID, acceptance)) continue;
    const auto& code = type.device.code;
    if (codes.size() == kMostRefusedCodes) {
      TraceAlways("CMarsk::CashIn", "Max Over Refused Note ID Count(40) : %d/%d/%d", code[0], code[1], code[2]);
      break;
    }
    codes.push_back(code);
  }
  return codes;
}

bool seesNoteInSlot(const SensorRecord& sensors) {
  const auto covered = [&](const Sensor& sensor) { return sensors.any(sensor.byte, 1 << sensor.bit); };
  return std::ranges::any_of(kSlotPairs, [&](const auto& pair) { return covered(pair.first) && covered(pair.second); });
}

NOTENUMBERLIST noteListOf(const OperationReply& reply, const CountBlock& block, const NoteTypes& types) {
  NOTENUMBERLIST notes;
  for (std::size_t list = 0; list <= kRejectUnit; ++list)
    for (std::size_t place = 0; place < reply.codes(); ++place)
      if (const int count = block.count(list, place))
        notes.add(noteIdOf(types, reply.code(list, place)), count, kGenuine);
  return notes;
}

NOTENUMBERLIST notesLess(const NOTENUMBERLIST& notes, const NOTENUMBERLIST& others) {
  NOTENUMBERLIST rest;
  for (const auto& note : notes)
    if (const auto left = counted(note.ulCount) - others.countOf(note.usNoteID); left > 0)
      rest.append({note.usNoteID, left, note.usLevel});
  return rest;
}

std::optional<std::string_view> CheckAbnormalCount(const CountTotals& totals, int mostNotes, bool checksEscrowStatus) {
  constexpr std::string_view kTag = "CMarsk::CheckAbnormalCount";
  const auto [inEscrow, told, holdsNotes] = totals;
  if (mostNotes != 0 && std::max(inEscrow, told) > mostNotes) {
    TraceError(kTag, "TE Max Over!! TotalCount[%d] TE TotalCount[%d]", told, inEscrow);
    return "9590900";
  }
  if (inEscrow != told) {
    TraceError(kTag, "Count Not match! TotalCount[%d] TE TotalCount[%d]", told, inEscrow);
    return "9590800";
  }
  if (checksEscrowStatus && !holdsNotes && told != 0) {
    TraceError(kTag, "TE Empty! TotalCount[%d] TE TotalCount[%d] TE Status[%d]", told, inEscrow, 0);
    return "9591000";
  }
  return {};
}

std::optional<NoteLevel> levelOfCounted(const NoteRecord& note, const LevelOptions& options) {
  const auto when = [](bool kept, NoteLevel level) { return kept ? std::optional(level) : std::nullopt; };
  switch (note.reason()) {
    case NoteRecord::kGood: return kGenuine;
    case NoteRecord::kIsCounterfeit: return when(options.p6Control & 0x1, kCounterfeit);
    case NoteRecord::kIsSuspect: return when(options.p6Control & 0x2, kSuspect);
    case NoteRecord::kBySerialNumber: return when(options.keepsNotesBySerialNumber, kGenuine);
    default: return {};
  }
}

std::vector<KeptNote> keptNotes(const NotePass& pass, const LevelOptions& options, std::int64_t room) {
  std::vector<KeptNote> kept;
  for (const auto& note : pass.notes) {
    if (std::ssize(kept) == room) break;
    if (const auto level = levelOfCounted(note.record, options); level && note.noteId != 0)
      kept.push_back({*level, note.noteId, note.position});
  }
  return kept;
}

NoteLevel levelOfRetracted(const NoteRecord& note) {
  if (note.reason() == NoteRecord::kIsCounterfeit) return kCounterfeit;
  return note.reason() == NoteRecord::kIsSuspect ? kSuspect : kGenuine;
}

// Somebody may have emptied the escrow before: the customer would be credited, or pass for having his notes back.
std::optional<std::string_view> failureOf(const EscrowEnd& end) {
  if (!end.cameOut && end.listed != 0) return "None of the listed notes has come out of the escrow";
  if (end.left == Notes::Some) return "Notes are still in the escrow";
  return {};
}

NOTENUMBERLIST notesGained(const OPERATIONINFO& record, const PhysicalUnits& before, bool withForgeryUnit) {
  return gainOf(eachOnce(record, withForgeryUnit), before, record.physicalUnits);
}

std::int64_t notesInUnits(const OPERATIONINFO& record) {
  std::int64_t notes = 0;
  for (const auto place : eachOnce(record, true)) notes += record.physicalUnits[place].noteNumbers.total();
  return notes;
}

void UpdateCashInNotesFromUnits(OPERATIONINFO& record, const PhysicalUnits& before, const NOTENUMBERLIST& doubted,
                                const RetractedOptions& options) {
  auto notes = notesGained(record, before, options.showsDoubted);
  if (UnitRoles(record).p6() && !options.showsDoubted)  // those in the forgery unit are left out already
    notes = notesLess(notes, notesLess(doubted, gainOf({kForgeryUnit}, before, record.physicalUnits)));

  auto& status = record.cashIn;
  status.refused = options.unknownAreRefused ? notes.countOf(0) : 0;
  status.notes = {};
  for (const auto& note : notes)
    if (note.usNoteID != 0 || !options.unknownAreRefused) status.notes.append(note);
}

void listStoredNotes(OPERATIONINFO& record, const PhysicalUnits& before, const NotePass& pass, NOTENUMBERLIST doubted,
                     bool showsDoubted) {
  NOTENUMBERLIST seen;
  for (const auto& note : pass.notes)
    if (const auto level = levelOfRetracted(note.record); level != kGenuine) seen.add(note.noteId, 1, level);
  doubted.merge(notesLess(seen, doubted));
  const auto refused = record.cashIn.refused;
  UpdateCashInNotesFromUnits(record, before, doubted, {.showsDoubted = showsDoubted});
  record.cashIn.refused = refused;
}
