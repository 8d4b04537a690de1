#include "device-control/recycler/booking/note_pass.h"

#include <algorithm>

#include "device-control/recycler/rules/note_types.h"
#include "device-control/support/vorn_trace.h"

bool NotePass::hasNotesWithoutType() const { return std::ranges::count(notes, 0, &Note::noteId) != 0; }

NotePass passNotes(const OperationReply& reply, const NoteTypes& types) {
  NotePass pass;
  for (std::size_t i = 0; i < OperationReply::kNotes; ++i) {
    const auto record = reply.note(i);
    if (record.code[0] == 0) continue;
    const int position = static_cast<int>(i + 1), noteId = noteIdOf(types, record.code);
    const std::int64_t value = noteId == 0 ? 0 : noteValueOf(types, noteId);
    pass.notes.push_back({position, noteId, value, record});
    pass.amount += value;
    if (record.rejectCode != 0) pass.rejected.push_back(position);
    const bool doubted = record.level == kCounterfeit || record.level == kSuspect;
    if (noteId == 0 || (doubted && record.reason() == NoteRecord::kRefused)) pass.unknown.push_back(position);
  }
  return pass;
}

NotePass passNotes(const OperationReply& reply, const NoteTypes& types, std::string_view tag) {
  TraceDump(tag, "# BC Result:", reply.notes());
  auto pass = passNotes(reply, types);
  for (const auto& note : pass.notes) {
    const auto& [code, level, rejectCode, information] = note.record;
    if (note.noteId != 0)
      TraceNormal(tag, "%d: %d/%d/%d, Level=%d, RejectCode=%d, NoteInfo=%d, %d, %d", note.position - 1, code[0],
                  code[1], code[2], level, rejectCode, information[0], information[1], information[2]);
  }
  return pass;
}
