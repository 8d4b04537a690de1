#include "device-control/recycler/booking/count_update.h"

#include <vector>

#include "device-control/recycler/data/record_trace.h"
#include "device-control/recycler/rules/note_types.h"
#include "device-control/support/vorn_trace.h"

namespace {

constexpr std::string_view kTag = "CMarsk::UpdateCashUnitCount";

class Booking {
 public:
  Booking(OPERATIONINFO& record, const OperationReply& reply, const Movement& movement, const CountOptions& options,
          BookingState& state)
      : record_(record),
        units_(record.physicalUnits),
        roles_(record),
        reply_(reply),
        movement_(movement),
        options_(options),
        state_(state) {
    for (std::size_t list = 0; list < lists_.size(); ++list)
      for (std::size_t place = 0; place < reply.codesInList(list); ++place)
        lists_[list].push_back(valued(noteIdOf(record.noteTypes, reply.code(list, place))));
  }

  void book() {
    for (std::size_t i = 0; i < kCassettes; ++i)
      if (isBooked(i) && i != roles_.standIn()) cassette(i);
    if (roles_.standIn() && isBooked(*roles_.standIn())) standIn(*roles_.standIn());
    if (isBooked(kRejectUnit)) rejectUnit();
    for (const auto place : {kRetractUnit, kForgeryUnit})
      if (isBooked(place)) boxUnit(place);
    followRejectCassette(units_, roles_, options_);
  }

 private:
  // Of a cassette that is out the table keeps what it had, if it had any.
  bool isBooked(std::size_t place) const {
    return place < units_.size() && roles_.isCounted(place) &&
           (units_[place].usPStatus != kUnitMissing || units_[place].serialNumber == kSerialOfUnseen);
  }
  int valued(int noteId) const { return noteValueOf(record_.noteTypes, noteId) != 0 ? noteId : 0; }
  bool isMoverUnknown() const { return movement_.purpose == Movement::Purpose::Unknown; }
  bool forgeriesCountAsRetracts(std::size_t unit) const { return unit == kForgeryUnit && roles_.takesForgeriesAlong(); }

  void cassette(std::size_t place) {
    auto& unit = units_[place];
    const auto content = reply_.content(place);
    std::int64_t total = content.unknown();
    // The device has no list of a cassette that was out when it was configured: all notes in there are unknown to it.
    if (unit.noteNumbers.find(0)) unit.noteNumbers.clearCounts();
    for (std::size_t i = 0; i < lists_[place].size(); ++i) {
      auto* note = lists_[place][i] ? unit.noteNumbers.find(lists_[place][i]) : nullptr;
      if (!note) continue;
      note->ulCount = content.count(place, i);
      total += content.count(place, i);
    }
    if (auto* unknown = unit.noteNumbers.find(0)) unknown->ulCount = content.unknown();

    const auto counters = reply_.counters(place);
    TraceUShortArray(kTag, unit.szPositionName, content.row(place));
    TraceNormal(kTag, "%s: L3[%d] L2[%d] In[%d] Rj[%d] Rt[%d] Ci[%d] Di[%d] Pr[%d]", unit.szPositionName.view(),
                content.level3(), content.level2(), content.unknown(), counters.rejected, counters.retracted,
                counters.cashIn, counters.dispensed, counters.presented);
    unit.ulCount = total;
    unit.ulCashInCount = counters.cashIn;
    unit.ulDispensedCount = counters.dispensed;
    unit.ulPresentedCount = counters.presented;
    unit.ulRetractedCount = counters.retracted;
    unit.ulRejectCount = counters.rejected;
  }

  void standIn(std::size_t place) {
    auto kinds = units_[place].noteNumbers;
    kinds.clearCounts();
    StandInCassette::Report report{kinds, kinds, reply_.counters(place), movement_.stoodInFor,
                                   reply_.picked(place) != 0};
    const auto moved = reply_.moved(place), content = reply_.content(place);
    for (std::size_t i = 0; i < lists_[place].size(); ++i) {
      const int noteId = lists_[place][i];
      if (noteId == 0 || !kinds.find(noteId)) continue;
      report.content.add(noteId, content.count(place, i));
      for (std::size_t row = 0; row < lists_.size(); ++row) report.moved.add(noteId, moved.count(row, i));
    }
    report.content.add(0, content.unknown());
    report.moved.add(0, moved.unknown());
    if (isMoverUnknown()) report.moved.clearCounts();
    if (!state_.standIn.book(record_, roles_, report, options_)) cassette(place);
    state_.standIn.backup = units_[place];
  }

  void rejectUnit() {
    auto& unit = units_[kRejectUnit];
    const auto sharer = sharerOfRejectUnit(roles_);
    const bool isRetract = !state_.lastWasReject && !isMoverUnknown();
    const bool isDeposit = movement_.purpose == Movement::Purpose::Deposit || movement_.area == kAreaCassettes;
    RejectUnitBooking booking{.before = {unit.noteNumbers, sharer ? units_[*sharer].noteNumbers : NOTENUMBERLIST()},
                              .isForSharer = sharer == kRetractUnit ? isRetract : isDeposit};
    if (sharer) traceSharedLists(*sharer);
    unit.noteNumbers.clearCounts();
    booking.now = countNotes(kRejectUnit);
    if (booking.growth() > 0) {
      unit.ulCashInCount += booking.growth();
      unit.ulInterCashInCount += booking.growth();
    }
    countRejectUnit(record_, roles_, booking, options_);
    if (!roles_.isCounted(kForgeryUnit))
      if (auto* unknown = units_[kForgeryUnit].noteNumbers.find(0)) unknown->ulCount = 0;
    trace(kRejectUnit, booking.now, booking.before.total());
  }

