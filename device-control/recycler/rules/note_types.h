// Questions to the table of note types. Its last row stands for unknown notes: searches by code, currency or value
// end before it.
#pragma once

#include <string_view>
#include <vector>

#include "device-control/recycler/data/records.h"

int noteIdOf(const NoteTypes& types, const NoteCode& code);              // 0: unknown
NoteCode noteCodeOf(const NoteTypes& types, int noteId);                 // zeros: unknown
std::int64_t noteValueOf(const NoteTypes& types, int noteId);            // 0: unknown
int firstNation(const NoteTypes& types);                                 // nation code of the first type
Currency currencyOfNation(const NoteTypes& types, int nation);           // blank: none
int GetNoteReleaseByCode(const NoteTypes& types, const NoteCode& code);  // 0: unknown
std::int64_t amountOf(const NoteTypes& types, const NOTENUMBERLIST& notes);

// Some type has this value. The last row counts here: it has the 0 of units for all notes.
bool IsConfiguredValue(const NoteTypes& types, std::int64_t value);

std::vector<int> noteIdsOf(const NoteTypes& types, std::int64_t value, const Currency& currency);
// The value that all these notes have; 0 when they differ or there are none.
std::int64_t commonValue(const NoteTypes& types, const std::vector<int>& noteIds);

// Note IDs are places in the table: another one gives a note another ID. Lists that outlive a table are carried over by
// the notes themselves.
bool isSameNote(const DeviceNote& left, const DeviceNote& right);
// The ID of the same note, or else of one with its currency and value; 0: `now` has none.
int noteIdNow(int idBefore, const NoteTypes& before, const NoteTypes& now);
// Notes without an ID now become unknown ones. The trace tells them, and `whose` they are.
void renameNotes(NOTENUMBERLIST& notes, const NoteTypes& before, const NoteTypes& now, std::string_view whose);
