#include "device-control/recycler/data/level_lists.h"

#include "device-control/support/vorn_trace.h"
#include "device-control/support/xfs_codes.h"

void LevelLists::beginOperation() {
  const std::lock_guard lock(mutex_);
  lists_.lastOperation = {};
  lists_.p6Event = false;
}

void LevelLists::beginTransaction() {
  const std::lock_guard lock(mutex_);
  lists_.doubted = {};
}

void LevelLists::AddLevelNoteCount(NoteLevel level, const Note& note) {
  if (options_.GetP6Control() == 0 || options_.GetCurrentCommand() == xfs::kCdmDispense) return;
  const std::lock_guard lock(mutex_);
  if (!lists_.lastOperation.add(level, note))
    TraceError("CMarsk::AddLevelNoteCount", "The list of level %d is full: note %d isn't listed", int{level},
               note.position);
  if (level != kGenuine) lists_.doubted.add(note.noteId, 1, level);
}

void LevelLists::setP6Event(bool found) {
  const std::lock_guard lock(mutex_);
  lists_.p6Event = found;
}

bool LevelLists::hasP6Event() const {
  const std::lock_guard lock(mutex_);
  return lists_.p6Event;
}

LevelLists::Lists LevelLists::copy() const {
  const std::lock_guard lock(mutex_);
  return lists_;
}

void LevelLists::restore(const Lists& lists) {
  const std::lock_guard lock(mutex_);
  lists_ = lists;
}
