// For tests of a pay-in: the steps that the front takes, and a customer.
#pragma once

#include "device-control/recycler/testing/marsk_rig.h"
#include "device-control/support/xfs_codes.h"

namespace pay_in {

using Bundle = SimulatedMarsk::Bundle;  // 100, 50, 20, 10 and 5 have the note IDs 1 to 5

// "1:2 2:1": note IDs with their counts.
inline std::string textOf(const NOTENUMBERLIST& notes) {
  std::string text;
  for (const auto& note : notes) text += formatted("%s%d:%d", text.empty() ? "" : " ", note.usNoteID, note.ulCount);
  return text;
}

inline void begin(MarskRig& rig, bool useRecycleUnits = true) {
  rig.status();
  EXPECT_EQ(rig.recycler->CashInStart(useRecycleUnits), 0);
  EXPECT_TRUE(rig.recycler->SetCashInStatus(kCashInActive, xfs::kCimCashInStart));
}

// They lie behind the closed shutter then.
inline void putIn(MarskRig& rig, const std::vector<Bundle>& bundles) {
  EXPECT_EQ(rig.recycler->OpenShutter(kForInsertion, false), 0);
  EXPECT_GT(rig.bench.machine.insertNotes(bundles), 0);
  EXPECT_EQ(rig.recycler->CloseShutter(kPlainMove, true, false), 0);
}

// The new notes, behind the result when that isn't 0.
inline std::string count(MarskRig& rig, const std::vector<Bundle>& bundles) {
  putIn(rig, bundles);
  NOTENUMBERLIST notes;
  const int result = rig.recycler->CashIn(notes, false);
  return (result == 0 ? "" : formatted("(%d)", result)) + textOf(notes);
}

inline int takeOut(MarskRig& rig) {
  EXPECT_EQ(rig.recycler->OpenShutter(kHandBack, false), 0);
  const int taken = rig.bench.machine.takeNotes();
  EXPECT_EQ(rig.recycler->CloseShutter(kPlainMove, true, false), 0);
  return taken;
}

inline int store(MarskRig& rig) {
  const int result = rig.recycler->CashInEnd();
  rig.recycler->SetCashInStatus(result == 0 ? kCashInOk : kCashInUnknown, xfs::kCimCashInEnd);
  return result;
}

}  // namespace pay_in
