#include "QelTestModule/framework/testing/uploads.h"
#include "QelTestModule/framework/validation-protocols/hestle/hestle_data.h"
#include "QelTestModule/framework/validation-protocols/hestle/hestle_module.h"
#include "platform/ini_file.h"

namespace {

using HestleUploads = Uploads<CQelHestle_Log>;

constexpr std::size_t kSerial = 41'216;
const std::string kDay = "Hestle/2024/03/05/SN1_";
const std::string kSerials = kDay + "BCSerialNumberImage/060708/Hestle_060708.gbs";
const std::string kImages = kDay + "BCImage/060708/Hestle_IM_20240305060708_";
const std::string kJpeg = kDay + "BCJpegImage/060708/Hestle_IM_20240305060708";

// Note 263, of which stored pictures know the low byte: 7.
Frame stored(std::size_t size, std::uint32_t size1 = 0, std::uint32_t size2 = 0) {
  return pattern(size, {{10, 1, 'O'}, {20, 1, 0}, {21, 2, 263}, {30, 4, size1}, {34, 4, size2}, {46, 2, 300}});
}
Frame operating(std::size_t size, std::uint32_t size1 = 0, std::uint32_t size2 = 0, std::uint32_t note = 263) {
  return pattern(size, {{10, 1, 'O'}, {21, 2, note}, {25, 1, 'Y'}, {32, 4, size1}, {36, 4, size2}, {53, 1, 0}});
}
// Behind a first image of 4 bytes.
Frame jpegSet(std::array<std::uint32_t, 10> sizes, std::uint32_t note = 1) {
  Frame frame = operating(600, 4, 0, note);
  for (std::size_t i = 0; i < sizes.size(); ++i) putNumber(frame, 64 + 4 * i, 4, sizes[i]);
  for (std::uint32_t i = 0; i < 16; ++i) putNumber(frame, 144 + 2 * i, 2, i == 15 ? 0xFFFF : note * 10 + i);
  return frame;
}

TEST(Hestle, Records) {
  CQelHestle_Data store;
  EXPECT_EQ(commandSizes(store, {{"DFHJLO"}}).total, 121);
  EXPECT_EQ(answerSizes(store, {{"DFHJLO"}}).total, 2586);
  expectCommandsComeBack(store);
  expectAnyFrame(store, 10, {0, 1, 20, 511, 512, 513, 600, 50'000});
}

TEST_F(HestleUploads, AnyFrame) { anyFrame(*this, "FHLO1", 10); }

TEST_F(HestleUploads, EachKindHasItsNameAndBytes) {
  const auto note = stored(512 + 5 + 7, 5, 3), list = stored(512 + 2 * kSerial + 100);
  const auto running = operating(512 + 5 + 7, 5, 3), runningList = operating(512 + 2 * kSerial + 100);
  const auto unitLog = pattern(600, {{10, 1, 'O'}, {24, 4, 50}});
  const std::string logs = kDay + "BCLog/091011/Hestle_";
  log.SetNoteImageUpload(2);
  log.SetNoteSnImageUpload(2);
  expectFiles({
      {'F', 3, note, kImages + "007.bcd", part(note, 512, 8)},
      {'F', 4, list, kSerials, part(list, 512, 2 * kSerial)},
      {'F', 5, note, kImages + "007.gbm", part(note, 512, 11)},
      {'F', 6, list, kSerials, part(list, 512, 2 * kSerial)},
      {'H', 3, note, kImages + "300.bcd", part(note, 512, 8)},
      {'H', 4, list, kSerials, part(list, 512, 2 * kSerial)},
      {'H', 5, note, kImages + "007.gbm", part(note, 512, 11)},
      {'H', 6, list, kSerials, part(list, 512, 2 * kSerial)},
      {'O', 3, running, kImages + "263.bcd", part(running, 512, 8)},
      {'O', 4, runningList, kSerials, part(runningList, 512, 2 * kSerial)},
      {'O', 5, running, kImages + "263.gbm", part(running, 512, 11)},
      {'O', 6, runningList, kSerials, part(runningList, 512, 2 * kSerial)},
      {'L', 1, unitLog, logs + "TR_20240305091011.log", part(unitLog, 28, 50)},
      {'L', 2, unitLog, logs + "SEN_20240305091011.log", part(unitLog, 28, 50)},
  });
  EXPECT_EQ(log.GetImageUploadFile().size(), 14u);
  EXPECT_TRUE(log.GetImageUploadPath().ends_with("_BCSerialNumberImage/060708")) << "a log leaves it";
  log.SetImageUploadTime(1);
  EXPECT_TRUE(log.GetImageUploadFile().empty());
  EXPECT_EQ(log.GetImageUploadPath(), "");
}

TEST_F(HestleUploads, ModesDecideForTypes3And4Only) {
  constexpr std::size_t kSecondImage = 1'372'800;
  const auto both = operating(512 + 5 + kSecondImage + kSerial, 5, 3);
  log.SetNoteImageUpload(1);
  receive('O', 3, both);
  receive('O', 4, both);
  receive('O', 7, operating(512 + 4 + kSecondImage, 5, 3));  // a byte short
  EXPECT_TRUE(files().empty());
  receive('O', 5, operating(520, 5, 3));
  receive('O', 7, both);
  EXPECT_EQ(files(), (std::vector{kImages + "263.bcd", kImages + "263.gbm", kSerials}));
  EXPECT_TRUE(content(kImages + "263.bcd") == part(both, 512, 5 + kSecondImage));
  EXPECT_TRUE(content(kSerials) == part(both, 517 + kSecondImage, kSerial));
}

TEST_F(HestleUploads, RefusedLogIsNoEmptyOne) {
  const std::string file = kDay + "BCLog/091011/Hestle_TR_20240305091011.log";
  receive('L', 1, pattern(28, {{10, 1, 'N'}, {24, 4, 0}}));
  EXPECT_EQ(content(file), "missing");
  EXPECT_EQ(toolkitLog(), "LOG UPLOAD: TRACE LOG UPLOAD: No data\r\n");
  receive('L', 1, pattern(28, {{10, 1, 'O'}, {24, 4, 0}}));
  EXPECT_EQ(content(file), "");
}

TEST_F(HestleUploads, SizesTellTheOrderOfPlanes) {
  struct Plane {
    std::string name;
    std::size_t from, size;
  };
  const std::pair<std::array<std::uint32_t, 10>, std::vector<Plane>> cases[] = {
      {{0, 0, 3, 0, 0, 0, 0, 0, 5, 0}, {{"Green_Top", 516, 5}, {"IR_Top", 521, 3}}},
      {{0, 0, 3, 2}, {{"IR_Top", 516, 3}, {"IR_Bottom", 519, 2}}},
      {{0, 0, 0, 2, 5}, {{"Color_Top", 512, 5}, {"IR_Bottom", 517, 2}}},
      {{0, 0, 3, 0, 0, 1, 0, 2, 0, 4},
       {{"IR_Top", 516, 3}, {"Color_Bottom", 519, 1}, {"Red_Bottom", 520, 2}, {"Green_Bottom", 522, 4}}},
      {{}, {}},
  };
  for (const auto& [sizes, planes] : cases) {
    std::filesystem::remove_all(root / "EP");
    const auto frame = jpegSet(sizes);
    receive('O', 8, frame);
    EXPECT_EQ(files().size(), planes.size());
    for (const auto& [name, from, size] : planes)
      EXPECT_EQ(content(kJpeg + "_1_" + name + ".jpg"), part(frame, from, size)) << name;
  }
  EXPECT_TRUE(toolkitLog().ends_with("Upload: No data\r\n"));
}

TEST_F(HestleUploads, NotesShareTheFileOfRegions) {
  receive('O', 8, jpegSet({5}, 1));
  receive('O', 8, jpegSet({0, 5}, 2));
  EXPECT_EQ(files(), (std::vector{kJpeg + ".roi", kJpeg + "_1_White_Top.jpg", kJpeg + "_2_White_Bottom.jpg"}));
  const IniFile regions(content(kJpeg + ".roi"));
  EXPECT_EQ(regions.get("1", "0"), "10,11,12,13,14,15,16,17");
  EXPECT_EQ(regions.get("2", "1"), "28,29,30,31,32,33,34,65535");
  EXPECT_EQ(log.GetImageUploadFile().size(), 2u);
  EXPECT_TRUE(toolkitLog().ends_with("Upload: ROI 정보: " + (root / "EP" / kJpeg).native() + ".roi\r\n"));
}

}  // namespace
