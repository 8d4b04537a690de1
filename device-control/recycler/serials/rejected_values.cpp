#include "device-control/recycler/serials/rejected_values.h"

#include <string>

#include "device-control/recycler/rules/note_types.h"

ValueCounts countsByValue(const NOTENUMBERLIST& notes, const NoteTypes& types) {
  ValueCounts counts{{{"100", 0}, {"50", 0}, {"20", 0}, {"10", 0}, {"NG", 0}}};
  for (const auto& note : notes) {
    const auto value = std::to_string(noteValueOf(types, note.usNoteID));
    std::ranges::find(counts.begin(), counts.end() - 1, value, &ValueCounts::value_type::first)->second += note.ulCount;
  }
  return counts;
}
