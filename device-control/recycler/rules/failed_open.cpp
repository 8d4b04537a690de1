#include "device-control/recycler/rules/failed_open.h"

OpenOutcome outcomeOf(const FailedOpen& open) {
  const auto& shutter = open.decisive();
  if (shutter.state == kShutterUnknown || open.slot == kSlotUnknown) return OpenOutcome::Unclear;
  if (shutter.state == kShutterOpen) return OpenOutcome::IsOpen;
  if (open.slot == kSlotEmpty) return OpenOutcome::NotesTaken;
  switch (shutter.moved) {
    case FailedOpen::Moved::No: return OpenOutcome::NotesUntouched;
    case FailedOpen::Moved::Yes: return OpenOutcome::NotesWithinReach;
    default: return OpenOutcome::NotesLeft;
  }
}
