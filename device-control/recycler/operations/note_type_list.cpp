#include "device-control/recycler/operations/note_type_list.h"

#include "device-control/recycler/data/record_trace.h"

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
  record.commit();
  return 0;
}
