#include "device-control/recycler/booking/note_lists.h"

#include "device-control/recycler/data/record_trace.h"
#include "device-control/recycler/rules/unit_roles.h"
#include "device-control/support/vorn_trace.h"

namespace {

constexpr std::string_view kSharedTag = "CMarsk::AdjustNoteNumberListCountEx";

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

// Of one kind, since the lists were as `before` has them. Negative: some have gone.
std::int64_t cameIn(const NoteNumber& lying, const SharedLists& before) {
  return counted(lying.ulCount) - before.reject.countOf(lying.usNoteID) - before.other.countOf(lying.usNoteID);
}

bool agrees(const PCUINFO& unit, const NOTENUMBERLIST& notes, bool countsOperations) {
  if (countsOperations ? unit.ulCount != 0 || notes.total() == 0 : unit.ulCount == notes.total()) return true;
  TraceNormal(kSharedTag, countsOperations ? "not match" : "Not match notecount[%d] ulcount[%d]", notes.total(),
              unit.ulCount);
  return false;
}

// A list of cassette E that names too many notes loses unknown ones, if the known ones alone are too few. That adds up
// only when the unknown ones were as many as the count; otherwise the estimate takes over.
void cutUnknownNotes(NOTENUMBERLIST& notes, std::int64_t count) {
  const auto total = notes.total();
  auto* unknown = notes.find(0);
  if (unknown && total > count && total - unknown->ulCount < count) unknown->ulCount = 2 * unknown->ulCount - total;
}

}  // namespace

void AdjustNoteNumberListCount(PhysicalUnits& units, std::size_t other, std::int64_t notes) {
  constexpr std::string_view kTag = "CMarsk::AdjustNoteNumberListCount";
  TraceCdmCashUnitInfo(kTag, "<< PCUInfo >>", units);
  NOTENUMBERLIST expected;
  for (const auto& unit : units)
    if (unit.fwType & kDispenses) addExpectedRejects(unit, expected);
  TraceNoteNumberList(kTag, "### ulRejectNoteNumberList ###", expected);

  auto& others = units[other].noteNumbers;
  others.clearCounts();
  for (int index = 0; auto& note : units[kRejectUnit].noteNumbers) {
    const std::int64_t lying = counted(note.ulCount), rejected = expected.countOf(note.usNoteID);
    const int branch = lying < rejected ? 1 : lying == rejected ? 2 : 3;
    if (lying != 0) TraceNormal(kTag, "## [%d]RejectCst NoteCount(%d) NoteID Index(%d)", branch, lying, index);
    ++index;
    // Fewer than were rejected: the estimate is wrong for this kind, and all of them may be the other unit's.
    const auto moved = std::min(notes, lying < rejected ? lying : lying - rejected);
    if (moved <= 0) continue;
    note.ulCount -= moved;
    others.add(note.usNoteID, moved);
    notes -= moved;
  }
  TraceCdmCashUnitInfo(kTag, "<< PCUInfo >>", units);
}

bool AdjustNoteNumberListCountEx(PhysicalUnits& units, const SharedLists& before, bool cameByRetract,
                                 bool countsOperations) {
  auto &reject = units[kRejectUnit], &retract = units[kRetractUnit];
  TraceCdmCashUnitInfo(kSharedTag, "<< Start PCUInfo >>", units);
  auto known = before.reject;
  known.merge(before.other);
  TraceNoteNumberList("CMarsk::GetOldPCUInfoforUTCMode2", "### Tmp NoteNumberList ###", known);
  const auto lying = reject.noteNumbers.total();
  if (known.total() > lying) TraceNormal(kSharedTag, "check totalcount [%d][%d]", known.total(), lying);

  auto after = before;
  bool matches = true;
  for (const auto& note : reject.noteNumbers) {
    const auto came = cameIn(note, before);
    if (came < 0) matches = false;
    if (came <= 0) continue;
    TraceNormal(kSharedTag, "RetractArea[%d] update count[%d][%d]", cameByRetract, note.usNoteID, came);
    (cameByRetract ? after.other : after.reject).add(note.usNoteID, came);
  }
  matches = matches && agrees(reject, after.reject, countsOperations) && agrees(retract, after.other, countsOperations);
  if (known.total() == lying) TraceNormal("CMarsk::SameNoteCountforUTCMode2", "result : %d", matches);
  TraceNormal(kSharedTag, "Match [%s]", matches ? "TRUE" : "FALSE");
  if (!matches) {
    TraceNormal(kSharedTag, "Not match [%d][%d]", after.total(), lying);
    return false;
  }
  reject.noteNumbers = after.reject;
  retract.noteNumbers = after.other;
  return true;
}

bool AdjustDPCNoteNumberListCount(PhysicalUnits& units, const SharedLists& before, bool cameByDeposit) {
  constexpr std::string_view kTag = "CMarsk::AdjustDPCNoteNumberListCount";
  auto &reject = units[kRejectUnit], &cassette = units[kCassetteE];
  NOTENUMBERLIST deposited;
  for (const auto& note : reject.noteNumbers)
    if (const auto came = cameIn(note, before); cameByDeposit && came > 0) deposited.add(note.usNoteID, came);
  TraceNoteNumberList(kTag, "### Dobrin_DPC_POSITION ###", before.other);
  TraceNoteNumberList(kTag, "### m_DPCNoteList ###", deposited);

  SharedLists after{reject.noteNumbers, before.other};
  after.other.merge(deposited);
  if (cassette.ulCount > after.other.total()) {
    TraceNormal(kTag, "ulCount is greater than ulTotalCount");
    return false;
  }
  cutUnknownNotes(after.other, cassette.ulCount);
  TraceNoteNumberList(kTag, "### Dobrin_DPC_POSITION ###", after.other);
  TraceNoteNumberList(kTag, "### RJNoteList ###", after.reject);
  for (auto& note : after.reject)
    if (const auto own = after.other.countOf(note.usNoteID); own <= counted(note.ulCount)) note.ulCount -= own;
  if (after.reject.total() != reject.ulCount || after.other.total() != cassette.ulCount) {
    TraceNormal(kTag, "ulCount mismatch %d != %d or %d != %d", reject.ulCount, after.reject.total(), cassette.ulCount,
                after.other.total());
    return false;
  }
  reject.noteNumbers = after.reject;
  cassette.noteNumbers = after.other;
  return true;
}
