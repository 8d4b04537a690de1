#include "device-control/recycler/operations/note_type_list.h"

#include "device-control/recycler/data/record_trace.h"
#include "device-control/support/xfs_codes.h"

NoteTypes NoteTypeList::get() const {
  const auto record = record_.access();
  TraceNoteTypeList("CMarsk::GetAllNoteType", "# NoteTypes", record->noteTypes);
  return record->noteTypes;
}

int NoteTypeList::configure(const NoteTypes& wanted) {
  const auto record = record_.access();
  for (const auto& wish : wanted)
    for (auto& type : record->noteTypes)
      if (type.usNoteID == wish.usNoteID) type.configured = wish.configured;
  TraceNoteTypeList("CMarsk::SetAllNoteType", "# NoteTypes", record->noteTypes);
  return record.commit() ? 0 : xfs::kInternalError;  // they hold, but a new start would take other notes in
}
