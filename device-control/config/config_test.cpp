#include <gtest/gtest.h>

#include "device-control/config/qel_vorn_property.h"
#include "device-control/config/vdm_version.h"
#include "device-control/support/keys.h"
#include "platform/settings.h"
#include "platform/testing/test_root.h"
#include "platform/text.h"

namespace {

using Property = CQelVornProperty;

std::string traced(const TestRoot& root) {
  return *readFile(std::filesystem::directory_iterator(root / "Oscavel/Trace")->path());
}

TEST(Property, AnEmptySettingsFileGivesTheDefaults) {
  TestRoot root;
  const Property property;
  EXPECT_EQ(property.GetMaxDispenseCount(), 200u);
  EXPECT_EQ(property.GetTimeout("ReadyCashIn"), 255000u);
  EXPECT_EQ(property.GetLogDir(), root / "Oscavel/Exe");
  EXPECT_EQ(property.GetFSNFileName(), root / "SNFsn/CNYGZHM.FSN");
  EXPECT_EQ(property.GetSerialNo(), "SerialNo");
  EXPECT_TRUE(property.GetInitialInfoRequired());
  EXPECT_TRUE(property.GetCloseShutter4HWErrorDone());
}

TEST(Property, FoldersOfTheOldSystemAreReadOrNamed) {
  TestRoot root;
  auto& settings = Settings::ofInstallation();
  settings.setText(keys::kTxtLog, "BackUpPath", "Oscavel\\OLD\\");
  settings.setText(keys::kCommon, "LogDir", "D:\\Logs\\Vorn");
  settings.setText(keys::kCommon, "ConfigDir", "\\");
  const Property property;
  EXPECT_EQ(property.GetBackUpPath(), root / "Oscavel/OLD");
  EXPECT_EQ(property.GetLogDir(), root / "Oscavel/Exe");
  EXPECT_EQ(property.GetConfigDir(), root / "Oscavel/Exe");
  EXPECT_NE(traced(root).find("LogDir=D:\\Logs\\Vorn can't be read: the default counts"), std::string::npos);
  EXPECT_NE(traced(root).find("ConfigDir=\\ can't be read: the default counts"), std::string::npos);

  settings.setText(keys::kSnr, "PS_FSNFileName", "SNFsn\\Today.FSN");
  EXPECT_EQ(property.GetFSNFileName(), root / "SNFsn/Today.FSN") << "counts without a restart";
  settings.setText(keys::kSnr, "PS_FSNFileName", "D:\\SNFsn\\Today.FSN");
  EXPECT_EQ(property.GetFSNFileName(), root / "SNFsn/CNYGZHM.FSN");
  Property{};
  EXPECT_NE(traced(root).find("PS_FSNFileName=D:\\SNFsn\\Today.FSN can't be read: the default counts"),
            std::string::npos);
}

TEST(Property, EachRuleKeepsGoodValuesAndMendsTheRest) {
  struct Case {
    std::string_view key;
    const char* name;
    std::int64_t stored;
    std::function<std::uint32_t(const Property&)> read;
    std::uint32_t expected;
  };
  const Case cases[] = {
      {keys::kCommon, "dwMaxAcceptCount", 0, &Property::GetMaxAcceptCount, 200},
      {keys::kCommon, "dwMaxAcceptCount", 500, &Property::GetMaxAcceptCount, 200},
      {keys::kCommon, "dwMaxAcceptCount", 150, &Property::GetMaxAcceptCount, 150},
      {keys::kCommon, "dwConvPCU2LCU", 0x12E00, &Property::GetConvPCU2LCU, 0x12000},
      {keys::kCommon, "dwConvPCU2LCU", 0x0A00, &Property::GetConvPCU2LCU, 0x0200},
      {keys::kCommon, "dwSubDispenseItemTakenTime", 0, &Property::GetSubDispenseItemTakenTime, 30000},
      {keys::kCommon, "dwBetterNoteInfoThanErrRate", 3, &Property::GetBetterNoteInfoThanErrRate, 1},
      {keys::kCommon, "dwBetterNoteInfoThanErrRate", 3, &Property::GetBetterNoteInfoThanErrRateRaw, 3},
      {keys::kCommon, "dwPCUEmpty", 1, &Property::GetCuMove2RJIfCuEmpty, 2},
      {keys::kCommon, "dwEnableChangeCashUnitInfo", 2, &Property::IsEnableChangeCashUnitInfo, 1},
      {keys::kCommon, "dwEnableChangeCashUnitInfo", 2, &Property::IsChangeCashUnitInfoMode2, 1},
      {keys::kCommon, "dwUseSnMdb", 2, &Property::IsUseSnMdb, 0},
      {keys::kCommon, "dwUseAppLock", 2, &Property::IsUseAppLock, 1},
      {keys::kRetract, "dwRetractToCSM", 2, &Property::IsRetractToCSM, 0},
      {keys::kRetract, "dwRetractToCSM", 2, &Property::IsRetractToCSMMode2, 1},
      {keys::kBcConfig, "dwControlOverlapSerialNumber", 0, &Property::GetControlOverlapSerialNumber, 0x111111},
      {keys::kBcConfig, "dwControlOverlapSerialNumber", 0x6, &Property::GetControlOverlapSerialNumber, 0x1},
      {keys::kBcConfig, "dwControlOverlapSerialNumber", 0x2, &Property::GetControlOverlapSerialNumber, 0x2},
      {keys::kBcConfig, "dwStackPos4AbnormalSerialNo", 0x30, &Property::GetStackPos4AbnormalSerialNo, 0x800},
      {keys::kBcConfig, "dwSaveUKNoteImage", 3, &Property::GetSaveUKNoteImage, 0},
      {keys::kShutter, "dwLiftUpDelayTime", 3000, &Property::GetLiftUpDelayTime, 255},
      {keys::kShutter, "dwLiftUpDelayTime", 125, &Property::GetLiftUpDelayTime, 12},
      {keys::kShutter, "dwVornShutterOpenCheck", 5, &Property::GetVornShutterOpenCheck, 15},
      {keys::kShutter, "dwVornShutterOpenCheck", 50, &Property::GetVornShutterOpenCheck, 50},
      {keys::kCassette, "dwLogicalFullCount4RJC", 100, &Property::GetLogicalFullCount4RJC, 450},
      {keys::kCassette, "dwLogicalFullCount4RJC", 900, &Property::GetLogicalFullCount4RJC, 800},
      {keys::kCassette, "dwLogicalFullCount4RJC", 0, &Property::GetLogicalFullCount4RJC, 0},
      {keys::kAutoRecovery, "dwShutterRetryCount", 20, &Property::GetShutterRetryCount4Retract, 10},
      {keys::kSerialNumber, "dwFsnBankCodeLength", 6, &Property::GetFsnBankCodeLength, 3},
      {keys::kSerialNumber, "dwFSNDaysToLeft", -1, &Property::GetFSNDaysToLeft, 0xFFFFFFFF},
  };
  for (const Case& each : cases) {
    TestRoot root;
    Settings::ofInstallation().setNumber(each.key, each.name, each.stored);
    EXPECT_EQ(each.read(Property()), each.expected) << each.name << " " << each.stored;
  }
}

TEST(Property, ValuesOfACallCountAtOnceAllOthersAfterARestart) {
  TestRoot root;
  const Property property;
  Settings& settings = Settings::ofInstallation();
  settings.setNumber(keys::kTimeout, "dwReadyCashInTimeout", 5000);
  settings.setNumber(keys::kCommon, "dwMaxAcceptCount", 100);
  EXPECT_EQ(property.GetTimeout("ReadyCashIn"), 5000u);
  EXPECT_EQ(property.GetMaxAcceptCount(), 200u);
  EXPECT_EQ(Property().GetMaxAcceptCount(), 100u);
}

// A default in its place could clear the device's counts.
TEST(Property, WhatAHandHasWrittenCountsOrIsTraced) {
  TestRoot root;
  const std::string section = "[" + std::string(keys::kCommon) + "]\n";
  replaceFile(root / "settings.ini", "early=1\n" + section +
                                         "; none yet\n\n[Other]\ndwTimes=3 times\nUsbId=1234:00ab ; here\n" +
                                         "EPDownloadOption=off\ndwMisfeedRetry 2\n# a remark: M\xFCnster\n" + section +
                                         "dwMaxAcceptCount=100\ndwMaxAcceptCount=50\n; M\xFCnster");
  EXPECT_EQ(Property().GetMaxAcceptCount(), 100u);
  const std::string log = traced(root);
  EXPECT_NE(log.find("[Other] dwTimes=3 times can't be read"), log.npos);
  EXPECT_NE(log.find("[Other] UsbId=1234:00ab ; here can't be read"), log.npos);
  EXPECT_NE(log.find("[Other] EPDownloadOption=off can't be read"), log.npos);
  EXPECT_NE(log.find("has dwMaxAcceptCount twice"), log.npos);
  const auto letters = log.find("isn't in UTF-8");
  EXPECT_EQ(letters, log.find("line 10 isn't in UTF-8") + 8);
  EXPECT_EQ(log.find("isn't in UTF-8", letters + 1), log.npos) << "once for the whole file";
  for (int line = 1; line <= 12; ++line)
    EXPECT_EQ(log.find(formatted("line %d has no", line)) != log.npos, line == 1 || line == 9) << line;

  TestRoot wide;
  replaceFile(wide / "settings.ini", {"\xFF\xFE[\0A\0]\0\n\0", 10});
  Property{};
  EXPECT_EQ(traced(wide).find("isn't in UTF-8"), log.npos);
}

TEST(Property, TheUnitMappingMayChangeWhileTheProcessRuns) {
  TestRoot root;
  Settings::ofInstallation().setNumber(keys::kCommon, "dwRjToCashInIfBinFull", 2);
  Property property;
  EXPECT_EQ(property.GetRjToCashInIfBinFull(), 2u);
  property.SetConvPCU2LCU(0x0A00);
  EXPECT_EQ(property.GetConvPCU2LCU(), 0x0400u);
  EXPECT_EQ(property.GetRjToCashInIfBinFull(), 0u);
  property.SetConvPCU2LCU(0);
  EXPECT_EQ(property.GetRjToCashInIfBinFull(), 2u);
}

TEST(Property, TheCurrentCommand) {
  TestRoot root;
  Settings::ofInstallation().setNumber(keys::kAutoRecovery, "dwShutterRetryCount", 2);
  Settings::ofInstallation().setNumber(keys::kAutoRecovery, "dwShutterRetryCount4Retract", 5);
  Property property;
  property.SetUnitFlag(7);
  property.SetUnitFlag(8);
  EXPECT_EQ(property.GetUnitFlag(7), 1u);
  for (const auto& [command, kept, retries] : std::initializer_list<std::array<std::uint32_t, 3>>{
           {302, 302, 2}, {304, 304, 5}, {305, 305, 5}, {1305, 1305, 5}, {321, 0, 2}}) {
    property.SetCurrentCommand(command);
    EXPECT_EQ(property.GetShutterRetryCount(), retries) << command;
    property.SetCurrentCommand(0);
    EXPECT_EQ(property.GetCurrentCommand(), kept);
  }
  EXPECT_EQ(property.GetUnitFlag(7), 0u);
}

TEST(Property, TheKeyIsDrawnOnceAndInNoLog) {
  TestRoot root;
  Settings::ofInstallation().setNumber(keys::kCommon, "dwTraceLevel", 4);
  const std::string key = Property().GetKeyManagement();
  EXPECT_EQ(key.size(), 8u);
  EXPECT_EQ(key.find_first_not_of("0123456789"), key.npos);
  EXPECT_EQ(Property().GetKeyManagement(), key);
  EXPECT_EQ(traced(root).find(key), std::string::npos);

  TestRoot unwritable;
  std::filesystem::create_directory(unwritable / "settings.ini");
  EXPECT_EQ(Property().GetKeyManagement(), "") << "a key that can't be kept is none";
  ASSERT_FALSE(replaceFile(unwritable / "keys/serial-numbers.key", "11111111\n"));
  EXPECT_EQ(Property().GetKeyManagement(), "11111111") << "this one is kept already";
}

// Else nobody can read the older files of serial numbers any more.
TEST(Property, TheKeySurvivesTheSettingsThatASiteBrings) {
  TestRoot root;
  const auto copy = root / "keys/serial-numbers.key";
  ASSERT_FALSE(replaceFile(copy, "", 0644));  // somebody has made it by hand
  const std::string section = "[" + std::string(keys::kSysConfig) + "]\n";
  struct Case {
    std::string brought, used, kept;
  };
  for (const auto& [brought, used, kept] :
       std::initializer_list<Case>{{"KeyManagement=11111111\n", "11111111", "11111111\n"},
                                   {"", "11111111", "11111111\n"},
                                   {"KeyManagement=22222222\n", "22222222", "22222222\n11111111\n"},
                                   {"dwBillChecker=1\n", "22222222", "22222222\n11111111\n"}}) {
    ASSERT_FALSE(replaceFile(root / "settings.ini", section + brought));
    EXPECT_EQ(Property().GetKeyManagement(), used);
    EXPECT_EQ(Settings::ofInstallation().text(keys::kSysConfig, "KeyManagement"), used);
    EXPECT_EQ(readFile(copy), kept);
  }
  EXPECT_EQ(std::filesystem::status(copy).permissions(), std::filesystem::perms(0600));
  for (const char* key : {"11111111", "22222222"}) EXPECT_EQ(traced(root).find(key), std::string::npos);
}

TEST(Property, Bank7NumbersTheMachineByItsTerminal) {
  struct Case {
    const char *terminal, *machine, *expected;
  };
  for (const auto& [terminal, machine, expected] :
       std::initializer_list<Case>{{"1234567890", "", "00000/0000/MARSK12345678"},
                                   {"42", "", "00000/0000/MARSK42"},
                                   {"", "", "00000/0000/MARSK0000"},
                                   {"1234", "short", "short"}}) {
    TestRoot root;
    Settings& settings = Settings::ofInstallation();
    settings.setNumber(keys::kSerialNumber, "dwBankCode", 7);
    settings.setText(keys::kSerialNumber, "FsnMachineSNo", machine);
    settings.setText(keys::kSnr, "PS_ATMNo", terminal);
    EXPECT_EQ(Property().GetFsnMachineSNo(), expected);
    const bool changed = std::string_view(expected).size() != 20 && *machine == 0;
    EXPECT_EQ(settings.text(keys::kSnr, "PS_MachineSNo").value_or("none"), changed ? expected + 11 : "none");
  }
}

TEST(Property, Bank2HasItsRulesInAFile) {
  TestRoot root;
  Settings::ofInstallation().setNumber(keys::kSerialNumber, "dwBankCode", 2);
  const auto file = root / "SPSerialNo/Config/SPSerialNoCfg.ini";
  EXPECT_EQ(Property().GetSerialNumberDaysToLeft(), 120u);
  EXPECT_EQ(IniFile::load(file).get("CFG", "SavaTime"), "120");
  for (const auto& [text, days] :
       std::initializer_list<std::pair<const char*, std::uint32_t>>{{"30", 30}, {"0", 0}, {"a month", 120}}) {
    IniFile::write(file, "CFG", "SavaTime", text);
    EXPECT_EQ(Property().GetSerialNumberDaysToLeft(), days) << text;
  }
  EXPECT_TRUE(Property().IsNeedDailyRecord());
  IniFile::write(file, "CFG", "IsNeedDailyRecord", "0");
  EXPECT_FALSE(Property().IsNeedDailyRecord());
}

TEST(Property, NamesAreMappedWithoutALimit) {
  TestRoot root;
  EXPECT_EQ(Property().FindSNRMapping("Missing"), "Missing");
  std::string settings = "[" + std::string(keys::kSnrInfoMapping) + "]\n";
  for (int i = 0; i < 300; ++i) settings += "Name" + std::to_string(i) + "=Text" + std::to_string(i) + "\n";
  replaceFile(root / "settings.ini", settings);
  const Property property;
  for (int i = 0; i < 300; ++i)
    EXPECT_EQ(property.FindSNRMapping("Name" + std::to_string(i)), "Text" + std::to_string(i));
  EXPECT_EQ(property.FindSNRMapping("name1"), "name1");
}

TEST(ValueLists, SkipWhatHasAnotherNumberOfFields) {
  using Limits = std::vector<DispenseLimit>;
  EXPECT_EQ(dispenseLimitsFrom("CNY/100/50,CNY/100,CNY/50/80"), (Limits{{"CNY", 100, 50}, {"CNY", 50, 80}}));
  EXPECT_EQ(dispenseLimitsFrom("CNY/100/"), (Limits{{"CNY", 100, 0}}));
  EXPECT_EQ(dispenseLimitsFrom(""), Limits{});
  EXPECT_EQ(noteValuesFrom("C N Y/100, USD/20,CNY/100/5"), (std::vector<NoteValue>{{"CNY", 100}, {"USD", 20}}));
  std::string many;
  for (int i = 0; i < 101; ++i) many += "CNY/" + std::to_string(i) + ",";
  EXPECT_EQ(noteValuesFrom(many).size(), 100u);
}

TEST(VdmVersion, DecidesWhichUnitMappingsStay) {
  struct Case {
    const char* version;
    std::uint32_t mapping;
    std::array<VdmVerdict, 3> byCheck;  // dwCheckVdmFile 0, 1, 2
  };
  const Case cases[] = {
      {"", 0x200, {{{true, 0x200}, {true, 0x200}, {false, 0x200}}}},
      {"", 0x400, {{{true, 0x400}, {true, 0x400}, {false, 0x400}}}},
      {"04.00.01.12", 0x200, {{{true, 0x200}, {true, 0}, {false, 0x200}}}},
      {"04.00.01.12", 0x800, {{{true, 0x800}, {true, 0}, {false, 0x800}}}},
      {"04.00.01.13", 0x200, {{{true, 0x200}, {true, 0x200}, {true, 0x200}}}},
      {"04.00.01.13", 0x400, {{{true, 0x400}, {true, 0}, {false, 0x400}}}},
      {"04.00.01.13", 0x800, {{{true, 0x800}, {true, 0}, {false, 0x800}}}},
      {"04.00.01.14", 0x200, {{{true, 0x200}, {true, 0x200}, {true, 0x200}}}},
      {"04.00.01.14", 0x400, {{{true, 0x400}, {true, 0x400}, {true, 0x400}}}},
      {"04.00.01.14", 0x800, {{{true, 0x800}, {true, 0x800}, {true, 0x800}}}},
  };
  for (const Case& each : cases)
    for (std::uint32_t check = 0; check < 3; ++check)
      EXPECT_EQ(judgeVdmVersion(each.version, each.mapping, check), each.byCheck[check])
          << each.version << " " << each.mapping << " " << check;
}

TEST(VdmVersion, StandsInTheNameOfTheLibrary) {
  TestRoot root;
  Settings& settings = Settings::ofInstallation();
  settings.setNumber(keys::kCommon, "dwConvPCU2LCU", 0x200);
  settings.setNumber(keys::kSysConfig, "dwCheckVdmFile", 3);
  const auto folder = root / "Oscavel/Exe/QelVDM";
  replaceFile(folder / "libQelVorn4VDM.so.4.0.1.12", "");
  Property property;
  std::string version = "?";
  EXPECT_TRUE(property.CheckDllFileVersion(&version));
  EXPECT_EQ(version, "") << "no library";
  EXPECT_EQ(property.GetConvPCU2LCU(), 0x200u);
  std::filesystem::create_symlink("libQelVorn4VDM.so.4.0.1.12", folder / "libQelVorn4VDM.so");
  EXPECT_TRUE(property.CheckDllFileVersion(&version));
  EXPECT_EQ(version, "04.00.01.12");
  EXPECT_EQ(property.GetConvPCU2LCU(), 0u);
}

}  // namespace
