// What banks' programs read: both formats of the INI file, the daily record and the rows of the database.
#include <gmock/gmock.h>

#include "device-control/recycler/testing/serials_rig.h"
#include "platform/testing/program.h"

namespace {

struct Records : testing::TestWithParam<int>, SerialsRig {
  Records() : SerialsRig(GetParam()) {}

  // A genuine, a suspect and an unreadable note. Gives the file without its time and root, and of a picture's path the
  // end.
  std::string countThree(int format) {
    switchOn(format);
    Qel_SetRegIntValue(keys::kCommon, "dwP6Control", 3);
    startReady();
    pay_in::begin(*this);
    bench.machine.giveSerials({"G1", "S2", "U3"});
    count({{100, 1}, {50, 1, kSuspect}, {0, 1}});
    auto text = readFile(iniFile()).value_or("");
    text = std::regex_replace(text, std::regex(R"(\d{4}([-/])\d\d.\d\d \d\d:\d\d:\d\d)"), "Y$1M");
    text = std::regex_replace(text, std::regex(R"(=/.*/IN/Ferow_\d{6}_00)"), "=");
    return std::regex_replace(text, std::regex(bench.root.path().string()), "ROOT");
  }
};
INSTANTIATE_TEST_SUITE_P(Codes, Records, testing::Values(40, 128));

struct RecordsOnce : testing::Test, SerialsRig {
  RecordsOnce() : SerialsRig(40) {}
};

TEST_P(Records, FirstFormat) {
  Qel_SetRegIntValue(keys::kCommon, "dwEnableGetItemInfo", 1);
  EXPECT_EQ(countThree(1),
            "[Cash_Info]\nOperationTime=Y-M\nOperationType=02\nLEVEL4_COUNT=1\nLEVEL3_COUNT=0\nLEVEL2_COUNT=2\n"
            "FSNDirectory=ROOT/GZH\n"
            "[LEVEL4_001]\nIndex=0\nValue=100\nNoteVersion=0\nSerialNumber=G1\nImageFile=1_01.gsn\nCurrency=USD\n"
            "[LEVEL2_001]\nIndex=1\nValue=50\nNoteVersion=0\nSerialNumber=S2\nImageFile=2_01.gsn\nCurrency=USD\n"
            "[LEVEL2_002]\nIndex=2\nValue=0\nNoteVersion=9999\nSerialNumber=U3\nImageFile=3_01.gsn\nCurrency=UNK\n");
  EXPECT_EQ(items(kGenuine) + "|" + items(kSuspect) + "|" + items(kCounterfeit), "1:G1||2:S2 0:U3");
  EXPECT_EQ(extra("BillSn") + extra("BillSnDoubt") + extra("BillSnFake"), "G1,S2,U3,");
  EXPECT_THAT(extra("ImageDirDoubt"), testing::EndsWith("/IN"));
}

TEST_P(Records, SecondFormat) {
  Qel_SetRegIntValue(keys::kSerialNumber, "dwSaveFsnFile", 1);  // there is no library for it
  EXPECT_EQ(countThree(2),
            "[ID_001]\nusLevel=0\nusNoteValue=100\nusCurrency=USD\nusVersion=1999\nusQuality=80\nSNR-Number=G1\n"
            "SNR-BitmapFile=1_01.gsn\nFull-BitmapFile=\nDot-Matrix=\nusErrCode=120000\n"
            "[REFUSED_001]\nusLevel=2\nusNoteValue=50\nusCurrency=USD\nusVersion=2005\nusQuality=0\nSNR-Number=S2\n"
            "SNR-BitmapFile=2_01.gsn\nFull-BitmapFile=\nDot-Matrix=\nusErrCode=120000\n"
            "[REFUSED_002]\nusLevel=3\nusNoteValue=0\nusCurrency=UNK\nusVersion=9999\nusQuality=0\nSNR-Number=\n"
            "SNR-BitmapFile=3_01.gsn\nFull-BitmapFile=\nDot-Matrix=\nusErrCode=120000\n"
            "[General-Info]\nSNRInfo-1=G1\nTotal-Records=1\nRefused-Records=2\nNoteSN-Records=2\nOperation-Mode=4\n"
            "Operation-Time=Y/M\n");
  EXPECT_EQ(items(kGenuine) + "|" + items(kSuspect) + "|" + items(kCounterfeit), "1:G1|2:S2|0:");
}

TEST_P(Records, Bank4HasOnlyIdRecordsAndItsOwnFolder) {
  setBank(4);
  Qel_SetRegStringValue(keys::kVendorUpdate, "NoteSNRInfo", "elsewhere/notes.ini");
  countThree(2);
  EXPECT_THAT(ini().sections(), testing::ElementsAre("ID_001", "ID_002", "ID_003", "General-Info"));
  EXPECT_EQ(ini().entries("ID_002").front(), IniFile::Entry("usIndex", "1"));
  EXPECT_EQ(inIni("usLevel") + inIni("Total-Records") + inIni("Refused-Records") + inIni("Operation-Mode"),
            "4 1 1 3 0 Cash In ");
}

TEST_P(Records, NamesAreMapped) {
  setBank(8);
  Qel_SetRegIntValue(keys::kBcConfig, "dwAddSerialInfo4INIFile", 1);
  for (const auto& [name, mapped] :
       {std::pair("Cash_Info", "Head"), {"LEVEL4_001", "First"}, {"SerialNumber", "SN"}, {"LEVEL2_COUNT", "Fakes"}})
    Qel_SetRegStringValue(keys::kSnrInfoMapping, name, mapped);
  EXPECT_THAT(countThree(1),
              testing::StartsWith("[Head]\nOperationTime=Y-M\nOperationType=02\nLEVEL4_COUNT=1\nLEVEL3_COUNT=0\n"
                                  "Fakes=2\nFSNDirectory=ROOT/GZH\n[First]\nIndex=0\nValue=100\nRelease=1999\n"
                                  "NoteID=1\nNoteVersion=0\nSN=G1\nImageFile=1_01.gsn\nCurrency=USD\n[LEVEL2_001]\n"));
}

TEST_P(Records, FiftyNumbersMakeAKey) {
  switchOn(2);
  Qel_SetRegStringValue(keys::kVendorUpdate, "NoteSNRInfo", "bank/notes.ini");
  startReady();
  const auto numbersInKeys = [&](std::uint32_t notes) {
    EXPECT_EQ(pay({notes}), 0);
    std::vector<std::size_t> counts;
    for (const auto& [key, text] : IniFile::load(bench.root / "bank/notes.ini").entries("General-Info"))
      if (key == formatted("SNRInfo-%d", counts.size() + 1))
        counts.push_back(text.empty() ? 0 : split(text, "|").size());
    return counts;
  };
  EXPECT_THAT(numbersInKeys(120), testing::ElementsAre(50, 50, 20));
  EXPECT_THAT(numbersInKeys(50), testing::ElementsAre(50, 0));
}

TEST(NoteClasses, FollowReasonAndLevel) {
  const struct {
    Byte reason, level;
    const char* expected;  // level of the first format; level, section, usLevel and quality of the second; FSN flag
  } cases[] = {{0, 4, "4 4 ID 0 80 1"},      {0, 8, "4 4 ID 1 50 2"},         {4, 4, "3 4 ID 0 80 1"},
               {2, 4, "2 2 REFUSED 3 0 0"},  {3, 8, "2 3 REFUSED 2 0 0"},     {1, 2, "2 2 REFUSED 3 0 0"},
               {1, 3, "2 3 REFUSED 2 50 0"}, {1, 0x20, "2 4 REFUSED 0 80 1"}, {1, 8, "2 4 REFUSED 1 50 2"},
               {5, 4, "0 4 REFUSED 0 80 1"}, {1, 0, "2 2 REFUSED 3 0 0"}};
  for (const auto& [reason, level, expected] : cases) {
    const NoteRecord record{{{1, 1, 1}}, level, 0, {{reason, 0, 0}}};
    const auto first = classOf(record, IniFormat::First), second = classOf(record, IniFormat::Second);
    EXPECT_EQ(formatted("%d %d %s %d %d %d", first ? int{first->level} : 0, int{second->level},
                        second->refused ? "REFUSED" : "ID", second->usLevel, second->usQuality, fsnFlagOf(record)),
              expected)
        << int{reason} << "/" << int{level};
  }
  EXPECT_EQ(GetReasonTime(166) + GetReasonTime(170), "030510120000");
}

TEST_F(RecordsOnce, TheFileNeverOutlivesItsOperation) {
  for (const int storeWrites : {0, 1}) {
    switchOn(1);
    Qel_SetRegIntValue(keys::kBcConfig, "dwSaveSerialInfo4INIFile", storeWrites);
    startReady();
    EXPECT_EQ(inIni("SerialNumber"), "") << "after a start";
    pay_in::begin(*this);
    count({{100, 1}});
    count({{50, 2}});
    ASSERT_EQ(store(), 0);
    EXPECT_EQ(inIni("OperationType") + inIni("Value"), storeWrites ? "08 100 50 50 " : "02 50 50 ");
  }
  EXPECT_EQ(pay({2000}), xfs::kNotDispensable);
  EXPECT_EQ(inIni("OperationType") + inIni("LEVEL4_COUNT"), "01 0 ");
  ASSERT_EQ(pay({1}), 0);
  recycler->ResetSerialInfoFile(0);
  EXPECT_EQ(inIni("SerialNumber"), "");
}

TEST_F(RecordsOnce, Bank2KeepsADailyRecord) {
  switchOn(1);
  setBank(2);
  startReady();
  ASSERT_EQ(pay({1, 1}), 0);
  ASSERT_EQ(retract(), 0);
  EXPECT_THAT(
      std::regex_replace(contentOf(R"(SPSerialNo/Data/\d{8}\.txt$)"), std::regex(R"(/[^,]*/(\w+)/Ferow_[^,]*)"), "$1"),
      testing::MatchesRegex("4,AB00000001,OUT,100,0,USD;4,AB00000002,OUT,50,0,USD;\\|[0-9]{6};302\r\n"
                            "4,AB00000002,RETRACT,50,0,USD;4,AB00000001,RETRACT,100,0,USD;\\|[0-9]{6};305\r\n"));
}

TEST_F(RecordsOnce, EachNoteOfANamedTransactionGetsARow) {
  switchOn(0);
  Qel_SetRegIntValue(keys::kCommon, "dwUseSnMdb", 1);
  const auto file = CQelVornProperty().GetMdbFilePath();
  std::filesystem::create_directories(file.parent_path());
  const auto sql = Program::folder() / "cash_info.sql";
  ASSERT_EQ(std::system(formatted("sqlite3 '%s' < '%s' > /dev/null", file.string(), sql.string()).c_str()), 0);
  CDBControl old;
  old.OpenDB(true, file);
  ASSERT_EQ(old.InsertCashinfo("OUT", {2001, 1, 1}, "J0", "", std::vector<CashInfoNote>(1)), 1);

  startReady();
  ASSERT_EQ(pay({1}), 0);
  ASSERT_EQ(recycler->Reject(), 0);
  EXPECT_EQ(recycler->SetTransInfo({"J1", "4711"}), 0);
  pay_in::begin(*this);
  bench.machine.giveSerials({"IN1", "IN2", "OUT1"});
  count({{50, 1}, {0, 1}});
  pay_in::takeOut(*this);
  ASSERT_EQ(store(), 0);
  recycler->SetTransInfo({"J2", ""});
  ASSERT_EQ(pay({1}), 0);
  ASSERT_EQ(retract(), 0);

  Database database(file, Database::Access::kRead);
  auto all = database.prepare(
      "SELECT \"Transaction\" || ' ' || JournalNo || ' ' || SerialNo || ' ' || wDenomination || ' ' || Validation"
      " FROM CrmCashInfoDetails ORDER BY rowid");
  std::vector<std::string> stored;
  while (all.next()) stored.push_back(all.text(0));
  EXPECT_THAT(stored,
              testing::ElementsAre("1 J1 IN1 2 0", "1 J1 IN2 0 1", "2 J1 IN1 2 0", "3 J2 OUT1 1 0", "4 J2 OUT1 1 0"));
  std::vector<CashInfoRow> rows;
  EXPECT_EQ(recycler->GetCashinfoSn({"OUTSIDE", 3, 0, {}, {}}, rows), 1);
  EXPECT_EQ(rows.size(), 2u);
  EXPECT_EQ(recycler->GetCashinfoTransinfo({"J1", "", {}, {}}, rows), 1);
  EXPECT_EQ(rows.size(), 3u);
  EXPECT_EQ(recycler->GetCashinfoTransinfo({"J0", "", {}, {}}, rows), 0);
}

}  // namespace
