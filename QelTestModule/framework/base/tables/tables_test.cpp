#include <gmock/gmock.h>

#include <algorithm>
#include <thread>

#include "QelTestModule/framework/base/data_model.h"
#include "QelTestModule/framework/base/tables/csv.h"
#include "platform/database.h"
#include "platform/ini_file.h"
#include "platform/testing/test_root.h"

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

namespace {

std::size_t count(const std::string& text, std::string_view part) {
  std::size_t found = 0;
  for (std::size_t at = 0; (at = text.find(part, at)) != text.npos; at += part.size()) ++found;
  return found;
}

// A data model of its own, over the sample folder.
struct Tables : testing::Test {
  TestRoot root;
  fs::path config = root / "Config";
  fs::path notes = config / "VaskorTMCommon.mdb";
  CTmDataModel model;

  Tables() {
    fs::copy(QEL_SAMPLE_CONFIG, config, fs::copy_options::recursive);
    model.log.SetLogPath("");
  }
  void change(const char* sql) const {
    Database database(notes, Database::Access::kWrite);
    ASSERT_TRUE(database.run(sql)) << database.error();
  }
  static void makeUnreadable(const fs::path& file) {  // also for root
    fs::remove(file);
    fs::create_directory(file);
  }
  // What a load writes to the log.
  std::string logOf(const std::string& modelWord) {
    const auto file = root / "load.log";
    fs::remove(file);
    model.log.SetLogFull(file);
    EXPECT_TRUE(model.LoadFile(modelWord));
    return readFile(file).value_or("");
  }
};

TEST_F(Tables, TheSampleFolderIsWhole) {
  EXPECT_EQ(logOf("Marsk"), "");
  fs::remove_all(config);
  fs::create_directory(config);
  for (const auto& [name, lines] : {std::pair("Marsk", 26), std::pair("Tarvel", 20), std::pair("Plonix", 27)}) {
    const auto log = logOf(name);
    EXPECT_EQ(count(log, "File does not exist : "), lines) << name;
    EXPECT_EQ(count(log, "\n"), lines) << name;
  }
}

TEST_F(Tables, AFileThatCannotBeReadIsTold) {
  for (const char* name : {"Config.ini", "BulkWaitCmdInfo.ini", "QelUsbConfig.ini"}) makeUnreadable(config / name);
  const auto log = logOf("Marsk");
  EXPECT_EQ(count(log, "Loading failed : "), 3u) << log;
}

TEST_F(Tables, NothingStaysFromTheModelBefore) {
  model.LoadFile("Marsk");
  EXPECT_FALSE(model.gates.items().empty() || model.sensors.codes.items().empty());
  model.LoadFile("Tarvel");
  for (const ValueCodes* codes : std::initializer_list<const ValueCodes*>{
           &model.gates, &model.modules, &model.motors, &model.nations, &model.noteIndexes, &model.sensors.codes})
    EXPECT_THAT(codes->items(), IsEmpty());
  model.SetUseSkipStringX(1);
  model.LoadFile("Plonix");
  EXPECT_THAT(model.notes.GetRecords(), SizeIs(3));
  EXPECT_THAT(model.secondNotes.GetRecords(), SizeIs(7));
  model.LoadFile("Marsk");
  EXPECT_THAT(model.secondNotes.GetRecords(), IsEmpty());
  EXPECT_EQ(model.GetErrorDesc("5K00N12"), "A sensor is dirty") << "the option is the program's, not the model's";
}

TEST_F(Tables, Notes) {
  change("INSERT INTO TB_NOTE_DATA SELECT 8, 8, 8, 'ZZZ', 'STR_UNKNOWN', 8, '1', '0', '7', 1, 1, 1, 1, 1, 1, 1");
  model.LoadFile("Marsk");
  const CTmNoteData& table = model.notes;
  const auto byte = [](int number) { return static_cast<Byte>(number); };
  EXPECT_EQ(table.GetNationName(byte(2)), "United States");
  EXPECT_EQ(table.GetCurrency(byte(2)), "USD");
  EXPECT_EQ(table.GetNote(byte(2), byte(2), byte(6)), "100");
  EXPECT_EQ(table.GetIndex(byte(2), byte(2), std::uint32_t(100)), "6");
  EXPECT_THAT(table.GetCountries(), ElementsAre("", "China", "Korea", "United States"));
  EXPECT_THAT(table.GetCurrencyList(), ElementsAre("KRW", "USD", "CNY", "ZZZ"));
  EXPECT_THAT(table.GetNoteList("United States"), ElementsAre("20", "100"));
  EXPECT_THAT(table.GetSeriesList("United States", "100"), ElementsAre("1", "2"));
  EXPECT_THAT(table.GetRevisionList("USD", "100"), ElementsAre("0", "1"));
  EXPECT_THAT(table.GetRecords("ALL"), SizeIs(8));
  EXPECT_THAT(table.GetRecords("all"), IsEmpty());
  EXPECT_EQ(table.GetCurrency2NationName("ALL"), "Korea");
  EXPECT_EQ(table.GetNationName2Code("China"), "3");
  EXPECT_EQ(table.GetIndexFandor("korea", "krw", "5000"), 2);
  EXPECT_EQ(table.GetIndexFandor("korea", "7"), 255);
  EXPECT_EQ(table.GetRecords(4u).at(0).length, 156);
  EXPECT_EQ(table.GetRecordsFandor(5).at(0).denomination, "100");

  EXPECT_EQ(table.GetNationName(byte(9)) + table.GetCurrency(byte(9)) + table.GetNote(byte(9), byte(1), byte(8)) +
                table.GetIndex(byte(9), byte(1), std::uint32_t(7)),
            "");
  EXPECT_THAT(table.GetRecords(byte(9), byte(1), std::uint32_t(7)), IsEmpty());
  EXPECT_THAT(table.GetNoteList(table.GetNationName(byte(9))), IsEmpty());

  ASSERT_FALSE(replaceFile(config / "Config.ini", "[CONFIG]\nLANGUAGE=1\n"));
  model.LoadFile("Marsk");
  EXPECT_EQ(model.notes.GetNationName(byte(2)), "미국");
}

TEST_F(Tables, ValueCodes) {
  change(
      "INSERT INTO TB_VALUE_CODE (\"VALUE\", FORDER, Marsk) VALUES ('Gate', 0, '[G09]'), ('Gate', 0, 'Front gate'), "
      "('Gate', 0, ']x'), ('Gate', 2, '[G03]Third gate' || char(0) || 'x'), ('모듈', 3, '[M01]Later'), ('국가', 3, "
      "'[KR]Korea')");
  model.LoadFile("Marsk");
  std::string codes;
  for (const auto& gate : model.gates.items()) codes += gate.code + gate.name + ";";
  EXPECT_EQ(codes, "G01Front gate;G02Rear gate;G03Third gate;");
  EXPECT_EQ(model.modules.GetModuleName("M01"), "Later");
  EXPECT_EQ(model.modules.GetModuleID("Escrow"), "M02");
  EXPECT_EQ(model.modules.GetModuleID("Front gate"), "");
  EXPECT_EQ(model.nations.items().back().number(), 0);
  EXPECT_EQ(model.noteIndexes.items().at(1).number(), 5);
  EXPECT_EQ(model.banks.items().at(1).value, "Second bank");
  EXPECT_EQ(model.sensors.codes.items().at(0).name, "Door");
}

TEST_F(Tables, EveryFailureOfADatabaseIsTold) {
  CTmGateInfo gates;
  ASSERT_TRUE(gates.LoadFile(notes, "marsk"));
  const auto failure = [&](const fs::path& file, const char* column) {
    EXPECT_FALSE(gates.LoadFile(file, column));
    EXPECT_THAT(gates.items(), IsEmpty());
    const auto& text = gates.GetLastErrorString();
    return text.substr(0, text.find(" ="));
  };
  ASSERT_FALSE(replaceFile(root / "text.mdb", std::string(5000, 'x')));
  ASSERT_FALSE(replaceFile(root / "empty.mdb", ""));
  EXPECT_EQ(failure(root / "missing.mdb", "Marsk"), "GATEINFO ERROR[14]");
  EXPECT_EQ(failure(root / "text.mdb", "Marsk"), "GATEINFO ERROR[26]");
  EXPECT_EQ(failure(root / "empty.mdb", "Marsk"), "GATEINFO ERROR[1]");
  EXPECT_EQ(failure(notes, "Nope"), "GATEINFO ERROR[1]");
  EXPECT_EQ(gates.GetLastErrorString(), "GATEINFO ERROR[1] = no such column: Nope");
  EXPECT_EQ(count(logOf("Nope"), "no such column: Nope"), 6u);

  model.LoadFile("Marsk");
  EXPECT_FALSE(model.strings.LoadFile(root / "missing.mdb", 0) || model.errors.LoadFile(root / "missing.mdb") ||
               model.notes.LoadFile(root / "missing.mdb", model.strings, "Marsk"));
  EXPECT_EQ(model.strings.GetString("STR_NATION_1") + model.GetErrorDescEx("j0110"),
            "KoreaA note is jammed at the intake");
  EXPECT_THAT(model.notes.GetRecords(), SizeIs(7)) << "these three keep what they had";
}

TEST_F(Tables, ErrorCodes) {
  model.LoadFile("Marsk");
  const auto parts = [&](const char* code) {
    std::string found;
    for (const auto& row : model.errors.GetErrInfo(code)) found += row.ErrorPartIndex;
    return found;
  };
  EXPECT_EQ(parts("5k0012"), "E001");
  EXPECT_EQ(parts("5K001ZZ"), "E001") << "by its first five characters";
  EXPECT_EQ(parts("5K001Z") + parts("5K00N12"), "");
  EXPECT_EQ(parts(""), "E001E002E003");
  EXPECT_EQ(model.GetErrorDesc(""), "");
  EXPECT_EQ(model.GetErrorDescEx("j0110"), "A note is jammed at the intake");
  model.SetUseSkipStringX(1);
  EXPECT_EQ(parts("5K00N12"), "E003");
  EXPECT_EQ(parts("5K00N1") + parts("5K00N123"), "");

  std::vector<std::jthread> threads;
  for (int i = 0; i < 8; ++i)
    threads.emplace_back([&] {
      for (int round = 0; round < 100; ++round) EXPECT_EQ(parts("5j0110"), "E002");
    });
}

TEST_F(Tables, Commands) {
  model.LoadFile("Marsk");
  const CTmCmdInfo& commands = model.commands;
  EXPECT_EQ(commands.GetCmdName("Marsk", 'A', 'L', 1), "Sensor log");
  EXPECT_EQ(commands.GetCmdName("Marsk", 'A', 'I', 7), "Initialize");
  EXPECT_EQ(commands.GetCmdName("marsk", 'A', 'I', 0), "Unknown");
  EXPECT_EQ(commands.GetCmdKey("Marsk", 'A', 'L', 1), 6);
  EXPECT_EQ(commands.GetCmdKey("Marsk", 'A', 'L', 2), -1);
  EXPECT_EQ(commands.GetCmd("Marsk", 2)->bulkId, 'V');
  EXPECT_FALSE(commands.GetCmd("Marsk", 7));
  EXPECT_TRUE(model.bulkWaitCommands.IsBulkWaitCmd("Marsk", 'A', '2', 0));
  EXPECT_FALSE(model.bulkWaitCommands.IsBulkWaitCmd("Marsk", 'A', '2', 1));
  EXPECT_THAT(model.nextCommands.GetNextCmd("Marsk", 'A', '2', 1), SizeIs(2));
  EXPECT_THAT(model.nextCommands.GetNextCmd("Marsk", 'A', '2', 2), SizeIs(1));
  EXPECT_THAT(model.nextCommands.GetNextCmdAll("Marsk"), SizeIs(3));
  EXPECT_EQ(model.simulatorCommands.GetMechaSimCmd("Initialize"), 0x1Fu);
  EXPECT_EQ(model.simulatorCommands.GetMechaSimCmdName(0x20), "Feed one note");

  ASSERT_FALSE(replaceFile(config / "CmdInfo.ini", "[A]\n1=0x10,0x21\n1=0X10,0x1FF,0x1,Twice\n"));
  CTmCmdInfo odd;
  odd.LoadFile(config / "CmdInfo.ini", model.strings);
  EXPECT_EQ(odd.GetCmdName("A", 0x10, 0x21, 0x21), "0x21") << "the last field repeats";
  EXPECT_EQ(odd.GetCmdName("A", 0, 0xFF, 1), "Twice") << "a key may stand twice";
}

TEST_F(Tables, TestsUnitsAndLimits) {
  model.LoadFile("Marsk");
  const auto& shortTail = model.dipSwitches.GetDipSwitchRecords("USA").at(2).fields;
  EXPECT_EQ(std::ranges::count(shortTail, "Short tail"), 9);
  EXPECT_THAT(model.dipSwitches.FindDipSwitchRecord("USA", "MAIN"), SizeIs(2));
  EXPECT_THAT(model.dipSwitches.GetNationNames(), ElementsAre("United States", "Korea"));
  EXPECT_THAT(model.dipSwitches.GetDipSwitchRecords("KOREA"), IsEmpty());

  const auto& actions = model.moduleTests.GetActionList(1, 1);
  ASSERT_THAT(actions, SizeIs(1));
  EXPECT_EQ(actions[0].name, "Run");
  EXPECT_EQ(actions[0].value2, 100);
  EXPECT_EQ(model.moduleTests.GetActionList(1, 1, 1).at(1).text, "Backward");
  EXPECT_THAT(model.moduleTests.GetActionList(2, 1), IsEmpty());

  EXPECT_EQ(model.rejectCodes.GetRejectCode(26), "Skewed note");
  EXPECT_EQ(model.rejectCodes.GetRejectCode(32), "Double note");
  EXPECT_EQ(model.units.GetBcUnit("Marsk"), "Ferow");
  EXPECT_EQ(model.units.GetBcUnit("Trilsa") + model.units.GetBcUnit("marsk"), "");
  EXPECT_EQ(model.sensorLimits.GetCISRefItem("MAIN").difference, 15);
  EXPECT_EQ(model.sensorLimits.GetCISRefItem("").difference, 0);
  EXPECT_TRUE(model.exceptionCodes.IsExceptionErrorCode("5K00120"));
  EXPECT_FALSE(model.exceptionCodes.IsExceptionErrorCode("5k00120"));

  const auto test = model.atmTests.GetATMTestInfo("Deposit one note");
  ASSERT_TRUE(test);
  EXPECT_EQ(test->byte2, 0x32);
  EXPECT_EQ(test->dataFile, config / "ATMTest/DepositOne.dat");

  EXPECT_EQ(model.sensors.GetItem(1, 2, 4)->name, "Shutter");
  EXPECT_EQ(model.sensors.GetItem("GSDoor"), model.sensors.GetItem(1, "Door"));
  EXPECT_EQ(model.sensors.GetItem("GS"), nullptr);
  EXPECT_EQ(model.sensors.GetSortedItem(1).at(1)->text, "Front shutter");
}

TEST_F(Tables, NoteSetsKeepWhatOthersWrote) {
  const auto file = config / "Marsk/NoteSetInfo.ini";
  ASSERT_FALSE(
      replaceFile(file, "; by hand\n[Old]\n1=1,1,1\n[Large]\n1=1,1,1\n2=2,2,2\n3=3,3,3\n4=4,4,4\n5=5,5,300\n"));
  model.LoadFile("Marsk");
  CTmNoteSetInfo& sets = model.noteSets;
  ASSERT_THAT(sets.GetNote("Large"), SizeIs(5));
  EXPECT_EQ(sets.GetNote("Large")[4].value3, 44);
  CTmNoteSetInfo::Notes three = sets.GetNote("Large");
  three.resize(3);
  EXPECT_TRUE(sets.SetNote("Large", three));
  EXPECT_TRUE(sets.SetNote("New", three));
  for (const char* name : {"a]b", "", " x", "large"}) EXPECT_FALSE(sets.SetNote(name, three)) << name;
  sets.DelNote("Old");
  ASSERT_FALSE(IniFile::write(file, "Other", "1", "7,7,7"));
  EXPECT_TRUE(model.SaveFile("Marsk"));

  model.LoadFile("Marsk");
  EXPECT_THAT(sets.GetNoteName(), ElementsAre("Large", "Other", "New"));
  EXPECT_EQ(sets.GetNote("Large"), three);
  EXPECT_EQ(readFile(file)->substr(0, 9), "; by hand");

  makeUnreadable(file);
  EXPECT_EQ(count(logOf("Marsk"), "Loading failed : "), 1u);
  EXPECT_FALSE(model.SaveFile("Marsk"));
}

TEST_F(Tables, ScreenDefaults) {
  model.LoadFile("Marsk");
  EXPECT_EQ(model.defaultValues.GetValue_GridCell("DEPOSIT_GRID", 2, 1, false), 100);
  EXPECT_EQ(model.defaultValues.GetValue_GridCell("DEPOSIT_GRID", 0, 3, false), -1);
  EXPECT_EQ(model.defaultValues.GetValue_GridCell("DEPOSIT_BUTTONS", 2, 1, false), -1);
  EXPECT_EQ(model.defaultValues.GetGridInfo("DEPOSIT_GRID")->at(0).mode, tag_SCREEN_DEAULT_VALUE::kDisabled);

  ASSERT_FALSE(replaceFile(config / "TM_Config.csv",
                           "1,,A,1,1,,,5,HIDDEN\n1,,short\n2,,A,2,1,,,6,\n3,,B,1,1,,,7,\n4,,A,3,1,,,8,\n5,,,,,,,,\n"));
  EXPECT_TRUE(model.defaultValues.LoadFile(config / "TM_Config.csv"));
  EXPECT_THAT(*model.defaultValues.GetGridInfo("A"), SizeIs(1)) << "a later block replaces the earlier one";
  EXPECT_EQ(model.defaultValues.GetGridInfo(""), nullptr);
  EXPECT_FALSE(model.defaultValues.LoadFile(config / "missing"));
  EXPECT_EQ(model.defaultValues.GetValue_GridCell("B", 1, 1, true), 7);
}

TEST(Csv, WhatWasSavedComesBack) {
  TestRoot root;
  const auto file = root / "table.csv";
  const std::string text =
      "# comment\r\n\r\n  plain , \"first\r\n\r\n  third \" ,\"say \"\"yes\"\"\", last \r\na,b,\r\n\"\"\r\n\"#x\"\r\n" +
      std::string(10'000, 'x') + ",1.5\r\n\"open";
  ASSERT_FALSE(replaceFile(file, text));
  const auto cells = [&] {
    std::vector<std::vector<std::string>> rows;
    cCsvTable table;
    EXPECT_TRUE(table.Load(file, ',', '"'));
    while (table.Next()) {
      rows.emplace_back();
      for (std::size_t i = 0; i < table.ColCount(); ++i) rows.back().push_back(table.AsString(i));
    }
    EXPECT_FALSE(table.Next());
    EXPECT_EQ(table.AsString(0), "");
    return rows;
  };
  const auto before = cells();
  ASSERT_THAT(before, SizeIs(6));
  EXPECT_THAT(before[0], ElementsAre("plain ", " first\r\n\r\n  third  ", "say \"yes\"", " last"));
  EXPECT_THAT(before[1], ElementsAre("a", "b", ""));
  EXPECT_THAT(before[2], ElementsAre(""));
  EXPECT_THAT(before[5], ElementsAre("open"));

  cCsvFile table;
  ASSERT_TRUE(table.Load(file, ',', '"'));
  EXPECT_TRUE(table.Save(file, false, ',', '"'));
  EXPECT_EQ(cells(), before);
  EXPECT_TRUE(table.Save(file, true, ',', '"'));
  EXPECT_THAT(cells(), SizeIs(12));
  EXPECT_FALSE(table.Save("/dev/full", true, ',', '"'));
  EXPECT_FALSE(table.Load(root / "missing", ',', '"'));
  EXPECT_EQ(table.GetRowCount(), 6u);
}

TEST(Csv, ColumnsByName) {
  TestRoot root;
  ASSERT_FALSE(replaceFile(root / "t.csv", "1;2.5x\n"));
  cCsvTable table;
  ASSERT_TRUE(table.Load(root / "t.csv", ';', '"'));
  table.AddAlias("ROW", 0);
  table.AddAlias("Size", 1);
  ASSERT_TRUE(table.Next());
  EXPECT_EQ(table.AsInt("row"), 1);
  EXPECT_EQ(table.AsDouble("SIZE"), 2.5);
  EXPECT_EQ(table.AsString("other") + table.AsString(2), "");
  EXPECT_EQ(table.AsInt("other"), 0);
}

}  // namespace
