#include <gtest/gtest.h>

#include <fstream>
#include <thread>

#include "device-control/support/des_cipher.h"
#include "device-control/support/error_codes.h"
#include "device-control/support/qel_registry.h"
#include "device-control/support/qel_trace.h"
#include "device-control/support/vorn_trace.h"
#include "platform/files.h"
#include "platform/testing/test_root.h"

namespace {

std::string traced(const TestRoot& root) {
  std::string all;
  for (const auto& entry : std::filesystem::directory_iterator(root / "Oscavel/Trace")) all += *readFile(entry.path());
  return all;
}

TEST(Registry, FailedReadsLeaveTheDefaultAndEveryAccessIsTraced) {
  TestRoot root;
  Qel_SetTraceLevel(4);
  int number = 5;
  std::string text = "default";
  EXPECT_EQ(Qel_GetRegIntValueEx("A\\B", "dwNone", number), 0);
  EXPECT_EQ(Qel_SetRegStringValue("A\\B", "Empty", ""), 1);
  EXPECT_EQ(Qel_GetRegStringValueEx("A\\B", "Empty", text), 1);
  EXPECT_EQ(number, 5);
  EXPECT_EQ(text, "default");
  EXPECT_EQ(Qel_GetRegIntValue("A\\B", "dwNew", 7, true), 7);
  EXPECT_EQ(Qel_GetRegIntValueEx("a\\b", "DWNEW", number), 1);
  EXPECT_EQ(number, 7);
  const std::string long_(300, 'x');
  EXPECT_EQ(Qel_SetRegStringValue("A\\B", "Long", long_), 1);
  EXPECT_EQ(Qel_GetRegStringValue("A\\B", "Long", "", false), long_);

  EXPECT_EQ(Qel_SetRegStringValue("A\\B", "KeyManagement", "12345678"), 1);
  EXPECT_EQ(Qel_GetRegStringValue("A\\B", "KeyManagement", "", false), "12345678");
  const std::string log = traced(root);
  EXPECT_NE(log.find("Open Failed \tlpszKey = A\\B, \tlpszName = dwNone"), log.npos) << log;
  EXPECT_NE(log.find("\tlpszKey = a\\b, \tlpszName = DWNEW, \tnData = 7, \tszsrcFile = [support_test.cpp]"), log.npos);
  EXPECT_EQ(log.find("12345678"), log.npos);

  std::filesystem::remove(root / "settings.ini");
  std::filesystem::create_directory(root / "settings.ini");
  Qel_SetTraceLevel(0);
  EXPECT_EQ(Qel_SetRegIntValue("A", "x", 1), 0);
  EXPECT_NE(traced(root).find("Write Failed "), std::string::npos);
}

TEST(Trace, LinesAboveTheLevelAreDropped) {
  TestRoot root;
  Qel_SetTraceLevel(1);
  Qel_TraceLog(4, "COMMON", "SP", "NORMAL", "T", "dropped");
  Qel_TraceLog(0, "COMMON", "SP", "NORMAL", "T", "100% %s", "kept");
  {
    CTraceScope scope(1, "COMMON", "SP", "NORMAL", "work");
  }
  const std::string log = traced(root);
  EXPECT_EQ(log.find("dropped"), log.npos);
  EXPECT_NE(log.find("work\t##Entering: [work]\n"), log.npos);
  EXPECT_NE(log.find("##Leaving: [work]"), log.npos);
  const std::vector values{1, 2, 3};
  EXPECT_EQ(Qel_FormatIntArray(values), "[1][2][3]");
}

TEST(ErrorCodes, BothServicesAndTheExtraValuesGetTheCode) {
  TestRoot root;
  ExtraValues extra;
  const ErrorCodes codes("Vorn", "VornCim", extra);
  codes.publish(301, kNoError, "System OK!");
  codes.report(301, "9513300", "Offline");
  codes.report(1301, "9590800");
  EXPECT_EQ(codes.stored(), "9590800");
  EXPECT_EQ(Qel_GetRegStringValue("SOFTWARE\\ATM\\ErrorCode", "VornCim", "", false), "9590800");
  EXPECT_EQ(extra.of(301), (ExtraValues::Texts{{"Description", "Offline"}, {"ErrorCode", "9513300"}}));
  EXPECT_EQ(extra.of(1301), (ExtraValues::Texts{{"ErrorCode", "9590800"}}));
  EXPECT_TRUE(extra.of(302).empty());
}

TEST(DesCipher, MatchesThePublishedVectorInAnyThread) {
  const auto key = *bytesFromHex("133457799BBCDFF1");
  const auto twice = [&] {
    for (int i = 0; i < 200; ++i) {
      CDesCipher cipher;
      cipher.SetKey(std::span<const Byte, 8>(key));
      auto plain = *bytesFromHex("0123456789ABCDEF 0123456789ABCDEF 01020304");
      const auto secret = cipher.Process(CDesCipher::kEncrypt, plain);
      ASSERT_EQ(hexText(secret), "85e813540f0ab40585e813540f0ab405");
      plain.resize(16);
      ASSERT_EQ(cipher.Process(CDesCipher::kDecrypt, secret), plain);
      ASSERT_TRUE(cipher.Process(CDesCipher::kEncrypt, std::span(plain).first(7)).empty());
    }
  };
  const std::jthread other(twice);
  twice();
}

TEST(VornTrace, TheLevelRulesAndNoFormatThrows) {
  TestRoot root;
  GetTraceViewer().level = 0;
  const auto writeAll = [](const std::string& text) {
    TraceAlways("T", "always %s", text);
    TraceError("T", "error %s", text);
    TraceWarning("T", "warning %s", text);
    TraceNormal("T", "normal %s", text);
    TraceInformation("T", "information %s", text);
    TraceDump("T", "dump " + text, std::vector<Byte>(17, 0xAB));
    const std::vector<std::uint32_t> counts{1, 2};
    TraceULongArray("T", "counts " + text, counts);
  };
  writeAll("at 0");
  GetTraceViewer().level = 2;
  writeAll("at 2");
  TraceError("T", "%d and %s", "no number");
  const std::string log = traced(root);
  for (const char* there :
       {"\tVorn\tSP\tNORMAL\tT\talways at 0\n", "\tERROR\tT\terror at 0\n", "\tWARNING\tT\twarning at 2\n",
        "normal at 2", "dump at 2 [17]\r\n0000h: AB ", "\r\n0010h: AB \n", "counts at 2 [1][2]\n", "%d and %s"})
    EXPECT_NE(log.find(there), log.npos) << there;
  for (const char* absent : {"warning at 0", "normal at 0", "dump at 0", "information at 2", "counts at 0"})
    EXPECT_EQ(log.find(absent), log.npos) << absent;
}

}  // namespace
