#include "QelTestModule/engine/unit_table.h"

#include <gtest/gtest.h>

#include "platform/text.h"

namespace {

TEST(UnitTable, ProgramsOfEachBoard) {
  const struct {
    const char* unit;
    const char* board;
    const char* kind;
    const char* command;  // code and program, or nothing: refused
  } cases[] = {
      {"Drosk", "ANY", "EPXX", "U 00"},   {"Trilsa", "MAIN", "EPDB", "D 50"},  {"Trilsa", "CST", "EPAP", "U 10"},
      {"Wemble", "CST", "EPFP", "U 21"},  {"Wemble", "RBU", "EPAP", ""},       {"Zendar", "MAIN", "EPDB", "D 30"},
      {"Zendar", "MAIN", "EPBT", "U 10"}, {"Zendar", "CST", "EPAP", ""},       {"Marsk", "MAIN", "EPFP", "D 00"},
      {"Marsk", "RBU", "EPAP", "d 00"},   {"Marsk", "CSM", "EPBT", "D 11"},    {"Marsk", "CSM", "EPFP", ""},
      {"Marsk", "CSM", "", ""},           {"Sorvel", "MAIN", "EPFT", "D 07"},  {"Sorvel", "RBU", "EPPL", "d 05"},
      {"Pelvo", "MAIN", "EPXX", ""},      {"Kintra", "CSM", "EPAP", "D 10"},   {"Tazel", "RBU", "EPAP", "d 00"},
      {"Tazel", "CSM", "EPAP", ""},       {"Harlune", "MAIN", "", "D 00"},     {"Harlune", "RBU", "EPAP", ""},
      {"Melvic", "MAIN", "EPBT", "D 01"}, {"Melvic", "RBU", "EPAP", ""},       {"Krellan", "CSM", "EPAP", ""},
      {"Obrix", "RBU", "", ""},           {"Fandor", "MAIN", "EPAP", ""},      {"Ruskel", "MAIN", "", ""},
      {"Ferow", "BC", "EPDB", "D 80"},    {"Ferow", "BC", "EPDBIR", "D 49"},   {"Ferow", "BC", "EPDB_DD", "D 4c"},
      {"Ostrel", "BC", "EPDB", "D 44"},   {"Ostrel", "BC", "EPFP", "D 00"},    {"Yandro", "BC", "EPFP", "D 46"},
      {"Yandro", "BC", "EPDL", "D 57"},   {"Nadrin", "BC", "EPDB_IR", "D 49"}, {"Gorvix", "BC", "EPXX", ""},
  };
  for (const auto& [unit, board, kind, command] : cases) {
    const auto* row = downloadRowOf(*unitRowOf(unit), board, kind);
    EXPECT_EQ(row ? formatted("%c %02x", char(row->code), int(row->program)) : "", command) << unit << board << kind;
  }
}

TEST(UnitTable, FilesOfTheMarskAreNamedAfterTheirBoard) {
  const UnitRow& marsk = *unitRowOf("Marsk");
  EXPECT_EQ(faultOfName(marsk, 'D', "Gaddow_Main.bin"), "");
  EXPECT_EQ(faultOfName(marsk, 'd', "GADDOW RBU"), "");
  for (const char* name : {"Gaddow_RBU.bin", "Main.bin", "Gaddow_Pelvo_Main.bin"})
    EXPECT_NE(faultOfName(marsk, 'D', name), "");
}

// Waits, restarts, keys and kinds of replies of all units: the code of a download, of a version read, of the trace log.
TEST(UnitTable, DecisionsForEachUnit) {
  const struct {
    const char* unit;
    Byte download, version, trace;
    const char* restarts;  // after the download
  } cases[] = {{"Sorvel", 'D', 'V', 'L', "main checker"},
               {"Kintra", 'd', 'V', 'L', "main checker"},
               {"Jespar", 'D', 'V', 'L', "main checker"},
               {"Marsk", 'd', 'V', 'L', "main"},
               {"Pelvo", 'D', 'V', 'L', "main"},
               {"Quillo", 'd', 'V', 'L', "main"},
               {"Tazel", 'd', 'V', 'Y', "main checker"},
               {"Harlune", 'D', 'J', 'L', "main checker"},
               {"Melvic", 'D', 'V', 'L', "main"},
               {"Krellan", 'D', 'V', 'L', "main"},
               {"Obrix", 'D', 'V', 'L', "main"},
               {"Drosk", 'U', 'V', 'L', "main"},
               {"Trilsa", 'U', 'V', 'M', "main"},
               {"Wemble", 'U', 'V', 'M', "main"},
               {"Zendar", 'U', 'V', 'M', "main"},
               {"Fandor", 'U', 'V', 0, ""},
               {"Ruskel", 'U', 'V', 0, ""},
               {"Gorvix", 'D', 'J', 0, ""},
               {"Kintra_Ferow", 'D', 'J', 0, ""},
               {"Hestle", 'D', 'J', 0, ""},
               {"Ferow", 'D', 'J', 0, ""},
               {"Nadrin", 'D', 'J', 0, ""},
               {"Bazlet", 'D', 'J', 0, ""},
               {"Ostrel", 'D', 'V', 0, ""},
               {"Tolvar", 'D', 'J', 0, ""},
               {"Yandro", 'D', 'V', 0, ""}};
  EXPECT_EQ(std::size(cases), unitRows().size());
  for (const auto& [word, download, version, trace, restarts] : cases) {
    const UnitRow& unit = *unitRowOf(word);
    const auto restart = restartAfter(unit, {'A', download});
    EXPECT_EQ(std::string(restart.unit ? "main" : "") + (restart.checker ? " checker" : ""), restarts) << word;
    EXPECT_EQ(isSlow(unit, {'A', download}), !unit.serial) << word;
    EXPECT_FALSE(isSlow(unit, {'A', version}) || isSlow(unit, {'B', download})) << word;
    EXPECT_TRUE(isReplyOf(unit, kDownloadReply, download, 0, 0) && isReplyOf(unit, kVersionReply, version, 0, 0))
        << word;
    EXPECT_FALSE(isReplyOf(unit, kDownloadReply, version, 0, 0) || isReplyOf(unit, kNoteTableReply, download, 0, 0))
        << word;
    EXPECT_EQ(isTraceLog(unit, {'A', trace}), trace != 0) << word;
    EXPECT_EQ(isReplyOf(unit, kEepromRead, 'U', 0, 'R'), unit.eeprom != nullptr) << word;
  }
  EXPECT_TRUE(restartAfter(*unitRowOf("Wemble"), {'A', 'U', 0x21}).opensOnly);
  EXPECT_TRUE(restartAfter(*unitRowOf("Yandro"), {0x40}).checker);
  EXPECT_FALSE(isReplyOf(*unitRowOf("Zendar"), kDownloadReply, 'D', 0x40, 0));
  EXPECT_TRUE(isReplyOf(*unitRowOf("Zendar"), kNoteTableReply, 'D', 0x40, 0));
  EXPECT_TRUE(isReplyOf(*unitRowOf("Trilsa"), kDownloadReply, 'D', 0x50, 0));
  EXPECT_EQ(unitRowOf("marsk"), nullptr);
}

}  // namespace
