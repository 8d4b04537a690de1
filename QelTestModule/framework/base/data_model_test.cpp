#include "QelTestModule/framework/base/data_model.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <thread>
#include <vector>

#include "QelTestModule/framework/base/helpers/fields.h"
#include "QelTestModule/framework/base/helpers/timer_event.h"
#include "QelTestModule/framework/base/settings/ini.h"
#include "platform/disk_room.h"
#include "platform/dynamic_library.h"
#include "platform/testing/small_disk.h"
#include "platform/testing/test_root.h"

namespace fs = std::filesystem;
using std::chrono::milliseconds;

namespace {

std::vector<fs::path> filesBelow(const fs::path& folder) {
  std::vector<fs::path> files;
  if (fs::exists(folder))
    for (const auto& entry : fs::recursive_directory_iterator(folder))
      if (entry.is_regular_file()) files.push_back(entry.path().lexically_relative(folder));
  std::ranges::sort(files);
  return files;
}

TEST(CTmDirectory, PathsByNumberModelAndLanguage) {
  TestRoot root;
  const CTmDirectory directory;
  const auto config = root / "Config";
  ASSERT_FALSE(replaceFile(config / "Marsk/RejectCode.ini", ""));
  struct Case {
    int id;
    const char* model;
    int language;
    fs::path path;
  };
  for (const auto& [id, model, language, path] :
       std::initializer_list<Case>{{4, "Marsk", 0, config / "Marsk/Marsk_Config.ini"},
                                   {4, "", 0, config / "Config.ini"},
                                   {4, "../x", 0, config / "___x/___x_Config.ini"},
                                   {0, "Marsk", 0, config / "ATMTestInfo.ini"},
                                   {11, "Marsk", 1, config / "Marsk/RejectCode.ini"},
                                   {11, "Marsk", 3, config / "Marsk/RejectCode_Eng.ini"},
                                   {11, "Pelvo", 1, config / "Pelvo/RejectCode_Eng.ini"},
                                   {18, "", 2, config / "QelSErrorInfo_Eng.mdb"},
                                   {27, "Marsk", 3, config / "VaskorTMCommon.mdb"},
                                   {28, "", 0, {}},
                                   {-1, "", 0, {}}})
    EXPECT_EQ(directory.GetTmFilePath(id, model, language), path) << id << model << language;
}

TEST(CTmLog, AFileForEachDayAndEachTenMegabytes) {
  TestRoot root;
  LocalTime time{2026, 3, 14, 8, 15, 2, 123};
  CTmLog log(root.path(), [&] { return time; });
  EXPECT_TRUE(filesBelow(root / "TMLog").empty());
  const std::string one = "1";
  EXPECT_TRUE(log.Log("100% done"));
  EXPECT_TRUE(log.Log("%s %s", one));
  EXPECT_TRUE(log.Log("%s of %d", one, 2));
  EXPECT_TRUE(log.LogD("%s", one));
  EXPECT_EQ(readFile(root / "TMLog/2026/03/14/TMLOG_20260314_081502_000.LOG"),
            "[2026/03/14 08:15:02.123] 100% done\r\n"
            "[2026/03/14 08:15:02.123] %s %s\r\n"
            "[2026/03/14 08:15:02.123] 1 of 2\r\n");
  log.SetMaxLogSize(100);
  time.hour = 23;
  EXPECT_TRUE(log.Log("next file, time of the first"));
  time = {2026, 3, 15, 0, 0, 1, 0};
  EXPECT_TRUE(log.Log("next day"));
  EXPECT_EQ(filesBelow(root / "TMLog/2026/03"),
            (std::vector<fs::path>{"14/TMLOG_20260314_081502_000.LOG", "14/TMLOG_20260314_081502_001.LOG",
                                   "15/TMLOG_20260315_000001_000.LOG"}));

  CTmLog other(root.path(), [&] { return time; });
  other.SetLogFull(root / "set.log");
  EXPECT_TRUE(other.Log("from the first line on"));
  EXPECT_TRUE(fs::exists(root / "set.log"));
}

TEST(CTmLog, LeavesTheEndOfTheDisk) {
  TestRoot root;
  const SmallDisk disk(root.path(), 15'000);
  if (!disk) GTEST_SKIP() << "needs the right to mount";
  CTmLog log;
  log.SetLogFull(root / "view.log");
  EXPECT_FALSE(log.Log("lost") || log.Log("lost"));
  const std::string text = readFile(root / "view.log").value_or("");
  EXPECT_EQ(text.substr(text.find("] ") + 2), std::string(RoomForLines::kLastLine) + "\r\n");
}

TEST(CTmLog, LinesOfThreadsStayWhole) {
  TestRoot root;
  CTmLog log;
  EXPECT_FALSE(log.Log("without a file"));
  log.SetLogFull(root / "view.log");
  {
    std::vector<std::jthread> threads;
    for (const char c : {'a', 'b'})
      threads.emplace_back([&log, c] {
        for (int i = 0; i < 1000; ++i) log.Log("%s", std::string(50, c));
      });
  }
  const std::string text = readFile(root / "view.log").value_or("");
  constexpr std::size_t kLine = 26 + 50 + 2;
  ASSERT_EQ(text.size(), 2000 * kLine);
  for (std::size_t at = 0; at < text.size(); at += kLine)
    ASSERT_EQ(text.substr(at + 26, 52), std::string(50, text[at + 26]) + "\r\n");
}

TEST(CUsbSetupData, ReadsTheFileAfresh) {
  TestRoot root;
  CUsbSetupData settings;
  const auto file = root / "Config/QelUsbConfig.ini";
  EXPECT_TRUE(settings.LoadIni(file));
  EXPECT_EQ(settings.GetUseRecovery("Marsk"), 1);
  EXPECT_EQ(settings.GetRememberConnectedDevice("Marsk"), 1);
  EXPECT_EQ(settings.GetUseCRC16("Marsk") + settings.GetBulkTimeout("Marsk") + settings.GetEncription("Marsk"), 0);
  ASSERT_FALSE(replaceFile(file, "[Marsk]\nBULK_TIMEOUT=250ms\nUSE_RECOVERY=no\nGUID=none\n"));
  EXPECT_EQ(settings.GetBulkTimeout("Marsk"), 250);
  EXPECT_EQ(settings.GetUseRecovery("Marsk"), 0);
  EXPECT_EQ(settings.GetGUID("Marsk"), "{00000000-0000-0000-0000-000000000000}");
  EXPECT_TRUE(settings.SetGUID("Marsk", "{a5dcbf10-6530-11d2-901f-00c04fb951ed}"));
  EXPECT_FALSE(settings.SetGUID("Marsk", "{a5dcbf10}"));
  EXPECT_TRUE(settings.SetVID("Ferow", "0x1FC9"));
  EXPECT_EQ(settings.GetGUID("Marsk"), "{A5DCBF10-6530-11D2-901F-00C04FB951ED}");
  EXPECT_EQ(settings.GetVID("Marsk") + settings.GetVID("Ferow"), "0x1FC9");
  EXPECT_FALSE(settings.SetUseCRC16("a]b", 1));
}

TEST(CIniFile, ProcessesLoseNoKeyAndReadersMissNone) {
  TestRoot root;
  const CIniFile ini(root / "shared.ini");
  for (const char writer : {'a', 'b'})
    if (fork() == 0) {
      for (int i = 0; i < 200; ++i)
        ini.WriteString("S", writer + std::to_string(i), std::string(i == 199 ? 5000 : 1, 'x'));
      ::_exit(0);
    }
  std::vector<std::string> keys, seen;
  int running = 2;
  while (running > 0) {
    while (::waitpid(-1, nullptr, WNOHANG) > 0) --running;
    ini.ReadSection("S", keys);
    ASSERT_TRUE(std::ranges::all_of(seen, [&](const auto& key) { return std::ranges::count(keys, key) == 1; }));
    seen = keys;
  }
  EXPECT_EQ(keys.size(), 400u);
  EXPECT_EQ(ini.ReadString("s", "B199", "").size(), 5000u);
  EXPECT_EQ(ini.ReadString("s", "c", "otherwise"), "otherwise");
  EXPECT_TRUE(ini.ReadSections(keys));
  EXPECT_EQ(keys, std::vector<std::string>{"S"});
}

TEST(Fields, TheLastOneStays) {
  std::string text = "12, 34 ,56";
  EXPECT_EQ(GetFirstParam(text, ','), "12");
  EXPECT_EQ(text, "34 ,56");
  EXPECT_EQ(GetFirstParam(text, ','), "34 ");
  EXPECT_EQ(GetFirstParam(text, ',') + GetFirstParam(text, ','), "5656");
  EXPECT_EQ(GetSpecificParam("a,b,c", 2) + GetSpecificParam("a,b,c", 5) + GetSpecificParam("a,b,c", 0), "bc");

  StringTokenizer tokens("x;;y:", ";:", true);
  EXPECT_EQ(tokens.CountTokens(), 4);
  EXPECT_TRUE(tokens.HasToken("Y"));
  EXPECT_FALSE(tokens.HasToken("z"));
  std::string all;
  while (tokens.HasToken()) all += tokens.NextToken() + " ";
  EXPECT_EQ(all, "x null y null ");
  EXPECT_EQ(tokens.NextToken(), "");
  EXPECT_EQ(StringTokenizer("a;:b;c", ";:", false).CountTokens(), 2);
}

TEST(CTimerEvent, WakesAWaitForSeveralThings) {
  constexpr milliseconds kPeriod(10);
  constexpr std::chrono::seconds kLimit(20);
  CTimerEvent timer(kPeriod.count(), 1);
  const Event other;
  const auto start = std::chrono::steady_clock::now();
  EXPECT_TRUE(timer.SetTimer());
  for (int fired = 1; fired <= 5; ++fired) {
    ASSERT_EQ(waitForAny({other.descriptor(), timer.descriptor()}, kLimit), 1);
    EXPECT_TRUE(timer.take());
    EXPECT_GE(std::chrono::steady_clock::now() - start, fired * kPeriod);
  }
  ASSERT_EQ(waitForAny({timer.descriptor()}, kLimit), 0);
  timer.KillTimer();
  EXPECT_FALSE(timer.Lock(2 * kPeriod)) << "what has fired before counts no more";
  EXPECT_FALSE(CTimerEvent().SetTimer()) << "its user would wait for ever";
}

TEST(CTmDataModel, OneForAllLibrariesOfAProcess) {
  TestRoot root;
  CTmDataModel::ReleaseInstance();
  DynamicLibrary first("framework-user-1"), second("framework-user-2");
  ASSERT_TRUE(first && second) << first.why() << second.why();
  using Find = CTmDataModel*();
  CTmDataModel* const model = CTmDataModel::GetInstance();
  EXPECT_EQ(first.symbol<Find>("dataModel")(), model);
  EXPECT_EQ(second.symbol<Find>("dataModel")(), model);
  EXPECT_TRUE(filesBelow(root.path()).empty());
  EXPECT_EQ(model->GetAppPath(), root.path());
}

TEST(CTmDataModel, ConfigurationComesBack) {
  TestRoot root;
  CTmDataModel::ReleaseInstance();
  CTmDataModel& model = *CTmDataModel::GetInstance();
  EXPECT_FALSE(model.SaveFile("Marsk")) << "nothing was saved";
  ASSERT_FALSE(replaceFile(root / "Config/Config.ini", "[CONFIG]\r\nLANGUAGE=259\r\n"));
  EXPECT_TRUE(model.LoadFile("Marsk"));
  EXPECT_EQ(model.config.language, 3);
  model.config.serialNumberInput = 1;
  EXPECT_FALSE(model.SaveFile("Marsk")) << "there is no file for the note sets";
  ASSERT_FALSE(replaceFile(root / "Config/Marsk/NoteSetInfo.ini", ""));
  EXPECT_TRUE(model.SaveFile("Marsk"));
  EXPECT_EQ(readFile(root / "Config/Config.ini"), "[CONFIG]\r\nLANGUAGE=3\r\nSERIAL_NUMBER_INPUT=1\r\n");
}

}  // namespace
