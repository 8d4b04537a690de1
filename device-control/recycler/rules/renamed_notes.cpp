#include "device-control/recycler/rules/renamed_notes.h"

#include <span>

#include "device-control/support/vorn_trace.h"

namespace {

constexpr std::string_view kTag = "CMarsk::_GetSysInfo";

std::span<const NOTETYPEINFO> realTypes(const NoteTypes& types) {
  return {types.begin(), types.empty() ? 0 : types.size() - 1};
}

int idNowOf(const NOTETYPEINFO& note, const NoteTypes& now) {
  if (const auto* same = sameNoteIn(now, note)) return same->usNoteID;
  for (const auto& type : realTypes(now))
    if (type.currency == note.currency && type.ulValues == note.ulValues) return type.usNoteID;
  return 0;
}

}  // namespace

const NOTETYPEINFO* sameNoteIn(const NoteTypes& types, const NOTETYPEINFO& note) {
  const NOTETYPEINFO* same = nullptr;
  for (const auto& type : types)
    if (type.device.currency == note.device.currency && type.device.code[1] == note.device.code[1] &&
        type.device.code[2] == note.device.code[2] && type.device.value == note.device.value)
      same = &type;
  return same;
}

RenamedNotes::RenamedNotes(const NoteTypes& before, const NoteTypes& now) : before_(before) {
  for (const auto& type : realTypes(before)) ids_.push_back(idNowOf(type, now));
}

int RenamedNotes::idOf(int idBefore) const {
  for (std::size_t row = 0; row < ids_.size(); ++row)
    if (before_[row].usNoteID == idBefore) return ids_[row];
  return 0;
}

void RenamedNotes::carryOver(NOTENUMBERLIST& notes, std::string_view whose) const {
  const auto before = notes;
  notes = {};
  for (auto note : before) {
    const int idBefore = note.usNoteID;
    note.usNoteID = idOf(idBefore);
    if (note.usNoteID == 0 && idBefore != 0 && note.ulCount != 0)
      for (const auto& type : realTypes(before_))
        if (type.usNoteID == idBefore)
          TraceWarning(kTag, "%s: %d notes of %s %d are unknown ones now, the bill checker has no such type any more",
                       whose, counted(note.ulCount), type.currency.view(), type.ulValues);
    const auto same = std::ranges::find_if(
        notes, [&](const NoteNumber& each) { return each.usNoteID == note.usNoteID && each.usLevel == note.usLevel; });
    if (same != notes.end())
      same->ulCount += counted(note.ulCount);
    else
      notes.append(note);
  }
}
