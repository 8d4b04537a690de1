// The rules that a store asks, and the estimate of who owns the notes of a shared unit.
#include "device-control/recycler/rules/unit_roles.h"

#include <gtest/gtest.h>

#include "device-control/recycler/booking/cassette_priority.h"
#include "device-control/recycler/booking/note_lists.h"
#include "platform/text.h"

namespace {

// A to C recycle and are one unit of the cash-in service; D and E take all notes.
struct Record : OPERATIONINFO {
  Record() {
    noteTypes.count = 4;
    physicalUnits.count = kUnits;
    cimUnits.units.count = 1;
    for (std::size_t i = 0; i < kUnits; ++i) {
      auto& unit = physicalUnits[i];
      unit.szPositionName = std::to_string(i);
      unit.fwType = i < 3 ? kRecycles : kTakesCashIn;
      unit.fwItemType = i < 3 ? kOwnNotes : kAllNotes;
      for (const int noteId : {1, 2, 3, 0}) unit.noteNumbers.append({noteId, 0, 0});
      if (i < 3) cimUnits.units[0].physicalUnits.append(unit);
    }
  }
};

TEST(UnitRoles, RefusedNotesOfAStoreGoWhereRejectsLie) {
  const struct {
    std::uint32_t mapping, deviceType;
    Byte configured;
    bool rejectUnitFull;
    Byte control;
  } kCases[] = {{0, 0, 0, true, 0},
                {0, 0, 1, false, 1},
                {0, kAlwaysRejectsToCashIn, 0, false, 1},
                {0, kRejectsToCashInWhenFull, 0, false, 0},
                {0, kRejectsToCashInWhenFull, 0, true, 1},
                {0x200, 0, 0, false, 0},
                {0x400, 0, 0, false, 1},
                {0x10000, 0, 1, false, 0x10}};
  Record record;
  for (const auto& each : kCases) {
    record.unitMapping = each.mapping;
    record.deviceType = each.deviceType;
    EXPECT_EQ(UnitRoles(record).rejectControl(each.configured, each.rejectUnitFull), each.control)
        << each.mapping << ' ' << each.deviceType;
  }
  record.physicalUnits[3].usPStatus = record.physicalUnits[4].usPStatus = kUnitFull;
  EXPECT_EQ(UnitRoles(record).rejectControl(1, false), 0);
}

TEST(UnitRoles, ForgeriesStayApartFromAStandInCassette) {
  Record record;
  record.unitMapping = 0x200;
  EXPECT_EQ(UnitRoles(record).destinationOf(kAreaForgery, false), (UnitRoles::Destination{0x20, kAreaRetract}));
  record.p6Control = 1;
  EXPECT_EQ(UnitRoles(record).destinationOf(kAreaForgery, false), UnitRoles::Destination{kAreaForgery});
}

TEST(CassettePriority, DepositsGoToOneCassetteWithRoom) {
  const struct {
    const char* before;
    int broken;  // a bit for each cassette
    const char* after;
  } kCases[] = {{"1 2 3", 0, "1 2 3 2 2: 2"},
                {"1 2 3", 1, "2 1 3 2 2: 4"},
                {"1 2 3", 3, "2 2 1 2 2: 8"},
                {"2 1 3", 7, "1 2 3 2 2: 2"},
                {"", 0, "2 2 1 2 2: 8"}};
  Record record;
  for (const auto& [before, broken, after] : kCases) {
    for (std::size_t i = 0; i < 3; ++i)
      record.physicalUnits[i].usPStatus = broken >> i & 1 ? kUnitInoperative : kUnitOk;
    Priorities priorities(before);
    const int areas = SelectStoreCassettes(record, priorities);
    EXPECT_EQ(formatted("%s: %d", priorities.text(), areas), after);
  }
}

TEST(NoteLists, RejectsAreTakenToBeOfTheKindsOfTheirCassette) {
  Record record;
  auto& units = record.physicalUnits;
  units[0].ulRejectCount = 7;
  units[0].noteNumbers.count = 3;
  for (const int noteId : {1, 2, 3})
    units[0].noteNumbers.add(noteId, 50), units[kRejectUnit].noteNumbers.add(noteId, 5);
  AdjustNoteNumberListCount(units, kRetractUnit, 8);
  const auto counts = [](const NOTENUMBERLIST& notes) {
    return formatted("%d %d %d", notes.countOf(1), notes.countOf(2), notes.countOf(3));
  };
  EXPECT_EQ(counts(units[kRejectUnit].noteNumbers), "3 2 2");
  EXPECT_EQ(counts(units[kRetractUnit].noteNumbers), "2 3 3");
}

// Cassette E is listed with one known and three unknown notes, and two more known ones were rejected.
TEST(NoteLists, ASharedCassetteThatCountsFewerLosesUnknownNotes) {
  for (const int count : {3, 2, 5}) {
    Record record;
    auto &reject = record.physicalUnits[kRejectUnit], &cassette = record.physicalUnits[kCassetteE];
    SharedLists before{reject.noteNumbers, cassette.noteNumbers};
    before.reject.add(1, 2), before.other.add(1, 1), before.other.add(0, 3);
    reject.noteNumbers.add(1, 3), reject.noteNumbers.add(0, 3);
    cassette.ulCount = count;
    reject.ulCount = 6 - count;
    EXPECT_EQ(AdjustDPCNoteNumberListCount(record.physicalUnits, before, false), count == 3) << count;
    EXPECT_EQ(cassette.noteNumbers.countOf(0), count == 3 ? 2 : 0) << count;
    EXPECT_EQ(reject.noteNumbers.countOf(0), count == 3 ? 1 : 3) << count;
  }
}

}  // namespace
