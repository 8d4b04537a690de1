#include "device-control/front/monitor/transaction_counters.h"

#include <gtest/gtest.h>

#include <memory>

#include "platform/files.h"
#include "platform/ini_file.h"
#include "platform/testing/test_root.h"
#include "platform/text.h"

namespace {

// Notes of 100 in cassette A and in the retract unit.
std::unique_ptr<OPERATIONINFO> recordWith(int inCassette, int retracted) {
  auto record = std::make_unique<OPERATIONINFO>();
  record->noteTypes.count = 2;
  record->noteTypes[0].usNoteID = 1;
  record->noteTypes[0].ulValues = 100;
  auto& units = record->physicalUnits;
  units.count = kUnits;
  units[0].fwType = kRecycles;
  units[0].ulValues = 100;
  units[0].ulCount = inCassette;
  units[0].ulInitialCount = 900;
  units[kRetractUnit].fwType = kTakesRetracts;
  units[kRetractUnit].noteNumbers.append({1, retracted, 0});
  return record;
}

TEST(TransactionCounters, Cases) {
  const TestRoot root;
  const auto path = root / "transInfo_Marsk.ini";
  const struct {
    const char* what;
    int command, cdm, cim, before, now;  // retracted notes: in the file, and in the unit
    const char* outcome;
    bool intoCassettes = false;
  } cases[] = {
      {"growth", 305, 1, 2, 3, 8, "6 2, initial 500, remain 12, into cassettes 4"},
      {"on the other side", 1305, 1, 2, 3, 8, "1 7, initial 500, remain 12, into cassettes 4"},
      {"a fall", 1309, 1, 5, 6, 3, "1 2, initial 500, remain 12, into cassettes 4"},
      {"a fall by 3 with 2 in the file", 1309, 1, 2, 6, 3, "1 2, initial 500, remain 12, into cassettes 4"},
      {"a pair that doesn't add up", 1305, 1, 2, 5, 8, "8 0, initial 500, remain 12, into cassettes 4"},
      {"a reset into the cassettes", 1313, 1, 2, 3, 3, "1 2, initial 500, remain 12, into cassettes 6", true},
      {"the end of an exchange", 1311, 1, 2, 3, 3, "3 0, initial 900, remain 12, into cassettes 4"},
      {"a command that moves nothing", 303, 1, 2, 3, 8, "1 2, initial 500, remain none, into cassettes 4"},
  };
  for (const auto& test : cases) {
    replaceFile(path, formatted("[CDM]\n100_retract=%d\n100_initial=500\n[CIM]\n100_retract=%d\n100_RCretractcount=4\n",
                                test.cdm, test.cim));
    UpdateTranInfo(root.path(), test.command, *recordWith(10, test.before), *recordWith(12, test.now),
                   {.resetsIntoCassettes = test.intoCassettes});
    const auto file = IniFile::load(path);
    const auto get = [&](const char* section, const std::string& key) {
      return file.get(section, "100_" + key, "none");
    };
    EXPECT_EQ(formatted("%s %s, initial %s, remain %s, into cassettes %s", get("CDM", "retract"), get("CIM", "retract"),
                        get("CDM", "initial"), get("CDM", "remain"), get("CIM", "RCretractcount")),
              test.outcome)
        << test.what;
  }
}

// Ten of the 20 retracted notes lie in the forgery unit. Only when a cassette stands in for the retract unit does that
// one's list not name them, too.
TEST(TransactionCounters, TheSecondHalfOfTheRetractUnitIsNoCassette) {
  for (const bool standIn : {false, true}) {
    const auto record = recordWith(970, standIn ? 10 : 20);
    record->unitMapping = standIn ? 0x200 : 0;
    auto& forgeries = record->physicalUnits[kForgeryUnit];
    forgeries.fwType = kTakesCashIn;
    forgeries.fwItemType = kAllNotes;
    forgeries.noteNumbers.append({1, 10, 0});
    EXPECT_EQ(sumByValue(record->physicalUnits, *record, {})[0],
              (ValueCounters{.value = 100, .remain = 970, .initial = 900, .cdmRetract = 20}))
        << standIn;
  }
}

}  // namespace
