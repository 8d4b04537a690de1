#include "device-control/recycler/rules/failed_open.h"

#include <gtest/gtest.h>

namespace {

TEST(FailedOpen, IsJudgedByShuttersAndNotes) {
  using enum OpenOutcome;
  constexpr FailedOpen::Side kShut{kShutterClosed}, kOpen{kShutterOpen}, kUnread{},
      kNeverOpened{kShutterClosed, FailedOpen::Moved::No}, kFellShut{kShutterClosed, FailedOpen::Moved::Yes};
  constexpr bool kInner = false, kOuter = true;
  constexpr auto kNotes = kSlotNotEmpty;
  const struct {
    bool failed;
    FailedOpen::Side inner, outer;
    SlotState slot;
    OpenOutcome outcome;
  } kCases[] = {
      // A single shutter: the outer side stands open.
      {kInner, kOpen, kOpen, kNotes, IsOpen},
      {kInner, kOpen, kOpen, kSlotEmpty, IsOpen},
      {kInner, kShut, kOpen, kSlotEmpty, NotesTaken},
      {kInner, kFellShut, kOpen, kSlotEmpty, NotesTaken},
      {kInner, kFellShut, kOpen, kNotes, NotesWithinReach},
      {kInner, kShut, kOpen, kNotes, NotesLeft},
      {kInner, kNeverOpened, kOpen, kNotes, NotesUntouched},
      {kInner, kUnread, kOpen, kSlotUnknown, Unclear},
      // The outer one stays shut when the inner one has failed, wherever that stands.
      {kInner, kOpen, kNeverOpened, kNotes, NotesUntouched},
      {kInner, kShut, kShut, kNotes, NotesLeft},
      {kInner, kShut, kUnread, kNotes, Unclear},
      {kOuter, kOpen, kShut, kNotes, NotesLeft},
      {kOuter, kOpen, kNeverOpened, kNotes, NotesUntouched},
      {kOuter, kOpen, kShut, kSlotEmpty, NotesTaken},
      {kOuter, kOpen, kOpen, kNotes, IsOpen},
      {kOuter, kOpen, kUnread, kNotes, Unclear},
      {kOuter, kUnread, kShut, kSlotUnknown, Unclear},
  };
  for (const auto& [failed, inner, outer, slot, outcome] : kCases)
    EXPECT_EQ(outcomeOf({failed, inner, outer, slot}), outcome) << &outcome - &kCases[0].outcome;
}

}  // namespace
