#include "device-control/recycler/rules/note_types.h"

#include <span>

#include "device-control/support/vorn_trace.h"

namespace {

std::span<const NOTETYPEINFO> realTypes(const NoteTypes& types) {
  return {types.begin(), types.empty() ? 0 : types.size() - 1};
}

template <class Test>
const NOTETYPEINFO* firstWith(const NoteTypes& types, Test test) {
  const auto real = realTypes(types);
  const auto type = std::find_if(real.begin(), real.end(), test);
  return type == real.end() ? nullptr : &*type;
}

}  // namespace

int noteIdOf(const NoteTypes& types, const NoteCode& code) {
  if (code == NoteCode()) return 0;
  const auto* type = firstWith(types, [&](const auto& each) { return each.device.code == code; });
  return type ? static_cast<int>(type->usNoteID) : 0;
}

NoteCode noteCodeOf(const NoteTypes& types, int noteId) {
  const auto* type = firstWith(types, [&](const auto& each) { return each.usNoteID == noteId; });
  return type ? type->device.code : NoteCode();
}

std::int64_t noteValueOf(const NoteTypes& types, int noteId) {
  const auto* type = firstWith(types, [&](const auto& each) { return each.usNoteID == noteId; });
  return type ? static_cast<std::int64_t>(type->ulValues) : 0;
}

int firstNation(const NoteTypes& types) { return types.empty() ? 0 : types[0].device.code[0]; }

Currency currencyOfNation(const NoteTypes& types, int nation) {
  const auto* type = firstWith(types, [&](const auto& each) { return each.device.code[0] == nation; });
  return type ? type->currency : Currency();
}

int GetNoteReleaseByCode(const NoteTypes& types, const NoteCode& code) {
  const auto* type = firstWith(types, [&](const auto& each) { return each.device.code == code; });
  return type ? static_cast<int>(type->usRelease) : 0;
}

std::int64_t amountOf(const NoteTypes& types, const NOTENUMBERLIST& notes) {
  std::int64_t amount = 0;
  for (const auto& note : notes) amount += note.ulCount * noteValueOf(types, note.usNoteID);
  return amount;
}

bool IsConfiguredValue(const NoteTypes& types, std::int64_t value) {
  return std::any_of(types.begin(), types.end(), [&](const auto& type) { return type.ulValues == value; });
}

std::vector<int> noteIdsOf(const NoteTypes& types, std::int64_t value, const Currency& currency) {
  std::vector<int> ids;
  for (const auto& type : realTypes(types))
    if (type.device.currency == currency && type.device.value == value) ids.push_back(type.usNoteID);
  return ids;
}

std::int64_t commonValue(const NoteTypes& types, const std::vector<int>& noteIds) {
  const auto value = noteIds.empty() ? 0 : noteValueOf(types, noteIds.front());
  const bool same =
      std::all_of(noteIds.begin(), noteIds.end(), [&](int id) { return noteValueOf(types, id) == value; });
  return same ? value : 0;
}

bool isSameNote(const DeviceNote& left, const DeviceNote& right) {
  return left.currency == right.currency && left.code[1] == right.code[1] && left.code[2] == right.code[2] &&
         left.value == right.value;
}

int noteIdNow(int idBefore, const NoteTypes& before, const NoteTypes& now) {
  const auto* note = firstWith(before, [&](const auto& each) { return each.usNoteID == idBefore; });
  if (!note) return 0;
  const auto* type = firstWith(now, [&](const auto& each) { return isSameNote(each.device, note->device); });
  if (!type)
    type = firstWith(
        now, [&](const auto& each) { return each.currency == note->currency && each.ulValues == note->ulValues; });
  return type ? static_cast<int>(type->usNoteID) : 0;
}

void renameNotes(NOTENUMBERLIST& notes, const NoteTypes& before, const NoteTypes& now, std::string_view whose) {
  const auto old = notes;
  notes = {};
  for (auto note : old) {
    note.usNoteID = noteIdNow(note.usNoteID, before, now);
    const auto same = std::ranges::find_if(
        notes, [&](const NoteNumber& each) { return each.usNoteID == note.usNoteID && each.usLevel == note.usLevel; });
    if (same == notes.end())
      notes.append(note);
    else
      same->ulCount += counted(note.ulCount);
  }
  for (const auto& note : old)
    if (note.ulCount != 0 && note.usNoteID != 0 && noteIdNow(note.usNoteID, before, now) == 0)
      TraceWarning("CMarsk::_GetSysInfo", "%s: %d notes of the value %d are unknown now, no note type fits them", whose,
                   counted(note.ulCount), noteValueOf(before, note.usNoteID));
}