  void traceSharedLists(std::size_t sharer) const {
    const bool retract = sharer == kRetractUnit;
    TraceNoteNumberList(kTag, "##### NoteNumberList", units_[kRejectUnit].noteNumbers);
    TraceNoteNumberList(kTag, retract ? "#####(Retract) NoteNumberList" : "#####(DPC) NoteNumberList",
                        units_[sharer].noteNumbers);
    if (retract) TraceCdmCashUnitInfo(kTag, "<< backup PCUInfo >>", units_);
  }

  // The retract or the forgery unit.
  void boxUnit(std::size_t place) {
    auto& unit = units_[place];
    auto& retract = units_[kRetractUnit];
    const auto before = takeOldNotes(place);
    const auto now = countNotes(place);
    unit.ulInterCashInCount = now;

    if (now > before) {
      unit.ulCashInCount += now - before;
      if (forgeriesCountAsRetracts(place)) retract.ulCashInCount += now - before;
    }
    if (options_.countsOperations && (place == kRetractUnit || !roles_.p6())) {
      if (now > before) countOperation(place);
    } else {
      unit.ulCount = now;
      if (forgeriesCountAsRetracts(place)) retract.ulCount += unit.ulCount;
    }
    trace(place, now, before);
  }

  void trace(std::size_t place, std::int64_t now, std::int64_t before) const {
    const auto& unit = units_[place];
    const auto content = reply_.content(place);
    TraceNormal(kTag, "%s: L3[%d] L2[%d] In[%d]", unit.szPositionName.view(), content.level3(), content.level2(),
                content.unknown());
    TraceAlways(kTag, "ulCount=%d, ulOldCount=%d", now, before);
    TraceAlways(kTag, "#%d , ulInterCashInCount=%d", place, unit.ulInterCashInCount);
  }

  // Empties the note list and gives its total. The retract unit's list also names what lies in the forgery unit.
  std::int64_t takeOldNotes(std::size_t place) {
    auto total = units_[place].noteNumbers.total();
    units_[place].noteNumbers.clearCounts();
    if (place == kRetractUnit && !roles_.p6()) {
      const auto forgeries = units_[kForgeryUnit].noteNumbers.total();
      if (total >= forgeries) total -= forgeries;
    }
    return total;
  }

  std::int64_t countNotes(std::size_t place) {
    auto& notes = units_[place].noteNumbers;
    const auto content = reply_.content(place);
    std::int64_t total = 0;
    const auto add = [&](int noteId, int count) {
      auto* note = notes.find(noteId);
      if (!note) return;
      note->ulCount += count;
      total += count;
      if (!forgeriesCountAsRetracts(place)) return;
      if (auto* retracted = units_[kRetractUnit].noteNumbers.find(noteId)) retracted->ulCount += count;
    };
    for (std::size_t list = 0; list < lists_.size(); ++list)
      for (std::size_t i = 0; i < reply_.codes(); ++i)
        if (const auto count = content.count(list, i))
          if (const int noteId = noteAt(list, i, notes)) add(noteId, count);

    const auto unknown = content.unknown();
    if (auto* note = notes.find(0)) {
      note->ulCount += unknown;
      auto* retracted = forgeriesCountAsRetracts(place) ? units_[kRetractUnit].noteNumbers.find(0) : nullptr;
      if (retracted) retracted->ulCount += unknown;
    }
    return total + unknown;
  }

  // The list of a missing cassette can't be trusted: then, and for a code that no note type has, the places are
  // those of the unit's own list.
  int noteAt(std::size_t list, std::size_t place, const NOTENUMBERLIST& own) const {
    const bool missing = units_[list].usPStatus == kUnitMissing;
    const int named = !missing && place < lists_[list].size() ? lists_[list][place] : 0;
    return named || place >= own.size() ? named : valued(own[place].usNoteID);
  }

  void countOperation(std::size_t place) {
    auto& unit = units_[place];
    auto& retract = units_[kRetractUnit];
    ++unit.ulCount;
    if (place == kRetractUnit) {
      record_.retractOperations = unit.ulCount;
      retractCounted_ = true;
    } else {
      record_.forgeryOperations = unit.ulCount;
      if (!retractCounted_ && forgeriesCountAsRetracts(place)) ++retract.ulCount;
    }
  }

  OPERATIONINFO& record_;
  PhysicalUnits& units_;
  const UnitRoles roles_;
  const OperationReply& reply_;
  const Movement& movement_;
  const CountOptions& options_;
  BookingState& state_;
  std::array<std::vector<int>, 6> lists_;  // note IDs by the device's lists, 0 for unknown codes
  bool retractCounted_ = false;
};

}  // namespace

void bookCounts(OPERATIONINFO& record, const OperationReply& reply, const Movement& movement,
                const CountOptions& options, BookingState& state) {
  if (movement.purpose != Movement::Purpose::None) state.lastWasReject = movement.purpose == Movement::Purpose::Reject;
  Booking(record, reply, movement, options, state).book();
}
