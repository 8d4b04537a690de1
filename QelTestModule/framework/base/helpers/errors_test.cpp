// What a program shows when a device has failed: the code, and the pictures that explain it.
#include <gtest/gtest.h>

#include "QelTestModule/framework/base/helpers/error_media.h"
#include "QelTestModule/framework/base/helpers/last_errors.h"
#include "platform/files.h"
#include "platform/settings.h"
#include "platform/testing/test_root.h"
#include "platform/text.h"

namespace {

TEST(ErrorMedia, TheMapNamesTheFile) {
  TestRoot root;
  const auto folder = root / "Media/Marsk";
  const std::filesystem::path none = "/base/ErrorInformation_NoImage.bmp";
  for (const char* file : {"part01.bmp", "film.avi", "걸림/1.bmp", "../outside.bmp"})
    replaceFile(folder / file, "", 0600, Flush::No);
  const std::string longKey(2000, 'k');
  const struct {
    std::string line, key;
    std::filesystem::path file;
  } cases[] = {
      {R"(<option name="E001-1" value="part01.bmp"/>)", "e001", "part01.bmp"},
      {R"(<option name="E001-2" value="film.avi"/>)", "E001", "part01.bmp"},
      {"\t\t< OPTION NAME = \"upper-1\"\tVALUE = \"film.avi\">", "upper", "film.avi"},
      {R"(<option name="twice-1" value="part01.bmp>)", "twice", "film.avi"},
      {R"(<option name="twice-1" value="film.avi">)", "twice", "film.avi"},
      {R"(<option name="twice-1" value="part01.bmp">)", "twice", "film.avi"},
      {R"(<option name="korean-1" value="\걸림\1.bmp">)", "korean", "걸림/1.bmp"},
      {R"(<option name="outside-1" value="..\outside.bmp">)", "outside", "../outside.bmp"},
      {"<option name=\"" + longKey + R"(-1" value="film.avi">)", longKey, "film.avi"},
      {R"(<option name="missing-1" value="part02.bmp">)", "missing", none},
      {R"(<option name="empty-1" value="">)", "empty", none},
      {R"(<!-- <option name="off-1" value="film.avi"> -->)", "off", none},
      {R"(<option name="other-1" kind="film.avi">)", "other", none},
  };
  std::string map;
  for (const auto& entry : cases) map += entry.line + "\r\n";

  CErrorPartMedia media;
  media.SetMediaPath("/base", root.path().native(), "\\Media", "/Marsk");
  EXPECT_EQ(media.GetErrorPartMedia("E001"), none) << "there is no map yet";
  for (const auto& content : {converted(map, "UTF-8", "CP949"), "\xEF\xBB\xBF" + map}) {
    replaceFile(folder / "ImageMap.cfg", content, 0600, Flush::No);
    for (const auto& [line, key, file] : cases) EXPECT_EQ(media.GetErrorPartMedia(key), folder / file) << line;
    EXPECT_EQ(media.GetErrorRecoveryMedia("E001"), folder / "film.avi");
  }

  media.SetMediaPath("", "a", "b", "c");
  media.SetMediaPath("/other", "a", "b", "");
  EXPECT_EQ(media.GetErrorPartMedia("E001"), folder / "part01.bmp") << "the folder stays";
  EXPECT_EQ(media.GetErrorPartMedia("E002"), "/other/ErrorInformation_NoImage.bmp");
}

TEST(ErrorMedia, WithoutABaseThePictureForNoneLiesBelowTheProgram) {
  TestRoot root;
  const std::pair<std::string, std::string> cases[] = {
      {"", ""}, {R"(C:\Tools\Service.exe)", "/Tools/"}, {"/long/" + std::string(254, 'x'), ""}};
  for (const auto& [program, folder] : cases) {
    if (!program.empty())
      Settings::ofInstallation().setText(R"(SOFTWARE\XFS\SERVICE_PROVIDERS\QelVendorDependentMode)", "ExeInfo",
                                         program);
    CErrorPartMedia media;
    media.SetMediaPath("", "", "", "");
    EXPECT_EQ(media.GetErrorPartMedia("E001"), folder + "images/1024x768/ErrorInformation_NoImage.bmp");
  }
}

TEST(LastErrors, ReadsWhatTheServiceStored) {
  TestRoot root;
  replaceFile(root / "settings.ini", "[SOFTWARE\\ATM\\ErrorCode]\nVorn=5123456\n", 0600, Flush::No);
  const auto code = CLastErrorMgr::GetErrorCodeFromReg("Vorn");
  EXPECT_EQ(CLastErrorMgr::GetLastErrorCodeText("Vorn", code), "[Vorn] Last Error Code : 5123456");
  EXPECT_EQ(CLastErrorMgr::GetErrorCodeFromReg("Other"), "");

  for (const char* normal : {"", "00000", "0000000", " 00000 "})
    EXPECT_TRUE(CLastErrorMgr::IsErrorCodeNormal(normal)) << normal;
  for (const char* error : {"5123456", "0000", " 0000 ", "0000001", "     "})
    EXPECT_FALSE(CLastErrorMgr::IsErrorCodeNormal(error)) << error;
}

TEST(LastErrors, TheFirstRecordOfANameCounts) {
  CLastErrorMgr errors;
  errors.AddToList("Vorn", "0000000", 1);
  errors.AddToList("Vorn", "9513300", 2);
  EXPECT_TRUE(errors.IsDeviceNormal("Vorn"));
  errors.SetErrorCode("Vorn", "5123456");
  errors.SetErrorCode("VORN", "9590700");
  EXPECT_EQ(errors.GetErrorCode("Vorn"), "5123456");
  EXPECT_EQ(errors.GetErrInfoOption("Vorn"), 1);
  EXPECT_FALSE(errors.IsDeviceNormal("Vorn"));
  EXPECT_TRUE(errors.IsDeviceNormal("VORN"));
  EXPECT_EQ(errors.GetErrInfoOption("VORN"), 0);
}

}  // namespace
