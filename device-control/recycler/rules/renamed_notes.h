// Note IDs are places in the table of note types: another table gives a note another ID. Lists that outlive a table are
// carried over by the notes themselves.
#pragma once

#include <vector>

#include "device-control/recycler/data/records.h"

class RenamedNotes {
 public:
  RenamedNotes(const NoteTypes& before, const NoteTypes& now);

  // Of the same note, or else of one with the same currency and value; 0, an unknown note, when there is none.
  int idOf(int idBefore) const;
  // Notes that the new table lacks become unknown ones. `whose` names the list in the trace, which tells their value.
  void carryOver(NOTENUMBERLIST& notes, std::string_view whose) const;

 private:
  const NoteTypes& before_;
  std::vector<int> ids_;  // now, for each row before
};

// The row of the same note in another table; null: it has none.
const NOTETYPEINFO* sameNoteIn(const NoteTypes& types, const NOTETYPEINFO& note);
