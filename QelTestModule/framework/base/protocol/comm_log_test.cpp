#include "QelTestModule/framework/base/protocol/comm_log.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "QelTestModule/framework/base/data_model.h"
#include "QelTestModule/framework/base/protocol/device_log.h"
#include "platform/files.h"
#include "platform/testing/test_root.h"

namespace fs = std::filesystem;

namespace {

constexpr auto kForEver = 0xFFFFFFFF;
constexpr Byte kFrame[] = {0xC0, 0x41, 0xFF};

int traced(CLogSaveCtrl& log, const char* model = "Marsk", char kind = 'C') {
  return log.TraceLog(model, "CONTROL", "SEND", kFrame, sizeof kFrame, 64, kind, "");
}

TEST(CLogSaveCtrl, KeepsWholeFramesAndDeletesNothing) {
  TestRoot root;
  const auto folder = root / "TMLog/EP/Marsk";
  ASSERT_FALSE(replaceFile(folder / "20010101/Marsk_old.log", "x"));
  CLogSaveCtrl log;
  EXPECT_EQ(traced(log), -1) << "not started";
  EXPECT_EQ(log.StartUp("Marsk", folder.native(), kForEver, "", kForEver, 0), 0);
  EXPECT_EQ(log.SetType("Marsk", 'C', "0000000001_Comm", 'C', "COM", "log", 0), 0);
  EXPECT_EQ(traced(log), 0);
  EXPECT_EQ(traced(log, "Pelvo"), -1);
  EXPECT_EQ(traced(log, "Marsk", 'T'), -1);
  EXPECT_EQ(log.TraceLog("Marsk", "BULK", "SEND", nullptr, 5, 0, 'C', ""), -1);
  EXPECT_EQ(log.CleanUp("Marsk"), 0);
  EXPECT_EQ(traced(log), -1);

  const auto file = folder / LocalTime::now().text("%04d%02d%02d") / "Marsk_0000000001_Comm.log";
  const auto text = readFile(file).value_or("");
  EXPECT_EQ(text.substr(text.find(']')), "] COM CONTROL SEND 3 bytes, head 64\r\n0000h: C0 41 FF \r\n");
  EXPECT_TRUE(fs::exists(folder / "20010101/Marsk_old.log"));
}

TEST(CLogSaveCtrl, TellsAFolderThatTakesNoFiles) {
  TestRoot root;
  ASSERT_FALSE(replaceFile(root / "TMLog", "a file in the folder's place"));
  CLogSaveCtrl log;
  EXPECT_EQ(log.StartUp("Marsk", (root / "TMLog/EP").native(), 7, "", 0, 1), -1);
  EXPECT_EQ(log.SetType("Marsk", 'C', "Comm", 'C', "COM", "log", 0), 0);
  EXPECT_EQ(traced(log), -1);
}

TEST(DeviceLog, BeginsWhenTheDiskTakesItsFiles) {
  static constexpr LogKind kKinds[] = {{'C', "COM", "_Comm", "COM"}};
  static constexpr LogRules kRules{.model = "Marsk", .kinds = kKinds};
  TestRoot root;
  CTmDataModel::ReleaseInstance();
  CTmDataModel::GetInstance()->log.SetLogFull(root / "toolkit.log");
  ASSERT_FALSE(replaceFile(root / "log", "a file in the folder's place"));
  DeviceLog log(kRules);
  EXPECT_EQ(log.Initialize("U1", (root / "log").native(), kForEver, "", kForEver), -1);
  const auto send = [&] { return log.LogSendCtrl('A', 0, nullptr, kFrame, sizeof kFrame); };
  EXPECT_EQ(send() + send(), -2);
  fs::remove(root / "log");
  EXPECT_EQ(log.LogRecvBulk('B', 0, nullptr, kFrame, sizeof kFrame), -1) << "it keeps none of these";
  EXPECT_EQ(send(), 0);
  fs::remove_all(root / "log");
  ASSERT_FALSE(replaceFile(root / "log", ""));
  EXPECT_EQ(send(), -1);

  const auto told = readFile(root / "toolkit.log").value_or("");
  EXPECT_EQ(std::ranges::count(told, '\n'), 2) << told;
  EXPECT_NE(told.find("Marsk: no frames can be written below " + (root / "log").string() + ": Not a directory"),
            told.npos)
      << told;
  CTmDataModel::ReleaseInstance();
}

}  // namespace
