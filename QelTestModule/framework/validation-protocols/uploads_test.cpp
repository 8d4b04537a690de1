// The files that Gorvix and Ferow upload, and with them the rules that hold for all bill checkers.
#include <gtest/gtest.h>

#include <algorithm>

#include "QelTestModule/framework/testing/uploads.h"
#include "QelTestModule/framework/validation-protocols/ferow/ferow_module.h"
#include "QelTestModule/framework/validation-protocols/gorvix/gorvix_module.h"
#include "platform/testing/small_disk.h"

namespace fs = std::filesystem;

namespace {

Frame gorvixPicture(std::size_t size, std::uint32_t size1, std::uint32_t size2) {
  return pattern(size, {{10, 1, 'O'}, {21, 2, 7}, {30, 4, size1}, {34, 4, size2}});
}
Frame gorvixOperating(std::size_t size, std::uint32_t size1, std::uint32_t size2, char image = 'Y', Byte flag = 1) {
  return pattern(
      size,
      {{10, 1, 'O'}, {21, 2, 7}, {25, 1, static_cast<Byte>(image)}, {32, 4, size1}, {36, 4, size2}, {53, 1, flag}});
}
Frame ferowPicture(std::size_t size, std::uint32_t image, std::uint32_t block) {
  return pattern(size, {{2, 1, 7}, {12, 1, 'O'}, {22, 4, image}, {26, 4, block}});
}

using GorvixUploads = Uploads<CQelGorvix_Log>;
using FerowUploads = Uploads<CQelFerow_Log>;

TEST_F(GorvixUploads, EachKindHasItsNameAndBytes) {
  const std::string images = "Gorvix/2024/03/05/SN1_Image/060708/Gorvix_IM_000000000000_20240305_060708";
  const std::string serials = "Gorvix/2024/03/05/SN1_SNImage/060708/Gorvix_IM_000000000000_20240305_060708";
  const auto picture = gorvixPicture(600, 5, 3), running = gorvixOperating(600, 5, 3);
  const auto list = gorvixPicture(512 + 41'216 + 50, 0, 0), cheques = gorvixPicture(512 + 164'096 + 50, 0, 0);
  const auto both = gorvixOperating(512 + 8 + 41'216, 5, 3 + 41'216), serial = gorvixOperating(512 + 41'216, 0, 0);
  const struct {
    Byte code, type;
    const Frame& frame;
    std::string file;
    std::size_t from, size;
  } cases[] = {
      {'F', 3, picture, images + "_007.bcd", 512, 8},      {'F', 19, picture, images + "_007.bcd", 512, 8},
      {'F', 5, picture, images + "_007.gbm", 512, 8},      {'F', 4, list, serials + ".gbs", 512, 41'216},
      {'F', 6, list, serials + ".gbs", 512, 41'216},       {'F', 10, cheques, serials + ".cid", 512, 164'096},
      {'O', 3, running, images + "_007.bcd", 512, 8},      {'O', 5, running, images + "_007.gbm", 512, 8},
      {'O', 4, serial, serials + "_007.gbs", 512, 41'216}, {'O', 6, serial, serials + "_007.gbs", 512, 41'216},
      {'O', 7, both, images + "_007.bcd", 512, 8},         {'O', 23, both, serials + "_007.gbs", 520, 41'216},
  };
  log.SetNoteImageUpload(1);
  log.SetNoteSnImageUpload(2);
  for (const auto& [code, type, frame, file, from, size] : cases) {
    fs::remove_all(root / "EP");
    EXPECT_EQ(receive(code, type, frame), 0);
    EXPECT_EQ(logged(), 512);
    EXPECT_EQ(files().size(), code == 'O' && (type == 7 || type == 23) ? 2u : 1u) << code << int{type};
    EXPECT_TRUE(content(file) == part(frame, from, size)) << code << int{type} << ' ' << file;
  }
  EXPECT_EQ(log.GetImageUploadFile().size(), std::size(cases) + 2);
  EXPECT_EQ(log.GetNoteImageUploadPath(), root / "EP/Gorvix/2024/03/05/SN1_Image/060708");
  EXPECT_EQ(log.GetNoteSnUploadPath(), root / "EP/Gorvix/2024/03/05/SN1_SNImage/060708");
  EXPECT_NE(toolkitLog().find("이미지 개별 + 지폐번호 이미지 개별 Upload: 지폐번호 이미지: /"), std::string::npos);
}

TEST_F(FerowUploads, EachKindHasItsNameAndBytes) {
  const std::string images = "Ferow/2024/03/05/SN1_BCImage/060708/Ferow_IM_20240305060708_007";
  const auto note = ferowPicture(512 + 100 + 2000, 100, 1000);
  const std::string noteBytes = part(note, 512, 100 + 624) + part(note, 1612, 624);
  const auto list = ferowPicture(512 + 41'216, 0, 0), full = ferowPicture(846'216, 0, 0);
  auto unitLog = pattern(600, {{3, 3, 600}});
  const std::string logs = "Ferow/2024/03/05/SN1_BCLog/091011/Ferow_";
  const struct {
    Byte code, type;
    const Frame& frame;
    std::string file, bytes;
  } cases[] = {
      {'F', 3, note, images + ".gbc", noteBytes},
      {'F', 8, note, images + ".bcd", noteBytes},
      {'F', 4, list, "Ferow/2024/03/05/SN1_BCSerialNumberImage/060708/Ferow_060708.gbs", part(list, 512, 41'216)},
      {'F', 5, full, images + ".gbm", part(full, 512, 845'704)},
      {'L', 0, unitLog, logs + "TR_20240305091011.log", part(unitLog, 512, 88)},
      {'L', 1, unitLog, logs + "SS_20240305091011.log", part(unitLog, 512, 88)},
      {'L', 2, unitLog, logs + "EC_20240305091011.log", part(unitLog, 512, 88)},
  };
  for (const auto& [code, type, frame, file, bytes] : cases) {
    EXPECT_EQ(receive(code, type, frame), 0);
    EXPECT_EQ(logged(), 512);
    EXPECT_TRUE(content(file) == bytes) << file;
  }
  EXPECT_EQ(files().size(), std::size(cases));

  const std::string trace = logs + "TR_20240305091011.log", traceBytes = content(trace);
  putNumber(unitLog, 3, 3, 512);
  unitLog[12] = 'N';
  receive('L', 0, unitLog);
  EXPECT_EQ(content(trace), traceBytes) << "refused";
  unitLog[12] = 'O';
  receive('L', 0, unitLog);
  EXPECT_EQ(content(trace), "") << "an empty log is one, too";
  EXPECT_EQ(receive('F', 7, Frame(600)), 0);
  EXPECT_EQ(logged(), 600) << "no upload";
}

TEST_F(GorvixUploads, WhatIsNotSavedIsTold) {
  const std::string file = "Gorvix/2024/03/05/SN1_Image/060708/Gorvix_IM_000000000000_20240305_060708_007.bcd";
  const std::string title = "IMAGE UPLOAD: Image 개별 Upload: ";
  ASSERT_EQ(receive('F', 3, gorvixPicture(600, 5, 3)), 0);
  const auto saved = content(file);
  auto refused = gorvixPicture(600, 5, 3);
  refused[10] = 'N';
  std::string told = title + (root / "EP" / file).native() + "\r\n";
  const auto expect = [&](const Frame& frame, Byte code, const std::string& line) {
    receive(code, 3, frame);
    told += title + line + "\r\n";
    EXPECT_EQ(toolkitLog(), told);
    EXPECT_EQ(content(file), saved);
  };
  expect(refused, 'F', "No data");
  expect(gorvixOperating(600, 5, 3, 'N'), 'O', "[이미지 없음]");
  expect(gorvixOperating(600, 5, 3, 'O'), 'O', "[이미지 OverWrite]");
  expect(gorvixOperating(600, 5, 3, '?'), 'O', "[이미지 기타]");
  expect(gorvixOperating(600, 5, 3), 'O', "이미지 저장 안함: 0");
  log.SetNoteImageUpload(1);
  expect(gorvixOperating(600, 5, 3, 'Y', 0), 'O', "이미지 저장 안함: 1");
  receive('O', 7, gorvixOperating(600, 5, 3, 'N'));  // two files, one line
  told += "IMAGE UPLOAD: 이미지 개별 + 지폐번호 이미지 개별 Upload: [이미지 없음]\r\n";
  receive('F', 3, gorvixPicture(515, 5, 3));  // cut: neither file nor line
  EXPECT_EQ(toolkitLog(), told);
  EXPECT_EQ(log.GetImageUploadFile().size(), 1u);
}

TEST_F(GorvixUploads, FoldersChangeAlsoWithoutWriting) {
  log.SetWriteFileUploadImage(1);
  receive('F', 3, gorvixPicture(600, 5, 3));
  EXPECT_TRUE(log.GetImageUploadPath().ends_with("SN1_Image/060708"));
  log.SetEachPath((root / "mine").native());
  receive('F', 4, gorvixPicture(512 + 41'216, 0, 0));
  EXPECT_EQ(log.GetNoteSnUploadPath(), root / "mine");
  EXPECT_TRUE(files().empty());
  EXPECT_TRUE(log.GetImageUploadFile().empty());
  EXPECT_EQ(toolkitLog(), "");
}

TEST_F(GorvixUploads, DiskRefuses) {
  replaceFile(root / "EP", "a file in the folder's place");
  EXPECT_EQ(receive('F', 3, gorvixPicture(600, 5, 3)), 0);
  const auto told = toolkitLog();
  EXPECT_NE(told.find("_007.bcd was not written: "), told.npos) << told;
  EXPECT_EQ(std::ranges::count(told, '\n'), 1);
  EXPECT_TRUE(log.GetImageUploadFile().empty());
  EXPECT_EQ(logged(), 512);
}

TEST_F(GorvixUploads, FullDiskIsTold) {
  const SmallDisk disk(root.path(), 30'000);
  if (!disk) GTEST_SKIP() << "needs the right to mount";
  receive('F', 3, gorvixPicture(512 + 100'000, 100'000, 0));
  const auto told = toolkitLog();
  for (const char* what : {"_007.bcd was not written", "Gorvix: no frames can be written below"})
    EXPECT_NE(told.find(": No space left on device\r\n", told.find(what)), told.npos) << told;
  EXPECT_TRUE(files().empty());
}

TEST_F(FerowUploads, UnitNamesStayInside) {
  start("../../x");
  log.SetImageUploadTime(0);
  receive('F', 3, ferowPicture(700, 100, 0));
  ASSERT_EQ(files().size(), 1u);
  EXPECT_TRUE(files()[0].starts_with(LocalTime::now().text("Ferow/%04d/%02d/%02d/"))) << files()[0];
}

TEST_F(FerowUploads, LogsOtherFramesToo) {
  const Frame frame(5000);
  const Byte subCodes[3] = {};
  EXPECT_EQ(log.LogSendCtrl('P', 0, subCodes, frame.data(), 8), 0);
  EXPECT_EQ(logged(), 8);
  EXPECT_EQ(log.LogRecvBulk('Q', 0, subCodes, frame.data(), 5000), 0);
  EXPECT_EQ(logged(), 5000);
  EXPECT_EQ(log.LogSendBulk('A', 'D', subCodes, frame.data(), 5000), 0);
  EXPECT_EQ(logged(), 8);
  EXPECT_EQ(receive('F', 3, Frame(300)), 0);
  EXPECT_EQ(logged(), 300);
}

TEST_F(GorvixUploads, SensorTable) {
  auto frame = pattern(32 + 3 * 8 * 4, {{10, 1, 'O'}, {24, 4, 3}, {28, 4, 5}});
  for (std::size_t channel = 0; channel < 3; ++channel)
    for (std::uint32_t sample = 1; sample <= 5; ++sample)
      putNumber(frame, 32 + (channel * 8 + 2 + sample) * 4, 4, sample);
  EXPECT_EQ(receive('V', 1, frame), 0);
  EXPECT_EQ(std::size_t(logged()), frame.size());
  ASSERT_EQ(files().size(), 1u);
  EXPECT_TRUE(files()[0].ends_with("_UV.csv"));
  const std::string data = "01,02,03,04,05,\r\n", statistics = "3.0,1.4,2\r\n";
  EXPECT_EQ(content(files()[0]), ",DATA 1,DATA 2,DATA 3,DATA 4,DATA 5,\r\nCH. 1," + data + "CH. 2," + data + "CH. 3," +
                                     data + "\r\n,AVG,STD_DIFF,MAX_DIFF\r\nCH. 1," + statistics + "CH. 2," +
                                     statistics + "CH. 3," + statistics);
  fs::remove_all(root / "EP");
  putNumber(frame, 24, 4, 0);
  putNumber(frame, 28, 4, 0xFFFFFFFF);
  receive('V', 9, frame);
  ASSERT_EQ(files().size(), 1u);
  EXPECT_LT(content(files()[0]).size(), 100u);
}

TEST_F(GorvixUploads, RefusedMeasurementsGiveNoFile) {
  const auto refused = pattern(24 + 8, {{5, 4, 15 + 8}, {10, 1, 'E'}});
  receive('V', 0, refused);
  receive('Z', 0, refused);
  EXPECT_TRUE(files().empty());
}

TEST_F(GorvixUploads, MemoryDumps) {
  log.SetMemoryDumpTime(localTime(2024, 3, 5, 6, 7, 8));
  log.SetMemoryDumpFileType(2);
  Frame frame(24 + 17, 0x0A);
  frame[10] = 'O';
  putNumber(frame, 5, 4, 15 + 17);
  receive('Z', 0, frame);
  log.SetMemoryDumpFileType(0);
  receive('Z', 0, frame);
  const std::string name = "Gorvix/2024/03/05/SN1_MemoryDump/060708/Gorvix_MD_000000000000_20240305_060708";
  ASSERT_EQ(files(), (std::vector<std::string>{name + "_000.csv", name + "_001.log"}));
  std::string row;
  for (int i = 0; i < 16; ++i) row += "0A,";
  EXPECT_EQ(content(name + "_000.csv"), row + "\r\n0A,");
  EXPECT_EQ(content(name + "_001.log"), std::string(17, '\n'));
}

TEST_F(GorvixUploads, AnyFrame) { anyFrame(*this, "FHLOVZ1", 10); }
TEST_F(FerowUploads, AnyFrame) { anyFrame(*this, "FLJ1", 12); }

}  // namespace
