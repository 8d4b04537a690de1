// The files that a Drosk uploads.
#include <gmock/gmock.h>

#include "QelTestModule/framework/dispenser-protocols/drosk/drosk_module.h"
#include "QelTestModule/framework/dispenser-protocols/testing/log_bench.h"
#include "platform/picture.h"

namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;

struct DroskUploads : testing::Test, LogBench<CQelDrosk_Log> {};

TEST_F(DroskUploads, ScanGivesTheSmallPictureAndFourPlanes) {
  const Frame scan = droskScan();
  EXPECT_EQ(receive('5', 0, scan), 0);
  const Texts written = files();
  ASSERT_THAT(written, ElementsAre(EndsWith("_01.sbc"), EndsWith("_01_IR_Back.jpg"), EndsWith("_01_IR_Front.jpg"),
                                   EndsWith("_01_White_Back.jpg"), EndsWith("_01_White_Front.jpg")));
  EXPECT_THAT(written[0], testing::ContainsRegex("/EP/Drosk/..../../../SN1_BCImage/....../DROSK_IM_[0-9]{14}_01"));
  EXPECT_EQ(log.GetImageFile(), written[4]);
  EXPECT_EQ(log.GetImagePath(), std::filesystem::path(written[0]).parent_path());
  EXPECT_EQ(last("_Comm.log"), "COM BULK RECEIVE 512 bytes");

  const Frame small = zeros(0x20000 + 400, {{0x1FFF4, 4, 2}, {0x1FFF8, 2, 20}, {0x1FFFA, 2, 10}, {0x20000, "small"}});
  EXPECT_TRUE(readFile(written[0]) == textOf(small));
  for (std::size_t plane = 0; plane < 4; ++plane) {
    const auto picture = pictureOf(bytesOf(readFile(written[4 - plane]).value()));
    ASSERT_TRUE(picture && picture->width == 864 && picture->height == 1920 && picture->channels == 1);
    const Byte* sent = &scan[511 + plane * picture->pixels.size()];
    EXPECT_TRUE(std::ranges::all_of(picture->pixels, [&](int level) { return std::abs(level - *sent++) <= 8; }))
        << plane;
  }

  receive('A', 0, zeros(2093, {{8, "O"}, {1986, 1, 1}}));
  receive('5', 0, zeros(53, {{0, "5"}, {8, "O"}}));
  EXPECT_EQ(log.GetImageFile(), written[4]) << "an answer without a picture leaves it";
  receive('L', 3, zeros(60));
  EXPECT_EQ(last("_MICR.log"), "MICR BULK RECEIVE 60 bytes, head 48, 5__E13B__1x_12_FL");
  receive('5', 0, Frame(scan.begin(), scan.end() - 1));
  EXPECT_EQ(log.GetImageFile() + log.GetImagePath(), "") << "of a cut answer";
  receive('5', 0, scan);
  receive('5', 0, zeros(53, {{8, "N"}}));
  EXPECT_EQ(log.GetImageFile() + log.GetImagePath(), "") << "of a refusal";
}

TEST_F(DroskUploads, PlanesBeyondTheLongestPartAreTold) {
  receive('F', 0, zeros(511 + 10'485'760, {{20, "C"}, {44 + 93, 4, 1296}, {44 + 97, 4, 2880}}));
  EXPECT_THAT(files(), ElementsAre(EndsWith("_White_Cis1.jpg"), EndsWith("_White_Cis2.jpg")));
  EXPECT_EQ(
      toolkitLog(),
      "Image Read 300 dip \r\n"
      "Image Read 300 dpi - image_width: 1296, image_height: 2880\r\n"
      "Image Read 300 dpi - image_width: 1296, image_height: 2880\r\n"
      "Image Read 300 dpi - continue pRecvData->image_data_200.size() : 10485760, dwImageSize*(nCnt+1) : 11197440, "
      "nCnt : 3\r\n");
}

TEST_F(DroskUploads, PlanesThatNoFileCanHoldAreFailures) {
  receive('3', 0, zeros(513 + 8'000'000, {{20, "C"}, {23, 1, 2}, {55 + 93, 4, 1'000'000}, {55 + 97, 4, 2}}));
  EXPECT_THAT(files(), IsEmpty());
  EXPECT_EQ(log.GetImageFile(), "");
  EXPECT_EQ(split(toolkitLog(), "Save Image Failed!!!, Error Code: -1\r\n").size(), 4u + 1);
}

TEST_F(DroskUploads, ShadingFollowsTheVersion) {
  const auto sizeAfter = [&](std::size_t frame, const char* status = "O") {
    std::filesystem::remove_all(root / "EP");
    receive('C', 0, zeros(frame, {{8, status}}));
    return files().empty() ? 0 : std::filesystem::file_size(files()[0]);
  };
  EXPECT_EQ(sizeAfter(26'048), 17'348u);
  EXPECT_THAT(files()[0], HasSubstr("/SN1_Shading/DROSK_SHD_"));
  receive('V', 0, zeros(266, {{8, "O"}, {85, "05"}}));
  receive('V', 0, zeros(266, {{8, "N"}}));
  EXPECT_EQ(sizeAfter(26'048), 25'988u);
  EXPECT_EQ(sizeAfter(17'408), 0u);
  EXPECT_EQ(sizeAfter(26'048, "N"), 0u) << "refused";
}

}  // namespace
