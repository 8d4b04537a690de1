// The pictures that a Tolvar uploads.
#include <gmock/gmock.h>

#include "QelTestModule/framework/dispenser-protocols/testing/log_bench.h"
#include "QelTestModule/framework/dispenser-protocols/tolvar/tolvar_module.h"
#include "platform/picture.h"

namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;

constexpr std::size_t kBitmap = 1'045'440;  // 216 x 4,840

// Note 268. Its first part is "ab"; the second begins with the digits, and is ten planes of `width` x 1.
Frame note(std::size_t size, std::uint32_t width = 1) {
  return zeros(514 + size, {{10, "O"},
                            {22, "\x0c\x01"},
                            {25, "Y"},
                            {26, 4, 0x11223344},
                            {32, 4, 2},
                            {36, 4, static_cast<std::uint32_t>(size)},
                            {40, 2, width},
                            {42, 2, 1},
                            {512, "ab0123456789"}});
}

struct TolvarUploads : testing::Test, LogBench<CQelTolvar_Log> {
  TolvarUploads() { log.SetImageUploadTime(localTime(2024, 3, 5, 6, 7, 8)); }
  const std::string file = root / "EP/Tolvar/2024/03/05/SN1_BCImage/060708/Tolvar_IM_20240305060708_268";
};

TEST_F(TolvarUploads, RawFileHoldsBothParts) {
  EXPECT_EQ(receive('O', 2, note(10)), 0);
  EXPECT_EQ(readFile(file + ".bcd"), "ab0123456789");
  EXPECT_EQ(last("_Comm.log"), "COM BULK RECEIVE 512 bytes");

  receive('O', 2, marked(note(10), {{10, "N"}}));
  receive('O', 2, marked(note(10), {{25, "O"}}));
  EXPECT_EQ(readFile(file + ".bcd"), "ab0123456789");
  EXPECT_THAT(log.GetImageUploadFile(), ElementsAre(file + ".bcd"));
  const std::string title = "IMAGE UPLOAD: Image 개별 Upload: ";
  EXPECT_EQ(toolkitLog(), title + file + ".bcd\r\n" + title + "No data\r\n" + title + "[이미지 OverWrite]\r\n");

  log.SetImageUploadTime(1);
  EXPECT_THAT(log.GetImageUploadFile(), IsEmpty());
  EXPECT_EQ(log.GetImageUploadPath(), "");
}

TEST_F(TolvarUploads, BitmapTakesThePlaceOfTheRawFile) {
  log.SetImageFileFormat(kTolvarBitmapFile);
  receive('O', 2, note(100'000));
  EXPECT_THAT(files(), IsEmpty());
  EXPECT_THAT(toolkitLog(), HasSubstr("No bitmap"));

  const Frame frame = note(kBitmap);
  receive('O', 2, frame);
  EXPECT_THAT(files(), ElementsAre(file + ".bmp"));
  EXPECT_THAT(log.GetImageUploadFile(), ElementsAre(file + ".bmp"));
  const std::string bitmap = readFile(file + ".bmp").value();
  ASSERT_EQ(bitmap.size(), 1'046'518u);
  EXPECT_EQ(bitmap.substr(bitmap.size() - 216, 10), "0123456789") << "rows run from the bottom up";

  EXPECT_EQ(log.MakeBitmapFile(&frame[514], kBitmap, root / "turned.bmp", 0), 1);
  EXPECT_TRUE(readFile(root / "turned.bmp")->ends_with("9876543210"));
  EXPECT_EQ(log.MakeBitmapFile(&frame[514], kBitmap, root / "turned.bmp/below", 1), 0);
}

TEST_F(TolvarUploads, PlanesAreSortedBehindAHead) {
  log.SetUnitKind(kTolvarWithPlanes);
  receive('O', 2, note(19, 2));
  EXPECT_THAT(files(), IsEmpty());
  EXPECT_THAT(toolkitLog(), HasSubstr("19 bytes are not ten planes of 2 x 1"));

  log.SetImageFileFormat(kTolvarBitmapFile);
  receive('O', 2, note(11));
  const Frame sorted =
      zeros(44, {{0, "QLBC"}, {4, 4, 1}, {8, 4, 1}, {12, 4, 32}, {16, 4, 0x3344}, {32, "ab0246813579"}});
  EXPECT_EQ(readFile(file + ".sbc"), textOf(sorted));
  std::filesystem::remove(file + ".sbc");
  receive('O', 2, note(kBitmap));
  EXPECT_THAT(files(), ElementsAre(file + ".bmp", file + ".sbc"));
  EXPECT_THAT(log.GetImageUploadFile(), ElementsAre(file + ".sbc", file + ".bmp"));
}

TEST_F(TolvarUploads, NameFromOutsideStaysInItsFolder) {
  log.SetUnitName("../a.bcd");
  log.SetImageFileFormat(kTolvarBitmapFile);
  EXPECT_EQ(receive('O', 2, note(kBitmap)), 0) << "the frames go on under the old word";
  EXPECT_THAT(files(),
              ElementsAre(EndsWith("/EP/___a.bcd/2024/03/05/SN1_BCImage/060708/___a.bcd_IM_20240305060708_268.bmp")));
}

}  // namespace
