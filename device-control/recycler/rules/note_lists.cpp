#include "device-control/recycler/rules/note_lists.h"

#include "device-control/recycler/data/record_trace.h"
#include "device-control/recycler/rules/unit_roles.h"
#include "device-control/support/vorn_trace.h"

namespace {

// A cassette's rejects are spread over the kinds that it holds; the first kind takes the remainder.
void addExpectedRejects(const PCUINFO& cassette, NOTENUMBERLIST& expected) {
  const std::int64_t rejects = cassette.ulRejectCount;
  const auto& notes = cassette.noteNumbers;
  auto kinds = static_cast<std::int64_t>(notes.size());
  auto left = rejects;
  for (auto i = notes.size(); i-- > 0;) {
    if (i > 0 && notes[i].ulCount == 0) {
      --kinds;
      continue;
    }
    const auto share = rejects / kinds + (i == 0 ? rejects % kinds : 0);
    expected.add(notes[i].usNoteID, share);
    left -= share;
  }
  expected.add(0, left);
}

bool agrees(const PCUINFO& unit, const NOTENUMBERLIST& notes, bool countsOperations) {
  return countsOperations ? unit.ulCount != 0 || notes.total() == 0 : unit.ulCount == notes.total();
}

}  // namespace

void AdjustNoteNumberListCount(PhysicalUnits& units, std::size_t other, std::int64_t notes) {
  constexpr std::string_view kTag = "CMarsk::AdjustNoteNumberListCount";
  NOTENUMBERLIST expected;
  for (const auto& unit : units)
    if (unit.fwType & kDispenses) addExpectedRejects(unit, expected);
  TraceNoteNumberList(kTag, "### ulRejectNoteNumberList ###", expected);

  auto& others = units[other].noteNumbers;
  others.clearCounts();
  for (auto& note : units[kRejectUnit].noteNumbers) {
    const std::int64_t lying = counted(note.ulCount), rejected = expected.countOf(note.usNoteID);
    // Fewer than were rejected: the estimate is wrong for this kind, and all of them may be the other unit's.
    const auto moved = std::min(notes, lying < rejected ? lying : lying - rejected);
    if (moved <= 0) continue;
    TraceNormal(kTag, "## [%d]RejectCst NoteCount(%d) NoteID Index(%d)", lying < rejected ? 1 : 3, lying,
                note.usNoteID);
    note.ulCount -= moved;
    others.add(note.usNoteID, moved);
    notes -= moved;
  }
  TraceCdmCashUnitInfo(kTag, "<< PCUInfo >>", units);
}

bool AdjustNoteNumberListCountEx(PhysicalUnits& units, const SharedLists& before, bool cameByRetract,
                                 bool countsOperations) {
  constexpr std::string_view kTag = "CMarsk::AdjustNoteNumberListCountEx";
  auto &reject = units[kRejectUnit], &retract = units[kRetractUnit];
  auto after = before;
  bool matches = true;
  for (const auto& note : reject.noteNumbers) {
    const auto came =
        counted(note.ulCount) - before.reject.countOf(note.usNoteID) - before.other.countOf(note.usNoteID);
    if (came < 0) matches = false;
    if (came <= 0) continue;
    TraceNormal(kTag, "RetractArea[%d] update count[%d][%d]", cameByRetract, note.usNoteID, came);
    (cameByRetract ? after.other : after.reject).add(note.usNoteID, came);
  }
  matches = matches && agrees(reject, after.reject, countsOperations) && agrees(retract, after.other, countsOperations);
  TraceNormal(kTag, "Match [%s]", matches ? "TRUE" : "FALSE");
  if (!matches) return false;
  reject.noteNumbers = after.reject;
  retract.noteNumbers = after.other;
  return true;
}

bool AdjustDPCNoteNumberListCount(PhysicalUnits& units, const SharedLists& before, bool cameByDeposit) {
  constexpr std::string_view kTag = "CMarsk::AdjustDPCNoteNumberListCount";
  auto &reject = units[kRejectUnit], &cassette = units[kCassetteE];
  SharedLists after{reject.noteNumbers, before.other};
  for (auto& note : after.reject) {
    const auto came =
        counted(note.ulCount) - before.reject.countOf(note.usNoteID) - before.other.countOf(note.usNoteID);
    if (cameByDeposit && came > 0) after.other.add(note.usNoteID, came);
    if (const auto own = after.other.countOf(note.usNoteID); own <= counted(note.ulCount)) note.ulCount -= own;
  }
  TraceNoteNumberList(kTag, "### Dobrin_DPC_POSITION ###", after.other);
  TraceNoteNumberList(kTag, "### RJNoteList ###", after.reject);
  if (after.reject.total() != reject.ulCount || after.other.total() != cassette.ulCount) {
    TraceNormal(kTag, "ulCount mismatch %d != %d or %d != %d", reject.ulCount, after.reject.total(), cassette.ulCount,
                after.other.total());
    return false;
  }
  reject.noteNumbers = after.reject;
  cassette.noteNumbers = after.other;
  return true;
}
