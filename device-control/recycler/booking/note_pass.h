// One pass over the notes that the bill checker saw during an operation, in the order in which they went by.
#pragma once

#include <string_view>
#include <vector>

#include "device-control/recycler/data/reply_view.h"

// Positions count from 1, as the bill checker numbers its pictures.
struct NotePass {
  struct Note {
    int position;
    int noteId;  // 0: no note type has its code
    std::int64_t value;
    NoteRecord record;
  };

  std::vector<Note> notes;  // all that were seen
  std::int64_t amount = 0;  // of those with a note type
  std::vector<int> rejected;
  std::vector<int> unknown;  // without a note type, or doubted and not recognised

  int seen() const { return static_cast<int>(notes.size()); }
  bool hasNotesWithoutType() const;
};

NotePass passNotes(const OperationReply& reply, const NoteTypes& types);
// The same, with the raw records and a line for each known note in the trace.
NotePass passNotes(const OperationReply& reply, const NoteTypes& types, std::string_view tag);
