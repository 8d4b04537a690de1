#include "device-control/recycler/data/records.h"

#include "device-control/support/vorn_trace.h"
#include "platform/local_time.h"

NoteNumber* NOTENUMBERLIST::find(int noteId) {
  const auto note = std::find_if(begin(), end(), [&](const NoteNumber& each) { return each.usNoteID == noteId; });
  return note == end() ? nullptr : note;
}
const NoteNumber* NOTENUMBERLIST::find(int noteId) const { return const_cast<NOTENUMBERLIST*>(this)->find(noteId); }

std::int64_t NOTENUMBERLIST::countOf(int noteId) const {
  const auto* note = find(noteId);
  return note ? counted(note->ulCount) : 0;
}

void NOTENUMBERLIST::add(int noteId, std::int64_t notes, NoteLevel level) {
  if (auto* note = find(noteId))
    note->ulCount += notes;
  else if (notes != 0 && !append({noteId, notes, level}))
    TraceError("NOTENUMBERLIST::add", "The list is full: %d notes of ID %d are left out", notes, noteId);
}

void NOTENUMBERLIST::clearCounts() {
  for (auto& note : *this) note.ulCount = 0;
}

std::int64_t NOTENUMBERLIST::total() const {
  std::int64_t sum = 0;
  for (const auto& note : *this) sum += counted(note.ulCount);
  return sum;
}

void NOTENUMBERLIST::merge(const NOTENUMBERLIST& other) {
  for (const auto& note : other) {
    if (auto* known = find(note.usNoteID))
      known->ulCount += note.ulCount;
    else
      append(note);
  }
}

SystemTime SystemTime::now() {
  const auto now = LocalTime::now();
  return {.year = now.year,
          .month = now.month,
          .dayOfWeek = std::chrono::weekday(now.date()).c_encoding(),
          .day = now.day,
          .hour = now.hour,
          .minute = now.minute,
          .second = now.second,
          .milliseconds = now.millisecond};
}

// The record file is read by later versions and by technicians' tools: every place is fixed.
#define PLACE(record, field, place) static_assert(offsetof(record, field) == (place))
static_assert(sizeof(NOTENUMBERLIST) == 2082);
static_assert(sizeof(PCUINFO) == 2208);
PLACE(PCUINFO, ulCount, 42);
PLACE(PCUINFO, usPStatus, 50);
PLACE(PCUINFO, ulValues, 76);
PLACE(PCUINFO, noteNumbers, 80);
PLACE(PCUINFO, fwType, 2162);
PLACE(PCUINFO, bManipulated, 2174);
PLACE(PCUINFO, CstType, 2186);
PLACE(PCUINFO, serialNumber, 2192);
PLACE(PCUINFO, usInopMark, 2202);
PLACE(PCUINFO, ulInterCashInCount, 2204);
static_assert(sizeof(LCUINFO) == 19848);
PLACE(LCUINFO, fwType, 2);
PLACE(LCUINFO, szUnitID, 10);
PLACE(LCUINFO, szCurrencyID, 16);
PLACE(LCUINFO, ulCount, 28);
PLACE(LCUINFO, usStatus, 36);
PLACE(LCUINFO, noteNumbers, 42);
PLACE(LCUINFO, physicalUnits, 2124);
PLACE(LCUINFO, usCDMType, 19790);
PLACE(LCUINFO, ulInitialCount, 19824);
PLACE(LCUINFO, ulMinimum, 19844);
static_assert(sizeof(NOTETYPEINFO) == 39);
PLACE(NOTETYPEINFO, configured, 11);
PLACE(NOTETYPEINFO, device, 15);
PLACE(DeviceNote, code, 5);
PLACE(DeviceNote, value, 8);
static_assert(sizeof(OPERATIONINFO) == 348607);
PLACE(OPERATIONINFO, created, 10);
PLACE(OPERATIONINFO, lastAccess, 26);
PLACE(OPERATIONINFO, recycleMode, 42);
PLACE(OPERATIONINFO, retractOperations, 54);
PLACE(OPERATIONINFO, currencies, 58);
PLACE(OPERATIONINFO, forgeryOperations, 62);
PLACE(OPERATIONINFO, rejectOperations, 70);
PLACE(OPERATIONINFO, abnormalMode, 74);
PLACE(OPERATIONINFO, deviceType, 78);
PLACE(OPERATIONINFO, presented, 82);
PLACE(OPERATIONINFO, presentState, 1135);
PLACE(OPERATIONINFO, cashIn, 1137);
PLACE(OPERATIONINFO, physicalUnits, 3223);
PLACE(OPERATIONINFO, cdmUnits, 20889);
PLACE(OPERATIONINFO, cimUnits, 179677);
PLACE(OPERATIONINFO, noteTypes, 338465);
#undef PLACE
